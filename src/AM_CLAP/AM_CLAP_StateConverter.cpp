/*
 * Describes a converter from the VST2 or VST3 plug-in to the CLAP one and fills the record of
 * functions that the host calls. The constructor builds the ids and names first, then a descriptor
 * pointing into those strings, then the record pointing to the descriptor, so the order of the
 * members matters and the object must not move. State bytes, parameter ids and values pass through
 * unchanged.
 */
#include "AM_CLAP/AM_CLAP_StateConverter.h"

#include "AM_CLAP/AM_CLAP_State.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"
#include "AudioModulesFrame/hosts/AM_PluginIdentifiers.h"

#include <array>

namespace {

using Source = AM_CLAP_StateConverter::Source;

constexpr char destinationAbi[] = "clap";

const char* getAbi(Source source) {
    return source == Source::vst2 ? "vst2" : "vst3";
}

// The VST2 id is the code as a signed decimal, so codes from 0x80000000 up come out negative:
// 0xFFFFFFFF gives "-1".
std::string getSourceId(const PluginDefinition& definition, Source source) {
    return source == Source::vst2 ? std::to_string(static_cast<int32_t>(definition.pluginCode))
                                  : AM_getVst3ClassText(definition.pluginCode);
}

std::string getConverterId(const PluginDefinition& definition, Source source) {
    return std::string(AM_clapIdPrefix) + "converter." + definition.name + "." + getAbi(source) +
           "->" + destinationAbi;
}

bool copyState(Clap::StateConverter*, const Clap::InputStream* source,
               const Clap::OutputStream* destination, char*, size_t) {
    std::array<char, 16384> buffer;
    for (;;) {
        const auto piece = AM_CLAP_State::read(*source, buffer);
        // An empty piece is the end of the stream and means success; no piece at all means that
        // reading failed.
        if (!piece || piece->empty())
            return piece.has_value();
        if (!AM_CLAP_State::write(*destination, *piece))
            return false;
    }
}

// Serves for both value conversions in the record.
bool copyValue(Clap::StateConverter*, uint32_t sourceId, double sourceValue, uint32_t* id,
               double* value) {
    *id = sourceId;
    *value = sourceValue;
    return true;
}

}  // namespace

AM_CLAP_StateConverter::AM_CLAP_StateConverter(const PluginDefinition& definition, Source source)
    : sourceId_(getSourceId(definition, source)),
      destinationId_(AM_getClapId(definition)),
      id_(getConverterId(definition, source)),
      name_(definition.name + " Converter"),
      descriptor_{Clap::currentVersion,
                  {getAbi(source), sourceId_.c_str()},
                  {destinationAbi, destinationId_.c_str()},
                  id_.c_str(),
                  name_.c_str(),
                  definition.vendor.c_str(),
                  definition.version.text.c_str(),
                  "Official Converter"},
      record_{&descriptor_, this, [](Clap::StateConverter*) {}, copyState, copyValue, copyValue} {}
