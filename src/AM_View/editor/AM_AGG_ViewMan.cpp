// The editor's pixels, and the upper floors that join its core.
#include "AM_View/editor/AM_AGG_ViewMan.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/editor/AM_ControlTypes.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "presets/lists/AM_PresetManager.h"
#include "presets/lists/ModulePresetList.h"
#include "soundsets/archives/AM_ArchiveReceiver.h"

AM_AGG_ViewMan::~AM_AGG_ViewMan() {
    AM_STD::trace("AM_AGG_ViewMan::~AM_AGG_ViewMan()");
    AM_ViewMan::beforeDelete();
}

void AM_AGG_ViewMan::initialize(AM_Rect& editorRect) {
    // First, because controls measure their texts while they are built.
    if (const std::optional<path> fonts = paths().getPath(AM_PathKind::fonts))
        AM_AGG_Context::setFontFolder(*fonts);
    AM_ViewMan::initialize(editorRect);
    context_.resizePixmap(editorRect);
}

void AM_AGG_ViewMan::attachWindow(AM_Display* display, AM_Window* window) {
    AM_ViewMan::attachWindow(display, window);
    context_.setWindow(window);
}

std::unique_ptr<AM_Context> AM_AGG_ViewMan::createContext(const AM_Rect& size) {
    return std::make_unique<AM_AGG_Context>(AM_PixelRect::truncate(size.width),
                                            AM_PixelRect::truncate(size.height));
}

std::span<const AM_ControlTableRow> AM_AGG_ViewMan::getBuiltInControlTypes() const {
    return builtInControlTypes();
}

std::unique_ptr<iPresetList> AM_AGG_ViewMan::createPresetList(const PresetListRequest& request) {
    return getPresetManager().createPresetList(*this, request);
}

void AM_AGG_ViewMan::collectBrowserPreferences(std::vector<const PreferenceDescriptor*>& list) {
    getPresetBrowserPreferences(list);
}

std::unique_ptr<iArchiveReceiver> AM_AGG_ViewMan::createArchiveReceiver(
    AM_DragDrop::Session& drag) {
    if (!AM_ArchiveReceiver::canReceive(drag))
        return nullptr;
    auto receiver = std::make_unique<AM_ArchiveReceiver>(*this);
    receiver->dragOver(drag);
    return receiver;
}
