// A small field that shows an integer parameter by name or by picture: drop-down, step, counter.
#pragma once

#include "AM_View/Controls/common/AM_ControlRecords.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/knobs/AM_ValueNameTable.h"
#include "AM_View/Controls/modulation/AM_Beam.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/core/AM_View_Pane.h"

// The value can choose the layer of a pane. Where it is the index of another parameter, as the
// destinations of the matrix are, a beam from the display picks that parameter.
class AM_View_Display : public AM_FontControl {
public:
    static const AM_ControlType type;
    enum Port { valuePort, meterPort, targetPort };
    enum ColourSlot { backgroundColour, borderColour, textColour, inactiveTextColour };
    enum GraphicSlot { backgroundGraphic, valueGraphic };
    // The index of selectMenuValue that empties a destination.
    static constexpr int unassignedIndex = 65535;

    AM_View_Display(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // What the display writes; empty where its value has no name.
    const std::string& getText() const { return text_; }
    // The index counts from the minimum; of a destination it is the target's. With a parameter the
    // choice is for that one.
    void selectMenuValue(int index, const ParamInfo* parameter = nullptr);
    // The settings that follow a destination of the matrix go back to their defaults.
    void resetAlienParameters();
    std::optional<int> findValueForName(const AM_ModuleRequest& request) const;

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void showParameterValue(int port, const AM_PortValue& value) override;
    const ValueNameList* getValueNameList(int port) const override;
    bool acceptsModule(const AM_ModuleRequest& request) override;
    void selectModule(const AM_ModuleRequest& request) override;
    const ParamInfo* findPortParamForModule(const AM_ModuleRequest& request) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override { beam_.end(); }
    void mouseWheel(int step, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;

    void draw(AM_Context& context) override;
    void drawOverlay(AM_Context& context, const AM_Rect& clip) override;
    AM_Rect copyBounds() const override { return beam_.getBounds(); }

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void outputProperties(std::ostream& script) override;
    void copySettingsTo(AM_ViewControl& clone) override;
    void addContextMenuItems(AM_Menu::Menu& menu) override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

private:
    enum class DragMode { automatic, forceDrag, forceMenu };

    AM_Properties displayProperties();
    AM_SwitchRecords switchRecords();
    void readTextLayout(std::string_view name, float number);

    bool hasKind(ParamKind kind) const { return getParamInfo() && getParamInfo()->kind == kind; }
    AM_ValueRange getRange() const;
    int getWholeValue() const { return roundToInt(value_); }
    bool isAtDefault() const { return getWholeValue() == roundToInt(getRange().defaultValue); }
    bool isAllowed(int value) const;
    void send(int value) { sendParameterValue(valuePort, static_cast<float>(value)); }
    void followNames();
    std::optional<std::string_view> findName(int value) const;
    std::string makeText() const;
    void showLayer(int layer);
    float getGraphicPosition() const;

    bool isDraggable() const;
    void iterate();
    void dragValue(vec2 point);
    void paintNeighbour(vec2 point);
    void dropBeamOn(AM_ViewControl& target);
    std::optional<int> findNextValue(int direction) const;
    std::optional<int> findNextListedValue(int direction) const;

    void showMenu(vec2 point, unsigned modifiers);
    void addChoice(AM_Menu::Menu& menu, std::string_view label, int index, bool isTicked,
                   const ParamInfo* parameter = nullptr);
    void addValueItems(AM_Menu::Menu& menu);
    void addModulationItems(AM_Menu::Menu& menu);
    void addFollowingParameterMenus(AM_Menu::Menu& menu);
    void addRecentTargets(AM_Menu::Menu& menu);
    void addUnassignItem(AM_Menu::Menu& menu);
    void addTargetsOfGroup(AM_Menu::Menu& menu, int group);
    std::vector<const ParamInfo*> listFollowingParameters() const;
    void setAlienParameter(const ParamInfo& parameter, int index);

    // At most one of the two has names.
    AM_ValueNameTable valueNames_;
    const ValueNameList* nameList_ = nullptr;
    float value_ = 0.0f;
    float meterValue_ = 0.0f;
    std::string text_;

    AM_ControlRef<AM_View_Pane> clientPane_;
    DragMode dragMode_;
    int mouseTravel_;  // of a drag through the range, in percent of the editor's height
    int inactiveValue_;
    bool isMenuUpsideDown_;
    bool sortsMenu_;  // kept for the skins that name it
    bool showsOnlyOnOff_;
    bool iterates_ = false;
    bool hidesDefault_ = false;

    AM_Beam beam_{*this};
    float lastDragY_ = 0.0f;
    float draggedValue_ = 0.0f;  // with the fraction that the parameter loses
    bool isShowingLayer_ = false;
};
