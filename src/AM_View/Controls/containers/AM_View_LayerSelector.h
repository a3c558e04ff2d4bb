// A bar of tabs that switches the layers of panes or, without panes, the values of a parameter.
#pragma once

#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_ViewControl.h"

#include <array>

// The first of its panes gives the tabs their names. The choice is kept in the parameter, or as a
// preference under the selector's name.
class AM_View_LayerSelector : public AM_ViewControl, public iTabBar {
public:
    static const AM_ControlType type;
    static constexpr int maximumPanes = 8;
    enum ColourSlot {
        backgroundColour,
        borderColour,
        textColour,
        selectedColour,
        selectedTextColour
    };
    enum GraphicSlot { backgroundGraphic, foregroundGraphic };

    AM_View_LayerSelector(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // False when the first pane has no such layer.
    bool selectLayerByName(std::string_view name);
    // The place counts from the second pane on; any other pane takes the first free one or, when it
    // has one, leaves it. Null removes all.
    void setClientPane(AM_ViewControl* pane, int place = -1);
    bool isThroughMidiLearn() const { return isThroughMidiLearn_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void openTabAt(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

private:
    AM_ViewControl* mainPane() const { return panes_.front(); }
    // Of the main pane, else of the parameter.
    int countLayers() const;
    int getSelectedLayer() const;
    std::string_view getTabName(int layer) const;
    int countTabs() const;
    int layerOfTab(int tab) const;
    int layerOfValue() const;

    // A skin may add pages to those that the parameter knows: they show, but aren't remembered.
    bool hasValueFor(int layer) const;
    void select(int layer);
    void switchPanes(int layer);
    // A parameter whose minimum and default are -1 leaves the choice to the preference.
    bool followsPreference() const { return !getParamInfo() || isPreferenceMode_; }
    bool selectPreferredLayer();
    void storePreferredLayer();
    void drawTabs(AM_Context& context) const;

    std::array<AM_ControlRef<>, maximumPanes> panes_;
    std::vector<ValueName> valueNames_;
    float minimum_ = 0.0f;
    float value_ = 0.0f;
    bool isPreferenceMode_ = false;
    bool isSwitching_ = false;  // a pane may be bound to the selector's parameter
    bool skipsSelected_ = false;
    bool isVertical_ = false;
    bool scrolls_ = false;
    bool isThroughMidiLearn_ = false;
    bool alwaysSyncsToPreference_ = false;
};
