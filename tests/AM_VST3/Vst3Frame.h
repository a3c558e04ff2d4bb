// The frame in which a small VST 3 host shows an editor, with the loop that such hosts offer there.
#pragma once

#include "hosts/EditorNews.h"

#include <map>
#include <pluginterfaces/gui/iplugview.h>

// Outlives the plug-in's references to it.
class Vst3Frame : public Steinberg::IPlugFrame, public Steinberg::Linux::IRunLoop {
public:
    using tresult = Steinberg::tresult;
    using IEventHandler = Steinberg::Linux::IEventHandler;
    using ITimerHandler = Steinberg::Linux::ITimerHandler;

    explicit Vst3Frame(EditorNews& news) : news_(news) {}

    void idle() {
        for (const auto& [handler, descriptor] : std::map(handlers_))
            handler->onFDIsSet(descriptor);
    }
    bool isWatching() const { return !handlers_.empty(); }

    tresult PLUGIN_API resizeView(Steinberg::IPlugView* view, Steinberg::ViewRect* rect) override {
        news_.hearSize({rect->getWidth(), rect->getHeight()});
        return view->onSize(rect);
    }

    tresult PLUGIN_API registerEventHandler(IEventHandler* handler, int descriptor) override {
        handlers_[handler] = descriptor;
        return Steinberg::kResultOk;
    }
    tresult PLUGIN_API unregisterEventHandler(IEventHandler* handler) override {
        handlers_.erase(handler);
        return Steinberg::kResultOk;
    }
    tresult PLUGIN_API registerTimer(ITimerHandler*, Steinberg::Linux::TimerInterval) override {
        return Steinberg::kNotImplemented;
    }
    tresult PLUGIN_API unregisterTimer(ITimerHandler*) override {
        return Steinberg::kNotImplemented;
    }

    tresult PLUGIN_API queryInterface(const Steinberg::TUID id, void** object) override {
        QUERY_INTERFACE(id, object, IRunLoop::iid, IRunLoop)
        *object = nullptr;
        return Steinberg::kNoInterface;
    }
    Steinberg::uint32 PLUGIN_API addRef() override { return 2; }
    Steinberg::uint32 PLUGIN_API release() override { return 2; }

private:
    EditorNews& news_;
    std::map<IEventHandler*, int> handlers_;
};
