#include "AudioModulesFrame/basics/AM_Types.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <cstring>
#include <iterator>

bool AM_nameListContains(const AM_NameList& names, std::string_view name) {
    const char* const end = std::end(names);
    for (const char* entry = names; entry < end && *entry != '\0';) {
        const char* const terminator = std::find(entry, end, '\0');
        if (std::string_view(entry, terminator) == name)
            return true;
        entry = terminator + 1;
    }
    return false;
}

bool AM_addAlias(AM_NameList& names, std::string_view alias) {
    if (alias.empty() || alias.size() > 7)
        return false;
    // The list ends at the first of two zeros; the alias needs one more behind it.
    for (size_t place = 1; place + alias.size() + 1 < sizeof(names); ++place) {
        if (names[place - 1] == '\0' && names[place] == '\0') {
            std::memcpy(names + place, alias.data(), alias.size());
            return true;
        }
    }
    return false;
}

ParamInfo& ParamInfo::setNames(std::string_view shortText, std::string_view longText) {
    copyNames(shortText, longText);
    return *this;
}

void ParamInfo::addAlias(std::string_view alias) {
    AM_addAlias(shortName, alias);
}

void ParamInfo::reportLongShortName() {
    AM_STD::trace("Error! short name is too long!");
}

void ParamInfo::reportLongLongName() {
    AM_STD::trace("Error! long name is too long!");
}

void ParamInfo::reportSourceKind() {
    AM_STD::require(false, "ModSources must be integers!");
}

namespace AM_Types {
namespace {

struct Unit {
    const char* name = "";
    const char* text = "";
};

constexpr Unit units[] = {
    {"Generic", ""},   {"Ratio", ":1"},       {"Mix", ""},
    {"Percent", "%"},  {"Hertz", "Hz"},       {"Milliseconds", "ms"},
    {"Decibel", "dB"}, {"InchPerSecond", ""}, {},
    {"Balace", ""},    {"Custom", ""},
};

Unit findUnit(UnitType type) {
    const auto index = static_cast<size_t>(type);
    return index < std::size(units) ? units[index] : Unit{};
}

}  // namespace

const char* getUnitTypeName(UnitType type) {
    return findUnit(type).name;
}

const char* getUnitText(UnitType type) {
    return findUnit(type).text;
}

std::optional<UnitType> findUnitType(std::string_view name) {
    const Unit* const unit = std::ranges::find(units, name, &Unit::name);
    if (name.empty() || unit == std::end(units))
        return {};
    return static_cast<UnitType>(unit - units);
}

}  // namespace AM_Types
