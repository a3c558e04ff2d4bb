// A VST 3 instance and a host with an NKS controller: what each asks of the other.
#include "AM_STD/AM_Trace.h"
#include "AM_VST3/AM_VST3_NKSMetadata.h"
#include "AM_VST3/AM_VST3_Processor.h"
#include "AM_VST3/AM_VST3_Stream.h"
#include "soundsets/nks/NKS_HostProperties.h"

using namespace Steinberg;

tresult PLUGIN_API AM_VST3_Processor::nksVendorCall(int32 opcode, uint64 size, void* data) {
    return AM_guardHostCall([&]() -> tresult {
        return NKS::answerHost(NKS::Format::vst3, static_cast<uint32>(opcode), size, data);
    });
}

tresult PLUGIN_API AM_VST3_Processor::getNKSMetadata(IBStream* stream) {
    return serve([&](AM_VST3_Instance& instance) {
        if (!stream)
            return kResultFalse;
        const NKS::ParameterMetadata metadata{getNKS_ParameterDescriptiveInfo(instance.engine),
                                              buildNKSPages(instance.engine),
                                              buildNKSSections(instance.engine)};
        return AM_VST3_writeAll(*stream, NKS::serialize(metadata)) ? kResultOk : kResultFalse;
    });
}

bool AM_VST3_Processor::findNKSHost() {
    const FUnknownPtr<nks::INKSHost> host(getHostContext());
    const AM_AudioMan::MainThreadScope scope(instance_->engine);
    instance_->nksHost = host;
    return host.get() != nullptr;
}

// A host that hears of new titles asks for the pages again.
void AM_VST3_Processor::announceControllerPages() {
    if (!findNKSHost()) {
        AM_STD::trace("NKS logging isNKSHost false");
        return;
    }
    AM_STD::trace("NKS logging isNKSHost true");
    restartFlags_ |= Vst::kParamTitlesChanged;
}

void AM_VST3_Processor::sendKeyColours(int32_t colour) {
    const IPtr<nks::INKSHost> host = borrow(instance_->nksHost);
    if (!host)
        return;
    for (NKS::KeyMessage& message : NKS::makeKeyColours(colour))
        host->nksHostCall(NKS::keyColourMessage, sizeof(message), &message, 0.0f);
}
