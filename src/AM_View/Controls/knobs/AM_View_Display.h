// A small field that shows an integer parameter by name or by picture: drop-down, step, counter.
#pragma once

#include "AM_View/Controls/knobs/AM_ChoiceControl.h"
#include "AM_View/Controls/modulation/AM_Beam.h"
#include "AM_View/core/AM_View_Pane.h"

// The value can choose the layer of a pane. Where it is the index of another parameter, as the
// destinations of the matrix are, a beam from the display picks that parameter.
class AM_View_Display : public AM_ChoiceControl {
public:
    static const AM_ControlType type;
    static constexpr int meterPort = 1;
    enum ColourSlot { backgroundColour, borderColour, textColour, inactiveTextColour };
    enum GraphicSlot { backgroundGraphic, valueGraphic };

    AM_View_Display(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // What the display writes; empty where its value has no name.
    const std::string& getText() const { return text_; }
    void selectMenuValue(int index, const ParamInfo* parameter = nullptr) override;

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override { beam_.end(); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;

    void draw(AM_Context& context) override;
    void drawOverlay(AM_Context& context, const AM_Rect& clip) override;
    AM_Rect copyBounds() const override { return beam_.getBounds(); }

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void copySettingsTo(AM_ViewControl& clone) override;
    void addContextMenuItems(AM_Menu::Menu& menu) override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

protected:
    void choiceChanged() override;

private:
    enum class DragMode { automatic, forceDrag, forceMenu };

    AM_Properties displayProperties();
    std::string makeText() const;
    void showLayer(int layer);
    float getGraphicPosition() const;

    bool isDraggable() const;
    void iterate();
    void dragValue(vec2 point);
    void paintNeighbour(vec2 point);
    void dropBeamOn(AM_ViewControl& target);

    void showMenu(vec2 point, unsigned modifiers);
    void addChoice(AM_Menu::Menu& menu, std::string_view label, int index, bool isTicked,
                   const ParamInfo* parameter = nullptr);
    void addValueItems(AM_Menu::Menu& menu);
    void addModulationItems(AM_Menu::Menu& menu);
    void addFollowingParameterMenus(AM_Menu::Menu& menu);
    void addRecentTargets(AM_Menu::Menu& menu);
    void addUnassignItem(AM_Menu::Menu& menu);
    void addTargetsOfGroup(AM_Menu::Menu& menu, int group);

    float meterValue_ = 0.0f;
    std::string text_;

    AM_ControlRef<AM_View_Pane> clientPane_;
    DragMode dragMode_;
    int mouseTravel_;  // of a drag through the range, in percent of the editor's height
    int inactiveValue_;
    bool isMenuUpsideDown_;
    bool sortsMenu_;  // kept for the skins that name it
    bool showsOnlyOnOff_;

    AM_Beam beam_{*this};
    float lastDragY_ = 0.0f;
    float draggedValue_ = 0.0f;  // with the fraction that the parameter loses
    bool isShowingLayer_ = false;
};
