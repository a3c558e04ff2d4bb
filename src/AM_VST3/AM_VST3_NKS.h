// The interfaces by which a VST 3 plug-in and a host with an NKS controller reach each other.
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

// Of the host's context.
class INKSHost : public Steinberg::FUnknown {
public:
    virtual Steinberg::tresult PLUGIN_API nksHostCall(Steinberg::int32 message,
                                                      Steinberg::uint64 size, void* data,
                                                      float option) = 0;
    static const Steinberg::FUID iid;
};
DECLARE_CLASS_IID(INKSHost, 0x66CE0222, 0xEF124867, 0xA29B88E1, 0xF6565E61)

}  // namespace nks
