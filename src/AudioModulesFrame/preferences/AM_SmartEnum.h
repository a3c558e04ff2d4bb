// A named value that knows the other values of its enumeration.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <utility>

template <typename Value>
class SmartEnum {
public:
    explicit SmartEnum(std::string name) : name_(std::move(name)) {}
    virtual ~SmartEnum() = default;

    const std::string& getName() const { return name_; }

    // All values of the enumeration, in their order.
    virtual std::span<const Value> getEntries() const = 0;

    // The value with exactly this name, or null.
    const Value* find(std::string_view name) const {
        for (const Value& entry : getEntries()) {
            if (entry.getName() == name)
                return &entry;
        }
        return nullptr;
    }

private:
    std::string name_;
};
