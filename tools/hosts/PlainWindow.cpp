#include "hosts/PlainWindow.h"

#include <stdexcept>

PlainWindow::PlainWindow(const std::string& title) {
    constexpr AM_PixelRect firstBounds{40, 40, 1200, 600};
    std::string error = "no window can be made";
    display_ = AM_Display::open(
        loop_, [](const std::function<void()>& entry) { entry(); }, error);
    if (display_)
        window_ = display_->createDialog(firstBounds, title, nullptr, *this);
    if (!window_)
        throw std::runtime_error("can't show the editor: " + error);
    // Waits for the display, so that the window exists when a plug-in asks for it.
    window_->screenBounds();
}

bool PlainWindow::idle(int milliseconds) {
    if (loop_.wait(milliseconds))
        loop_.dispatch();
    return !isClosed_;
}
