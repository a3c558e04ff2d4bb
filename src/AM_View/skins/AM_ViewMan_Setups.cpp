// Loads the scripts of skins and themes into the tree of controls.
#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AM_View/manager/ScopedFlag.h"

namespace {

constexpr std::string_view noResourcesText = "Installation Issue: No GUI resources";
constexpr std::string_view parentPlaceholder = "*placeholder*";
constexpr float largestEditorSide = 4096.0f;

// Nothing for a text that has no place for the name.
std::optional<std::string> fillInParent(std::string_view text, std::string_view parentName) {
    if (text.find(parentPlaceholder) == text.npos) {
        AM_STD::trace("'*placeholder*' not found but parent set in loadSetup!");
        return std::nullopt;
    }
    std::string filled;
    for (size_t place; (place = text.find(parentPlaceholder)) != text.npos;) {
        filled.append(text.substr(0, place)).append(parentName);
        text.remove_prefix(place + parentPlaceholder.size());
    }
    return filled.append(text);
}

// A script may give any number, also one that is none.
float limitEditorSide(float side) {
    return side >= 1.0f ? std::min(side, largestEditorSide) : 1.0f;
}

// Moves the skin into the editor's corner and gives the editor the skin's size.
void fitEditorToSkin(AM_ViewControl& editorRoot, AM_RootView& rootView) {
    if (!rootView.getFirstControl())
        return;
    AM_Rect extent = rootView.getFirstControl()->getBounds();
    for (const AM_ViewControl& control : rootView.subControls())
        extent = extent.united(control.getExtent());
    for (AM_ViewControl& control : rootView.subControls())
        control.moveBy(editorRoot.getBounds().position() - extent.position());
    const vec2 size{limitEditorSide(extent.width), limitEditorSide(extent.height)};
    editorRoot.setSize(size);
    rootView.setSize(size);
}

int countSkinControls(const AM_ViewMan& viewMan) {
    int count = 0;
    forEachViewControl(viewMan.getRootControl(), [&](AM_ViewControl&) { ++count; });
    return count;
}

}  // namespace

void AM_ViewMan::Skins::load(AM_ViewMan& viewMan, const std::optional<path>& script) {
    const ScopedFlag loading(viewMan.skins_->absolutelyNoDrawing, true);
    viewMan.resetViewTree();
    if (script)
        viewMan.loadSetup(*script, viewMan.isEditorReady());
    if (viewMan.isEditorReady())
        return;
    if (!viewMan.getRootView()->getFirstControl())
        viewMan.showMissingResources(noResourcesText);

    AM_ViewControl& editorRoot = *viewMan.registry_->editorRoot;
    fitEditorToSkin(editorRoot, *viewMan.getRootView());
    editorRoot.setVisibleWithSiblings(true);
    forEachViewControl(&editorRoot, [](AM_ViewControl& control) {
        control.setStateBits(ControlState::editMode, false);
    });
}

void AM_ViewMan::Skins::announce(AM_ViewMan& viewMan, uint32_t typeMask) {
    AM_ViewControl& editorRoot = *viewMan.registry_->editorRoot;
    std::vector<const PreferenceDescriptor*> descriptors;
    editorRoot.registerPreferences(descriptors);
    uint32_t instanceNumber = viewMan.getUIInstanceNumber();
    editorRoot.sendMessage(typeMask, AM_Message_ViewInitialized, 0, &instanceNumber);
    viewMan.updateUndoButtons();
    viewMan.scheduleModulatorActivityUpdate(true);
}

void AM_ViewMan::loadTheme(int position) {
    const AM_Theme* theme = getTheme(position);
    if (!theme || !registry_->editorRoot)
        return;
    skinState_ = theme->number;
    const std::optional<path> scripts = getPath(AM_PathKind::scripts);
    if (theme->number == 0 && scripts)
        setPath(AM_PathKind::mainSetup, *scripts / theme->path);
    Skins::load(*this, theme->number == 0 ? getPath(AM_PathKind::mainSetup) : theme->path);
    editMode_ = editorReady_;  // as the new controls are
    Skins::announce(*this, AM_TYPE_ViewControl);
    AM_STD::trace("done loading '%s'\n", getPath(AM_PathKind::mainSetup).value_or(path()));
    presetNameChanged();
    setScale(scale_);
}

void AM_ViewMan::loadSkin(const path& fileName) {
    AM_STD::trace("filename %s", fileName);
    path script = fileName;
    if (fileName == "default")
        skinState_ = findCurrentSkin(script);
    // A theme's path is absolute, and so stays as it is.
    const std::optional<path> scripts = getPath(AM_PathKind::scripts);
    loadSetup(scripts ? *scripts / script : path(), editorReady_);
}

void AM_ViewMan::loadMainSetup() {
    if (const std::optional<path> script = getPath(AM_PathKind::mainSetup)) {
        loadSetup(*script, true);
        return;
    }
    AM_STD::trace("ERROR(AM_ViewMan::loadSetup): view setup path invalid.");
    showMissingResources(noResourcesText);
}

void AM_ViewMan::loadSetup(const path& script, bool editable,
                           std::optional<std::string_view> parentName) {
    Skins& skins = skins_.get();
    const path name = script.lexically_normal();
    if (std::ranges::find(skins.openScripts, name) != skins.openScripts.end()) {
        AM_STD::trace("ERROR(AM_ViewMan::loadSetup): %s includes itself.", script);
        return;
    }
    AM_STD::trace("LOADING %s", script);
    if (skins.openScripts.empty())
        skins.numSetupControls = 0;
    const bool isLatestSetup = !parentName && skins.numSetupControls == 0;
    if (isLatestSetup)
        skins.setupPath = script;
    const auto file = AM_FileView::FileMap::open(script);
    if (file.size() == 0) {
        AM_STD::trace("ALERT Installation Issue: No GUI resources");
        if (!isShowingMissingResources())
            showMissingResources(noResourcesText);
        return;
    }
    if (isLatestSetup)
        skins.themeFilePath = script;

    const int numBefore = countSkinControls(*this);
    skins.openScripts.push_back(name);
    try {
        injectText(file.text(), editable, parentName);
    } catch (const std::exception& error) {
        AM_STD::trace("ERROR(AM_ViewMan::loadSetup): %s - %s", script, error.what());
    }
    skins.openScripts.pop_back();

    // The skin's own file is the innermost one that has built all of it, not a part that it
    // includes.
    const int numBuilt = countSkinControls(*this) - numBefore;
    if (!parentName && numBuilt > skins.numSetupControls) {
        skins.numSetupControls = numBuilt;
        skins.setupPath = skins.themeFilePath = script;
    }
    if (AM_RootView* root = getRootView())
        root->setVisibleForLayer(true);
}

void AM_ViewMan::injectSetup(bool editable, std::optional<std::string_view> parentName) {
    if (const std::optional<path> script = getPath(AM_PathKind::inject))
        loadSetup(*script, editable, parentName);
    else
        AM_STD::trace("ERROR(AM_ViewMan::injectSetup): could not load inject file.");
}

void AM_ViewMan::injectText(std::string_view text, bool editable,
                            std::optional<std::string_view> parentName) {
    if (!parentName)
        runScript(text, editable);
    else if (const std::optional<std::string> filled = fillInParent(text, *parentName))
        runScript(*filled, editable);
}

void AM_ViewMan::resetViewTree() {
    AM_ViewControl* const editorRoot = registry_->editorRoot;
    if (!editorRoot)
        return;
    cancelTextInput();
    cancelMouseGestures();
    pointer_->forgetHover();
    pointer_->active.reset();
    setCursor(nullptr);
    flushUndoHistory();
    if (AM_RootView* old = getRootView())
        old->detach();
    painter_->overlayHolds = 0;
    setShowKeyFocus(true);
    for (AM_ViewInfoLine& line : displays_->lines)
        line.setSource({});

    const vec2 size = editorRoot->getBounds().size();
    auto root = std::make_unique<AM_RootView>(*this, AM_Rect{0.0f, 0.0f, size.x, size.y});
    registry_->rootView = root.get();
    editorRoot->addSubControl(std::move(root)).moveToFront();
}

const std::filesystem::path& AM_ViewMan::getSetupPath() const {
    return skins_->setupPath;
}

const std::filesystem::path& AM_ViewMan::getThemeFilePath() const {
    return skins_->themeFilePath;
}
