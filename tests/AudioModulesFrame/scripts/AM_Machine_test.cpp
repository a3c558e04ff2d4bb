// What single instructions make of their registers, where types and limits meet.
#include "AudioModulesFrame/scripts/AM_Machine.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

namespace AM_Machine_test {

// Puts two operands straight into the registers, runs one instruction without the compiler and
// reads the result from the left operand's register. The number added to an opcode selects the
// operand types: 0 for two floats, 1 for two ints, 2 for a float with an int, 3 for an int with a
// float. A case whose number does not fit its operand types would read the wrong registers.
// Built-in functions are called in the same way, through an instruction that carries their
// routine.
constexpr float notANumber = std::numeric_limits<float>::quiet_NaN();
// Also what a float becomes when it does not fit an int: 2147483647 rounds up to 2^31 as a float
// and comes back as this.
constexpr int32_t lowest = std::numeric_limits<int32_t>::min();

// Runs one instruction on registers 1 and 2.
template <typename Left, typename Right>
Left run(int opcode, Left left, Right right) {
    AM_Machine machine;
    machine.getRegister<Left>(1) = left;
    machine.getRegister<Right>(2) = right;
    // The second code ends the run; runCodes(0) starts at the first.
    machine.codes = {ByteCode(static_cast<Opcode>(opcode), 1, 2), ByteCode(op_endOfLine)};
    machine.runCodes(0);
    return machine.getRegister<Left>(1);
}

TEST(Machine, calculatesWithInts) {
    struct Case {
        int opcode;
        int32_t left, right, expected;
    };
    // Overflow wraps: 2^30 * 6 is 2^32 + 2^31, of which the low 32 bits are the lowest int.
    // Division by 0 gives 0, and lowest / -1, which is undefined in C++, must give lowest. A shift
    // uses the low five bits of its count, so 33 shifts by 1.
    const Case cases[] = {
        {op_multiply + 1, 1 << 30, 6, lowest},
        {op_divide + 1, 7, 0, 0},
        {op_divide + 1, lowest, -1, lowest},
        {op_modulo + 1, -7, 2, -1},
        {op_modulo + 1, 7, 0, 0},
        {op_modulo + 1, lowest, -1, 0},
        {op_shiftLeft + 1, 1, 33, 2},
        {op_shiftRight + 1, -8, 1, -4},
        {op_assignOr + 1, 5, 3, 7},
        {op_negate + 1, lowest, 0, lowest},
        {op_not + 1, 5, 0, 0},
        {op_not + 1, 0, 0, 1},
        {op_assign + 1, 0, 16777217, 16777216},  // through a float
        {op_assign + 1, 0, 2147483647, lowest},
    };
    for (const Case& each : cases)
        EXPECT_EQ(run(each.opcode, each.left, each.right), each.expected)
            << getOperations()[each.opcode].name << " with " << each.left << ", " << each.right;
}

TEST(Machine, calculatesWithFloats) {
    struct Case {
        int opcode;
        float left, right, expected;
    };
    // Modulo cuts both floats to ints first: 7.9 and 2.5 give 7 % 2 = 1, and 0.5 becomes 0, which
    // gives 0. NaN counts as true in a logical and. op_not on floats is 1 for 2.5 and 0 for 0.0,
    // the reverse of its int form.
    const Case cases[] = {
        {op_modulo, 7.9f, 2.5f, 1.0f},
        {op_modulo, 7.9f, 0.5f, 0.0f},
        {op_equal, notANumber, notANumber, 0.0f},
        {op_notEqual, notANumber, notANumber, 1.0f},
        {op_less, notANumber, 1.0f, 0.0f},
        {op_greaterOrEqual, notANumber, 1.0f, 0.0f},
        {op_logicalAnd, notANumber, 1.0f, 1.0f},
        {op_not, 2.5f, 0.0f, 1.0f},
        {op_not, 0.0f, 0.0f, 0.0f},
    };
    for (const Case& each : cases)
        EXPECT_EQ(run(each.opcode, each.left, each.right), each.expected)
            << getOperations()[each.opcode].name << " with " << each.left << ", " << each.right;
    // A comparison cannot tell -0.0 from 0.0, so the sign bit is checked.
    EXPECT_TRUE(std::signbit(run(op_negate, 0.0f, 0.0f)));
}

// The left operand decides.
TEST(Machine, mixesTypes) {
    // 0.5 is cut to 0 before the multiplication, since the left side is an int.
    EXPECT_EQ(run(op_multiply + 3, 3, 0.5f), 0);
    EXPECT_EQ(run(op_multiply + 2, 0.5f, 3), 1.5f);
    EXPECT_EQ(run(op_equal + 3, 3, 3.7f), 1);
    EXPECT_EQ(run(op_equal + 2, 3.7f, 3), 0.0f);
    EXPECT_EQ(run(op_logicalAnd + 3, 1, 0.5f), 0);
    EXPECT_EQ(run(op_convert + 3, 0, -2.7f), -2);
    EXPECT_EQ(run(op_convert + 3, 0, notANumber), lowest);
}

TEST(Machine, callsBuiltInFunctions) {
    struct Case {
        std::string_view name;
        float x, y, expected;
    };
    // clamp holds x between -y and y, the lower bound last: with y = -1, 0 first goes down to -1
    // and then up to 1. The rand results are exact, so its numbers must repeat from one start of
    // the tests to the next.
    const Case cases[] = {
        {"clamp", 5, 2, 2},          {"clamp", -5, 2, -2},  {"clamp", 0, -1, 1},
        {"max", notANumber, 1, 1},   {"sqrt", -4, 0, 0},    {"pow", 2, 10, 1024},
        {"log10", 1000, 0, 3},       {"pow2", -1, 0, 0.5f}, {"rand", 0, 10, 4.9542069f},
        {"rand", 0, 1, 0.28876913f},
    };
    for (const Case& each : cases) {
        const auto function =
            std::ranges::find(getBuiltInFunctions(), each.name, &FunctionRecord::name);
        ASSERT_NE(function, getBuiltInFunctions().end()) << each.name;
        AM_Machine machine;
        machine.floatRegisters = {each.x, each.y};
        machine.codes = {ByteCode(op_callFloat), ByteCode(op_endOfLine)};
        machine.codes[0].routine = function->routine;
        machine.runCodes(0);
        // The result replaces the first argument in register 0.
        EXPECT_FLOAT_EQ(machine.floatRegisters[0], each.expected) << each.name;
    }
}

}  // namespace AM_Machine_test
