// What an NKS controller has to know about a plug-in's parameters, as a MessagePack document.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace NKS {

struct ParameterDescription {
    enum class Type : uint8_t {
        continuous = 0,
        continuousBipolar = 1,
        toggle = 2,
        stepped = 3,
        steppedBipolar = 4
    };
    // How the controller's screen draws the value.
    enum class Style : uint8_t {
        knob = 1,
        plainSteps = 2,
        onOff = 3,
        names = 5,
        shapes = 6,
        filters = 7
    };

    Type type = Type::continuous;
    Style style = Style::knob;
    uint32_t valueCount = 0;              // of a stepped parameter
    std::vector<std::string> valueTexts;  // one for each value
};

using ParameterDescriptions = std::map<int32_t, ParameterDescription>;  // by published index

// Parameters that stand together on the controller; -1 leaves a place empty.
struct NavigationPage {
    struct Entry {
        int32_t parameter = -1;
        std::string name;
    };
    std::string name;
    std::vector<Entry> entries;
};

// A heading with the parameters of some modules, one group for each.
struct NavigationSection {
    std::string name;
    std::vector<NavigationPage> groups;
};

struct ParameterMetadata {
    ParameterDescriptions parameters;
    std::vector<NavigationPage> pages;
    std::vector<NavigationSection> sections;
};

std::string serialize(const ParameterMetadata& metadata);

}  // namespace NKS
