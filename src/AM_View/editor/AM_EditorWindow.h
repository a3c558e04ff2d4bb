// The editor's window inside the host's: turns its events into calls on the GUI manager.
#pragma once

#include "AM_View/editor/AM_EditorDrags.h"
#include "Platform/AM_Window.h"

class AM_ViewMan;

// Input handlers run through the manager's AM_Modal, so that they may wait for a menu or a dialog.
// Ticks come at the monitor's rate and never wait.
class AM_EditorWindow : public AM_WindowClient {
public:
    // Display and manager outlive it. Throws std::runtime_error when the parent is no window.
    AM_EditorWindow(int width, int height, AM_Display& display, AM_NativeWindow parent,
                    AM_ViewMan& viewMan);
    // Cancels what the user is in the middle of: menus, dialogs, a drag of items.
    ~AM_EditorWindow() override;

    AM_Window& getWindow() { return *window_; }

    bool pressed(vec2 point, unsigned modifiers) override;
    bool moved(vec2 point, bool buttonDown) override;
    void released(vec2 point) override;
    void wheel(vec2 point, unsigned modifiers, int step) override;
    bool key(char32_t code, unsigned modifiers) override;
    void exposed() override;
    void focusChanged(bool hasFocus) override;
    void pointerLeft() override;

private:
    void tick();
    void followSharedPresets();
    bool isLibraryReplaced() const;
    void catchUpWithPointer();

    AM_Display& display_;
    AM_ViewMan& viewMan_;
    std::unique_ptr<AM_Window> window_;
    AM_EditorDrags drags_;
    const int tickMilliseconds_;
    std::int64_t lastTickTime_;
    std::optional<std::int64_t> nextLookAtPresets_;
    bool wasModal_ = false;
    std::unique_ptr<AM_Timer> timer_;
};
