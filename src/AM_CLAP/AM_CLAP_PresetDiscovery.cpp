/*
 * Lets a host index preset files on disk: a provider declares the file type and the preset folders
 * in init, then reads one file for each getMetadata call. The host sees only a record of function
 * pointers, whose data pointer leads back to the provider object. While a file is parsed, the
 * delegate sends creators and features on at once but holds back description and usage, which
 * getMetadata sends as one text after parsing. A provider lives until the host calls destroy in
 * its record; the definition, the descriptor and the indexer have to outlive it.
 */
#include "AM_CLAP/AM_CLAP_PresetDiscovery.h"

#include "AM_Files/AM_DataFolder.h"
#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AudioModulesFrame/basics/HostGuard.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"
#include "AudioModulesFrame/formats/AM_Parser.h"
#include "AudioModulesFrame/hosts/AM_PluginIdentifiers.h"
#include "Platform/AM_Platform.h"
#include "Projects/Vantor/common/ProductRecords.h"
#include "presets/basics/PresetFileKind.h"

#include <filesystem>
#include <set>

namespace {

// Hands what a preset says about itself to the host.
class AM_CLAP_PresetDiscovery_ParserDelegate : public AM_Parser::Delegate {
public:
    explicit AM_CLAP_PresetDiscovery_ParserDelegate(const Clap::PresetReceiver& receiver)
        : receiver_(receiver) {}

    // Level 0 becomes "junk", level 3 "favorite-3".
    void setFavourites(uint32_t level) override {
        addFeature(level == 0 ? "junk" : "favorite-" + std::to_string(level));
    }
    void addValue(Text key, Text category, Text value, std::optional<Text>,
                  AM_Parser::MetaEncoding encoding) override {
        // Text is converted to UTF-8 before its escapes are resolved. The encoding crosses over by
        // number, so MetaEncoding and CodePage have to agree in their values.
        const auto decode = [encoding](Text part) {
            return AM_STD::unescapeString(
                AM_STD::convertToUTF8(part, static_cast<AM_STD::CodePage>(encoding)));
        };
        const std::string text = decode(value);
        if (!category.empty())
            addFeature(decode(category));  // "Bass" of "Bass:Analogue"
        // Keys are compared undecoded. Usage and Description only store their text, so a repeated
        // one replaces the earlier; creators go out each time.
        if (key == "Author")
            receiver_.addCreator(&receiver_, text.c_str());
        else if (key == "Usage")
            usage_ = text;
        else if (key == "Description")
            description_ = text;
        else if (key == "Categories" || key == "Character" || key == "Features" || key == "Bank")
            addFeature(text);
        else
            AM_STD::traceFormat("PresetDiscover, unexpected category: {}, subcategory: {}, tag: {}",
                                key, category, value);
    }

    void beginKey(Text) override {}
    void setCategory(Text, Text, std::optional<Text>) override {}
    bool end() override { return false; }
    bool eachTagOwnCategory() override { return false; }
    bool requiresHeader() override { return true; }
    void setDisplaysGroups(bool) override {}

    // Complete only after parseMeta has returned. The line break appears only between two texts,
    // so a lone one gets no blank line.
    std::string getDescription() const {
        const char* const separator = description_.empty() || usage_.empty() ? "" : "\n";
        return description_ + separator + usage_;
    }

private:
    // Tells the host each feature once per preset: "Bass:Analogue" and "Bass:Deep" would otherwise
    // both send "Bass".
    void addFeature(const std::string& feature) {
        if (features_.insert(feature).second)
            receiver_.addFeature(&receiver_, feature.c_str());
    }

    const Clap::PresetReceiver& receiver_;
    std::set<std::string> features_;
    std::string description_;
    std::string usage_;
};

class AM_CLAP_PresetDiscoveryProvider {
public:
    // The record keeps this object's address as its data, so the object must stay where it was
    // made. Lambdas without captures turn into the plain function pointers that the record needs.
    AM_CLAP_PresetDiscoveryProvider(const PluginDefinition& definition,
                                    const Clap::PresetProviderDescriptor& descriptor,
                                    const Clap::PresetIndexer& indexer)
        : definition_(definition),
          indexer_(indexer),
          record_{&descriptor,
                  this,
                  [](const Clap::PresetProvider* self) {
                      return AM_guardHostCall([=] { return from(self).init(); });
                  },
                  [](const Clap::PresetProvider* self) { delete &from(self); },
                  [](const Clap::PresetProvider* self, uint32_t kind, const char* location,
                     const Clap::PresetReceiver* receiver) {
                      return AM_guardHostCall(
                          [=] { return from(self).getMetadata(kind, location, receiver); });
                  },
                  [](const Clap::PresetProvider*, const char*) -> const void* { return nullptr; }} {
    }

    const Clap::PresetProvider& record() const { return record_; }

private:
    static AM_CLAP_PresetDiscoveryProvider& from(const Clap::PresetProvider* provider) {
        return *static_cast<AM_CLAP_PresetDiscoveryProvider*>(provider->data);
    }

    bool init() const {
        constexpr Clap::PresetFileType fileType{"Tolvane preset", "Tolvane preset file", "qpf"};
        indexer_.declareFileType(&indexer_, &fileType);
        // The user folder is asked for with create, the factory folder with mustExist. One that
        // isn't found goes undeclared, and init still succeeds.
        declareFolder(FolderDomain::user, CreationMode::create, Clap::UserContent, " User Presets");
        declareFolder(FolderDomain::common, CreationMode::mustExist, Clap::FactoryContent,
                      " Factory Presets");
        return true;
    }

    void declareFolder(FolderDomain domain, CreationMode mode, uint32_t flags,
                       const char* ending) const {
        const auto folder = SFindDirectory(FolderKind::presets, domain, definition_.vendor,
                                           productName, definition_.name, mode);
        if (!folder)
            return;
        // Kept in a local so that the pointer in location stays valid during the call.
        const std::string name = definition_.name + ending;
        const Clap::PresetLocation location{flags, name.c_str(), Clap::LocationFile,
                                            folder->c_str()};
        indexer_.declareLocation(&indexer_, &location);
    }

    bool getMetadata(uint32_t kind, const char* location,
                     const Clap::PresetReceiver* receiver) const {
        if (kind != Clap::LocationFile || !location || !receiver)
            return false;
        const std::filesystem::path file(location);
        if (!AM_Presets::isListedFileName(file))
            return true;  // such as the sound with which instances start: no preset to choose
        // Has to stay open until parseMeta is done, as the parser reads its text.
        const AM_FileView::Buffer preset = AM_FileView::FileMap::open(file);
        if (!preset) {
            AM_Platform::writeDebugOutput("Could not open: " + file.string() + "\n");
            return false;
        }
        // The file is treated as one preset, hence no load key. Its name is the file's without the
        // ending: "Dark Pad" for "Dark Pad.qpf". When the host returns false, it wants no further
        // calls for this preset.
        if (!receiver->beginPreset(receiver, file.stem().c_str(), nullptr))
            return false;
        AM_CLAP_PresetDiscovery_ParserDelegate delegate(*receiver);
        AM_Parser::parseMeta(preset.text(), delegate);
        const Clap::UniversalPluginId plugin{"clap", record_.descriptor->id};
        receiver->addPluginId(receiver, &plugin);
        receiver->addFeature(receiver, definition_.isEffect ? "audio-effect" : "instrument");
        const std::string description = delegate.getDescription();
        if (!description.empty())
            receiver->setDescription(receiver, description.c_str());
        return true;
    }

    const PluginDefinition& definition_;
    const Clap::PresetIndexer& indexer_;
    const Clap::PresetProvider record_;
};

}  // namespace

// descriptor_ points into id_, which must therefore be declared before it; a copied descriptor
// would still point into the first object's string.
AM_CLAP_PresetDiscovery::AM_CLAP_PresetDiscovery(const PluginDefinition& definition)
    : definition_(definition),
      id_(AM_getClapId(definition)),
      descriptor_{Clap::currentVersion, id_.c_str(), definition.name.c_str(),
                  definition.vendor.c_str()} {}

const Clap::PresetProvider* AM_CLAP_PresetDiscovery::createProvider(
    const Clap::PresetIndexer& indexer) const {
    // Ownership passes to the host: nothing here keeps the pointer, and only destroy in the record
    // deletes the object.
    return &(new AM_CLAP_PresetDiscoveryProvider(definition_, descriptor_, indexer))->record();
}
