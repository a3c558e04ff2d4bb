// From a new GUI manager to a working editor.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "AM_View/manager/AM_ViewThemes.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

constexpr int normalSize = AM_ViewNames::positionOf(AM_EditorPreferences::sizeNames, "100%");
constexpr int largestSize = std::size(AM_EditorPreferences::sizeNames) - 1;

std::optional<float> readCoreNumber(const AM_View_Interface& interface, std::string_view name) {
    const ParamInfo* info = interface.findParameterByName("PCore", name);
    if (!info)
        return std::nullopt;
    return interface.getParameterValue(info->ParamID);
}

// A position among the sizes: the instance's own where it has chosen one, else the preferred one.
int chooseSize(AM_ViewMan& viewMan) {
    const AM_View_Interface& interface = viewMan.getViewInterface();
    const std::optional<float> ownSize = readCoreNumber(interface, "GScale");
    if (!ownSize) {
        AM_STD::trace("NO GUIScale on init");
        return normalSize;
    }
    if (readCoreNumber(interface, "GScSet").value_or(1.0f) > 0.0f)
        return std::clamp(static_cast<int>(*ownSize) + normalSize, 0, largestSize);

    const PreferenceDescriptor& size = AM_EditorPreferences::defaultSize;
    const char* preferred = viewMan.preferences().getPreference(size.section, size.key, size.id);
    const int position = preferred ? AM_ViewNames::positionOf(size.choices, preferred) : -1;
    return position < 0 ? normalSize : position;
}

void createMainPresetList(AM_View_Interface& interface) {
    if (const ParamInfo* name = interface.findParameterByName("PCore", "GFile")) {
        interface.createPresetList(mainPresetListName, "main", PresetListKind::main,
                                   static_cast<size_t>(name->maxValue));
    }
}

// The GUI editor's own panels start hidden.
void loadEditorTools(AM_ViewMan& viewMan, AM_ViewControl& editorRoot) {
    viewMan.paths().setDefaultPath(AM_PathKind::editorSetup, "EditorSetup.txt");
    const auto script = viewMan.paths().getPath(AM_PathKind::editorSetup);
    std::error_code error;
    if (script && std::filesystem::exists(*script, error))
        viewMan.skins().loadTools(*script);
    editorRoot.setVisibleWithSiblings(true);
    if (AM_ViewControl* panels = editorRoot.getFirstControl())
        panels->setVisibleWithSiblings(false);
}

}  // namespace

void AM_ViewMan::initialize(AM_Rect& editorRect) {
    AM_STD::trace("AM_ViewMan::initialize");
    prompts().initializeLocale();
    isCounted_ = true;
    AM_STD::trace("numInstances %d", ++getInstanceRecord().instanceCount);
    registry().registerBuiltIns();
    options().registerPreferences();
    if (getProductInstanceCount() == 1)
        preferences().loadPreferences();
    createMainPresetList(viewInterface_);
    scale_ = AM_EditorPreferences::scaleOfSize(chooseSize(*this));
    getContext()->setScaleAndSize(scale_, 0.0f, 0.0f);

    if (const std::optional<path> images = paths().getPath(AM_PathKind::images))
        scanPictures(*images, 0);
    else
        AM_STD::trace("ERROR(AM_ViewMan::initialize): image path not set.");
    themes().scanThemes();
    buildEditorRoot(editorRect);
    resources().beginSkins();

    AM_STD::trace("AM_ViewMan::initialize before loadSetup %f", getMillisecondsSinceStart());
    skins().replaceSkin(paths().getPath(AM_PathKind::mainSetup));
    AM_STD::trace("AM_ViewMan::initialize after loadSetup %f", getMillisecondsSinceStart());

    // Again: the user's choices go before the skin's defaults, and now the skins are known.
    if (getProductInstanceCount() == 1)
        preferences().loadPreferences();
    options().registerPreferences();
    skins().announceSkin(0);
    // Later, with a window: the engine may answer by asking the user for its data folder.
    tasks().defer([this] { viewInterface_.sendCom("AudioMan", "COM_VIEW_INITIALIZED"); });
    if (getInstanceCount() == 1)
        clock().requestImages();
    viewInterface_.checkAutomatableParameters();
    editing().setEditMode(editing().isEditorReady());

    const vec2 size = getSizeInPixels();
    editorRect.width = size.x;
    editorRect.height = size.y;
    painter().invalidateRect();
    AM_STD::trace("AM_ViewMan::initialize ended %f", getMillisecondsSinceStart());
}

void AM_ViewMan::buildEditorRoot(AM_Rect bounds) {
    const bool hasTools = description_.guiEditor;
    if (hasTools) {
        bounds.width = std::trunc(readCoreNumber(viewInterface_, "EditorW").value_or(bounds.width));
        bounds.height =
            std::trunc(readCoreNumber(viewInterface_, "EditorH").value_or(bounds.height));
    }
    auto pane = std::make_unique<AM_View_Pane>(*this, bounds);
    pane->setName("editRootControl");
    pane->setState(0);
    pane->setColour(nullptr, AM_View_Pane::backgroundColour);
    AM_ViewControl& editorRoot = *pane.release();
    tree().registerControl(editorRoot, nullptr);

    editing().setEditorReady(hasTools);
    if (hasTools)
        loadEditorTools(*this, editorRoot);
    paths().setDefaultPath(AM_PathKind::preferencesMenu, "PreferencesMenu.txt");
    paths().setDefaultPath(AM_PathKind::inject, "Inject.txt");
    paths().setDefaultPath(AM_PathKind::mainSetup, getProductKey() + ".txt");
}
