// The border at which the database's failures become a trace line and a neutral answer.
#pragma once

#include "AM_STD/AM_TraceFormat.h"

#include <exception>
#include <type_traits>

namespace AM_Presets {

// What the function answers; after a failure false, 0, nothing or an empty list.
template <typename Function>
std::invoke_result_t<Function> attempt(Function&& function) {
    try {
        return function();
    } catch (const std::exception& error) {
        AM_STD::traceFormat("sqlite error:{}", error.what());
        return std::invoke_result_t<Function>();
    }
}

}  // namespace AM_Presets
