// Reading the records of a curve module.
#include "AM_View/ControlsForThemes/curves/AM_CurveModule.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_View_Interface.h"

namespace {

constexpr int32_t mostGridColumns = 256;

template <std::size_t... sizes>
void endDescriptorNames(char (&... names)[sizes]) {
    ((names[sizes - 1] = '\0'), ...);
}

}  // namespace

std::optional<ModuleDescriptor> ModuleDescriptor::fromBytes(std::span<const std::byte> bytes) {
    std::optional<ModuleDescriptor> read = AM_PortValue::block(bytes).as<ModuleDescriptor>();
    if (!read || read->magic != ModuleDescriptor().magic)
        return std::nullopt;

    endDescriptorNames(read->switchModule, read->switchParameter, read->curveModule,
                       read->curvePattern, read->positionsParameter, read->preListenParameter,
                       read->guideModule);
    for (auto& name : read->guideParameters)
        endDescriptorNames(name);
    read->numCurves = std::clamp(read->numCurves, 0, Positions::capacity);
    read->gridMinimum = std::clamp(read->gridMinimum, 1, mostGridColumns);
    read->gridMaximum = std::clamp(read->gridMaximum, read->gridMinimum, mostGridColumns);
    read->gridStart = std::clamp(read->gridStart, 1, mostGridColumns);
    return read;
}

const ParamInfo* ModuleDescriptor::findCurveParameter(const AM_View_Interface& engine,
                                                      int index) const {
    const ParamInfo* parameter =
        engine.findParameterByName(curveModule, AM_STD::toText(curvePattern, index + 1));
    return parameter && PortKind::of(*parameter) == PortKind::curve ? parameter : nullptr;
}

std::optional<UnoSpline::Array> ModuleDescriptor::readCurve(const AM_View_Interface& engine,
                                                            int index) const {
    const ParamInfo* parameter = findCurveParameter(engine, index);
    if (!parameter)
        return std::nullopt;
    return UnoSpline::Array::fromBytes(engine.getParameterValuePointer(parameter->ParamID).bytes());
}

void Positions::setCountFrom(const ParamInfo& parameter) {
    constexpr int entrySize = sizeof(CurvePosition);
    count_ = std::clamp(AM_PixelRect::truncate(parameter.maxValue) / entrySize, 0, capacity);
}

void Positions::read(std::span<const std::byte> bytes) {
    const std::span<std::byte> table = std::as_writable_bytes(entries());
    std::copy_n(bytes.begin(), std::min(bytes.size(), table.size()), table.begin());
    for (CurvePosition& entry : entries())
        entry.position = AM_ValueRange{0.0f, CurvePosition::maximum}.clamp(entry.position);
}

void Positions::select(int index) {
    for (int i = 0; i < count_; ++i)
        entries_[i].set(CurvePosition::editSelected, i == index);
}

std::vector<int> Positions::sortIndicesByKey() const {
    std::vector<int> order;
    for (int i = 0; i < count_; ++i) {
        if (entries_[i].isUsed())
            order.push_back(i);
    }
    std::ranges::stable_sort(order, {}, [&](int index) { return entries_[index].position; });
    return order;
}

int Positions::findNeighbour(int index, int step) const {
    const std::vector<int> order = sortIndicesByKey();
    const auto place = std::ranges::find(order, index) - order.begin();
    const auto count = std::ssize(order);
    return place < count && place + step >= 0 && place + step < count ? order[place + step] : -1;
}
