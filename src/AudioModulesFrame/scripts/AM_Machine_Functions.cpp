// The functions built into the script machine.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "AudioModulesFrame/scripts/AM_Machine.h"

#include <cmath>
#include <mutex>
#include <numbers>

namespace {

using UnaryFunction = float (*)(float);
using BinaryFunction = float (*)(float, float);

// The function is a template argument, so each instantiation is a plain routine that fits the
// table. The argument and the result share one register.
template <UnaryFunction function>
bool call(AM_Machine& machine) {
    float& x = machine.floatRegisters[machine.getCode().mainRegister];
    x = function(x);
    return machine.next();
}

// Two arguments lie in neighbouring float registers. The result replaces the first and the second
// stays as it was, so the script finds the result where the first argument was.
template <BinaryFunction function>
bool call(AM_Machine& machine) {
    float* const arguments = &machine.floatRegisters[machine.getCode().mainRegister];
    arguments[0] = function(arguments[0], arguments[1]);
    return machine.next();
}

// Between -limit and limit.
float clampToLimit(float x, float limit) {
    // The lower bound is applied last and wins if limit is negative: x = 0 with limit = -1 gives
    // most = -1, then 1. A NaN in x passes through both comparisons.
    const float most = limit < x ? limit : x;
    return -limit > most ? -limit : most;
}

// One sequence for the whole process, so that a preset sounds different each time it is loaded.
float drawRandom(float low, float high) {
    // Each draw changes the generator, so machines on different threads have to take turns.
    static std::mutex lock;
    static NoiseGenerator noise;
    const std::lock_guard guard(lock);
    return fastRandomRange(low, high, noise);
}

// Shows a script's author how arguments arrive.
bool paramTest(AM_Machine& machine) {
    const float* const floats = &machine.floatRegisters[machine.getCode().mainRegister];
    const int32_t* const ints = &machine.intRegisters[machine.getCode().auxRegister];
    // Floats and ints are counted separately: the third parameter is the second float and
    // therefore floats[1], not floats[2].
    AM_STD::trace("paramTest( %.2f, %d, %.2f, %d, %d, %.2f )\n", floats[0], ints[0], floats[1],
                  ints[1], ints[2], floats[2]);
    return machine.next();
}

// A signature gives the result first, then the parameters. The square root of a negative number is
// 0 here instead of NaN, while the logarithms leave such input to the library.
constexpr FunctionRecord functions[] = {
    {"abs", "FF", call<[](float x) { return std::fabs(x); }>},
    {"atan", "FF", call<[](float x) { return std::atan(x); }>},
    {"cos", "FF", call<[](float x) { return std::cos(x); }>},
    {"clamp", "FFF", call<clampToLimit>},
    {"ln", "FF", call<[](float x) { return std::log(x); }>},
    {"log2", "FF", call<[](float x) { return std::log(x) * std::numbers::log2e_v<float>; }>},
    {"log10", "FF", call<[](float x) { return std::log(x) * std::numbers::log10e_v<float>; }>},
    {"max", "FFF", call<[](float x, float y) { return y < x ? x : y; }>},
    {"min", "FFF", call<[](float x, float y) { return x < y ? x : y; }>},
    {"pow", "FFF", call<[](float x, float y) { return std::pow(x, y); }>},
    {"pow2", "FF", call<[](float x) { return std::exp2(x); }>},
    {"rand", "FFF", call<drawRandom>},
    {"sin", "FF", call<[](float x) { return std::sin(x); }>},
    {"sqrt", "FF", call<[](float x) { return std::sqrt(x < 0.0f ? 0.0f : x); }>},
    {"tan", "FF", call<[](float x) { return std::tan(x); }>},
    {"tanh", "FF", call<[](float x) { return std::tanh(x); }>},
    {"paramTest", "FFIFIIF", paramTest},
};

}  // namespace

std::span<const FunctionRecord> getBuiltInFunctions() {
    return functions;
}
