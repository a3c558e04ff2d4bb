// The on-off button: it switches a parameter, opens a pane, runs a command or other controls'
// actions.
#pragma once

#include "AM_View/Controls/common/AM_HoverHelp.h"
#include "AM_View/Controls/common/AM_View_Delegates.h"
#include "AM_View/Controls/common/View_ButtonAction.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_Command.h"

// It is on while its value equals "onValue", and off at the parameter's minimum. A button that has
// a master is a mirror: it gives the master's parameter its own "onValue", and never toggles.
class AM_View_Button : public AM_ViewControl,
                       public View_ButtonActionClient,
                       public iLinkButton,
                       public iMomentaryControl {
public:
    static const AM_ControlType type;
    enum Port { valuePort, mirrorPort, menuPort };
    enum ColourSlot { backgroundColour, borderColour, textColour, onColour, onTextColour };
    enum GraphicSlot { backgroundGraphic, foregroundGraphic, onGraphic, offGraphic };

    AM_View_Button(AM_ViewMan& viewMan, const AM_Rect& bounds);
    ~AM_View_Button() override;

    // For the views that build buttons in code.
    std::string onText = "On";
    std::string offText = "Off";
    AM_Command command = AM_Command::none;
    bool pushOnly = false;  // on for three ticks at least, and while it is held
    AM_DelegateRef<AM_View_MenuDelegate> menuDelegate;  // asked before every press

    bool isOn() const { return getShownValue() == onValue_; }
    void makeLink(std::string_view address, float fontSize) override;
    bool isMomentary(int /*port*/) const override { return pushOnly; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2, vec2) override { help_.hide(); }
    void timer() override;
    void draw(AM_Context& context) override;
    bool isMidiLearnable() const override { return true; }

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void outputProperties(std::ostream& script) override;
    void propertyChanged(std::string_view name) override;
    // The clone of a master is its mirror.
    void copySettingsTo(AM_ViewControl& clone) override;
    void buildEditMenu() override;
    void addContextMenuItems(AM_Menu::Menu& menu) override;

private:
    struct SettingEntry;

    float getShownValue() const;
    void toggle();
    void selectOnMaster();
    void release();
    void setClientPane(AM_ViewControl* pane);
    void updateClientPane();
    void sendStateMessage();
    void lockPane();

    void showContextMenu(vec2 point, unsigned modifiers);
    std::vector<SettingEntry> listSettings();

    float value_ = 0.0f;
    float onValue_ = 1.0f;
    float fontSize_;
    bool isMaster_ = false;
    AM_ControlRef<AM_View_Button> master_;
    AM_ControlRef<> clientPane_;
    AM_ControlRef<> rivalPane_;  // has the same place, and closes when the client pane opens
    bool isPaneShown_ = false;
    int pushTicks_ = 0;  // until a push may end
    bool isReleasePending_ = false;
    std::vector<ValueName> stateTexts_;
    AM_HoverHelp help_{*this};
};
