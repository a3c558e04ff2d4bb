// The settings of controls and graphics as tables: one row binds a name to a member, and reading,
// writing, inspecting and the starting values all walk the rows.
//
//   AM_Properties Dial::dialProperties() {
//       return {
//           {"Radius", radius_, 1, 100, 12, 0.5f},        // float: minimum, maximum, default, step
//           {"Ticks", ticks_, 0, 64, 11},                 // int: the same, the step is optional
//           {"Style", style_, styleNames, Style::flat},   // enum or int with names: default
//           {"Bipolar", isBipolar_, false},               // bool: default
//           {"Caption", caption_, 63},                    // std::string: its capacity, and a
//                                                         // default if it has one
//       };
//   }
//   Dial::Dial(...) { dialProperties().reset(); }
//   AM_Properties Dial::getPropertyDescriptions() {
//       return Base::getPropertyDescriptions() + dialProperties();
//   }
#pragma once

#include <cstddef>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// The names of an integer's values: constexpr std::string_view styleNames[] = {"flat", "round"};
using AM_ValueNames = std::span<const std::string_view>;

// A row refers to its member, its name and its value names; it must not outlive them.
class AM_View_Property {
    template <typename T>
    static constexpr bool isWhole = std::is_enum_v<T> ||
                                    (std::is_integral_v<T> && !std::is_same_v<T, bool>);

public:
    enum class Kind { real, integer, text, yesNo };

    AM_View_Property(std::string_view name, float& member, float minimum, float maximum,
                     float defaultValue, float step)
        : AM_View_Property(Kind::real, name, member, minimum, maximum, defaultValue, step) {}

    template <typename Whole>
    requires isWhole<Whole> AM_View_Property(std::string_view name, Whole& member, float minimum,
                                             float maximum, float defaultValue, float step = 1.0f)
        : AM_View_Property(Kind::integer, name, member, minimum, maximum, defaultValue, step) {}

    // The range is that of the names.
    template <typename Whole>
    requires isWhole<Whole> AM_View_Property(std::string_view name, Whole& member,
                                             AM_ValueNames names,
                                             std::type_identity_t<Whole> defaultValue)
        : AM_View_Property(name, member, names, 0.0f, static_cast<float>(names.size()) - 1.0f,
                           defaultValue) {}

    template <typename Whole>
    requires isWhole<Whole> AM_View_Property(std::string_view name, Whole& member,
                                             AM_ValueNames names, float minimum, float maximum,
                                             std::type_identity_t<Whole> defaultValue)
        : AM_View_Property(name, member, minimum, maximum, static_cast<float>(defaultValue)) {
        valueNames = names;
    }

    AM_View_Property(std::string_view name, bool& member, bool defaultValue)
        : AM_View_Property(Kind::yesNo, name, member, 0.0f, 1.0f, defaultValue, 1.0f) {}

    // Longer texts are cut to `capacity` bytes, between characters.
    AM_View_Property(std::string_view name, std::string& member, std::size_t capacity,
                     std::string_view defaultText = {})
        : kind(Kind::text),
          name(name),
          capacity(capacity),
          defaultText(defaultText),
          member_(&member) {}

    // The value of any kind but a text; yes is 1. Setting doesn't check the range.
    double getNumber() const;
    void setNumber(double number) const;
    // Moves a float or an integer by so many steps, within its range.
    void changeBy(float steps) const;

    // The value as scripts spell it: "0.50", "7", a value's name, "YES", or the text itself.
    std::string toText() const;
    // Of a text, without a copy.
    std::string_view getText() const { return textMember(); }
    // The reverse of toText(). A named integer outside its range takes the default.
    void fromText(std::string_view text) const;

    // Writers leave such a row out. Never true of a text.
    bool isDefault() const;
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

private:
    template <typename T>
    AM_View_Property(Kind kind, std::string_view name, T& member, float minimum, float maximum,
                     float defaultValue, float step)
        : kind(kind),
          name(name),
          minimum(minimum),
          maximum(maximum),
          defaultValue(defaultValue),
          step(step),
          member_(&member),
          load_([](const void* from) { return static_cast<double>(*static_cast<const T*>(from)); }),
          store_([](void* to, double number) {
              using Between = std::conditional_t<isWhole<T>, long long, double>;
              *static_cast<T*>(to) = static_cast<T>(static_cast<Between>(number));
          }) {}

    std::string& textMember() const { return *static_cast<std::string*>(member_); }

    void* member_;
    double (*load_)(const void*) = nullptr;
    void (*store_)(void*, double) = nullptr;
};

// The rows of one object, in the order in which they are written and shown.
class AM_Properties {
public:
    AM_Properties() = default;
    AM_Properties(std::initializer_list<AM_View_Property> rows) : rows_(rows) {}

    void add(const AM_View_Property& row) { rows_.push_back(row); }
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

    // Gives every member its default.
    void reset() const;

    // Hands a record's value to the rows of its name, up to the first integer or yes/no row, and
    // answers the kind of the last row that took it; nothing when no row has the name.
    std::optional<AM_View_Property::Kind> read(std::string_view name, std::string_view text) const;

    // Calls write(name, text) for each row that belongs in a script.
    template <typename Write>
    void forEachChanged(Write&& write) const {
        for (const AM_View_Property& row : rows_) {
            if (!row.isDefault()) {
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
