#include "AM_VST3/AM_VST3_Compatibility.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_VST3/AM_VST3_Stream.h"
#include "AudioModulesFrame/basics/HostGuard.h"
#include "AudioModulesFrame/hosts/AM_PluginIdentifiers.h"
#include "Projects/Vantor/common/ProductRecords.h"

#include <atomic>
#include <fmt/format.h>

using namespace Steinberg;

namespace {

// 32 digits: "VST", the plug-in code and the start of the name, as hosts derive it themselves.
std::string makeVst2CompatibleUID(uint32_t code, std::string_view name) {
    constexpr size_t nameSize = 9;
    std::string text = fmt::format("{:06X}{:08X}", 0x565354, code);
    for (size_t i = 0; i < nameSize; ++i)
        text += fmt::format("{:02X}", i < name.size() ? static_cast<uint8_t>(name[i]) : 0);
    return text;
}

std::string uidToHexText(const std::array<uint8_t, 16>& id) {
    std::string text;
    for (const uint8_t byte : id)
        text += fmt::format("{:02X}", byte);
    return text;
}

std::string describe(const PluginDefinition& definition) {
    const std::string name = AM_STD::inLowerCase(definition.name);
    return AM_STD::toText(
        "   {\n"
        "      \"New\": \"%s\",\n"
        "      \"Old\": [\n"
        "         \"%s\",\n"
        "         \"%s\"\n"
        "      ]\n"
        "   }",
        uidToHexText(AM_getVst3ClassId(definition.pluginCode)),
        makeVst2CompatibleUID(definition.pluginCode, name),
        makeVst2CompatibleUID(definition.pluginCode, name + "(x64)"));
}

class AM_VST3_PluginCompatibility final : public IPluginCompatibility {
public:
    tresult PLUGIN_API getCompatibilityJSON(IBStream* stream) override {
        AM_STD::trace("getCompatibilityJSON called");
        return AM_guardHostCall(kInternalError, [&]() -> tresult {
            return stream && AM_VST3_writeAll(*stream, buildCompatibilityJSON()) ? kResultOk
                                                                                 : kResultFalse;
        });
    }

    tresult PLUGIN_API queryInterface(const TUID interfaceId, void** object) override {
        QUERY_INTERFACE(interfaceId, object, FUnknown::iid, IPluginCompatibility)
        QUERY_INTERFACE(interfaceId, object, IPluginCompatibility::iid, IPluginCompatibility)
        *object = nullptr;
        return kNoInterface;
    }
    uint32 PLUGIN_API addRef() override { return ++references_; }
    uint32 PLUGIN_API release() override {
        const uint32 left = --references_;
        if (left == 0)
            delete this;
        return left;
    }

private:
    std::atomic<uint32> references_{1};
};

}  // namespace

std::string buildCompatibilityJSON() {
    std::string text = "[\n";
    for (size_t i = 0; i < countPluginDefinitions(); ++i)
        text += (i == 0 ? "" : ",\n") + describe(*getPluginDefinition(i));
    return text + "\n]\n";
}

FUnknown* createPluginCompatibility() {
    return new AM_VST3_PluginCompatibility;
}
