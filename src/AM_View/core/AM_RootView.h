// The invisible control "root", below which the skin stands; the canvas of the GUI editor.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

// Made anew with every skin.
class AM_RootView : public AM_ViewControl {
public:
    // What the GUI editor's grid and tools are set to.
    struct Tools {
        int gridSpacing = 20;
        int gridVisible = 0;  // and snapping
        int cloneArrayCount = 8;
        int transformX = 0;
        int transformY = 0;
        int transformWidth = 100;  // percent
        int transformHeight = 100;
        int chosenModule = 0;  // whose parameters the menus offer
    };
    static constexpr int finestGrid = 8;
    static constexpr int widestGrid = 32;

    AM_RootView(AM_ViewMan& viewMan, const AM_Rect& bounds);

    Tools& tools() { return tools_; }
    // Corrects each axis on which the point lies just past a line of the grid; true when one was.
    bool snapToGrid(vec2 point, vec2& correction) const;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void listenerValueChanged(int listener, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void drawForeground(AM_Context& context) override;
    void drawAfterChildren(AM_Context& context) override;
    void buildEditMenu() override;

private:
    bool hasGrid() const { return tools_.gridVisible != 0 && tools_.gridSpacing > 0; }
    void toggleGrid();
    void bindToolFields();
    void addGridItems();

    Tools tools_;
};
