// What the tag filter and the inspector share: a scrolling column of folding sections with chips.
#pragma once

#include "AM_View/Controls/browser/TagChip.h"
#include "AM_View/Controls/common/AM_ScrollBar.h"
#include "AM_View/Controls/containers/AM_Layout_LineFlow.h"
#include "AM_View/Controls/containers/AM_Layout_Stack.h"
#include "AM_View/core/AM_TimerClient.h"

class ModulePresetList;
namespace AM_Tags {
class Description;
}

// Messages only mark what is to be done; the next layout pass in which the view is visible does it,
// once. Of the font's settings only the face counts.
class TagSectionsView : public AM_FontControl,
                        public AM_Layout::ResizeSetable,
                        public AM_EnflateListener,
                        public AM_LayoutClient {
public:
    enum CommonColourSlot {
        backgroundColour,
        headerBackgroundColour = 2,
        headerTextColour,
        headerLineColour = 5,
    };

    ~TagSectionsView() override;

    void layoutPass() override;
    void enflateChanged(AM_View_Header& /*header*/) override { relayout(); }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setColour(AM_Colour* colour, int slot) override;
    void setGraphic(AM_Graphic* graphic, int slot) override;
    void propertyChanged(std::string_view /*name*/) override { needsBuild_ = true; }
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override { scrollIf(scrollBar_.mouseDrag(point)); }
    void mouseUp(vec2 /*point*/) override { scrollBar_.mouseUp(); }
    void cancelTracking() override { scrollBar_.mouseUp(); }
    void mouseWheel(int step, unsigned modifiers) override;
    void draw(AM_Context& context) override;
    void drawRecursive(AM_Context& context, const AM_Rect& clip,
                       AM_DrawPasses passes = {}) override;
    AM_Properties getPropertyDescriptions() override;

protected:
    // Where the subclass has the slots that differ.
    struct Slots {
        int firstScrollBarColour;  // background, frame, handle
        int separatorColour;
        int firstTriangleGraphic;  // open, closed
    };

    TagSectionsView(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type,
                    const AM_ControlSlots& tables, Slots slots);

    // Fills the empty column, and later brings it up to date.
    virtual void buildContent(AM_Layout::Stack& column, const AM_Tags::Description& tags) = 0;
    virtual void refresh(const AM_Tags::Description& tags) = 0;
    // Before each layout, for what is as high as that width makes it.
    virtual void fitContent(AM_Context& /*context*/, float /*width*/) {}
    virtual AM_Properties ownProperties() = 0;
    void requestRefresh() { needsRefresh_ = true; }

    ModulePresetList* getList() const;
    const AM_Tags::Description* getTags() const;
    float getLineHeight() const;
    const AM_Font* getHeaderFont() const;

    // As wide as the column, a line high, and without the skin's default colours.
    template <typename Control>
    Control& addRow(AM_ViewControl& parent) {
        auto& row =
            parent.addPart<Control>({0, 0, scrollBar_.getViewRect().width, getLineHeight()});
        row.setResizePolicyH(AM_Layout::ResizePolicy::flexible);
        clearSlots(row);
        return row;
    }
    AM_Layout::Stack& addColumn(AM_ViewControl& parent);
    AM_ViewControl& addSeparator(AM_ViewControl& parent);
    AM_View_Header& addSection(AM_ViewControl& parent, std::string_view title);
    AM_Layout::LineFlow& addFlow(AM_ViewControl& parent, std::string_view name);
    // As wide as its label and, where the looks have one, its icon.
    TagChip& addChip(AM_Layout::LineFlow& flow, std::string label,
                     std::vector<AM_StateButton::State> looks);
    AM_StateButton::State makeLook(int background, int frame, int text) const;
    static void clearFlow(AM_Layout::LineFlow& flow);

private:
    struct Style {
        float lineHeight, chipSpacing, chipHeight;
        vec2 chipMargin;
        float chipFontSize, chipTextOffset, separatorSize;
        AM_Layout::Align chipAlignment;
        AM_TextAlignment headerAlignment;
        int trianglePosition;
        float headerFontSize, headerTextOffset, headerLineSize;
        float chipRadius, scrollBarWidth;
        bool hasUpperCaseHeaders;
        std::string headerFont;
    };

    static void clearSlots(AM_ViewControl& control);
    void relayout();
    void arrange(AM_Context& context);
    void scrollIf(bool hasMoved);

    const Slots slots_;
    Style style_{};
    AM_ScrollBar scrollBar_;
    AM_ControlRef<AM_Layout::Stack> column_;
    std::optional<AM_Rect> arrangedBounds_;
    bool needsBuild_ = true;
    bool needsRefresh_ = true;
};
