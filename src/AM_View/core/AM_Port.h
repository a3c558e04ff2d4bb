// The ports through which controls are bound to parameters, and the values that pass them.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

class AM_ViewControl;
namespace AM_ValueToString {
class Converter;
}

// A number, the bytes of a text or a record, or nothing. It doesn't own its bytes: whoever wants
// them beyond the call that brought them makes a copy.
class AM_PortValue {
public:
    AM_PortValue() = default;
    AM_PortValue(float number) : form_(Form::number), number_(number) {}

    static AM_PortValue block(std::span<const std::byte> bytes) {
        AM_PortValue value;
        value.form_ = Form::bytes;
        value.bytes_ = bytes;
        return value;
    }
    // No terminating zero is among its bytes.
    static AM_PortValue text(std::string_view text) {
        return block(std::as_bytes(std::span(text)));
    }
    template <typename Record>
    requires std::is_trivially_copyable_v<Record>
    static AM_PortValue record(const Record& record) {
        return block(std::as_bytes(std::span(&record, 1)));
    }

    explicit operator bool() const { return form_ != Form::none; }
    bool isNumber() const { return form_ == Form::number; }

    // Each is 0 or empty for a value of another form.
    float number() const { return number_; }
    std::span<const std::byte> bytes() const { return bytes_; }
    // The bytes up to the first zero.
    std::string_view text() const {
        const std::string_view all(reinterpret_cast<const char*>(bytes_.data()), bytes_.size());
        return all.substr(0, all.find('\0'));
    }
    // A copy; nothing when there are too few bytes.
    template <typename Record>
    requires std::is_trivially_copyable_v<Record> std::optional<Record> as()
    const {
        if (bytes_.size() < sizeof(Record))
            return std::nullopt;
        std::optional<Record> record(std::in_place);
        std::memcpy(&*record, bytes_.data(), sizeof(Record));
        return record;
    }

private:
    enum class Form : uint8_t { none, number, bytes };

    Form form_ = Form::none;
    float number_ = 0.0f;
    std::span<const std::byte> bytes_;
};

// The kinds of parameter that a port accepts, one bit each.
using AM_PortKinds = uint32_t;

namespace PortKind {
constexpr AM_PortKinds of(ParamKind kind, ComplexType type = ComplexType::none) {
    return kind == ParamKind::complex ? 0x100u << static_cast<int>(type)
                                      : 1u << static_cast<int>(kind);
}
constexpr AM_PortKinds of(const ParamInfo& parameter) {
    return of(parameter.kind, parameter.complexType);
}

inline constexpr AM_PortKinds integer = of(ParamKind::integer);
inline constexpr AM_PortKinds continuous = of(ParamKind::continuous);
inline constexpr AM_PortKinds meta = of(ParamKind::meta);
inline constexpr AM_PortKinds meter = of(ParamKind::meter);  // not told of changes: poll getValue
inline constexpr AM_PortKinds target = of(ParamKind::target);
inline constexpr AM_PortKinds complex = of(ParamKind::complex);  // of no particular type
inline constexpr AM_PortKinds bytes = of(ParamKind::complex, ComplexType::bytes);  // polled too
inline constexpr AM_PortKinds structure = of(ParamKind::complex, ComplexType::structure);
inline constexpr AM_PortKinds text = of(ParamKind::complex, ComplexType::text);
inline constexpr AM_PortKinds points = of(ParamKind::complex, ComplexType::points);

// Those whose value the port itself keeps.
inline constexpr AM_PortKinds numbers = integer | continuous | meta | target;
// Those that the keyboard can set.
inline constexpr AM_PortKinds typeable = integer | continuous | target;
}  // namespace PortKind

// One row of a control type's table of ports or of listeners; its position is its number.
struct AM_PortDescriptor {
    std::string_view name;  // as scripts spell it
    AM_PortKinds kinds = 0;

    constexpr bool accepts(const ParamInfo& parameter) const {
        return (kinds & PortKind::of(parameter)) != 0;
    }
};

// Lives as long as its owner, and stays where it is.
struct AM_Port {
    const AM_PortDescriptor* descriptor = nullptr;
    int number = 0;
    AM_ViewControl* owner = nullptr;
    const ParamInfo* parameter = nullptr;  // null while unbound
    int parameterOffset = 0;               // from the parameter that the skin names
    const AM_ValueToString::Converter* converter = nullptr;  // null: the parameter's own text
    float value = 0.0f;
    std::vector<AM_ViewControl*> listeners;
    bool isTellingListeners = false;  // a skin may link ports in a circle

    bool isBoundTo(AM_PortKinds kinds) const {
        return parameter && (kinds & PortKind::of(*parameter)) != 0;
    }
    bool hasFlag(uint32_t flag) const { return parameter && parameter->hasFlag(flag); }
};
