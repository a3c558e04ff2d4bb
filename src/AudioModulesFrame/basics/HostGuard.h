// The border to a host, which no exception crosses.
#pragma once

#include "AM_STD/AM_Trace.h"

#include <exception>
#include <type_traits>

// Does what the host has asked for. When that fails, the host gets a value of zero, or the one that
// is named.
template <class Function, class Result = std::invoke_result_t<Function>>
Result AM_guardHostCall(Function function) noexcept {
    try {
        return function();
    } catch (const std::exception& error) {
        AM_STD::trace("ERROR: a call of the host has failed: %s", error.what());
    } catch (...) {
        AM_STD::trace("ERROR: a call of the host has failed");
    }
    return Result();
}

template <class Function, class Result = std::invoke_result_t<Function>>
Result AM_guardHostCall(std::type_identity_t<Result> onFailure, Function function) noexcept {
    Result result = onFailure;
    AM_guardHostCall([&] { result = function(); });
    return result;
}
