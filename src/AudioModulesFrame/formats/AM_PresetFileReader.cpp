/*
 * Holds one process-wide function pointer, null until a reader is installed; reading a foreign
 * preset calls it, or throws without one.
 */
#include "AudioModulesFrame/formats/AM_PresetFileReader.h"

#include <stdexcept>

namespace {

AM_ForeignPresetReader installedReader = nullptr;

}  // namespace

void AM_setForeignPresetReader(AM_ForeignPresetReader reader) {
    installedReader = reader;
}

std::string AM_readForeignPreset(const std::filesystem::path& file, uint32_t pluginCode) {
    if (!installedReader)
        throw std::runtime_error("not available");
    return installedReader(file, pluginCode);
}
