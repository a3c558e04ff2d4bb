// The base of the controls that show one integer parameter by the name of its value.
#pragma once

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/knobs/AM_ValueNameTable.h"
#include "AM_View/core/AM_FontControl.h"

// The names are those of a registered list, where the parameter has one, else its own. The wheel
// steps through the values, and a name that is dragged onto the control chooses its value.
class AM_ChoiceControl : public AM_FontControl {
public:
    // A beam that asks for any target is answered with the parameter of the second.
    static constexpr int valuePort = 0;
    static constexpr int standInPort = 2;
    // The index of selectMenuValue that empties a destination of the matrix.
    static constexpr int unassignedIndex = 65535;

    // The index counts from the minimum; of a destination it is the target's. With a parameter the
    // choice is for that one.
    virtual void selectMenuValue(int index, const ParamInfo* parameter = nullptr);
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
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void addContextMenuItems(AM_Menu::Menu& menu) override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

protected:
    // Flags of a parameter whose value is the index of a modulated one.
    static constexpr uint32_t destinationFlags = 0x30000;

    AM_ChoiceControl(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type);

    // The value or its names have changed.
    virtual void choiceChanged() {}

    bool hasKind(ParamKind kind) const { return getParamInfo() && getParamInfo()->kind == kind; }
    AM_ValueRange getRange() const;
    int getWholeValue() const { return value_; }
    bool isAtDefault() const { return value_ == roundToInt(getRange().defaultValue); }
    bool isHiddenAtDefault() const { return hidesDefault_ && isAtDefault(); }
    bool iterates() const { return iterates_; }
    // Within the range, and not masked out. The port is bound.
    bool isAllowed(int value) const;
    void send(int value) { sendParameterValue(valuePort, static_cast<float>(value)); }

    // Whether the parameter asks for a registered list, be there one or not.
    bool wantsNameList() const;
    // The names of the parameter's values. Empty if a registered list gives them.
    const AM_ValueNameTable& getOwnNames() const { return valueNames_; }
    std::optional<std::string_view> findName(int value) const;
    std::string_view getModuleName(const ParamInfo& parameter) const;
    // "Filter: Cutoff", as people read it.
    std::string describeTarget(const ParamInfo& target) const;
    std::vector<const ParamInfo*> listFollowingParameters() const;

private:
    void followNames();
    void setAlienParameter(const ParamInfo& parameter, int index);
    std::optional<int> findNextValue(int direction) const;
    std::optional<int> findNextListedValue(int direction) const;

    AM_ValueNameTable valueNames_;
    const ValueNameList* nameList_ = nullptr;
    int value_ = 0;
    bool iterates_ = false;
    bool hidesDefault_ = false;
};
