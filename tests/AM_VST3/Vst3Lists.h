// The lists that a VST 3 host hands over with a block: parameter changes and events.
#pragma once

#include "hosts/AudioCall.h"
#include "hosts/EditorNews.h"

#include <atomic>
#include <memory>
#include <pluginterfaces/vst/ivsteditcontroller.h>
#include <pluginterfaces/vst/ivstevents.h>
#include <pluginterfaces/vst/ivstparameterchanges.h>
#include <thread>
#include <utility>
#include <vector>

// An object of the host's whose life the host looks after.
template <class Interface>
class Vst3HostObject : public Interface {
public:
    Steinberg::tresult PLUGIN_API queryInterface(const Steinberg::TUID id, void** object) override {
        QUERY_INTERFACE(id, object, Steinberg::FUnknown::iid, Interface)
        QUERY_INTERFACE(id, object, Interface::iid, Interface)
        *object = nullptr;
        return Steinberg::kNoInterface;
    }
    Steinberg::uint32 PLUGIN_API addRef() override { return 1; }
    Steinberg::uint32 PLUGIN_API release() override { return 1; }
};

class Vst3ValueQueue final : public Vst3HostObject<Steinberg::Vst::IParamValueQueue> {
public:
    explicit Vst3ValueQueue(Steinberg::Vst::ParamID id) : id_(id) {}

    Steinberg::Vst::ParamID PLUGIN_API getParameterId() override { return id_; }
    Steinberg::int32 PLUGIN_API getPointCount() override {
        return static_cast<Steinberg::int32>(points_.size());
    }
    Steinberg::tresult PLUGIN_API getPoint(Steinberg::int32 index, Steinberg::int32& offset,
                                           Steinberg::Vst::ParamValue& value) override {
        if (index < 0 || index >= getPointCount())
            return Steinberg::kResultFalse;
        offset = points_[index].first;
        value = points_[index].second;
        return Steinberg::kResultTrue;
    }
    Steinberg::tresult PLUGIN_API addPoint(Steinberg::int32 offset,
                                           Steinberg::Vst::ParamValue value,
                                           Steinberg::int32& index) override {
        const AudioCall callBack(AudioCall::host);
        index = getPointCount();
        points_.emplace_back(offset, value);
        return Steinberg::kResultTrue;
    }

private:
    const Steinberg::Vst::ParamID id_;
    std::vector<std::pair<Steinberg::int32, Steinberg::Vst::ParamValue>> points_;
};

class Vst3Changes : public Vst3HostObject<Steinberg::Vst::IParameterChanges> {
public:
    Steinberg::int32 PLUGIN_API getParameterCount() override {
        return static_cast<Steinberg::int32>(queues_.size());
    }
    Steinberg::Vst::IParamValueQueue* PLUGIN_API getParameterData(Steinberg::int32 index) override {
        return queues_.at(index).get();
    }
    Steinberg::Vst::IParamValueQueue* PLUGIN_API
    addParameterData(const Steinberg::Vst::ParamID& id, Steinberg::int32& index) override {
        for (index = 0; index < getParameterCount(); ++index) {
            if (queues_[index]->getParameterId() == id)
                return queues_[index].get();
        }
        const AudioCall callBack(AudioCall::host);
        return queues_.emplace_back(std::make_unique<Vst3ValueQueue>(id)).get();
    }
    void clear() { queues_.clear(); }

private:
    std::vector<std::unique_ptr<Vst3ValueQueue>> queues_;
};

class Vst3Events : public Vst3HostObject<Steinberg::Vst::IEventList> {
public:
    Steinberg::int32 PLUGIN_API getEventCount() override {
        return static_cast<Steinberg::int32>(events.size());
    }
    Steinberg::tresult PLUGIN_API getEvent(Steinberg::int32 index,
                                           Steinberg::Vst::Event& event) override {
        event = events.at(index);
        return Steinberg::kResultOk;
    }
    Steinberg::tresult PLUGIN_API addEvent(Steinberg::Vst::Event& event) override {
        events.push_back(event);
        return Steinberg::kResultOk;
    }
    std::vector<Steinberg::Vst::Event> events;
};

// Keeps what the plug-in asks the host to read again.
class Vst3Handler : public Vst3HostObject<Steinberg::Vst::IComponentHandler>,
                    public Steinberg::Vst::IComponentHandler2 {
public:
    using tresult = Steinberg::tresult;
    using ParamID = Steinberg::Vst::ParamID;

    tresult PLUGIN_API queryInterface(const Steinberg::TUID id, void** object) override {
        QUERY_INTERFACE(id, object, IComponentHandler2::iid, IComponentHandler2)
        return Vst3HostObject::queryInterface(id, object);
    }
    Steinberg::uint32 PLUGIN_API addRef() override { return 1; }
    Steinberg::uint32 PLUGIN_API release() override { return 1; }

    tresult PLUGIN_API setDirty(Steinberg::TBool) override {
        editorNews.hearStateChange();
        return Steinberg::kResultOk;
    }
    tresult PLUGIN_API requestOpenEditor(Steinberg::FIDString) override {
        return Steinberg::kNotImplemented;
    }
    tresult PLUGIN_API startGroupEdit() override { return Steinberg::kNotImplemented; }
    tresult PLUGIN_API finishGroupEdit() override { return Steinberg::kNotImplemented; }

    tresult PLUGIN_API beginEdit(ParamID id) override { return hear({HeardEdit::begin, id}); }
    tresult PLUGIN_API performEdit(ParamID id, double value) override {
        return hear({HeardEdit::value, id, value});
    }
    tresult PLUGIN_API endEdit(ParamID id) override { return hear({HeardEdit::end, id}); }
    tresult PLUGIN_API restartComponent(int32_t flags) override {
        caller = std::this_thread::get_id();
        restartFlags |= flags;
        return Steinberg::kResultOk;
    }

    std::atomic<int32_t> restartFlags{0};
    std::atomic<std::thread::id> caller;
    EditorNews editorNews;

private:
    tresult hear(HeardEdit edit) {
        editorNews.hearEdit(edit);
        return Steinberg::kResultOk;
    }
};
