// The editor's pixels, its double clicks and drags, and the upper floors that join its core.
#include "AM_View/editor/AM_AGG_ViewMan.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/editor/AM_ControlTypes.h"
#include "Platform/AM_Input.h"
#include "presets/lists/AM_PresetManager.h"
#include "presets/lists/ModulePresetList.h"
#include "soundsets/archives/AM_ArchiveReceiver.h"

namespace {

// A press becomes a drag of items once it has lasted so long and gone so far.
constexpr int64_t dragDelay = 250'000'000;  // nanoseconds
constexpr float dragDistance = 10.0f;

}  // namespace

AM_AGG_ViewMan::~AM_AGG_ViewMan() {
    AM_STD::trace("AM_AGG_ViewMan::~AM_AGG_ViewMan()");
    AM_ViewMan::beforeDelete();
}

void AM_AGG_ViewMan::initialize(AM_Rect& editorRect) {
    // First, because controls measure their texts while they are built.
    if (const std::optional<path> fonts = getPath(AM_PathKind::fonts))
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

bool AM_AGG_ViewMan::handleMouseDown(vec2 point, unsigned modifiers) {
    const Press press{point, getTime(), (modifiers & AM_Modifier::secondary) != 0};
    if (lastPress_ && lastPress_->point == point && !lastPress_->isSecondary &&
        !press.isSecondary && press.time - lastPress_->time <= doubleClickTime) {
        handleDoubleClick(point, modifiers);
        return isTracking();  // a control may take it as one more press
    }
    lastPress_ = press;
    return AM_ViewMan::handleMouseDown(point, modifiers);
}

bool AM_AGG_ViewMan::handleMouseDrag(vec2 point) {
    AM_ViewMan::handleMouseDrag(point);
    return getDragCore().state == AM_DragDrop::SessionCore::State::pending && isTracking() &&
           hasLeftPress(point);
}

bool AM_AGG_ViewMan::hasLeftPress(vec2 point) const {
    if (!lastPress_)
        return false;
    const vec2 now = windowToView(point);
    const vec2 way = now - windowToView(lastPress_->point);
    return !getRootControl()->getBounds().contains(now) ||
           (getTime() - lastPress_->time >= dragDelay &&
            std::abs(way.x) + std::abs(way.y) >= dragDistance);
}

void AM_AGG_ViewMan::handleMouseUp(vec2 point) {
    AM_ViewMan::handleMouseUp(point);
    if (getDragCore().state == AM_DragDrop::SessionCore::State::pending)
        getDragCore().reset();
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
