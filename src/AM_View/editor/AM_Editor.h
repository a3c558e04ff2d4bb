// One open editor, as a plug-in format holds it: the GUI manager with its skin, and its window.
#pragma once

#include "Platform/AM_Window.h"

#include <memory>

class AM_AGG_ViewMan;
class AM_EditorWindow;
class AM_View_Interface;
class AM_ViewMan;

// Constructed, it has loaded its skin and knows its size; attach() shows it; destroying it closes
// it, also while a menu or a dialog stands open. Every operation takes the AM_EditorScope itself,
// and only the constructor can throw. Sizes are in pixels.
class AM_Editor {
public:
    // The interface and the instance's loop outlive the editor.
    AM_Editor(AM_View_Interface& viewInterface, AM_EventLoop& loop);
    ~AM_Editor();
    AM_Editor(const AM_Editor&) = delete;
    AM_Editor& operator=(const AM_Editor&) = delete;

    // Shows the editor in the host's window, in place of an earlier one, and starts its ticks.
    // False, after a trace line, when there is no display or no such window.
    bool attach(AM_NativeWindow parent);
    // The same on a display of the caller's, which outlives the editor.
    bool attach(AM_Display& display, AM_NativeWindow parent);

    int getWidth() const { return width_; }
    int getHeight() const { return height_; }
    // For the host's resize and for the view interface's requestResize(). Never calls the host.
    void setSize(int width, int height);
    // For hosts that can't be asked to resize: their windows around the editor follow.
    void setSizeWithWrappers(int width, int height);

    // What the host hands on: a key (see AM_Key; false when the editor has no use for it), and a
    // step of the wheel at the pointer.
    bool handleKey(char32_t key, unsigned modifiers);
    void handleWheel(int step);

    // To be used inside an AM_EditorScope.
    AM_ViewMan& getViewMan();

private:
    void closeWindow();
    void resize(int width, int height, void (AM_Window::*method)(int, int));

    AM_View_Interface& viewInterface_;
    AM_EventLoop& loop_;
    int width_ = 0;
    int height_ = 0;
    std::unique_ptr<AM_AGG_ViewMan> viewMan_;
    std::unique_ptr<AM_Display> ownDisplay_;
    std::unique_ptr<AM_EditorWindow> window_;
};
