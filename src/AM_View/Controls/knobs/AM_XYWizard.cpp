/*
 * Points the places of a pad's two axes at the parameters of one group, and stores how far each
 * parameter may move at either end. A run goes through the modules first, then sets the two
 * labels, and last empties the places left over. The counts in numPlacesUsed_ link these steps:
 * assign raises them, and run and clearFreePlaces read them. They are not reset, so each run needs
 * a new object.
 */
#include "AM_View/Controls/knobs/AM_XYWizard.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewUndo.h"

namespace {

constexpr int numWizardPads = 4;
constexpr int modulesOfAKind = 4;
// Four modules take at most four of these places on an axis, so a complete run has some left to
// clear.
constexpr int placesOfAnAxis = 8;

// The first target of a group goes to the X axis, the second to the Y axis.
constexpr AM_XYWizard::Group wizardGroups[] = {
    {"Filters", "Cutoff & Resonance", "VCF", {{{"Res", 50, -100}, {"Cut", 50, -50}}}},
    {"FilterMod", "Filter Modulation", "VCF", {{{"FM1", 25, -50}, {"FM2", 25, -25}}}},
    {"EnvSpeed", "Envelope Decay & Release Times", "ENV", {{{"Dec", 50, -50}, {"Rel", 50, -25}}}},
    {"EnvDyn", "Envelope Velocity & Sustain", "ENV", {{{"Vel", 50, -50}, {"Sus", 50, -50}}}},
};

}  // namespace

std::span<const AM_XYWizard::Group> AM_XYWizard::getGroups() {
    return wizardGroups;
}

AM_XYWizard::AM_XYWizard(AM_ViewMan& viewMan, int padNumber)
    : viewMan_(viewMan), engine_(viewMan.getViewInterface()), padNumber_(padNumber) {}

void AM_XYWizard::run(const Group& group) {
    for (int number = 1; number <= modulesOfAKind; ++number) {
        const std::string module = AM_STD::toText("%s%d", group.moduleKind, number);
        for (std::size_t axis = 0; axis < group.targets.size(); ++axis) {
            if (!assign(module.c_str(), axis, group.targets[axis]))
                return;
        }
    }
    // An axis without a single target, for instance because no module of the kind is in use,
    // leaves the labels and the other places as they were.
    if (std::ranges::count(numPlacesUsed_, 0) > 0)
        return;
    setLabel('L', group.shortLabel);
    setLabel('T', group.longLabel);
    if (clearFreePlaces(0))
        clearFreePlaces(1);
}

// The X axes have the odd numbers; places count from 1.
const ParamInfo* AM_XYWizard::findPlace(const char* part, std::size_t axis, int place) const {
    // Pad 1 has the axes 1 and 2, pad 3 the axes 5 and 6. The second place on the X axis of pad 3
    // is thus MT52 for the part MT.
    const int axisNumber = 2 * padNumber_ - 1 + static_cast<int>(axis);
    return engine_.findParameterByName("PCore", AM_STD::toText("%s%d%d", part, axisNumber, place));
}

// False when the wizard can't go on.
bool AM_XYWizard::assign(const char* module, std::size_t axis, const Target& target) {
    // A module that is skipped takes no place, so the used places stay without gaps and
    // clearFreePlaces can start right behind them.
    if (!engine_.isModuleInUse(module)) {
        AM_STD::trace("XY Wizard: Module inactive: %s\n", module);
        return true;
    }
    const ParamInfo* moved = engine_.findParameterByName(module, target.parameter);
    if (!moved) {
        AM_STD::trace("XY Wizard can't find parameter %s:%s\n", module, target.parameter);
        return true;
    }
    if (padNumber_ < 1 || padNumber_ > numWizardPads) {
        AM_STD::trace("XY Wizard: Meta out of range...\n");
        return false;
    }
    const int place = ++numPlacesUsed_[axis];
    const ParamInfo* selector = findPlace("MT", axis, place);
    const ParamInfo* first = findPlace("ML", axis, place);
    const ParamInfo* second = findPlace("MR", axis, place);
    if (!selector || !first || !second) {
        AM_STD::trace("XY Wizard: Can't find meta parameters...\n");
        return false;
    }

    const auto index = static_cast<float>(moved->ParamID);
    AM_STD::trace("XY Setup: %s - %s - %s -> %s\n", selector->longName, first->longName,
                  second->longName, moved->longName);
    AM_STD::trace("setting %s to %f -> %s\n", selector->shortName, index, moved->longName);
    const AM_ValueRange range = AM_ValueRange::of(*moved);
    const float present = engine_.getParameterValue(moved->ParamID);
    // What is stored is a distance from the present value, cut so that the parameter stays in its
    // range. With a range of 0 to 100 and a present value of 80, 50 percent gives 20 and -100
    // percent gives -80.
    const auto offsetOf = [&](float percent) {
        return range.clamp(present + range.span() * percent / 100.0f) - present;
    };
    writeParameterWithUndo(viewMan_, *selector, index);
    writeParameterWithUndo(viewMan_, *first, offsetOf(target.firstPercent));
    writeParameterWithUndo(viewMan_, *second, offsetOf(target.secondPercent));
    return true;
}

void AM_XYWizard::setLabel(char kind, std::string_view text) {
    const ParamInfo* label =
        engine_.findParameterByName("Orba", AM_STD::toText("XY%d", padNumber_) + kind);
    if (!label)
        return;
    // Made before the new text is set, while the parameter still has the old one.
    viewMan_.history().addUndoObject(std::make_unique<AM_ViewControl_ParameterUndo>(
        viewMan_, "Change Parameter", *label, nullptr));
    engine_.setStringParameter(*label, text);
}

bool AM_XYWizard::clearFreePlaces(std::size_t axis) {
    // With three places used, 4 to 8 get the selector -1, which stands for no target; their
    // offsets stay untouched.
    for (int place = numPlacesUsed_[axis] + 1; place <= placesOfAnAxis; ++place) {
        const ParamInfo* selector = findPlace("MT", axis, place);
        if (!selector) {
            AM_STD::trace("XY Wizard: Can't find %s meta parameters for clearing...\n",
                          axis == 0 ? "X" : "Y");
            return false;
        }
        writeParameterWithUndo(viewMan_, *selector, -1.0f);
    }
    return true;
}
