// The editor in its window: size and scale.
#include "AM_View/core/AM_ControlMessages.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Window.h"

namespace {

// The largest of the sizes that users can choose; what the instance has chosen stays stored.
float findFittingScale(const AM_ViewMan& viewMan) {
    int size = std::size(AM_EditorPreferences::sizeNames) - 1;
    while (size > 0 && !viewMan.fitsScreen(AM_EditorPreferences::scaleOfSize(size)))
        --size;
    return std::min(AM_EditorPreferences::scaleOfSize(size), viewMan.getScale());
}

}  // namespace

void AM_ViewMan::attachWindow(AM_Display* display, AM_Window* window) {
    if (!window && midiLearn().getLearnController())
        midiLearn().midiLearnStop();  // or it would take a controller that the user plays later
    prompts().attachPrompts(display);
    window_ = window;
    transfers().setSystemClipboard(display ? &display->clipboard() : nullptr);
    // Later, since many a host can't resize the editor while it puts it into its window.
    if (window && !fitsScreen(scale_))
        tasks().defer([this] { setScale(findFittingScale(*this)); });
}

std::optional<vec2> AM_ViewMan::getScreenSize() const {
    const std::optional<AM_PixelRect> area = window_ ? window_->workArea() : std::nullopt;
    return area ? std::optional(area->toRect().size()) : std::nullopt;
}

bool AM_ViewMan::fitsScreen(float scale) const {
    const std::optional<vec2> screen = getScreenSize();
    const AM_ViewControl* root = tree().getRootControl();
    const vec2 size = root ? root->getBounds().size() * scale : vec2{};
    return !screen || (size.x < screen->x && size.y < screen->y);
}

void AM_ViewMan::setScale(float scale) {
    if (!tree().getRootControl() || !(scale > 0.0f))
        return;
    if (scale != scale_)
        textInput().commitTextInput();
    scale_ = scale;
    const vec2 size = getSizeInPixels();
    getContext()->setScaleAndSize(scale, size.x, size.y);
    viewInterface_.requestResize(size.x, size.y);
    sendMessage(0, AM_Message_SizeChanged{});
    painter().redrawAll();
}

vec2 AM_ViewMan::getSizeInPixels() const {
    // 90 % of 1200 are 1080 pixels, although the float product lies just below.
    constexpr float roundingError = 0.01f;
    const AM_ViewControl* root = tree().getRootControl();
    const vec2 size = root ? root->getBounds().size() * scale_ : vec2{};
    return {std::floor(size.x + roundingError), std::floor(size.y + roundingError)};
}

void AM_ViewMan::setViewOrigin(vec2 origin) {
    const AM_ViewControl* root = tree().getRootControl();
    viewOrigin_ = root ? origin - root->getBounds().position() : origin;
    const vec2 inUnits = viewOrigin_ * getInverseScale();
    getContext()->setOrigin(inUnits.x, inUnits.y);
}

vec2 AM_ViewMan::windowToView(vec2 point) const {
    const vec2 exact = (point - viewOrigin_) / scale_;
    return {std::round(exact.x), std::round(exact.y)};
}

AM_Rect AM_ViewMan::viewToWindow(const AM_Rect& rect) const {
    return rect.scaled(scale_).translated(viewOrigin_);
}
