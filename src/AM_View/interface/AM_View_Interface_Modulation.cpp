// Modulation sources and their use, the slots of the matrix, and the targets of the XY pads.
#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_ControlMessages.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTree.h"

#include <algorithm>
#include <bit>

namespace {

// "ModU1" and "ModU2" carry one bit for each source in the mantissa of a float.
constexpr int sourcesPerWord = 23;
// Bits 0 to 22, that is 0x7FFFFF; it cuts off the sign and exponent that share the float's 32
// bits.
constexpr uint32_t sourceWordMask = (1u << sourcesPerWord) - 1;

constexpr int maximumTargetsPerAxis = 16;
constexpr float depthWithoutTarget = 100.0f;

bool isSourceSelector(const ParamInfo& info) {
    return info.kind == ParamKind::integer && info.hasFlag(ParamFlag::sourceSelector);
}

// At least one digit has to follow the prefix and nothing else may: "MM12" passes, "MM" and "MM1a"
// don't.
bool isMatrixName(std::string_view name) {
    constexpr std::string_view prefix = "MM";
    return name.starts_with(prefix) && name.size() > prefix.size() &&
           name.find_first_not_of("0123456789", prefix.size()) == name.npos;
}

// Axis and place count from 0 here and from 1 in the parameter names: "MT" with axis 0 and place 2
// gives "MT13".
std::string namePadPart(const char* part, int axis, int place) {
    return AM_STD::toText("%s%d%d", part, axis + 1, place + 1);
}

}  // namespace

void AM_View_Interface::bindModulation() {
    // Some selectors offer a part of the sources only; the widest names them all.
    const ParamInfo* widest = nullptr;
    // With a start at 0 and a strict comparison, a selector without a range is never chosen, and
    // of equally wide ones the first wins.
    float widestRange = 0.0f;
    axes_.clear();
    for (int index = 0; index < getNumParameters(); ++index) {
        const ParamInfo& info = *getParamInfo(index);
        if (info.kind == ParamKind::meta)
            axes_.push_back(&info);
        if (isSourceSelector(info) && info.maxValue - info.minValue > widestRange) {
            widest = &info;
            widestRange = info.maxValue - info.minValue;
        }
    }
    modulators_ =
        widest ? buildValueNameList(*widest, AM_ValueToString::OwnNames) : std::vector<ValueName>();
    // All sources and modules count as in use until updateModulatorsInUse has read the words; its
    // first pass then reports the sources whose bit is clear.
    sourcesInUse_ = ~uint64_t{0};
    modulesInUse_.assign(getNumModules(), true);

    nextAxis_ = 0;
    numModulationTargets_ = 0;
    // Counts "MT11", "MT12" and so on up to the first gap. Axis 0 stands for all axes, since
    // choosePlace uses this count for whichever axis it is given.
    while (numModulationTargets_ < maximumTargetsPerAxis &&
           findCoreIndex(namePadPart("MT", 0, numModulationTargets_)) >= 0)
        ++numModulationTargets_;

    matrixSlots_.clear();
    for (int id = 0; id < getNumModules(); ++id) {
        if (const auto slot = findModMatrixSlot(getModuleInfo(id)->shortName))
            matrixSlots_.push_back(*slot);
    }
}

// ---- sources -----------------------------------------------------------------------------------

int AM_View_Interface::findModulatorIndex(std::string_view name, std::optional<int> index) const {
    // A valid index wins and the name isn't compared; a missing or out-of-range index falls back
    // to the name.
    if (index && *index >= 0 && *index < std::ssize(modulators_))
        return *index;
    const auto found = std::ranges::find_if(
        modulators_, [name](const ValueName& modulator) { return name == modulator.text; });
    return found == modulators_.end() ? -1 : static_cast<int>(found - modulators_.begin());
}

bool AM_View_Interface::affectsModulators(const ParamInfo* info) const {
    return info && (isSourceSelector(*info) || info->hasFlag(ParamFlag::affectsSources) ||
                    std::ranges::count(core_.sourceUse, int{info->ParamID}) != 0);
}

void AM_View_Interface::updateModulatorsInUse(bool force) {
    AM_ViewControl* const root = isLive() ? viewMan_->tree().getRootControl() : nullptr;
    if (!root || modulators_.empty())
        return;
    uint64_t inUse = 0;
    int numBits = 0;
    for (const int index : core_.sourceUse) {
        // A word without its parameter reads as all ones, so its 23 sources count as in use.
        const uint32_t word = index >= 0 ? std::bit_cast<uint32_t>(getParameterValue(index)) : ~0u;
        inUse |= uint64_t{word & sourceWordMask} << numBits;
        numBits += sourcesPerWord;
    }
    // The exclusive or leaves the bits that differ from the last call; force treats every bit as
    // changed.
    const uint64_t changed = force ? ~uint64_t{0} : inUse ^ sourcesInUse_;
    sourcesInUse_ = inUse;
    // Entry 0 has no bit, so bit n belongs to entry n + 1: bit 23, the lowest of the second word,
    // is modulators_[24].
    for (int bit = 0; bit < numBits && bit + 1 < std::ssize(modulators_); ++bit) {
        if ((changed >> bit & 1) == 0)
            continue;
        const char* const name = modulators_[bit + 1].text;
        const bool isInUse = (inUse >> bit & 1) != 0;
        // modulesInUse_ is updated before the message goes out, so receivers already find the new
        // state there.
        setModuleInUseByName(name, isInUse);
        root->sendMessage(AM_TYPE_ViewControl, AM_Message_SourceInUse{name, isInUse});
    }
    // Sent on every call that gets this far, even if no bit has changed.
    root->sendMessage(AM_TYPE_ViewControl, AM_Message_ModulesInUse{});
}

// The record comes back even if its ID lies outside the table and nothing was marked.
const ModuleInfo* AM_View_Interface::markModule(const ModuleInfo* module, bool isInUse) {
    if (module && module->moduleID < modulesInUse_.size())
        modulesInUse_[module->moduleID] = isInUse;
    return module;
}

const ModuleInfo* AM_View_Interface::setModuleInUse(std::string_view name, bool isInUse) {
    return markModule(findModuleIndex(std::string(name).c_str()), isInUse);
}

const ModuleInfo* AM_View_Interface::setModuleInUseByName(std::string_view name, bool isInUse) {
    return markModule(findModuleRecord(name), isInUse);
}

bool AM_View_Interface::isModuleInUse(std::string_view name) const {
    const ModuleInfo* const module = findModuleIndex(std::string(name).c_str());
    return module && module->moduleID < modulesInUse_.size() && modulesInUse_[module->moduleID];
}

// ---- the matrix --------------------------------------------------------------------------------

std::optional<AM_MatrixSlot> AM_View_Interface::findModMatrixSlot(
    std::string_view moduleName) const {
    if (!isMatrixName(moduleName))
        return {};
    const ParamInfo* const source = findParameterByName(moduleName, "Source");
    // "Dest1", "Dest2" and so on must follow each other; one behind a gap isn't counted.
    uint32_t numDestinations = 0;
    while (findParameterByName(moduleName, "Dest" + std::to_string(numDestinations + 1)))
        ++numDestinations;
    if (!source || !findParameterByName(moduleName, "Via") || numDestinations == 0)
        return {};
    return AM_MatrixSlot{getModuleInfo(source->moduleID)->shortName, numDestinations};
}

// ---- XY pads -----------------------------------------------------------------------------------

int AM_View_Interface::countComplexParameters() {
    // Counting also rewinds nextComplexParameterName, so ask for the count first and then for that
    // many names.
    nextAxis_ = 0;
    return static_cast<int>(axes_.size());
}

const char* AM_View_Interface::nextComplexParameterName() {
    // After the last axis the names start again from the first. The test for an empty list also
    // keeps the modulo from dividing by zero.
    return axes_.empty() ? "NoMeta" : axes_[nextAxis_++ % axes_.size()]->longName;
}

int AM_View_Interface::getModulationTarget(int axis, int place) const {
    const int index = findCoreIndex(namePadPart("MT", axis, place));
    return index >= 0 ? static_cast<int>(getParameterValue(index)) : -1;
}

// The place that has the target, which is then released; else the first free one, or -1.
int AM_View_Interface::choosePlace(int axis, int& target) const {
    // Walking from the last place down leaves the lowest free one in this variable: with targets
    // 7, -1, -1 a request for 9 gives place 1, and one for 7 gives place 0 with target set to -1.
    int free = -1;
    for (int place = numModulationTargets_ - 1; place >= 0; --place) {
        const int present = getModulationTarget(axis, place);
        if (present == target) {
            target = -1;
            return place;
        }
        if (present < 0)
            free = place;
    }
    return free;
}

void AM_View_Interface::assignModulationTarget(int axis, int target, int place) {
    // Only a positive target gets a place chosen for it. If the axis already has that target, it
    // comes back as -1, and the rest of the call unassigns it.
    if (target > 0 && place < 0)
        place = choosePlace(axis, target);
    const int targetIndex = findCoreIndex(namePadPart("MT", axis, place));
    if (place < 0 || targetIndex < 0)
        return;
    const ParamInfo* const moved = getParamInfo(target);
    // The -1 is what choosePlace later reads as a free place.
    view_setParameter(targetIndex, moved ? static_cast<float>(target) : -1.0f);

    // The pad's edges reach the ends of the target's range.
    const float value = getParameterValue(target);
    // Both depths are distances from the present value: for a range of 0 to 10 and a value of 3,
    // "ML" gets 7 and "MR" gets -3.
    view_setParameter(findCoreIndex(namePadPart("ML", axis, place)),
                      moved ? moved->maxValue - value : depthWithoutTarget);
    view_setParameter(findCoreIndex(namePadPart("MR", axis, place)),
                      moved ? moved->minValue - value : -depthWithoutTarget);
    showAssignment(*getParamInfo(targetIndex), moved);
}

void AM_View_Interface::showAssignment(const ParamInfo& place, const ParamInfo* target) {
    if (!isLive())
        return;
    AM_ViewInfoLine& line = viewMan_->infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setLabel(place.getDisplayName());
    line.setValueText(
        target ? AM_STD::toText("%s -> %s", place.getDisplayName(), target->getDisplayName())
               : AM_STD::toText("%s unassigned", place.getDisplayName()));
    viewMan_->infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}
