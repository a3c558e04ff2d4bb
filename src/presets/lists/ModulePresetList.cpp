// A list's life, what it says about itself, and its preferences.
#include "presets/lists/ModulePresetList.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "presets/lists/AM_PresetManager.h"

#include <charconv>

ModulePresetList::ModulePresetList(AM_ViewMan& viewMan, const PresetListRequest& request)
    : viewMan_(viewMan),
      request_(request),
      folderName_(modulePresetFolderName(request.moduleName)),
      shortTypeName_(AM_Parser::modulePresetTypeName(request.typeName)),
      prompts_(viewMan),
      preferences_(viewMan,
                   [this](const PreferenceDescriptor& changed) {
                       notices_.tags |= changed.key == AM_Presets::Preferences::showJunk.key;
                       notices_.look = true;
                   }),
      root_(std::make_unique<PresetVirtualFolder>(*this, DbPath::root().text(),
                                                  PresetFolder::Look())) {
    root_->setExpanded(true);
    viewMan_.addTimerClient(*this);
}

ModulePresetList::~ModulePresetList() {
    viewMan_.removeTimerClient(*this);
    setDatabase(nullptr);
}

ModulePresetList* ModulePresetList::find(AM_ViewMan& viewMan, std::string_view moduleName) {
    return dynamic_cast<ModulePresetList*>(viewMan.getViewInterface().findModule(moduleName));
}

ProductNames ModulePresetList::getProductNames() const {
    const ProcessDescription& description = viewMan_.getProcessDescription();
    return {description.makerName, description.productName, description.subProductName};
}

AM_Clipboard::ListIdentity ModulePresetList::getIdentity() const {
    using AM_Clipboard::Type;
    const Type type = isMainList()                          ? Type::patch
                      : getKind() == PresetListKind::tuning ? Type::tuning
                                                            : Type::modulePreset;
    const ProductNames names = getProductNames();
    return {type, names.product, names.subProduct, shortTypeName_,
            isMainList() ? getSubTypes(type, false) : std::vector{type}};
}

std::vector<AM_Clipboard::Type> ModulePresetList::getAcceptedClipboardQuery() const {
    return getIdentity().acceptedTypes;
}

bool ModulePresetList::isShowJunk() const {
    return preferences_.get(AM_Presets::Preferences::showJunk);
}

void ModulePresetList::setShowJunk(bool show) {
    preferences_.set(AM_Presets::Preferences::showJunk, show);
    catchUp();
}

void ModulePresetList::setShowEmptyFolders(bool show) {
    preferences_.set(AM_Presets::Preferences::showEmptyFolders, show);
}

bool ModulePresetList::isTagInspectorShown() const {
    const Database* database = getDatabase(Access::read);
    return (!database || database->tagDescription().groups.size() > 1) &&
           preferences_.get(AM_Presets::Preferences::showTagInspector);
}

void ModulePresetList::toggleTagInspector() {
    preferences_.set(AM_Presets::Preferences::showTagInspector, !isTagInspectorShown());
    post(AM_Message_TagInspectorToggled, getModuleName());
}

int ModulePresetList::getFolderExpansionLevel() const {
    constexpr int allLevels = 999;
    const PreferenceDescriptor& preference = AM_Presets::Preferences::folderExpansionLevel;
    const char* stored = viewMan_.getPreference(preference.section, preference.key, preference.id);
    const std::string_view text = stored ? stored : preference.defaultValue;
    int level = AM_ViewNames::positionOf(preference.choices, text);
    if (const char* end = text.data() + text.size();
        level < 0 && std::from_chars(text.data(), end, level).ptr != end)
        return -1;
    return level < std::ssize(preference.choices) - 1 ? level : allLevels;
}

AM_Presets::ScanOptions ModulePresetList::scanOptions() const {
    return {.verbose = preferences_.get(AM_Presets::Preferences::profilePresetScan),
            .throttle = preferences_.get(AM_Presets::Preferences::slowPresetScan)};
}

AM_Presets::Database* ModulePresetList::getDatabase(Access access) const {
    const bool isAllowed =
        access == Access::any || (access == Access::read ? canRead() : canWrite());
    return isAllowed ? database_.get() : nullptr;
}

void ModulePresetList::setDatabase(std::shared_ptr<Database> database) {
    counts_.cancel();
    rows_.stopListing();
    listedActions_.clear();
    if (database_)
        database_->removeDelegate(*this);
    database_ = std::move(database);
    if (!database_)
        return;
    database_->addDelegate(*this);
    onDatabaseStateChanged(database_.get(), database_->state(), false);
    notices_.tree = notices_.searches = true;
}

const AM_Tags::Description* ModulePresetList::getTagDescription() const {
    return database_ ? &database_->tagDescription() : nullptr;
}

AM_View_Interface& ModulePresetList::viewInterface() const {
    return viewMan_.getViewInterface();
}

void ModulePresetList::post(uint32_t message, void* data, uint32_t value) {
    if (AM_ViewControl* root = viewMan_.getRootControl())
        root->sendMessage(0, message, value, data);
}

void ModulePresetList::post(uint32_t message, std::string text, uint32_t value) {
    post(message, static_cast<void*>(text.data()), value);
}

std::string ModulePresetList::getCoreText(std::string_view parameter) const {
    const ParamInfo* info = viewInterface().findParameterByName("PCore", parameter);
    return info ? viewInterface().getStringParameter(static_cast<int>(info->ParamID)) : "";
}

void ModulePresetList::setCoreText(std::string_view parameter, std::string_view text) {
    if (const ParamInfo* info = viewInterface().findParameterByName("PCore", parameter))
        viewInterface().setStringParameter(*info, text);
}
