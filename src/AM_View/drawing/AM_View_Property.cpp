// Values to and from the texts of scripts.
#include "AM_View/drawing/AM_View_Property.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_View/drawing/AM_GuiObject.h"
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
        case Kind::code:
            return AM_STD::toText("%X", static_cast<uint32_t>(number));
        case Kind::yesNo:
            return std::string(
                (valueNames.empty() ? AM_ValueNames(noYesWords) : valueNames)[number != 0.0]);
        case Kind::control:
            return getControl() ? getControl()->getName() : "";
        case Kind::text:
            return textMember();
    }
    return {};
}

bool AM_View_Property::fromText(std::string_view text) const {
    if (kind == Kind::text) {
        textMember() = AM_STD::cutAtCharacter(text, capacity);
    } else if (kind == Kind::yesNo) {
        if (!valueNames.empty()) {
            return readWord(text);
        }
        setNumber(text == "YES");
    } else if (kind == Kind::code) {
        auto code = static_cast<uint32_t>(getNumber());
        AM_STD::SScanf(text, "%X", &code);
        store_(member_, code);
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
    return true;
}

bool AM_View_Property::readWord(std::string_view word) const {
    const bool startsOn = defaultValue != 0.0f;
    const bool isChanged = valueNames.front().empty() || word == valueNames[startsOn ? 0 : 1];
    setNumber(isChanged != startsOn);
    return isChanged;
}

bool AM_View_Property::isDefault() const {
    if (kind == Kind::control)
        return !getControl();
    return kind == Kind::text ? textMember() == defaultText : getNumber() == defaultNumberOf(*this);
}

void AM_View_Property::reset() const {
    if (kind == Kind::text) {
        fromText(defaultText);
    } else if (kind == Kind::control) {
        setControl(nullptr);
    } else {
        setNumber(defaultNumberOf(*this));
    }
}

const AM_View_Property* AM_Properties::find(std::string_view name) const {
    const auto row = std::ranges::find(rows_, name, &AM_View_Property::name);
    return row == rows_.end() ? nullptr : &*row;
}

const AM_View_Property* AM_Properties::findControl(std::string_view name, int id) const {
    const AM_View_Property* only = nullptr;
    int count = 0;
    for (const AM_View_Property& row : rows_) {
        if (row.kind != AM_View_Property::Kind::control || row.name != name) {
            continue;
        }
        if (row.use.id == id) {
            return &row;
        }
        only = ++count == 1 ? &row : nullptr;
    }
    return only;
}

AM_Properties AM_Properties::inspected() const {
    AM_Properties rows;
    std::ranges::copy_if(rows_, std::back_inserter(rows.rows_),
                         [](const AM_View_Property& row) { return row.use.inspected; });
    return rows;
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
            const bool isKnown = row.fromText(text);
            taken = row.kind;
            if (isKnown && (row.kind == Kind::integer || row.kind == Kind::yesNo)) {
                break;
            }
        }
    }
    return taken;
}
