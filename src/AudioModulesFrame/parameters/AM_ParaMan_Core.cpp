// The core module "PCore": where each of its parameters lives and what setting one does.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <cstring>
#include <fmt/format.h>

namespace {

using enum ParamKind;
using namespace ParamFlag;

constexpr uint32_t axisFlags = fractional | smoothed | automatable;
// X and Y must keep alternating: describePadSlot takes the pad number from axis / 2 and the
// direction from axis % 2.
constexpr ParamInfo axes[] = {
    {"X_1", "X1", meta, -100, 100, 0, axisFlags}, {"Y_1", "Y1", meta, -100, 100, 0, axisFlags},
    {"X_2", "X2", meta, -100, 100, 0, axisFlags}, {"Y_2", "Y2", meta, -100, 100, 0, axisFlags},
    {"X_3", "X3", meta, -100, 100, 0, axisFlags}, {"Y_3", "Y3", meta, -100, 100, 0, axisFlags},
    {"X_4", "X4", meta, -100, 100, 0, axisFlags}, {"Y_4", "Y4", meta, -100, 100, 0, axisFlags},
};
static_assert(std::size(axes) == AM_XYPads::maxAxes);

constexpr ParamInfo usageMeters[] = {
    ParamInfo{"ModU1", "Mod usage1", meter, 1, 2, 1}.withHostFlags(ParamHostFlag::outlastsSound),
    ParamInfo{"ModU2", "Mod usage2", meter, 1, 2, 1}.withHostFlags(ParamHostFlag::outlastsSound),
};

// What an XY slot and a matrix slot consist of, in the order of their parameters.
enum PadPart { padTarget, padUpDepth, padDownDepth, numPadParts };
// The order is relied on in three places: the rows of matrixParts, the pointer list in
// getParameterPointer, and describeMatrixSlot, which expects the depth of a source right behind
// it.
enum MatrixPart {
    matrixTarget,
    matrixSource,
    matrixDepth,
    matrixVia,
    matrixViaDepth,
    numMatrixParts
};

// The long names stay empty because they depend on the direction of the axis; describePadSlot
// fills them in. The depth limits hold only until fitPadDepths replaces them with the range of the
// chosen target.
constexpr ParamInfo padParts[numPadParts] = {
    {"MT", "", target, -1, 0, -1, notifiesModule},
    {"ML", "", continuous, -100, 100, 50, noMidiLearn | notifiesModule | fractional},
    {"MR", "", continuous, -100, 100, -50, noMidiLearn | notifiesModule | fractional},
};
constexpr ParamInfo matrixParts[numMatrixParts] = {
    {"MMT", "Target", target, -1, 0, -1, notifiesModule},
    {"MMS", "Source", integer, 0, 0, 0, automatable | sourceSelector},
    {"MMD", "Depth", continuous, -100, 100, 0, axisFlags},
    {"MMVS", "ViaSrc", integer, 0, 0, 0, automatable | sourceSelector},
    {"MMVD", "Via", continuous, -100, 100, 0, axisFlags},
};

// The level of one channel in four bits: 0 for no channel, 1 for silence, 2 to 15 up to full scale.
uint8_t toNibble(float level) {
    // Written as a negated comparison so that NaN ends here too, together with negative levels,
    // and never reaches the conversion to int.
    if (!(level >= 0.0f))
        return 0;
    const float magnitude = std::min(level, 1.0f);
    // A level of 0.5 gives 6.5, cut to 6, plus 2 makes 8; full scale gives 13 + 2 = 15. Without
    // the limit above, a level of 1.1 would give 16 and no longer fit in four bits.
    return magnitude < 0.001f ? 1 : static_cast<uint8_t>(static_cast<int>(magnitude * 13.0f) + 2);
}

}  // namespace

// Each slot of each axis takes numPadParts indices, so the position of the meters depends on the
// size of the pads: 8 axes with 4 slots would put them 96 places behind the first pad slot.
uint32_t AM_ParaMan::getFirstUsageMeter() const {
    return getFirstPadSlot() + numPadParts * pads_.getNumAxes() * pads_.getSlotsPerAxis();
}

// Gives an index into table_, which spans the parameters of all modules. The methods that take a
// uint32_t index count from this module's first parameter instead, so the two must not be mixed.
// The enumerator is the offset among the fixed parameters and has to match the order of
// getCoreParameters().
int32_t AM_ParaMan::getCoreIndex(CoreParameter parameter) const {
    return static_cast<int32_t>(getFirstParameterIndex() + getFirstFixed() +
                                static_cast<uint32_t>(parameter));
}

// The fraction is cut off, not rounded.
int32_t AM_ParaMan::getCoreValue(CoreParameter parameter) const {
    return static_cast<int32_t>(getParameterValue(getCoreIndex(parameter)));
}

void AM_ParaMan::setCoreValue(CoreParameter parameter, float value) {
    setParam(getCoreIndex(parameter), value, true);
}

// The cast is unchecked, so this suits only parameters whose storage holds characters. A parameter
// for which getFixedPointer has no storage gives null.
const char* AM_ParaMan::getCoreText(CoreParameter parameter) {
    return static_cast<const char*>(getFixedPointer(parameter));
}

void AM_ParaMan::setCoreText(CoreParameter parameter, std::string_view text) {
    const int32_t index = getCoreIndex(parameter);
    // For a text parameter the maximum is the size of its buffer including the terminator, so it
    // must be at least 1. A maximum of 256 leaves 255 bytes for the text, and at most 256 are
    // passed on.
    const size_t capacity = static_cast<size_t>(table_[index].maxValue);
    // The copy supplies the terminator, which a string_view need not have.
    const std::string fitting(AM_STD::cutAtCharacter(text, capacity - 1));
    setParameterValueComplex(index, fitting.c_str(), static_cast<uint32_t>(fitting.size() + 1));
}

// The text is recognised by the address of its buffer, so the index must belong to one of
// metaTexts_: the result of the search is dereferenced as it is. Nothing is cut here, unlike in
// setCoreText; the capacity follows the text, with one byte more for the terminator.
void AM_ParaMan::setGrowingText(int32_t index, std::string_view text) {
    const void* const buffer = getParameterPointer(table_[index].moduleParamIndex);
    AM_GrowingText& meta = *std::ranges::find(metaTexts_, buffer, &AM_GrowingText::get);
    meta.setCapacity(text.size() + 1);
    meta.set(text);
    requestComplexUpdate(index);
}

void AM_ParaMan::resetPresetName() {
    AM_STD::sprintf(presetFile_, "%s", "initialize.qpf");
    presetRevision_ = noPresetRevision;
}

// Presets up to 100 revisions ahead of this build don't count as outdating it. With a build
// revision of 1000, a preset of 1100 sets the meter to 0 and one of 1101 sets it to 1.
void AM_ParaMan::setPresetRevision(int32_t revision) {
    constexpr int32_t newestReadable = AM_buildRevision + 100;
    presetRevision_ = revision;
    values_.setMeter(getCoreIndex(CoreParameter::outdated),
                     revision > newestReadable ? 1.0f : 0.0f);
}

// The blocks lie in the order axes, pad slots, usage meters, matrix slots, fixed parameters, and
// each test relies on the earlier ones having failed. For pad slots, matrix slots and the two
// channel parameters the result points to scratchInfo_, which the next such call overwrites, so
// copy it before asking for another.
const ParamInfo* AM_ParaMan::getParameterInfo(uint32_t index) {
    if (index >= getNumParameters())
        return nullptr;
    if (index < getFirstPadSlot())
        return &axes[index];
    if (index < getFirstUsageMeter())
        return describePadSlot(index - getFirstPadSlot());
    if (index < getFirstMatrixSlot())
        return &usageMeters[index - getFirstUsageMeter()];
    if (index < getFirstFixed())
        return describeMatrixSlot(index - getFirstMatrixSlot());

    const ParamInfo& info = getCoreParameters()[index - getFirstFixed()];
    const auto parameter = static_cast<CoreParameter>(index - getFirstFixed());
    if (parameter != CoreParameter::channelLayout && parameter != CoreParameter::surroundOptions)
        return &info;
    // What the host and the number of channels leave to choose.
    scratchInfo_ = info;
    // Below three channels both parameters are held at 0. The default of 2 is therefore given only
    // from three channels up, where the maximum hasn't been lowered, and only to channelLayout.
    if (getOwner()->getProcessDescription().channelsPerBus < 3)
        scratchInfo_.maxValue = scratchInfo_.defaultValue = 0.0f;
    else if (parameter == CoreParameter::channelLayout &&
             getOwner()->host().traits().defaultsToStereo)
        scratchInfo_.defaultValue = 2.0f;
    return &scratchInfo_;
}

// The index counts from the first pad slot; parts vary fastest, then slots, then axes. With 4
// slots per axis, index 16 is part 1 of place 5, so axis 1 and slot 1: the names become "ML22" and
// "XY1 Up2". getParameterPointer takes the index apart in the same way and must stay in step.
const ParamInfo* AM_ParaMan::describePadSlot(uint32_t index) {
    static constexpr const char* names[numPadParts][2] = {
        {"TargetX", "TargetY"}, {"Right", "Up"}, {"Left", "Down"}};
    const uint32_t part = index % numPadParts;
    const uint32_t axis = index / numPadParts / pads_.getSlotsPerAxis();
    const uint32_t slot = index / numPadParts % pads_.getSlotsPerAxis();
    scratchInfo_ = padParts[part];
    scratchInfo_.setNames(fmt::format("{}{}{}", padParts[part].shortName, axis + 1, slot + 1),
                          fmt::format("XY{} {}{}", axis / 2 + 1, names[part][axis % 2], slot + 1));
    return &scratchInfo_;
}

// The index counts from the first matrix slot, while the names count from 1. Index 8 is part 3 of
// the second slot: "MMVS2", "Matrix2 ViaSrc", with "MMVD2" as its companion.
const ParamInfo* AM_ParaMan::describeMatrixSlot(uint32_t index) {
    const uint32_t part = index % numMatrixParts;
    const uint32_t number = index / numMatrixParts + 1;
    scratchInfo_ = matrixParts[part];
    scratchInfo_.setNames(fmt::format("{}{}", matrixParts[part].shortName, number),
                          fmt::format("Matrix{} {}", number, matrixParts[part].longName));
    if (scratchInfo_.hasFlag(sourceSelector))
        AM_STD::sprintf(scratchInfo_.companionName, "%s%d", matrixParts[part + 1].shortName,
                        static_cast<int>(number));
    return &scratchInfo_;
}

ValueNames AM_ParaMan::getValueNames(uint32_t index) {
    if (index < getFirstFixed() || index >= getNumParameters())
        return {};
    const auto parameter = static_cast<CoreParameter>(index - getFirstFixed());
    if (parameter == CoreParameter::controlA || parameter == CoreParameter::controlB)
        return controllerNames_;
    if (parameter == CoreParameter::pluginApi)
        return {&pluginApiName_, 1};
    return getCoreParameters()[index - getFirstFixed()].valueNames;
}

// Walks through the same blocks as getParameterInfo. The type behind the pointer differs from
// parameter to parameter, so the caller has to know it. Past the last parameter the result is
// null.
void* AM_ParaMan::getParameterPointer(uint32_t index) {
    if (index < getFirstPadSlot())
        return pads_.getAxisValue(index);
    if (index < getFirstUsageMeter()) {
        const uint32_t place = index - getFirstPadSlot();
        const uint32_t slots = pads_.getSlotsPerAxis();
        AM_XYPads::Slot& slot =
            pads_.getSlot(place / numPadParts / slots, place / numPadParts % slots);
        // Must list the fields in the order of PadPart.
        void* const parts[numPadParts] = {&slot.target, &slot.upDepth, &slot.downDepth};
        return parts[place % numPadParts];
    }
    if (index < getFirstMatrixSlot())
        return &sourceUse_[index - getFirstUsageMeter()];
    if (index < getFirstFixed()) {
        const uint32_t place = index - getFirstMatrixSlot();
        MatrixSlot& slot = globals_->matrixSlots[place / numMatrixParts];
        void* const parts[numMatrixParts] = {&slot.targetParameter, &slot.sourceLane, &slot.depth,
                                             &slot.viaLane, &slot.viaDepth};
        return parts[place % numMatrixParts];
    }
    return index < getNumParameters()
               ? getFixedPointer(static_cast<CoreParameter>(index - getFirstFixed()))
               : nullptr;
}

// Null: the value lives in the parameter table alone, or getParameterData makes it.
void* AM_ParaMan::getFixedPointer(CoreParameter parameter) {
    AM_CoreReadings& readings = getOwner()->getCoreReadings();
    // setGrowingText compares this pointer with get() of each text to find the right one, so both
    // sides have to use get().
    const auto metaText = [this](MetaText text) { return getMetaText(text).get(); };
    switch (parameter) {
        using enum CoreParameter;
        case swingBase:
            return &globals_->swingBase;
        case swing:
            return &globals_->swingAmount;
        case swingLight:
            return &globals_->swingLight;
        case swingTrigger:
            return &globals_->swingTrigger;
        case channelLayout:
            return &globals_->channelLayout;
        case surroundOptions:
            return &globals_->surroundOptions;
        case subBlockCounter:
            return &globals_->subBlockCounter;
        case numOutputs:
            return &globals_->numOutputs;
        case hasLFE:
            return &globals_->hasLFE;
        case hasCentre:
            return &globals_->hasCentre;
        case monoInput:
            return &globals_->monoInput;

        case midiActivity:
            return &readings.midiActivity;
        case channelMeter:
            return &readings.channelLayout;
        case inputLevel:
            return &readings.inputLevelDb;
        case inputPeak:
            return &readings.inputPeakDb;
        case outputLevel:
            return &readings.outputLevelDb;
        case outputPeak:
            return &readings.outputPeakDb;
        case editorWidth:
            return &readings.editorWidth;
        case editorHeight:
            return &readings.editorHeight;
        case moduleGroups:
            return readings.moduleDisplayGroups;

        case presetFolder:
            return presetFolder_;
        case presetFile:
            return presetFile_;
        case ownFile:
            return ownFile_;
        case guiFile:
            return guiFile_;
        case displayFolder:
            return displayFolder_;
        case authorCopy:
            return authorCopy_;
        case presetFileCopy:
            return presetFileCopy_;
        case author:
            return metaText(MetaText::author);
        case description:
            return metaText(MetaText::description);
        case usage:
            return metaText(MetaText::usage);
        case categories:
            return metaText(MetaText::categories);
        case features:
            return metaText(MetaText::features);
        case character:
            return metaText(MetaText::character);
        case bank:
            return metaText(MetaText::bank);

        case midiLearnCommand:
            return &learnCommand_;
        case cpuLoad:
            return &cpuLoad_;
        case outdated:
            return &outdated_;
        default:
            return nullptr;
    }
}

// Serves the parameters whose data is made on request. The bytes lie in members of this object and
// change with the next request for the same parameter, so they must be used or copied before that.
std::span<const std::byte> AM_ParaMan::getParameterData(uint32_t index) {
    if (index == getFirstFixed() + static_cast<uint32_t>(CoreParameter::levels))
        return readLevels();
    if (index == getFirstFixed() + static_cast<uint32_t>(CoreParameter::updatedComplex)) {
        updatedComplex_ = takeComplexUpdate();
        return std::as_bytes(std::span(&updatedComplex_, 1));
    }
    AM_STD::trace("AM_ParaMan::getParameterData ( int id ) wrong id!!!");
    return {};
}

// One byte per output channel: its level in the high half, its peak in the low one.
std::span<const std::byte> AM_ParaMan::readLevels() {
    const AM_LevelMeters::Side& outputs = getOwner()->output().getLevelMeters().getOutputs();
    // A level of 0.5 with a peak of 1.0 packs 8 and 15 into 143.
    for (size_t i = 0; i < levels_.size(); ++i)
        levels_[i] = std::byte(toNibble(outputs.level[i]) << 4 | toNibble(outputs.peak[i]));
    return levels_;
}

// Doesn't store the value, only carries out what follows from it.
void AM_ParaMan::setParameter(uint32_t index, float value) {
    if (index < getFirstUsageMeter()) {
        // Only a new target has an effect here. Should a depth set by fitPadDepths lead back to
        // this method, it fails this test and the chain ends.
        if (index >= getFirstPadSlot() && (index - getFirstPadSlot()) % numPadParts == padTarget)
            fitPadDepths(index, static_cast<int32_t>(value));
        return;
    }
    if (index < getFirstFixed())
        return;
    switch (static_cast<CoreParameter>(index - getFirstFixed())) {
        case CoreParameter::presetFile:
            // Reading a preset sets this parameter too, and the host isn't notified for that.
            if (!isReadingPreset())
                getOwner()->mainThread().sendHostNotification(AM_HostNotification::valuesChanged,
                                                              0);
            break;
        case CoreParameter::controlA:
        case CoreParameter::controlB:
            getOwner()->mainThread().sendHostNotification(
                AM_HostNotification::midiAssignmentsChanged, 0);
            break;
        // The command is read from learnCommand_, not from the value, so it must be filled in
        // beforehand.
        case CoreParameter::midiLearnCommand:
            performLearnCommand();
            break;
        default:
            break;
    }
}

void AM_ParaMan::performLearnCommand() {
    switch (learnCommand_.command) {
        case 0:
            getOwner()->controllers().removeMidiAssignsOfParameter(learnCommand_.argument);
            break;
        case 1:
            getOwner()->controllers().startMidiLearn(learnCommand_.argument);
            break;
        case 3:
            getOwner()->controllers().addMidiLearnParameter(learnCommand_.argument);
            break;
        case 4:
            // Clears everything; the argument plays no part.
            getOwner()->controllers().clearMidiAssigns();
            break;
        default:
            break;
    }
}

// XY pads and matrix slots move float parameters behind the pads' own.
bool AM_ParaMan::isPossibleTarget(uint32_t moduleParamIndex, float value) const {
    // The pads may move any continuous parameter from the first pad slot on, their own depths
    // included. A matrix slot may reach only what lies behind its target parameter: slot 1 can
    // move the depth of slot 2, but not the other way round.
    const uint32_t firstAllowed =
        moduleParamIndex < getFirstUsageMeter() ? getFirstPadSlot() : moduleParamIndex;
    const int32_t index = static_cast<int32_t>(value);
    // The signed comparison comes first, so -1 for no target is refused before the conversion to
    // size_t and the table access.
    return index >= static_cast<int32_t>(getFirstParameterIndex() + firstAllowed) &&
           static_cast<size_t>(index) < table_.size() &&
           table_[index].kind == ParamKind::continuous;
}

void AM_ParaMan::setMetaTarget(uint32_t axis, uint32_t slot, int32_t target) {
    const uint32_t place = axis * pads_.getSlotsPerAxis() + slot;
    setParam(static_cast<int32_t>(getFirstParameterIndex() + getFirstPadSlot() +
                                  place * numPadParts + padTarget),
             static_cast<float>(target), true);
}

void AM_ParaMan::clearMetaTargets() {
    for (uint32_t axis = 0; axis < pads_.getNumAxes(); ++axis) {
        for (uint32_t slot = 0; slot < pads_.getSlotsPerAxis(); ++slot)
            setMetaTarget(axis, slot, -1);
    }
}

// Both depths of a slot may move its target over its whole range.
void AM_ParaMan::fitPadDepths(uint32_t targetIndex, int32_t target) {
    // Clearing a target leaves the depths and their limits as the previous one set them.
    if (target < 0)
        return;
    // A target from 20 to 20000 gives depths from -19980 to 19980.
    const float range = table_[target].maxValue - table_[target].minValue;
    for (const uint32_t part : {padUpDepth, padDownDepth}) {
        const int32_t index = static_cast<int32_t>(getFirstParameterIndex() + targetIndex + part);
        table_[index].minValue = -range;
        table_[index].maxValue = range;
        // A depth of 50 becomes 1 when the new target spans only 1.
        setParam(index, std::clamp(getParameterValue(index), -range, range), true);
    }
}
