// The shape lab: one shape at three positions, with strips for its parameters and its colours.
#pragma once

#include "AM_View/Controls/labs/AM_LabControl.h"

class AM_Shape;

// Both setShape() and the edits work on a guest that other views may show: editParameter() and
// applyColour() change the shape itself and then publish the edit. The lab keeps only its view of
// the shape, such as the value, the size shares and the hovered colour.
class AM_View_ShapeView : public AM_LabControl {
public:
    static const AM_ControlType type;

    AM_View_ShapeView(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // A guest from the editor's graphics, or null.
    void setShape(AM_Shape* shape);
    AM_Shape* getShape() const { return shape_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void listenerValueChanged(int listener, const AM_PortValue& value) override;
    // The slot is one of the shape's.
    void applyColour(AM_Colour* colour, int slot) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    // The release counts as a last drag, so movement since the previous drag isn't lost.
    void mouseUp(vec2 point) override { mouseDrag(point); }
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;
    void draw(AM_Context& context) override;

private:
    enum Listener { position, widthShare, heightShare, previousShape, nextShape };
    // Computed afresh from the bounds by getLayout(), for drawing and for finding cells alike, so
    // that a click hits the cell that is seen.
    struct Layout {
        AM_Rect left, middle, right, parameters, colours;
    };

    static bool isEditableShape(AM_Graphic& graphic);
    Layout getLayout() const;
    std::optional<int> findParameterAt(vec2 point) const;
    std::optional<int> findColourAt(vec2 point) const;
    void editParameter(int index, float steps);
    void updateColourViews();
    void dropFormerGraphics() override;

    // AM_View_ShapeView_Menus.cpp
    void showLabMenu(vec2 point, unsigned modifiers);
    void addShapeItems(AM_Menu::Menu& menu);
    void addColourItems(AM_Menu::Menu& menu, int slot);
    void addSettingItems(AM_Menu::Menu& menu);
    void createShape(std::string_view typeName);
    void duplicateShape();
    void renameShape();

    // AM_View_ShapeView_Drawing.cpp
    void drawPreviews(AM_Context& context, const Layout& layout);
    void drawMiddlePreview(AM_Context& context, const AM_Rect& area);
    void drawMeasured(AM_Context& context, const AM_Rect& rect, const AM_Rect& area);
    void drawParameterStrip(AM_Context& context, const AM_Rect& strip);
    void drawColourStrip(AM_Context& context, const AM_Rect& strip);

    AM_Shape* shape_ = nullptr;
    // A guest or null, like the shape; dropFormerGraphics() clears it once it has no host.
    AM_Graphic* backdrop_ = nullptr;
    // For the middle preview; the outer two are fixed at 0 and 1.
    float value_ = 0.0f;
    vec2 sizeShares_{1.0f, 1.0f};  // of the middle preview
    std::optional<int> hoveredColour_;
    // Set or cleared by each press; without it, mouseDrag() only records the point.
    std::optional<int> activeParameter_;
    vec2 lastPoint_;
    // Draws the previews straight into the control's context. Otherwise they go through a picture,
    // and only there tolerance_ is applied.
    bool drawsDirectly_ = false;
    bool isSupersized_ = false;
    bool isMeasuring_ = false;
    float tolerance_ = 0.125f;  // pixels
};
