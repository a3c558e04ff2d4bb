// Shows the tools of another control as a grid of cells under headings.
#pragma once

#include "AM_View/Controls/palette/iPaletteClient.h"
#include "AM_View/core/AM_ViewControl.h"

#include <array>
#include <map>

class PaletteSatellite;

// Of its clients only the first is shown and commanded. Cells glide to their places and fade.
class AM_View_Palette : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        backgroundColour,
        borderColour,
        headingColour,
        cellColour,
        selectedCellColour,
        headingTextColour,
        cellTextColour,
        selectedTextColour,
    };
    enum GraphicSlot { backgroundGraphic = 0, arrowGraphic = 10 };

    AM_View_Palette(AM_ViewMan& viewMan, const AM_Rect& bounds);
    ~AM_View_Palette() override;

    // A client leaves the palette that it had.
    void connectClient(iPaletteClient& client, bool connect);
    iPaletteClient* getClient() const { return clients_.front(); }
    // The client's, as they were last updated.
    std::span<PaletteItem> getCells() const;
    // Asks the client for the states, which may bring looks that the skin then changes.
    void updateCells();
    // The same; then lays the cells out and redraws.
    void setupItems();
    // Brings one of the client's cells to the front of its stack, and runs its tool: with 1 when
    // that is forced or when a cell of the stack is selected.
    void selectStackMember(PaletteItem& cell, bool forceOn);
    // Shows the group in the other palette too.
    void createSatellite(int group, AM_View_Palette& target);
    // A heading or a cell; null when there is none.
    PaletteItem* itemAtPoint(vec2 point);

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override { hoveredId_.reset(); }
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    void timer() override;
    void draw(AM_Context& context) override;
    void drawOverlay(AM_Context& context, const AM_Rect& clip) override;
    AM_Rect copyBounds() const override { return dragImage_; }

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void propertyChanged(std::string_view name) override;
    void outputProperties(std::ostream& script) override;
    void buildEditMenu() override;

private:
    struct Style {
        bool isVertical;  // kept for the skins that name it
        bool showsHeadings;
        float headingHeight;
        float headingFontSize;
        float menuFontSize;
        float labelFontSize;
        vec2 labelInset;
        float integerFontSize;
        float valueOffset;
        int columnSpan;
        int rowSpan;
        vec2 cellSize;
        float arrowSize;
        vec2 gap;
        float unselectedIconAlpha;  // percent
        std::string graphicsPrefix;
    };
    enum class Gesture { none, action, value, handler, carry };
    struct Group;

    template <typename Visit>
    void forEachItem(Visit visit) {
        for (PaletteItem& heading : headings_)
            visit(heading);
        for (PaletteItem& cell : getCells())
            visit(cell);
    }
    bool isShown(const PaletteItem& item) const;
    using AM_ViewControl::isShown;
    AM_Rect rectOf(const PaletteItem& item) const;
    std::span<PaletteItem> getStack(const PaletteItem& cell) const;
    PaletteItem* findCell(int id) const;

    void gatherHeadings();
    void findIcon(PaletteItem& cell) const;
    void layOut();
    std::vector<Group> placeInGroups();
    void flowGroups(std::vector<Group>& groups);
    bool animate(PaletteItem& item, bool isInstant) const;

    void drawGroupHead(AM_Context& context, const PaletteItem& heading) const;
    void drawItem(AM_Context& context, const PaletteItem& cell) const;
    void drawTexts(AM_Context& context, const PaletteItem& cell, bool isHeld) const;
    AM_Rect getArrowRect(const PaletteItem& cell) const;

    void runTool(int id, int value);
    void changeValue(PaletteItem& cell, int steps);
    bool pressCell(PaletteItem& cell, vec2 point, unsigned modifiers);
    void showStackMenu(const PaletteItem& cell, vec2 point, unsigned modifiers);
    void showChoiceMenu(const PaletteItem& cell, vec2 point);
    iInternalPaletteDrag* findDropTarget(const PaletteItem& cell, vec2 point) const;
    void showDragImage(const AM_Rect& rect);

    void applyCustomisations();
    void addCellMenus(const PaletteItem& item);
    void addMoveGroupMenu(int group);
    void addClientsMenu();

    Style style_;
    std::array<iPaletteClient*, 8> clients_{};
    std::vector<PaletteItem> headings_;
    std::vector<std::unique_ptr<PaletteSatellite>> satellites_;
    std::map<std::pair<int, std::size_t>, int> customisations_;  // by tool code and field
    uint32_t hiddenGroups_ = 0;
    std::optional<vec2> laidOutSize_;
    bool isUpdating_ = false;  // palettes may be each other's satellites

    std::optional<int> hoveredId_;
    Gesture gesture_ = Gesture::none;
    int pressedId_ = 0;
    vec2 gripPoint_;
    AM_Rect dragImage_;
};
