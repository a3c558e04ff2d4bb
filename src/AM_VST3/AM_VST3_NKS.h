// The interfaces by which hosts with NKS controllers reach a VST 3 plug-in.
#pragma once

#include <pluginterfaces/base/funknown.h>
#include <pluginterfaces/base/ibstream.h>

namespace nks {

class INKS1Plugin : public Steinberg::FUnknown {
public:
    // 1 when the request was understood.
    virtual Steinberg::tresult PLUGIN_API nksVendorCall(Steinberg::int32 opcode,
                                                        Steinberg::uint64 size, void* data) = 0;
    static const Steinberg::FUID iid;
};
DECLARE_CLASS_IID(INKS1Plugin, 0x4E93AF45, 0xA4904C68, 0xBF41B535, 0x443028AE)

class INKSMetadataPlugin : public Steinberg::FUnknown {
public:
    virtual Steinberg::tresult PLUGIN_API getNKSMetadata(Steinberg::IBStream* stream) = 0;
    static const Steinberg::FUID iid;
};
DECLARE_CLASS_IID(INKSMetadataPlugin, 0x5F2E1675, 0x46C24B61, 0x87684487, 0x53E4FD07)

}  // namespace nks
