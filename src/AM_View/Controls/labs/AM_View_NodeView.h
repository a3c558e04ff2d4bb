// The list of a stack's layers: they are selected, hidden, folded, renamed and reordered here.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

class AM_ViewNode;

// The nodes are guests; their stack belongs to the editor and outlives its controls.
class AM_View_NodeView : public AM_ViewControl {
public:
    static const AM_ControlType type;
    static constexpr float rowHeight = 40.0f;
    static constexpr float indentWidth = 32.0f;
    static constexpr float headerHeight = 24.0f;

    AM_View_NodeView(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Its children are listed.
    void setRoot(AM_ViewNode* root);

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void draw(AM_Context& context) override;

private:
    enum ColourSlot { backgroundColour, borderColour, textColour, cellColour, selectedColour };
    // What dragging does to the rows that it passes.
    enum class Gesture { none, hide, show, select, deselect, move };
    struct Row {
        AM_ViewNode* node;
        int level;
    };

    static void appendRows(const AM_ViewNode& folder, int level, std::vector<Row>& rows);
    // From the first row that is shown to the last; keeps the scroll position within the list.
    std::vector<Row> getShownRows();
    std::optional<Row> findRow(vec2 point);
    // In rows below the header.
    float toRowPosition(float y) const;
    void pressRow(const Row& row, float x, unsigned modifiers);
    void paintRow(AM_ViewNode& node);
    void drop(AM_ViewNode& target);

    void drawRow(AM_Context& context, const Row& row, const AM_Rect& rect);
    void drawMarker(AM_Context& context) const;
    void drawHeader(AM_Context& context) const;

    AM_ViewNode* root_ = nullptr;
    int scrollRow_ = 0;
    Gesture gesture_ = Gesture::none;
    AM_ViewNode* dragged_ = nullptr;
    float dragY_ = 0.0f;
};
