// Pages of knobs that a host or a hardware controller can show for an instance.
#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

struct ParamInfo;

// One knob: the label may differ from the parameter's own names.
struct AM_ControllerLayoutParameter {
    std::string label;
    const ParamInfo* descriptor = nullptr;  // null leaves the slot empty
};

struct AM_ControllerLayoutPageSection {
    std::string name;
    std::vector<AM_ControllerLayoutParameter> parameters;
};

class AM_ControllerLayoutPage {
public:
    static constexpr int maximum = 8;  // parameters that a page is meant for

    explicit AM_ControllerLayoutPage(std::string name) : name_(std::move(name)) {}

    // Keeps the section even when the page then holds too many parameters.
    void addSection(const AM_ControllerLayoutPageSection& section);

    const std::string& getName() const { return name_; }
    const std::vector<AM_ControllerLayoutPageSection>& getSections() const { return sections_; }
    int getParameterCount() const { return parameterCount_; }

private:
    std::string name_;
    std::vector<AM_ControllerLayoutPageSection> sections_;
    int parameterCount_ = 0;
};

// A heading under which NKS controllers list the parameters of some modules, named by long name.
struct AM_NKSSectionDefinition {
    std::string name;
    std::vector<std::string> modules;
};

// For modules that don't list all their parameters: the short names of those that they do.
using AM_NKSSectionMap = std::map<std::string, std::vector<std::string>>;
