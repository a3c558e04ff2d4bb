// Values to and from the texts of scripts.
#include "AM_View/drawing/AM_View_Property.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_View/drawing/AM_ScriptOutput.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

constexpr float coarseStep = 0.01f;

// The index of the name, else the number that the whole text spells, else -1.
int findNamedValue(AM_ValueNames names, std::string_view text) {
    if (const auto name = std::ranges::find(names, text); name != names.end()) {
        return static_cast<int>(name - names.begin());
    }
    text = AM_STD::skipBlanks(text, " ");
    if (text.empty()) {
        return 0;
    }
    if (text.front() == '+') {
        text.remove_prefix(1);
    }
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? number : -1;
}

double defaultNumberOf(const AM_View_Property& row) {
    switch (row.kind) {
        case AM_View_Property::Kind::integer:
            return std::trunc(row.defaultValue);
        case AM_View_Property::Kind::yesNo:
            return row.defaultValue == 1.0f;
        default:
            return row.defaultValue;
    }
}

}  // namespace

double AM_View_Property::getNumber() const {
    return load_ ? load_(member_) : 0.0;
}

void AM_View_Property::setNumber(double number) const {
    constexpr double largest = std::numeric_limits<int32_t>::max();
    if (store_ && std::isfinite(number)) {
        store_(member_, std::clamp(number, -largest, largest));
    }
}

void AM_View_Property::changeBy(float steps) const {
    if (kind == Kind::real || kind == Kind::integer) {
        const double change = double{steps} * (kind == Kind::real ? step : std::trunc(step));
        setNumber(std::max<double>(std::min<double>(getNumber() + change, maximum), minimum));
    }
}

std::string AM_View_Property::toText() const {
    const double number = getNumber();
    switch (kind) {
        case Kind::real:
            return toScriptNumber(number, step >= coarseStep ? 2 : 5);
        case Kind::integer:
            if (number >= 0.0 && number < static_cast<double>(valueNames.size())) {
                return std::string(valueNames[static_cast<std::size_t>(number)]);
            }
            return std::to_string(static_cast<long long>(number));
        case Kind::yesNo:
            return number != 0.0 ? "YES" : "NO";
        default:
            return textMember();
    }
}

void AM_View_Property::fromText(std::string_view text) const {
    if (kind == Kind::text) {
        textMember() = AM_STD::cutAtCharacter(text, capacity);
    } else if (kind == Kind::yesNo) {
        setNumber(text == "YES");
    } else if (kind == Kind::real) {
        auto number = static_cast<float>(getNumber());
        AM_STD::SScanf(text, "%f", &number);
        setNumber(number);
    } else if (valueNames.empty()) {
        auto number = static_cast<int32_t>(static_cast<long long>(getNumber()));
        AM_STD::SScanf(text, "%d", &number);
        setNumber(number);
    } else {
        const double number = findNamedValue(valueNames, text);
        setNumber(number < minimum || number > maximum ? defaultNumberOf(*this) : number);
    }
}

bool AM_View_Property::isDefault() const {
    return kind != Kind::text && getNumber() == defaultNumberOf(*this);
}

void AM_View_Property::reset() const {
    if (kind == Kind::text) {
        fromText(defaultText);
    } else {
        setNumber(defaultNumberOf(*this));
    }
}

const AM_View_Property* AM_Properties::find(std::string_view name) const {
    const auto row = std::ranges::find(rows_, name, &AM_View_Property::name);
    return row == rows_.end() ? nullptr : &*row;
}

void AM_Properties::reset() const {
    for (const AM_View_Property& row : rows_) {
        row.reset();
    }
}

std::optional<AM_View_Property::Kind> AM_Properties::read(std::string_view name,
                                                          std::string_view text) const {
    using Kind = AM_View_Property::Kind;
    std::optional<Kind> taken;
    for (const AM_View_Property& row : rows_) {
        if (row.name == name) {
            row.fromText(text);
            taken = row.kind;
            if (row.kind == Kind::integer || row.kind == Kind::yesNo) {
                break;
            }
        }
    }
    return taken;
}
