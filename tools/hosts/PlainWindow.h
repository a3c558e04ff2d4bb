// A window on the desktop that holds nothing but a plug-in's editor.
#pragma once

#include "Platform/AM_EventLoop.h"
#include "Platform/AM_Window.h"
#include "hosts/EditorNews.h"

#include <memory>
#include <string>

// For the host's main thread.
class PlainWindow : private AM_WindowClient {
public:
    // Throws std::runtime_error with the reason when there is no display.
    explicit PlainWindow(const std::string& title);

    uintptr_t handle() const { return window_->nativeHandle(); }
    void resize(WindowSize size) { window_->resize(size.width, size.height); }
    // Waits so long for what the desktop has to say; false once the user has closed the window.
    bool idle(int milliseconds);

private:
    bool pressed(vec2, unsigned) override { return false; }
    bool moved(vec2, bool) override { return false; }
    void released(vec2) override {}
    void wheel(vec2, unsigned, int) override {}
    bool key(char32_t, unsigned) override { return false; }
    void exposed() override {}
    void focusChanged(bool) override {}
    void closeRequested() override { isClosed_ = true; }

    AM_EventLoop loop_;
    std::unique_ptr<AM_Display> display_;
    std::unique_ptr<AM_Window> window_;
    bool isClosed_ = false;
};
