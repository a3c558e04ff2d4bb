#include "ObjectLibrary/MidiModules/signals/MicroTuning.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

enum Parameter : uint32_t { tuningMode, tuningName, tuningTable };

constexpr ParamInfo parameters[] = {
    {"MTunS", "TuningMode", ParamKind::integer, 0, 1, 0, 0, offOnNames},
    {"MTunN", "Tuning", ComplexType::text, 64, 0, ParamFlag::notifiesModule | ParamFlag::byteData},
    {"MTunT", "TuningTable", ComplexType::bytes, 128 * sizeof(float), 1, ParamFlag::notifiesModule},
};

}  // namespace

AM_MicroTuningModule::AM_MicroTuningModule(AM_AudioMan* owner)
    : AM_AudioObject(owner, "Tune: Micro Tuning") {
    addTypeFlags(AM_TYPE_AlwaysActive);
    setParameterTable<parameters, tuningTable>();
}

void AM_MicroTuningModule::initialize() {
    resetParameter(tuningTable);
}

float AM_MicroTuningModule::getTunedNote(uint32_t note) const {
    const auto untuned = static_cast<float>(note);
    if (note >= numNotes)
        return untuned;
    if (std::bit_cast<int32_t>(getParameterMemory()[tuningMode]) == 0)
        return untuned + client_.getRetuning(note);
    // A glide would need minutes to come back from the pitches of a damaged table.
    constexpr float farthest = 1000.0f;
    const float pitch = pitches_[note].load(std::memory_order_relaxed);
    return std::abs(pitch) <= farthest ? pitch : untuned;
}

void* AM_MicroTuningModule::getParameterPointer(uint32_t index) {
    switch (index) {
        case tuningName:
            return name_;
        case tuningTable:
            return nullptr;
        default:
            return AM_AudioObject::getParameterPointer(index);
    }
}

std::span<const std::byte> AM_MicroTuningModule::getParameterData(uint32_t index) {
    return index == tuningTable ? std::as_bytes(std::span(pitches_)) : std::span<const std::byte>();
}

void AM_MicroTuningModule::setParameterComplex(uint32_t index, const void* data, uint32_t size) {
    if (index != tuningTable)
        return;
    std::array<float, numNotes> pitches;
    const size_t count = std::min<size_t>(size / sizeof(float), pitches.size());
    std::memcpy(pitches.data(), data, count * sizeof(float));
    for (size_t note = 0; note < count; ++note)
        pitches_[note].store(pitches[note], std::memory_order_relaxed);
}

// Equal temperament
bool AM_MicroTuningModule::resetParameter(uint32_t index) {
    if (index != tuningTable)
        return false;
    for (uint32_t note = 0; note < numNotes; ++note)
        pitches_[note].store(static_cast<float>(note), std::memory_order_relaxed);
    return true;
}
