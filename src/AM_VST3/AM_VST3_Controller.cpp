// What a VST 3 host asks about parameters and sets, and what it hears of the editor.
#include "AM_VST3/AM_VST3_ParameterIds.h"
#include "AM_VST3/AM_VST3_Processor.h"
#include "AM_VST3/AM_VST3_Text.h"
#include "AM_View/editor/AM_Base_View_Interface.h"

using namespace Steinberg;

namespace {

tresult toResult(bool isValid) {
    return isValid ? kResultOk : kInvalidArgument;
}

}  // namespace

int32 PLUGIN_API AM_VST3_Processor::getParameterCount() {
    return ask([](AM_VST3_Instance& instance) { return instance.parameters.getCount(); });
}

tresult PLUGIN_API AM_VST3_Processor::getParameterInfo(int32 index, Vst::ParameterInfo& info) {
    return toResult(
        ask([&](AM_VST3_Instance& instance) { return instance.parameters.getInfo(index, info); }));
}

tresult PLUGIN_API AM_VST3_Processor::getParamStringByValue(ParamID id, ParamValue value,
                                                            String128 text) {
    const std::optional<std::string> shown =
        ask([&](AM_VST3_Instance& instance) { return instance.parameters.getText(id, value); });
    if (!text || !shown)
        return kInvalidArgument;
    AM_VST3_copyText(*shown, text, sizeof(String128) / sizeof(Vst::TChar));
    return kResultOk;
}

tresult PLUGIN_API AM_VST3_Processor::getParamValueByString(ParamID id, Vst::TChar* text,
                                                            ParamValue& value) {
    const std::optional<double> parsed = ask([&](AM_VST3_Instance& instance) {
        return text ? instance.parameters.parseText(id, AM_VST3_toText(text)) : std::nullopt;
    });
    value = parsed.value_or(value);
    return parsed ? kResultTrue : kResultFalse;
}

Vst::ParamValue PLUGIN_API AM_VST3_Processor::normalizedParamToPlain(ParamID id, ParamValue value) {
    return ask([&](AM_VST3_Instance& instance) { return instance.parameters.toPlain(id, value); });
}

Vst::ParamValue PLUGIN_API AM_VST3_Processor::plainParamToNormalized(ParamID id, ParamValue value) {
    return ask(
        [&](AM_VST3_Instance& instance) { return instance.parameters.toNormalized(id, value); });
}

Vst::ParamValue PLUGIN_API AM_VST3_Processor::getParamNormalized(ParamID id) {
    return ask([&](AM_VST3_Instance& instance) { return instance.values.get(id); });
}

tresult PLUGIN_API AM_VST3_Processor::setParamNormalized(ParamID id, ParamValue value) {
    return serve(
        [&](AM_VST3_Instance& instance) { return toResult(instance.values.set(id, value)); });
}

tresult PLUGIN_API AM_VST3_Processor::getMidiControllerAssignment(int32 bus, int16 channel,
                                                                  Vst::CtrlNumber controller,
                                                                  ParamID& id) {
    const bool exists = bus == 0 && channel >= 0 && channel < int16{ParameterId::numChannels} &&
                        controller >= 0 && controller < int16{ParameterId::numControllers};
    if (exists)
        id = ParameterId::ofController(static_cast<uint32>(controller),
                                       static_cast<uint32>(channel));
    return exists ? kResultTrue : kResultFalse;
}

IPlugView* PLUGIN_API AM_VST3_Processor::createView(FIDString name) {
    if (!FIDStringsEqual(name, Vst::ViewType::kEditor) && !FIDStringsEqual(name, "Editor"))
        return nullptr;
    return ask([this](AM_VST3_Instance& instance) -> IPlugView* {
        if (!view_)
            view_ = owned(
                new AM_VST3_ViewInterface(instance.engine, *instance.runLoop, makeEditCalls()));
        view_->addRef();
        return view_;
    });
}

AM_HostCalls AM_VST3_Processor::makeEditCalls() {
    using Handler = Vst::IComponentHandler;
    const auto tell = [this](auto call, const ParamInfo& info, auto... value) {
        if (const IPtr<Handler> handler = borrow(componentHandler_))
            (handler.get()->*call)(static_cast<ParamID>(info.publishedIndex.number()), value...);
    };
    return {[=](const ParamInfo& info) { tell(&Handler::beginEdit, info); },
            [=](const ParamInfo& info, float value) {
                tell(&Handler::performEdit, info, HostParameters::toNormalized(info, value));
            },
            [=](const ParamInfo& info) { tell(&Handler::endEdit, info); }};
}
