// Where CLAP hosts enter the library: `clap_entry` and the factories that it offers.
#include "AM_CLAP/AM_CLAP_Plugin.h"
#include "AM_CLAP/AM_CLAP_PresetDiscovery.h"
#include "AM_CLAP/AM_CLAP_StateConverter.h"
#include "AudioModulesFrame/basics/HostGuard.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"
#include "AudioModulesFrame/hosts/AM_PluginIdentifiers.h"
#include "Platform/AM_Platform.h"
#include "PluginABI/clap_abi.h"
#include "Projects/Vantor/common/ProductRecords.h"

#include <array>
#include <cstdint>
#include <fmt/format.h>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace {

// Installers ask for the editions without coming through a factory.
[[maybe_unused]] const bool knowsItsEditions = (registerProduct(), true);

// An edition as the factories describe it. Hosts keep pointers into it.
struct OfferedEdition {
    explicit OfferedEdition(const PluginDefinition& edition);
    OfferedEdition(const OfferedEdition&) = delete;
    OfferedEdition& operator=(const OfferedEdition&) = delete;

    const PluginDefinition& definition;
    const std::string id;
    const std::array<uint8_t, 16> vst3ClassId;
    std::vector<const char*> features;
    Clap::PluginDescriptor descriptor;
    const Clap::PluginInfoAsVst3 infoAsVst3;
    const AM_CLAP_PresetDiscovery presetDiscovery;
    std::array<AM_CLAP_StateConverter, 2> converters;
};

OfferedEdition::OfferedEdition(const PluginDefinition& edition)
    : definition(edition),
      id(AM_getClapId(edition)),
      vst3ClassId(AM_getVst3ClassId(edition.pluginCode)),
      infoAsVst3{edition.vendor.c_str(),
                 reinterpret_cast<const uint8_t (*)[16]>(vst3ClassId.data()), nullptr},
      presetDiscovery(edition),
      converters{{{edition, AM_CLAP_StateConverter::Source::vst2},
                  {edition, AM_CLAP_StateConverter::Source::vst3}}} {
    for (const std::string& feature : edition.features)
        features.push_back(feature.c_str());
    features.push_back(nullptr);
    descriptor = {Clap::currentVersion,        id.c_str(),
                  edition.name.c_str(),        edition.vendor.c_str(),
                  edition.productUrl.c_str(),  edition.manualUrl.c_str(),
                  edition.supportUrl.c_str(),  edition.version.text.c_str(),
                  edition.description.c_str(), features.data()};
}

// Stands from the first `init` to the last `deinit`.
struct Library {
    std::mutex lock;  // of the count
    int numInits = 0;
    std::string path;
    std::vector<std::unique_ptr<OfferedEdition>> editions;

    const OfferedEdition* find(uint32_t index) const {
        return index < editions.size() ? editions[index].get() : nullptr;
    }
};
Library library;

// ---- plug-ins ----------------------------------------------------------------------------------

const Clap::Plugin* createPlugin(const Clap::Host* host, const char* pluginId) {
    const std::string_view id = pluginId ? pluginId : "";
    if (!host || !id.starts_with(AM_clapIdPrefix))
        return nullptr;
    if (!Clap::isCompatible(host->version)) {
        AM_Platform::writeDebugOutput(fmt::format(
            "{} is incompatible with {} due to incompatible versions: plugin:{}.{}.{} vs "
            "host:{}.{}.{}\n",
            id, host->name ? host->name : "", Clap::currentVersion.major,
            Clap::currentVersion.minor, Clap::currentVersion.revision, host->version.major,
            host->version.minor, host->version.revision));
        return nullptr;
    }
    for (const auto& edition : library.editions) {
        if (edition->id == id)
            return &(new AM_CLAP_Plugin(edition->definition, edition->descriptor, *host))->record();
    }
    AM_Platform::writeDebugOutput(fmt::format("{} not found within {}\n", id, library.path));
    return nullptr;
}

constexpr Clap::PluginFactory pluginFactory{
    [](const Clap::PluginFactory*) { return static_cast<uint32_t>(library.editions.size()); },
    [](const Clap::PluginFactory*, uint32_t index) -> const Clap::PluginDescriptor* {
        const OfferedEdition* const edition = library.find(index);
        return edition ? &edition->descriptor : nullptr;
    },
    [](const Clap::PluginFactory*, const Clap::Host* host, const char* id) {
        return AM_guardHostCall([=] { return createPlugin(host, id); });
    }};

// ---- wrappers that pass the plug-in off as VST 3 -----------------------------------------------

constexpr Clap::FactoryInfoAsVst3 factoryInfoAsVst3{
    productMaker, makerSite, supportAddress,
    [](const Clap::FactoryInfoAsVst3*, uint32_t index) -> const Clap::PluginInfoAsVst3* {
        const OfferedEdition* const edition = library.find(index);
        return edition ? &edition->infoAsVst3 : nullptr;
    }};

bool hasNotePort(const Clap::Plugin* plugin, uint32_t index) {
    if (!plugin)
        return false;
    const auto* const ports = static_cast<const Clap::NotePortsExtension*>(
        plugin->getExtension(plugin, Clap::notePortsId));
    return ports && index < ports->count(plugin, true);
}

constexpr Clap::PluginAsVst3 pluginAsVst3{[](const Clap::Plugin* plugin, uint32_t notePort) {
                                              constexpr uint32_t numMidiChannels = 16;
                                              return hasNotePort(plugin, notePort) ? numMidiChannels
                                                                                   : 0u;
                                          },
                                          [](const Clap::Plugin* plugin) {
                                              constexpr uint32_t allExpressions = 0x7F;
                                              return hasNotePort(plugin, 0) ? allExpressions : 0u;
                                          }};

// ---- states of other formats, presets ----------------------------------------------------------

constexpr uint32_t convertersPerEdition = std::tuple_size_v<decltype(OfferedEdition::converters)>;

AM_CLAP_StateConverter* findConverter(uint32_t index) {
    const uint32_t edition = index / convertersPerEdition;
    return edition < library.editions.size()
               ? &library.editions[edition]->converters[index % convertersPerEdition]
               : nullptr;
}

constexpr Clap::StateConverterFactory stateConverterFactory{
    [](const Clap::StateConverterFactory*) {
        return static_cast<uint32_t>(library.editions.size()) * convertersPerEdition;
    },
    [](const Clap::StateConverterFactory*,
       uint32_t index) -> const Clap::StateConverterDescriptor* {
        const AM_CLAP_StateConverter* const converter = findConverter(index);
        return converter ? &converter->descriptor() : nullptr;
    },
    [](const Clap::StateConverterFactory*, const char* id) -> Clap::StateConverter* {
        AM_CLAP_StateConverter* converter = nullptr;
        for (uint32_t i = 0; id && (converter = findConverter(i)) != nullptr; ++i) {
            if (std::string_view(converter->descriptor().id) == id)
                return &converter->record();
        }
        return nullptr;
    }};

constexpr Clap::PresetDiscoveryFactory presetDiscoveryFactory{
    [](const Clap::PresetDiscoveryFactory*) {
        return static_cast<uint32_t>(library.editions.size());
    },
    [](const Clap::PresetDiscoveryFactory*,
       uint32_t index) -> const Clap::PresetProviderDescriptor* {
        const OfferedEdition* const edition = library.find(index);
        return edition ? &edition->presetDiscovery.descriptor() : nullptr;
    },
    [](const Clap::PresetDiscoveryFactory*, const Clap::PresetIndexer* indexer,
       const char* providerId) -> const Clap::PresetProvider* {
        for (const auto& edition : library.editions) {
            if (indexer && providerId && edition->id == providerId)
                return AM_guardHostCall(
                    [&] { return edition->presetDiscovery.createProvider(*indexer); });
        }
        return nullptr;
    }};

// ---- the entry ---------------------------------------------------------------------------------

bool init(const char* libraryPath) {
    const std::lock_guard guard(library.lock);
    if (library.editions.empty()) {
        std::vector<std::unique_ptr<OfferedEdition>> editions;
        for (size_t i = 0; i < countPluginDefinitions(); ++i)
            editions.push_back(std::make_unique<OfferedEdition>(*getPluginDefinition(i)));
        library.path = libraryPath ? libraryPath : "";
        library.editions = std::move(editions);
    }
    if (library.editions.empty())
        return false;
    ++library.numInits;
    return true;
}

void deinit() {
    const std::lock_guard guard(library.lock);
    if (library.numInits > 0 && --library.numInits == 0)
        library.editions.clear();
}

const void* getFactory(const char* id) {
    constexpr std::pair<std::string_view, const void*> factories[] = {
        {Clap::pluginFactoryId, &pluginFactory},
        {Clap::stateConverterFactoryId, &stateConverterFactory},
        {Clap::factoryInfoAsVst3Id, &factoryInfoAsVst3},
        {Clap::pluginAsVst3Id, &pluginAsVst3},
        {Clap::presetDiscoveryFactoryId, &presetDiscoveryFactory},
        {Clap::presetDiscoveryFactoryDraftId, &presetDiscoveryFactory},
    };
    for (const auto& [name, factory] : factories) {
        if (id && name == id)
            return factory;
    }
    return nullptr;
}

}  // namespace

extern "C" __attribute__((visibility("default"))) const Clap::Entry clap_entry{
    Clap::currentVersion,
    [](const char* libraryPath) { return AM_guardHostCall([=] { return init(libraryPath); }); },
    [] { AM_guardHostCall(deinit); }, getFactory};
