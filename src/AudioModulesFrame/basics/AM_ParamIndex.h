// The two numbers of a parameter, each with a type of its own so that they can't be mixed up.
#pragma once

#include <cstdint>

// Its place in the engine's table, which any new module may move. It reads as a plain number; a
// plain number becomes one only where that is written down.
class AM_ParamIndex {
public:
    constexpr AM_ParamIndex() = default;  // no parameter
    explicit constexpr AM_ParamIndex(int32_t index) : index_(index) {}
    constexpr operator int32_t() const { return index_; }

private:
    int32_t index_ = -1;
};

// Its place for hosts, which songs store. `AM_AudioMan` turns one number into the other.
class AM_HostIndex {
public:
    constexpr AM_HostIndex() = default;  // a parameter that hosts don't see
    explicit constexpr AM_HostIndex(int32_t number) : number_(number) {}
    explicit AM_HostIndex(AM_ParamIndex) = delete;

    constexpr bool exists() const { return number_ >= 0; }
    constexpr bool isWithin(int64_t count) const { return exists() && number_ < count; }
    constexpr int32_t number() const { return number_; }  // for what the host reads
    bool operator==(const AM_HostIndex&) const = default;

private:
    int32_t number_ = -1;
};
