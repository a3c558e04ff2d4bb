// Where a key goes: to a text field, to undo, to the active control or an open list, to a
// neighbour, to the host.
#pragma once

#include "AM_View/core/AM_ControlRef.h"

class AM_ViewMan;

class AM_ViewKeys {
public:
    explicit AM_ViewKeys(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // The key is one of AM_Key. False: the editor has no use for it, and the host gets it.
    bool handleKeyEvent(char32_t key, unsigned modifiers);
    // The grabber gets what nobody else wants.
    void setKeyGrabber(AM_ViewControl& control);
    bool forwardKeyToKeyGrabber(char32_t key, unsigned modifiers);
    // Where the present run of arrow keys began.
    AM_ViewControl* getArrowKeyOrigin() const { return arrowOrigin_; }
    // Whether controls draw their own frame around the keyboard focus.
    void setShowKeyFocus(bool show) { showKeyFocus_ = show; }
    bool isShowKeyFocus() const { return showKeyFocus_; }

private:
    enum class Axis { none, horizontal, vertical };

    bool edit(char32_t key, unsigned modifiers);
    bool play(char32_t key, unsigned modifiers);
    bool moveFocus(AM_ViewControl& active, char32_t arrow);

    AM_ViewMan& viewMan_;
    AM_ControlRef<> grabber_;
    AM_ControlRef<> arrowOrigin_;
    Axis arrowAxis_ = Axis::none;
    bool showKeyFocus_ = true;
};
