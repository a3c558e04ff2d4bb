// The settings of controls and graphics as tables: one row binds a name to a member, and reading,
// writing, cloning, inspecting, the GUI editor's menu and the starting values all walk the rows.
//
//   AM_Properties Dial::dialProperties() {
//       return {
//           {"Radius", radius_, 1, 100, 12, 0.5f},        // float: minimum, maximum, default, step
//           {"Ticks", ticks_, 0, 64, 11},                 // int: the same, the step is optional
//           {"Style", style_, styleNames, Style::flat},   // enum or int with names: default
//           {"Bipolar", isBipolar_, false},               // bool: default
//           {"Caption", caption_, 63},                    // std::string: its capacity, and a
//                                                         // default if it has one
//           // The inspector doesn't show these:
//           {"Dimming", dims_, noYesWords, false},        // bool: the words of scripts, default
//           {"ActionID", command_, AM_HexCode()},         // int: in hexadecimal
//           {"partner", partner_},                        // AM_ControlRef; include its class
//           // A last argument, an AM_SettingUse, says what becomes of any row:
//           {"iterate", iterates_, noYesWords, false, switchInMenu("Iterate")},
//       };
//   }
//   Dial::Dial(...) { dialProperties().reset(); }
//   AM_Properties Dial::getPropertyDescriptions() {
//       return Base::getPropertyDescriptions() + dialProperties();
//   }
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

class AM_GuiObject;

// The names of an integer's values: constexpr std::string_view styleNames[] = {"flat", "round"};
using AM_ValueNames = std::span<const std::string_view>;

// The words of a switch: for "off", and for "on". A record with any other leaves the default; where
// "off" has none, every word switches on.
inline constexpr std::string_view noYesWords[] = {"NO", "YES"};
inline constexpr std::string_view directionNames[] = {"horizontal", "vertical"};

// What becomes of a row.
struct AM_SettingUse {
    // Its entry in the GUI editor's menu: a switch, or a sub-menu of named values.
    std::string_view menu = {};
    int id = 0;                        // of its record
    bool early = false;                // written with the control, not once all controls exist
    std::optional<bool> written = {};  // otherwise while it differs from its default
    bool cloned = true;
    bool inspected = false;  // shown by the inspector, and copied with a control's looks
};
inline constexpr AM_SettingUse propertyUse{.inspected = true};
inline constexpr AM_SettingUse fixedUse{.early = true, .written = true};
inline constexpr AM_SettingUse directionUse{.menu = "vertical", .early = true, .written = true};
constexpr AM_SettingUse propertyInMenu(std::string_view title) {
    return {.menu = title, .inspected = true};
}
constexpr AM_SettingUse switchInMenu(std::string_view title) {
    return {.menu = title, .early = true};
}
constexpr AM_SettingUse lateSwitchInMenu(std::string_view title) {
    return {.menu = title, .id = 1};
}

// A whole number that scripts spell in hexadecimal.
struct AM_HexCode {
    uint32_t defaultValue = 0;
};

// A row refers to its member, its name and its value names; it must not outlive them.
class AM_View_Property {
    template <typename T>
    static constexpr bool isWhole = std::is_enum_v<T> ||
                                    (std::is_integral_v<T> && !std::is_same_v<T, bool>);

public:
    enum class Kind { real, integer, code, text, yesNo, control };

    AM_View_Property(std::string_view name, float& member, float minimum, float maximum,
                     float defaultValue, float step, AM_SettingUse use = propertyUse)
        : AM_View_Property(Kind::real, name, member, minimum, maximum, defaultValue, step, use) {}

    template <typename Whole>
    requires isWhole<Whole> AM_View_Property(std::string_view name, Whole& member, float minimum,
                                             float maximum, float defaultValue, float step = 1.0f,
                                             AM_SettingUse use = propertyUse)
        : AM_View_Property(Kind::integer, name, member, minimum, maximum, defaultValue, step, use) {
    }

    // The range is that of the names.
    template <typename Whole>
    requires isWhole<Whole> AM_View_Property(std::string_view name, Whole& member,
                                             AM_ValueNames names,
                                             std::type_identity_t<Whole> defaultValue,
                                             AM_SettingUse use = propertyUse)
        : AM_View_Property(name, member, 0.0f, static_cast<float>(names.size()) - 1.0f,
                           static_cast<float>(defaultValue), 1.0f, use) {
        valueNames = names;
    }

    template <typename Whole>
    requires isWhole<Whole> AM_View_Property(std::string_view name, Whole& member,
                                             AM_ValueNames names, float minimum, float maximum,
                                             std::type_identity_t<Whole> defaultValue)
        : AM_View_Property(name, member, minimum, maximum, static_cast<float>(defaultValue)) {
        valueNames = names;
    }

    template <typename Whole>
    requires isWhole<Whole> AM_View_Property(std::string_view name, Whole& member, AM_HexCode code,
                                             AM_SettingUse use = {})
        : AM_View_Property(Kind::code, name, member, 0.0f, 0.0f,
                           static_cast<float>(code.defaultValue), 1.0f, use) {}

    AM_View_Property(std::string_view name, bool& member, bool defaultValue,
                     AM_SettingUse use = propertyUse)
        : AM_View_Property(Kind::yesNo, name, member, 0.0f, 1.0f, defaultValue, 1.0f, use) {}

    // Of the words, only that of the changed state is ever needed.
    AM_View_Property(std::string_view name, bool& member, AM_ValueNames words, bool defaultValue,
                     AM_SettingUse use = {})
        : AM_View_Property(name, member, defaultValue, use) {
        valueNames = words;
    }

    // Longer texts are cut to `capacity` bytes, between characters. An inspected text is always
    // written.
    AM_View_Property(std::string_view name, std::string& member, std::size_t capacity,
                     std::string_view defaultText = {}, AM_SettingUse use = propertyUse)
        : kind(Kind::text),
          name(name),
          capacity(capacity),
          defaultText(defaultText),
          use(use),
          member_(&member) {
        if (use.inspected)
            this->use.written = true;
    }

    // Another control, by its name: an AM_ControlRef, which clones start without.
    template <typename Reference>
    requires requires(Reference& reference) { reference.operator->(); }
    AM_View_Property(std::string_view name, Reference& member, AM_SettingUse use = {})
        : kind(Kind::control),
          name(name),
          use(use),
          member_(&member),
          loadControl_([](const void* from) -> AM_GuiObject* {
              return static_cast<const Reference*>(from)->get();
          }),
          storeControl_([](void* to, AM_GuiObject* control) {
              using Control = std::remove_pointer_t<decltype(member.get())>;
              *static_cast<Reference*>(to) = dynamic_cast<Control*>(control);
          }) {
        this->use.cloned = false;
    }

    // The value of any kind but a text and a control; yes is 1. Setting doesn't check the range.
    double getNumber() const;
    void setNumber(double number) const;
    // Moves a float or an integer by so many steps, within its range.
    void changeBy(float steps) const;

    // Null when there is none. One of another type than the member's empties it.
    AM_GuiObject* getControl() const { return loadControl_ ? loadControl_(member_) : nullptr; }
    void setControl(AM_GuiObject* control) const { storeControl_(member_, control); }

    // The value as scripts spell it: "0.50", "7", a value's name, "YES", or the text itself.
    std::string toText() const;
    // Of a text, without a copy.
    std::string_view getText() const { return textMember(); }
    // The reverse of toText(), but for controls. A named integer outside its range takes the
    // default. False when a switch only takes its default, since the word isn't its own.
    bool fromText(std::string_view text) const;

    bool isDefault() const;
    // Writers leave the others out.
    bool isWritten() const { return use.written.value_or(!isDefault()); }
    void reset() const;

    Kind kind;
    std::string_view name;
    AM_ValueNames valueNames;
    float minimum = 0.0f;
    float maximum = 0.0f;
    float defaultValue = 0.0f;
    float step = 0.0f;  // a float is written with two decimals, below 0.01 with five
    std::size_t capacity = 0;
    std::string_view defaultText;
    AM_SettingUse use;

private:
    template <typename T>
    AM_View_Property(Kind kind, std::string_view name, T& member, float minimum, float maximum,
                     float defaultValue, float step, AM_SettingUse use)
        : kind(kind),
          name(name),
          minimum(minimum),
          maximum(maximum),
          defaultValue(defaultValue),
          step(step),
          use(use),
          member_(&member),
          load_([](const void* from) { return static_cast<double>(*static_cast<const T*>(from)); }),
          store_([](void* to, double number) {
              using Between = std::conditional_t<isWhole<T>, long long, double>;
              *static_cast<T*>(to) = static_cast<T>(static_cast<Between>(number));
          }) {}

    bool readWord(std::string_view word) const;
    std::string& textMember() const { return *static_cast<std::string*>(member_); }

    void* member_;
    double (*load_)(const void*) = nullptr;
    void (*store_)(void*, double) = nullptr;
    AM_GuiObject* (*loadControl_)(const void*) = nullptr;
    void (*storeControl_)(void*, AM_GuiObject*) = nullptr;
};

// The rows of one object, in the order in which they are written and shown.
class AM_Properties {
public:
    AM_Properties() = default;
    AM_Properties(std::initializer_list<AM_View_Property> rows) : rows_(rows) {}

    void add(const AM_View_Property& row) { rows_.push_back(row); }
    // One row for each of several controls; its place is the id of its record.
    template <typename References>
    static AM_Properties ofEach(std::string_view name, References& members) {
        AM_Properties rows;
        for (int id = 0; auto& member : members)
            rows.add({name, member, {.id = id++}});
        return rows;
    }
    friend AM_Properties operator+(AM_Properties first, const AM_Properties& second) {
        first.rows_.insert(first.rows_.end(), second.begin(), second.end());
        return first;
    }

    std::vector<AM_View_Property>::const_iterator begin() const { return rows_.begin(); }
    std::vector<AM_View_Property>::const_iterator end() const { return rows_.end(); }
    int size() const { return static_cast<int>(rows_.size()); }
    const AM_View_Property& operator[](int index) const {
        return rows_[static_cast<std::size_t>(index)];
    }
    // The first row of that name, or null.
    const AM_View_Property* find(std::string_view name) const;
    // The row for another control that a record names; its id matters where there are several.
    const AM_View_Property* findControl(std::string_view name, int id) const;
    AM_Properties inspected() const;

    // Gives every member its default.
    void reset() const;

    // Hands a record's value to the rows of its name, up to the first integer or switch that knows
    // it, and answers the kind of the last row that took it; nothing when no row has the name.
    std::optional<AM_View_Property::Kind> read(std::string_view name, std::string_view text) const;

    // Calls write(name, text) for each row that belongs in a script.
    template <typename Write>
    void forEachChanged(Write&& write) const {
        for (const AM_View_Property& row : rows_) {
            if (row.isWritten()) {
                write(row.name, row.toText());
            }
        }
    }

private:
    std::vector<AM_View_Property> rows_;
};

class iView_PropertyInterface {
public:
    virtual AM_Properties getPropertyDescriptions() { return {}; }

protected:
    ~iView_PropertyInterface() = default;
};
