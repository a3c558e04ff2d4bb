#include "AM_VST/common/AudioEffect.h"

#include "AM_Files/AM_String.h"
#include "AudioModulesFrame/basics/HostGuard.h"

namespace {

// The host takes `true` for an answer.
bool answer(std::string_view text, void* buffer, size_t size) {
    AM_STD::copyText(text, static_cast<char*>(buffer), size);
    return true;
}

}  // namespace

AudioEffect::AudioEffect(Vst2::HostCallback host) : host_(host) {
    effect_.magic = Vst2::magic;
    effect_.object = this;
    effect_.numPrograms = 1;
    effect_.dispatcher = dispatch;
    effect_.setParameter = [](Vst2::Effect* effect, int32_t index, float value) {
        AM_guardHostCall([&] { from(effect).setParameter(index, value); });
    };
    effect_.getParameter = [](Vst2::Effect* effect, int32_t index) {
        return AM_guardHostCall([&] { return from(effect).getParameter(index); });
    };
    effect_.processReplacing = [](Vst2::Effect* effect, float** inputs, float** outputs,
                                  int32_t frames) {
        AM_guardHostCall([&] { from(effect).processReplacing(inputs, outputs, frames); });
    };
    effect_.process = [](Vst2::Effect* effect, float** inputs, float** outputs, int32_t frames) {
        AM_guardHostCall([&] { from(effect).process(inputs, outputs, frames); });
    };
}

intptr_t AudioEffect::dispatch(Vst2::Effect* effect, int32_t opcode, int32_t index, intptr_t value,
                               void* data, float option) {
    AudioEffect& plugin = from(effect);
    return AM_guardHostCall([&]() -> intptr_t {
        if (opcode != Vst2::Close)
            return plugin.dispatcher(opcode, index, value, data, option);
        if (plugin.close())
            delete &plugin;
        return 1;
    });
}

intptr_t AudioEffect::dispatcher(int32_t opcode, int32_t index, intptr_t value, void* data,
                                 float option) {
    switch (opcode) {
        case Vst2::SetSampleRate:
            setSampleRate(option);
            return 0;
        case Vst2::SetActive:
            value ? resume() : suspend();
            return 0;
        case Vst2::StartProcess:
            startProcess();
            return 1;
        case Vst2::StopProcess:
            stopProcess();
            return 1;
        case Vst2::CanBeAutomated:
            return index >= 0 && index < effect_.numParameters;
        case Vst2::GetCategory:
            return getPlugCategory();
        case Vst2::GetVendorVersion:
            return getVendorVersion();
        case Vst2::GetVersion:
            return Vst2::currentVersion;
        case Vst2::VendorSpecific:
            return vendorSpecific(index, value, data, option);
        default:
            return data ? dispatchWithData(opcode, index, value, data) : 0;
    }
}

// The calls that need a record or buffer of the host.
intptr_t AudioEffect::dispatchWithData(int32_t opcode, int32_t index, intptr_t value, void* data) {
    switch (opcode) {
        case Vst2::SetProgramName:
            setProgramName(static_cast<const char*>(data));
            return 0;
        case Vst2::GetProgramName:
        case Vst2::GetProgramNameIndexed:
            return answer(getProgramName(), data, Vst2::programNameSize);
        case Vst2::GetParameterName:
            return answer(getParameterName(index), data, Vst2::parameterTextSize);
        case Vst2::GetParameterDisplay:
            return answer(getParameterDisplay(index), data, Vst2::parameterTextSize);
        case Vst2::GetParameterLabel:
            return answer(getParameterLabel(index), data, Vst2::labelSize);
        case Vst2::GetChunk: {
            const std::string_view chunk = getChunk(index != 0);
            *static_cast<const void**>(data) = chunk.data();
            return static_cast<intptr_t>(chunk.size());
        }
        case Vst2::SetChunk:
            return value <= 0 ||
                   setChunk({static_cast<const char*>(data), static_cast<size_t>(value)});
        case Vst2::ProcessEvents:
            processEvents(*static_cast<const Vst2::EventList*>(data));
            return 1;
        case Vst2::GetInputProperties:
            return getInputProperties(index, *static_cast<Vst2::PinProperties*>(data));
        case Vst2::GetOutputProperties:
            return getOutputProperties(index, *static_cast<Vst2::PinProperties*>(data));
        case Vst2::SetSpeakerArrangement:
            return value &&
                   setSpeakerArrangement(*reinterpret_cast<Vst2::SpeakerArrangement*>(value),
                                         *static_cast<Vst2::SpeakerArrangement*>(data));
        case Vst2::GetSpeakerArrangement:
            return value &&
                   getSpeakerArrangement(*reinterpret_cast<Vst2::SpeakerArrangement**>(value),
                                         *static_cast<Vst2::SpeakerArrangement**>(data));
        case Vst2::GetEffectName:
            return answer(getEffectName(), data, Vst2::effectNameSize);
        case Vst2::GetVendorText:
            return answer(getVendorString(), data, Vst2::vendorTextSize);
        case Vst2::GetProductText:
            return answer(getProductString(), data, Vst2::vendorTextSize);
        case Vst2::CanDo:
            return canDo(static_cast<const char*>(data));
        default:
            return 0;
    }
}
