// The GUI editor's two views of the skin's cursors: a list of their names, and one in detail.
#pragma once

#include "AM_View/Controls/common/AM_ScrollBar.h"
#include "AM_View/core/AM_ViewControl.h"

#include <array>

class AM_ViewCursor;

namespace AM_Edit_Cursors {

// As large as fits, in the middle, on whole units.
AM_Rect fitToBox(vec2 size, const AM_Rect& box);
// Null when the name has none; nothing is traced.
AM_ViewCursor* findCursor(const AM_ViewMan& viewMan, std::string_view name);

// Its labels and fields, and the list, are found by their names: "editCursor...". The system's
// cursors stay as they are.
class DetailView : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        backgroundColour,
        borderColour,
        textColour,
        unsetColour,
        groundColour,
        innerSpotColour,
        outerSpotColour,
    };

    DetailView(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void setCursor(std::string name);
    // Creates the cursor when the name has none.
    void setCursorGraphic(AM_Graphic* graphic);
    void setHotspot(vec2 hotspot);
    void setCustomSize(vec2 size);
    void addGraphicChooser(AM_Menu::Menu& menu, bool enabled);

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void draw(AM_Context& context) override;

private:
    // Null without a cursor that has a graphic.
    AM_ViewCursor* getPictured() const;
    AM_Rect getBox() const;
    void replaceCursor(AM_Graphic* graphic, vec2 hotspot, std::optional<vec2> size);
    void updateFields();
    void showContextMenu(vec2 point, unsigned modifiers);

    std::string name_;
    bool showsHotspot_ = true;
    bool scalesProportionally_ = true;
    vec2 relativeHotspot_;  // where the user has put it, for a change of the size
    std::array<int32_t, 2> hotspotField_{};
    std::array<int32_t, 2> sizeField_{};
};

// The names that the skin's controls use or, on request, those of all cursors.
class ListView : public AM_ViewControl {
public:
    static const AM_ControlType type;
    // The slot for a selected row follows each of the first five.
    enum ColourSlot {
        backgroundColour = 0,
        borderColour = 2,
        textColour = 4,
        unsetColour = 6,
        groundColour = 8,
        barColour = 10,
        knobColour = 11,
    };

    ListView(AM_ViewMan& viewMan, const AM_Rect& bounds);

    const std::vector<std::string>& getNames() const { return names_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void boundsChanged() override { bar_.layOut(getBounds()); }
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override { bar_.mouseUp(); }
    void mouseWheel(int step, unsigned modifiers) override;
    void draw(AM_Context& context) override;

private:
    float getRowHeight() const { return hasLargeIcons_ ? 32.0f : 16.0f; }
    void rebuildNames();
    void showContextMenu(vec2 point, unsigned modifiers, bool isOnRow);
    void drawRow(AM_Context& context, const std::string& name, const AM_Rect& row) const;

    AM_ScrollBar bar_;
    std::vector<std::string> names_;
    std::string selectedName_;
    bool hasLargeIcons_ = false;
    bool showsDefined_ = false;
};

}  // namespace AM_Edit_Cursors
