// Fills the two axes of an XY pad with a ready group of targets, and labels the pad.
#pragma once

#include <array>
#include <span>
#include <string_view>

class AM_View_Interface;
class AM_ViewMan;
struct ParamInfo;

// A failure is a trace line; what was set until then stays, and can be undone.
class AM_XYWizard {
public:
    static constexpr std::string_view productName = "Stellin2";

    // The offsets at the two ends of the axis are in percent of the parameter's range.
    struct Target {
        const char* parameter;
        float firstPercent;
        float secondPercent;
    };
    // The same two parameters, one for each axis, of the modules 1 to 4 of a kind.
    struct Group {
        const char* shortLabel;
        const char* longLabel;
        const char* moduleKind;
        std::array<Target, 2> targets;
    };
    static std::span<const Group> getGroups();

    // Pads count from 1.
    AM_XYWizard(AM_ViewMan& viewMan, int padNumber);
    void run(const Group& group);

private:
    const ParamInfo* findPlace(const char* part, std::size_t axis, int place) const;
    bool assign(const char* module, std::size_t axis, const Target& target);
    void setLabel(char kind, std::string_view text);
    bool clearFreePlaces(std::size_t axis);

    AM_ViewMan& viewMan_;
    AM_View_Interface& engine_;
    int padNumber_;
    std::array<int, 2> numPlacesUsed_{};
};
