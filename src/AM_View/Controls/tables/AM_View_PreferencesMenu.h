// The preferences page: groups of rows, each with a name and a value that is chosen from a menu.
#pragma once

#include "AM_View/Controls/common/AM_SuspendedOverlays.h"
#include "AM_View/Controls/tables/PreferencesArrangement.h"
#include "AM_View/Controls/tables/TableCell.h"
#include "AM_View/Controls/tables/TableFontControl.h"
#include "AM_View/Controls/tables/TableScrollBar.h"

// It lists the stored preferences that have choices, whenever it is shown.
class AM_View_PreferencesMenu : public TableFontControl {
public:
    static const AM_ControlType type;  // "PreferencesMenu"

    // The drawing code gives the border, text, header text, header and name colours a fallback of
    // black, red or white. The other slots are passed on as they are.
    enum ColourSlot {
        backgroundColour,
        borderColour,
        textColour,
        paneBackgroundColour,
        paneBorderColour,
        scrollTrackColour,
        scrollHandleColour,
        headerTextColour,
        headerColour,
        nameColour,
    };
    enum GraphicSlot { scrollUpGraphic, scrollDownGraphic, expandGraphic };

    // Each `y` counts from the top of the content.
    struct Row {
        // Not owned. A press on the row's value dereferences it without a check, and the menu it
        // opens keeps a reference, so the entry must outlive both.
        const AM_PreferenceEntry* entry;
        std::string name;
        std::string paintedValue = {};
        float y = 0.0f;
    };
    struct Group {
        std::string name;
        std::vector<Row> rows = {};
        // A folded group keeps its rows, but layout() skips them, so their `y` is out of date
        // until the group is expanded again.
        bool isExpanded = true;
        float y = 0.0f;
    };

    AM_View_PreferencesMenu(AM_ViewMan& viewMan, const AM_Rect& bounds);

    const std::vector<Group>& getGroups() const { return groups_; }
    std::string_view getValueText(const Row& row) const;
    // In the editor's coordinates with the scroll position applied, so a result holds only until
    // the next scroll or layout. It means nothing for a row of a folded group.
    AM_Rect getValueBounds(const Row& row) const;
    AM_Rect getExpandButtonBounds(const Group& group) const;
    // Built from the current bounds and scroll position at each call. A copy that is kept across a
    // scroll still has the old position.
    TableScrollBar getScrollBar() const;

    void draw(AM_Context& context) override;
    void timer() override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    // Without the offset mouseDrag() does nothing.
    void mouseUp(vec2 /*point*/) override { scrollGrabOffset_.reset(); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void outputProperties(std::ostream& script) override;
    void copySettingsTo(AM_ViewControl& clone) override;

protected:
    void layout() override;

private:
    AM_Properties pageProperties();
    bool isListed(const AM_PreferenceEntry& entry) const;
    void buildGroups();
    void addRow(const AM_PreferenceEntry& entry);
    void updateInfoLabel();

    AM_Rect getPaneBounds() const;
    AM_Rect getContentClip() const;
    // From the content to the editor.
    AM_Rect place(const AM_Rect& rect) const;
    AM_Rect getHeaderBounds(const Group& group) const;
    void scrollTo(float position);

    void drawHeader(AM_Context& context, const Group& group) const;
    void drawRow(AM_Context& context, const Row& row, const TableCellColours& colours) const;

    void pressContent(vec2 point, unsigned modifiers);
    void showValueMenu(const AM_PreferenceEntry& entry, vec2 point, unsigned modifiers);
    void choose(const AM_PreferenceEntry& entry, const std::string& value);

    float headerWidth_;
    float headerFontSize_;
    float headerHeight_;
    // Space at the left and right of the pane. The pane's frame is drawn around it, but headers
    // and rows stay inside.
    int padding_;
    int headerTextVOffset_;
    AM_TextAlignment nameTextAlignment_;
    AM_TextAlignment headerTextAlignment_;
    AM_TextAlignment valueTextAlignment_;
    // Used above the first header, below each header and between rows, and by half after the rows
    // of an expanded group.
    float gapYRow_;
    float gapXColumn_;
    // Times the font size this is the height of a row. With 1.5, a font size of 12 and a row gap
    // of 4, a row is 18 high and the next one starts 22 below it.
    float rowHeightFactor_;
    float propertyNameOffsetX_;
    float valueWidth_;
    float propertyNameWidth_;
    float scrollbarOffsetX_;
    float scrollbarWidth_;
    // Share of the header's height that the button takes up.
    float expandButtonSizeFactor_;
    float scrollSpeed_;
    bool showExpandButtons_;
    // Zero or less turns the line off.
    float underscoreLength_;
    float underscoreOffsetY_;
    float underscoreWidth_;
    PreferencesArrangement arrangement_;

    std::vector<Group> groups_;
    bool areGroupsStale_ = true;
    // Set by layout(). scrollTo() limits the position with it, so it must be up to date before
    // scrolling.
    float contentHeight_ = 0.0f;
    float scrollPosition_ = 0.0f;            // of the pane's top in the content
    std::optional<float> scrollGrabOffset_;  // while the handle is held
    AM_SuspendedOverlays suspendedOverlays_;
};
