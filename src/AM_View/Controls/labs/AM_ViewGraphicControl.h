// The workbench for stacks: shows one, and adds, moves, resizes and sets its layers.
#pragma once

#include "AM_View/Controls/labs/AM_LabControl.h"
#include "AM_View/Controls/labs/AM_View_NodeView.h"

class AM_View_StackElement;
class AM_View_StackGraphic;

// The strip at the top holds the selection's geometry and the value at which the stack is shown,
// that at the bottom the properties of the selected layer.
class AM_ViewGraphicControl : public AM_LabControl {
public:
    static const AM_ControlType type;

    AM_ViewGraphicControl(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // A guest from the editor's graphics.
    void setStack(AM_View_StackGraphic& stack);
    AM_View_StackGraphic* getStack() const { return stack_; }

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void boundsChanged() override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void propertyChanged(std::string_view /*name*/) override { showNodes(); }
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

private:
    enum class Drag { none, topCell, layerCell, move, resize, resizeEvenly };

    AM_Rect getTopStrip() const;
    AM_Rect getLayerStrip() const;
    AM_Properties getTopRows();
    AM_Properties getLayerRows() const;
    std::vector<AM_View_StackElement*> getSelection() const;
    static void drawStrip(AM_Context& context, const AM_Rect& strip, const AM_Properties& rows);

    void stepTopCell(int cell, float steps);
    void stepLayerCell(int cell, float steps);
    void moveSelection(vec2 distance);
    void resizeSelection(vec2 growth, bool aboutCentre);

    void showMenu(vec2 point, unsigned modifiers);
    void createStack();
    void addElement(std::unique_ptr<AM_View_StackElement> layer);
    void addImage(AM_Graphic& graphic);
    void showNodes();
    void dropFormerGraphics() override;

    AM_View_StackGraphic* stack_ = nullptr;
    AM_ControlRef<AM_View_NodeView> nodeView_;
    AM_BlendMode blendMode_ = AM_BlendMode::normal;  // only kept
    AM_Rect selectionBounds_;
    float value_ = 0.0f;  // percent
    Drag drag_ = Drag::none;
    int draggedCell_ = 0;
    vec2 lastPoint_;
};
