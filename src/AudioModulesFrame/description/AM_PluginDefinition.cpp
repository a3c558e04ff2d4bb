// The process-wide list of editions and their versions.
#include "AudioModulesFrame/description/AM_PluginDefinition.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/description/AM_CoreParameters.h"

#include <algorithm>

namespace {

constexpr size_t maximumDefinitions = 32;

// Built on first use, because the product's records arrive while other statics are constructed.
std::vector<PluginDefinition>& definitions() {
    static std::vector<PluginDefinition> list = [] {
        std::vector<PluginDefinition> empty;
        empty.reserve(maximumDefinitions);  // records never move
        return empty;
    }();
    return list;
}

template <class Predicate>
const PluginDefinition* findDefinition(Predicate matches) {
    const auto& list = definitions();
    const auto found = std::find_if(list.begin(), list.end(), matches);
    return found == list.end() ? nullptr : &*found;
}

}  // namespace

AM_VersionInfo::AM_VersionInfo(uint32_t packedVersion)
    : major(packedVersion >> 16 & 255),
      minor(packedVersion >> 8 & 255),
      patch(packedVersion & 255),
      text(std::to_string(major) + "." + std::to_string(minor) + "." + std::to_string(patch)) {}

bool addPluginDefinition(PluginDefinition definition) {
    if (definition.pluginCode == 0 || definitions().size() == maximumDefinitions)
        return false;
    definitions().push_back(std::move(definition));
    return true;
}

size_t countPluginDefinitions() {
    return definitions().size();
}

const PluginDefinition* getPluginDefinition(size_t index) {
    return index < definitions().size() ? &definitions()[index] : nullptr;
}

const PluginDefinition* findPluginDefinition(std::string_view name) {
    return findDefinition([&](const PluginDefinition& each) { return each.name == name; });
}

const PluginDefinition* findPluginDefinition(uint32_t code) {
    return findDefinition([&](const PluginDefinition& each) { return each.pluginCode == code; });
}

const char* getPlugName(int32_t index) {
    AM_STD::trace("getPlugName %d", index);
    const PluginDefinition* const definition =
        index < 0 ? nullptr : getPluginDefinition(static_cast<size_t>(index));
    return definition ? definition->name.c_str() : nullptr;
}

int32_t getBuildNo() {
    return AM_buildRevision;
}
