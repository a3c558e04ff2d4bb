// What the GUI manager asks of some controls, whose classes it doesn't know.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"
#include "Platform/AM_Geometry.h"

#include <string_view>

class AM_ViewControl;

// The key "p" goes to the selector of the list "Presets".
class iPresetSelector {
public:
    virtual std::string_view getModuleName() const = 0;

protected:
    ~iPresetSelector() = default;
};

// A list or a tree. After a click on it these keys are its own whether or not values are typed.
class iKeyList {
public:
    // The key is one of AM_Key. False: it goes the way of all others.
    virtual bool handleListKey(char32_t key, unsigned modifiers) = 0;

protected:
    ~iKeyList() = default;
};

// A beam that rests on a bar of tabs opens the page under it.
class iTabBar {
public:
    virtual void openTabAt(vec2 point) = 0;

protected:
    ~iTabBar() = default;
};

// The GUI editor's outline, "*i*TreeView", follows the selection.
class iControlOutline {
public:
    virtual void showChildrenOf(AM_ViewControl& parent) = 0;

protected:
    ~iControlOutline() = default;
};

// A button that opens a web address, as on the pane that stands in for a skin.
class iLinkButton {
public:
    virtual void makeLink(std::string_view address, float fontSize) = 0;

protected:
    ~iLinkButton() = default;
};

// A control with a port that a press sets only for a moment, which leaves nothing to undo.
class iMomentaryControl {
public:
    virtual bool isMomentary(int port) const = 0;

protected:
    ~iMomentaryControl() = default;
};

// A field of the GUI editor's tools that edits somebody's number, such as "*i*CloneMode".
class iIntegerField {
public:
    // The target lives as long as the owner; without one, as long as the editor.
    virtual void bindInteger(AM_ViewControl* owner, std::string_view label, int32_t& target,
                             ValueNames names, int32_t minimum, int32_t maximum) = 0;

protected:
    ~iIntegerField() = default;
};
