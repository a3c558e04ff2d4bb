// The functions that every formula knows.
#include "wavetables/script/Expression.h"
#include "wavetables/script/WaveFrames.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>

namespace {

// Counting functions give infinity beyond this.
constexpr uint32_t largestCount = std::numeric_limits<uint32_t>::max();
constexpr double beyondCounting = std::numeric_limits<double>::infinity();
constexpr double noCount = std::numeric_limits<double>::quiet_NaN();

// The negated comparison sends NaN to noCount along with negative numbers. A fractional argument
// counts as its whole part, so 3.7 gives 1 * 2 * 3 = 6.
double factorial(double x) {
    if (!(x >= 0.0))
        return noCount;
    uint32_t result = 1;
    for (uint32_t i = 1; i <= x; ++i) {
        // Tests before multiplying, because an unsigned product would wrap silently. After 12 the
        // result is 479001600, which fits 8 times into the largest count, so 13 gives infinity.
        // This also ends the loop for huge or infinite arguments.
        if (i > largestCount / result)
            return beyondCounting;
        result *= i;
    }
    return result;
}

double combinations(double things, double chosen) {
    // NaN in either argument fails here too. Since chosen is at most things, n - wanted below
    // can't wrap.
    if (!(chosen >= 0.0 && chosen <= things))
        return noCount;
    if (things > largestCount)
        return beyondCounting;
    const auto n = static_cast<uint32_t>(things);
    const auto wanted = static_cast<uint32_t>(chosen);
    // Choosing 3 of 5 equals leaving out 2, so the shorter way is counted.
    const uint32_t r = std::min(wanted, n - wanted);
    uint32_t result = 1;
    for (uint32_t i = 1; i <= r; ++i) {
        const uint32_t factor = n - r + i;
        if (result > largestCount / factor)
            return beyondCounting;
        // Multiplying first keeps the division exact, as each step ends on a whole binomial
        // coefficient. For 5 and 3, r is 2 and the factors are 4 and 5: 1 * 4 / 1 = 4, then 4 * 5
        // / 2 = 10.
        result = result * factor / i;
    }
    return result;
}

double permutations(double things, double chosen) {
    return combinations(things, chosen) * factorial(chosen);
}

double flooredDecibels(double x) {
    constexpr double floorInDecibels = -150.0;
    // Zero and negative numbers have no finite logarithm; they end at the floor with everything
    // else that quiet.
    return x <= WaveScript::decibelsToLinear(floorInDecibels) ? floorInDecibels
                                                              : WaveScript::linearToDecibels(x);
}

double fraction(double x) {
    // Lies from 0 upwards for negative numbers as well: -0.25 gives 0.75.
    return x - std::floor(x);
}

double roundHalfUp(double x) {
    // Differs from std::round for negative halves: -2.5 becomes -2, not -3.
    return std::floor(x + 0.5);
}

double signOrOne(double x) {
    return x < 0.0 ? -1.0 : 1.0;
}

constexpr ExprBinding pureFunction(std::string_view name, int arity, ExprFunction function) {
    return {.name = name, .function = function, .arity = arity, .isPure = true};
}

template <double (*function)(double)>
constexpr ExprBinding unary(std::string_view name) {
    // The function is a template argument, so the lambda captures nothing and converts to a plain
    // ExprFunction pointer.
    return pureFunction(name, 1, [](void*, double a, double, double) { return function(a); });
}

template <double (*function)(double, double)>
constexpr ExprBinding binary(std::string_view name) {
    return pureFunction(name, 2, [](void*, double a, double b, double) { return function(a, b); });
}

// The order doesn't matter to the lookup. Both "ln" and "log" are the natural logarithm, and
// constants are functions without arguments. "select" receives both choices already computed.
constexpr ExprBinding builtInFunctions[] = {
    unary<std::fabs>("abs"),
    unary<std::acos>("acos"),
    unary<std::asin>("asin"),
    unary<std::atan>("atan"),
    binary<std::atan2>("atan2"),
    unary<std::ceil>("ceil"),
    unary<std::cos>("cos"),
    unary<std::cosh>("cosh"),
    unary<WaveScript::decibelsToLinear>("db_lin"),
    pureFunction("e", 0, [](void*, double, double, double) { return std::numbers::e; }),
    unary<std::exp>("exp"),
    unary<factorial>("fac"),
    unary<std::floor>("floor"),
    unary<fraction>("frac"),
    unary<flooredDecibels>("lin_db"),
    unary<std::log>("ln"),
    unary<std::log>("log"),
    unary<std::log10>("log10"),
    binary<combinations>("ncr"),
    binary<permutations>("npr"),
    pureFunction("pi", 0, [](void*, double, double, double) { return std::numbers::pi; }),
    binary<std::pow>("pow"),
    unary<roundHalfUp>("round"),
    pureFunction("select", 3, [](void*, double a, double b, double c) { return a != 0.0 ? b : c; }),
    unary<signOrOne>("sign"),
    unary<std::sin>("sin"),
    unary<std::sinh>("sinh"),
    unary<std::sqrt>("sqrt"),
    unary<std::tan>("tan"),
    unary<std::tanh>("tanh"),
};

}  // namespace

const ExprBinding* findBuiltInFunction(std::string_view name) {
    // Needs an exact match, case included. The pointer leads into a static table and stays valid.
    const auto found = std::ranges::find(builtInFunctions, name, &ExprBinding::name);
    return found == std::end(builtInFunctions) ? nullptr : found;
}
