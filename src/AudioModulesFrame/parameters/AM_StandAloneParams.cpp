// The parameters through which an application chooses its audio interface.
#include "AudioModulesFrame/parameters/AM_CustomParams.h"

namespace {

constexpr uint32_t listLength = 2048;  // characters

constexpr uint32_t flags = ParamFlag::hidden | ParamFlag::notifiesModule;
constexpr ParamInfo parameters[] = {
    {"IF", "Audio Interface", ParamKind::integer, 0, 100, 0, flags},
    {"IFList", "Interface List", ComplexType::text, listLength, 1, flags},
};

}  // namespace

AM_StandAloneParams::AM_StandAloneParams(AM_AudioMan* owner)
    : AM_AudioObject(owner, "StdAlne: StandAloneParams") {
    addTypeFlags(AM_TYPE_AudioModulator);
    setParameterTable(parameters);
    setNumChannels(2);
}

uint32_t AM_StandAloneParams::getParameterMemorySize() const {
    return sizeof(int32_t) + listLength;
}

// The number of the interface comes first, the list of names behind it.
void* AM_StandAloneParams::getParameterPointer(uint32_t index) {
    return index < std::size(parameters) ? getParameterMemory() + index : nullptr;
}

std::span<const std::byte> AM_StandAloneParams::getParameterData(uint32_t index) {
    static constexpr char list[] = "comma separated,list";
    return index == 1 ? std::as_bytes(std::span(list)) : std::span<const std::byte>();
}
