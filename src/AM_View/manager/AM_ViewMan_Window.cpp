// The editor in its window: size, scale and cursors.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_CursorProtocol.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_ViewCursor.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "Platform/AM_Window.h"

#include <utility>

struct AM_ViewMan::Cursors {
    void show(AM_Window* window) const {
        if (window && current)
            current->applyTo(*window);
        else if (window)
            window->setCursor(AM_CursorShape::arrow);
    }

    std::map<std::string, std::unique_ptr<AM_ViewCursor>, std::less<>> byName;
    AM_ViewCursor* current = nullptr;
};

void AM_ViewMan::attachWindow(AM_Display* display, AM_Window* window) {
    attachPrompts(display);
    display_ = display;
    window_ = window;
    transfers_->clipboard.setSystemClipboard(display ? &display->clipboard() : nullptr);
}

std::optional<vec2> AM_ViewMan::getScreenSize() const {
    const std::optional<AM_PixelRect> area = window_ ? window_->workArea() : std::nullopt;
    return area ? std::optional(area->toRect().size()) : std::nullopt;
}

void AM_ViewMan::setScale(float scale) {
    if (!rootControl_ || !(scale > 0.0f))
        return;
    if (scale != scale_)
        commitTextInput();
    scale_ = scale;
    const vec2 size = getSizeInPixels();
    getContext()->setScaleAndSize(scale, size.x, size.y);
    viewInterface_.requestResize(size.x, size.y);
    sendMessage(0, AM_Message_SizeChanged, 0, nullptr);
    redrawAll();
}

vec2 AM_ViewMan::getSizeInPixels() const {
    // 90 % of 1200 are 1080 pixels, although the float product lies just below.
    constexpr float roundingError = 0.01f;
    const vec2 size = rootControl_ ? rootControl_->getBounds().size() * scale_ : vec2{};
    return {std::floor(size.x + roundingError), std::floor(size.y + roundingError)};
}

void AM_ViewMan::setViewOrigin(vec2 origin) {
    viewOrigin_ = rootControl_ ? origin - rootControl_->getBounds().position() : origin;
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

AM_ViewControl* AM_ViewMan::getModalBlockerPane() {
    constexpr std::string_view name = "ModalMessageBlockerPane";
    constexpr int level = 40;
    if (AM_ViewControl* pane = findControl(name))
        return pane;
    if (!rootControl_ || !rootControl_->getFirstControl())
        return nullptr;
    auto pane = createControlOfType("Pane", rootControl_->getFirstControl()->getBounds());
    if (!pane)
        return nullptr;
    pane->setStateFlags(false, true);
    pane->setEditMode(false);
    pane->setProperty("hideOnInit", 0, "YES");
    pane->setColour(findColour("trans black"), 0);
    pane->setLevel(level);
    pane->setName(name);
    AM_ViewControl& added = rootControl_->addSubControl(std::move(pane));
    added.setVisibleForLayer(false);
    return &added;
}

bool AM_ViewMan::insertCursor(std::unique_ptr<AM_ViewCursor>&& cursor) {
    std::string name(cursor->getName());
    return cursors_->byName.try_emplace(std::move(name), std::move(cursor)).second;
}

void AM_ViewMan::replaceCursor(std::unique_ptr<AM_ViewCursor> cursor) {
    std::unique_ptr<AM_ViewCursor>& place = cursors_->byName[std::string(cursor->getName())];
    if (place && place.get() == cursors_->current)
        setCursor(cursor.get());
    place = std::move(cursor);
}

AM_ViewCursor* AM_ViewMan::getCursor(std::string_view name) const {
    const auto found = cursors_->byName.find(name);
    if (found != cursors_->byName.end())
        return found->second.get();
    if (name != defaultCursorName())
        AM_STD::trace("ERROR(getCursor(%s): cursor not found.", name);
    return nullptr;
}

std::vector<AM_ViewCursor*> AM_ViewMan::getCursors() const {
    std::vector<AM_ViewCursor*> cursors;
    for (const auto& [name, cursor] : cursors_->byName)
        cursors.push_back(cursor.get());
    return cursors;
}

AM_ViewCursor* AM_ViewMan::setCursor(AM_ViewCursor* cursor) {
    if (cursor && (cursor->getName() == defaultCursorName() || cursor->getName() == "Arrow"))
        cursor = nullptr;
    AM_ViewCursor* const previous = std::exchange(cursors_->current, cursor);
    if (cursor != previous)
        cursors_->show(window_);
    return previous;
}

AM_ViewCursor* AM_ViewMan::getCurrentCursor() const {
    return cursors_->current;
}
