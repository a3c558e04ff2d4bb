// Shows one colour or gradient of the skin, and creates, edits and deletes colours.
#pragma once

#include "AM_View/Controls/palette/iPaletteClient.h"
#include "AM_View/Controls/workshop/AM_ColourSwatch.h"
#include "AM_View/core/AM_ViewControl.h"

#include <array>
#include <deque>

// As the main editor it follows every colour that is selected, and has sliders and a palette beside
// it. A small one stands for a slot of the control that has sent it AM_Message_SelectColour.
class AM_View_ColourView : public AM_ViewControl, public iPaletteClient, iPaletteMouseHandler {
public:
    static const AM_ControlType type;

    AM_View_ColourView(AM_ViewMan& viewMan, const AM_Rect& bounds);

    AM_Colour* getCurrentColour() const { return colour_; }
    // As the user's choice: the slot that the view stands for takes it, and the main editor too.
    void selectColour(AM_Colour* colour);

    void updateItems() override;
    void executeTool(int id, int value) override;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void listenerValueChanged(int listener, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override { cancelTracking(); }
    void cancelTracking() override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void outputOwnRecords(std::ostream& script) override;

private:
    // The ids of the palette's switches.
    enum Filter {
        editable,
        defaults,
        opaque,
        translucent,
        single,
        gradient,
        mini,
        labels,
        numFilters
    };

    bool hasChannelControls() const { return getListenedPort(0) != nullptr; }
    void receiveSelection(AM_Object* sender, int slot, AM_Colour* colour);
    void showColour(AM_Colour* colour);
    void updateFromColour();
    void showInInfoLine();
    void layOutLab();
    void bindSliders();

    // Of the stops, while the pointer is on the main editor.
    bool hasHandles() const;
    AM_Rect getGradientRect() const;
    float locationAt(vec2 point) const;
    vec2 getHandle(int element) const;
    std::optional<int> findHandle(vec2 point) const;
    void drawHandles(AM_Context& context) const;

    void showContextMenu(vec2 point, unsigned modifiers);
    void addColourActions(AM_Menu::Menu& menu, vec2 point);
    void addColourList(AM_Menu::Menu& menu);
    void newColour();
    void newGradient();
    void duplicateColour();
    void renameColour();
    void deleteColour(AM_Colour& colour);
    void addGradientElement(float location);
    void sortGradientElements();

    void setupPaletteItems();
    void createPalette(const AM_Rect& bounds);
    bool passesFilters(const AM_Colour& colour) const;
    void fillSwatch(PaletteItem& item, AM_ColourSwatch& swatch, AM_Colour* colour);
    bool wantsMouseDown(vec2 point, unsigned modifiers, const PaletteItem& cell) override;
    bool mouseDown(vec2 point, unsigned modifiers, const PaletteItem& cell) override;

    AM_Colour* colour_ = nullptr;
    AM_ControlRef<> slotOwner_;
    int slot_ = 0;
    bool isMainEditor_ = false;
    bool isHsvMode_ = false;
    bool isHovered_ = false;
    std::optional<int> hotElement_;
    std::optional<int> draggedElement_;
    std::array<bool, numFilters> filters_{};
    std::deque<AM_ColourSwatch> swatches_;
};
