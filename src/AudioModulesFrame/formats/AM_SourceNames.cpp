#include "AudioModulesFrame/formats/AM_SourceNames.h"

#include "AM_Files/AM_String.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

// Each stands for the other.
constexpr std::pair<std::string_view, std::string_view> renamed[] = {
    {"ArpModulator", "ArpMod"},  {"Pressure", "ATouch"}, {"KeyFollow", "KeyFol"},
    {"Voice", "StackVoice"},     {"ADSR1", "Env1"},      {"ADSR2", "Env2"},
    {"ADSR3", "Env3"},           {"ADSR4", "Env4"},      {"BreathCtrl", "Control A"},
    {"Expression", "Control B"}, {"Breath", "CtrlA"},    {"Xpress", "CtrlB"},
};

// What comes closest to a source that an instrument doesn't have.
constexpr std::pair<std::string_view, std::string_view> substitutes[] = {
    {"KeyFollow2", "KeyFollow"},
    {"StackVoice", "Constant"},
    {"VoiceStack", "Constant"},
    {"Voice", "Constant"},
};

bool isSameName(std::string_view a, std::string_view b) {
    while (true) {
        a = AM_STD::skipBlanks(a, " ");
        b = AM_STD::skipBlanks(b, " ");
        if (a.empty() || b.empty())
            return a.empty() && b.empty();
        if (AM_STD::toUpper(a[0]) != AM_STD::toUpper(b[0]))
            return false;
        a.remove_prefix(1);
        b.remove_prefix(1);
    }
}

}  // namespace

std::string_view findOtherSourceName(std::string_view name) {
    for (const auto& [a, b] : renamed) {
        if (name == a)
            return b;
        if (name == b)
            return a;
    }
    return {};
}

std::optional<int32_t> findPresetSource(std::string_view name,
                                        std::span<const ModSourceName> sources) {
    const auto substitute =
        std::ranges::find(substitutes, name, [](auto& each) { return each.first; });
    for (const std::string_view wanted :
         {name, findOtherSourceName(name),
          substitute == std::end(substitutes) ? std::string_view() : substitute->second}) {
        const auto found = std::ranges::find_if(
            sources, [=](const ModSourceName& source) { return isSameName(source.name, wanted); });
        if (!wanted.empty() && found != sources.end())
            return static_cast<int32_t>(found - sources.begin());
    }
    return std::nullopt;
}
