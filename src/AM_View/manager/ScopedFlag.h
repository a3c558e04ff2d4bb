// Sets a variable for as long as a scope lasts, however that is left.
#pragma once

template <typename Value>
class ScopedFlag {
public:
    // At the end the variable gets its type's zero.
    ScopedFlag(Value& variable, Value value) : variable_(variable) { variable_ = value; }
    ~ScopedFlag() { variable_ = Value{}; }
    ScopedFlag(const ScopedFlag&) = delete;
    ScopedFlag& operator=(const ScopedFlag&) = delete;

private:
    Value& variable_;
};
