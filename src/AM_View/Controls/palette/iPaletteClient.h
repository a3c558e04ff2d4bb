// What a tool palette and the control that it serves exchange.
#pragma once

#include "Platform/AM_Geometry.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class AM_Graphic;
class AM_GuiObject;
class AM_View_Palette;
class iPaletteMouseHandler;

// What kind of object a dragged cell brings.
enum class PaletteDragPayload { none, colour };

// One cell.
struct PaletteItem {
    enum class Kind {
        GroupHead = 1,
        Plain,
        Switch,   // a click sends the opposite of `selected`
        Tool,     // the same, and lit while it is selected
        Choice,   // a menu of `choices`
        Action,   // a press sends 1
        Integer,  // dragged up and down
        Spacer,   // a separator in the menu of its stack
    };
    // The values of `showLabel` and `valueAlign`.
    enum Label { defaultLabel, labelOnTop, labelInMiddle, labelAtBottom };
    enum Alignment { defaultAlignment, alignedLeft, alignedCentre, alignedRight };

    int id = 0;  // the client's tool code
    int group = 0;
    std::string name = {};  // also the key of its icon and of its hover text
    Kind kind = Kind::Plain;
    bool visible = false;
    bool enabled = false;
    bool selected = false;

    // A head and the members behind it share one place, which shows the one in front.
    bool stackHead = false;
    bool stackMember = false;
    bool stackFront = false;

    std::span<const std::string_view> choices = {};
    int minimum = 0;
    int maximum = 0;
    int value = 0;

    int columnSpan = 0;  // 1 to 8; 0: the palette's default
    int rowSpan = 0;
    int showLabel = defaultLabel;
    int valueAlign = defaultAlignment;
    AM_Graphic* icon = nullptr;  // without one, the palette looks for it by the name

    bool draggable = false;
    AM_GuiObject* dragSource = nullptr;
    PaletteDragPayload dragPayload = PaletteDragPayload::none;
    iPaletteMouseHandler* mouseHandler = nullptr;

    // The palette's own; places count from its corner.
    AM_Rect place = {};
    vec2 target = {};
    float alpha = 0.0f;
    float hoverRamp = 1.0f;
    bool wasIconSought = false;

    bool isStacked() const { return stackHead || stackMember; }
    bool isBehindInStack() const { return isStacked() && !stackFront; }
};

// A second base of the control that has tools. It fills its items and group names before it is
// connected, and calls refreshPalette() when their states have changed.
class iPaletteClient {
public:
    iPaletteClient() = default;
    iPaletteClient(const iPaletteClient&) = delete;
    // Leaves its palette.
    virtual ~iPaletteClient();

    // Writes the present states and values into the items.
    virtual void updateItems() = 0;
    virtual void executeTool(int id, int value) = 0;
    virtual bool isToolEnabled(int /*id*/, int /*value*/) { return true; }
    // A key that the palette got.
    virtual bool handleKeyEvent(char32_t /*key*/, unsigned /*modifiers*/) { return false; }

    // In the states of the last updateItems.
    std::span<PaletteItem> getItems() { return paletteItems; }
    const std::vector<std::string>& getGroupNames() const { return groupNames; }
    AM_View_Palette* getPalette() const { return palette_; }
    // Has the palette, if there is one, ask for the states and lay the cells out.
    void refreshPalette();

protected:
    std::vector<PaletteItem> paletteItems;
    std::vector<std::string> groupNames;

private:
    friend class AM_View_Palette;

    AM_View_Palette* palette_ = nullptr;
};

// A cell's own use of the mouse. It lives as long as the cell.
class iPaletteMouseHandler {
public:
    virtual bool wantsMouseDown(vec2 point, unsigned modifiers, const PaletteItem& cell) = 0;
    // True: the drags and the release follow.
    virtual bool mouseDown(vec2 point, unsigned modifiers, const PaletteItem& cell) = 0;
    virtual void mouseDrag(vec2 /*point*/) {}
    virtual void mouseUp(vec2 /*point*/) {}

protected:
    ~iPaletteMouseHandler() = default;
};

// A control on which cells may be dropped.
class iInternalPaletteDrag {
public:
    virtual bool canAcceptPaletteDrag(vec2 point, PaletteDragPayload payload) = 0;
    virtual void acceptPaletteDrag(vec2 point, AM_GuiObject* source,
                                   PaletteDragPayload payload) = 0;

protected:
    ~iInternalPaletteDrag() = default;
};
