// The two info lines, and the chain of the displays that show them.
#pragma once

#include "AM_View/core/AM_ControlChains.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

class AM_ViewMan;
class AM_PortValue;
struct AM_Port;
struct ModuleInfo;
struct ParamInfo;

// A line of text for the info displays. Every text keeps at most 31 bytes.
class AM_ViewInfoLine {
public:
    static constexpr int parameterLine = 0;  // the parameter that was touched last
    static constexpr int editLine = 1;       // the control that is being edited
    static constexpr int count = 2;

    // Whom the line is about: a parameter's module, or a control.
    void setSource(std::string_view name);
    void setLabel(std::string_view text);
    // Names both, and follows the parameter's changes until it is about something else.
    void setParameter(const ParamInfo& parameter, const ModuleInfo* module);
    // Drops the second text.
    void setValueText(std::string_view text) { set(text, std::nullopt); }
    void set(std::string_view valueText, std::optional<std::string_view> secondText);
    void setShown(bool shown) { shown_ = shown; }

    const ParamInfo* getParameter() const { return parameter_; }
    const std::string& getSource() const { return source_; }
    const std::string& getLabel() const { return label_; }
    const std::string& getValueText() const { return valueText_; }
    const std::optional<std::string>& getSecondText() const { return secondText_; }
    bool isShown() const { return shown_; }

private:
    const ParamInfo* parameter_ = nullptr;
    std::string source_;
    std::string label_;
    std::string valueText_;
    std::optional<std::string> secondText_;
    bool shown_ = false;
};

class AM_ViewInfoLines {
public:
    explicit AM_ViewInfoLines(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // AM_ViewInfoLine::parameterLine or editLine. Fill it, then call setInfoLineShown().
    AM_ViewInfoLine& getInfoLine(int index);
    void setInfoLineShown(int index, bool shown);
    // Host or engine have changed a parameter: a line about it says the new value, for no longer
    // than it would have stood.
    void followParameter(const AM_Port& port, const AM_PortValue& value);
    // The controls that the lines were about have gone.
    void forgetSources();

    // The displays hear the info lines, each passing them on to the next.
    void updateDisplayChain();
    void invalidateDisplayChain() { isChainStale_ = true; }
    AM_ViewControl* getFirstDisplay();
    // Tells the displays the name of the current preset.
    void presetNameChanged();

private:
    AM_ViewMan& viewMan_;
    std::array<AM_ViewInfoLine, AM_ViewInfoLine::count> lines_;
    AM_DisplayChain chain_;
    bool isChainStale_ = false;
    bool isFollowing_ = false;
};
