// The script machine: its instructions, its registers, and the functions built into it.
#pragma once

#include "AudioModulesFrame/scripts/AM_PScript.h"

#include <array>
#include <cstdint>
#include <span>
#include <type_traits>
#include <vector>

// Operators have four codes in a row: float with float, int with int, float with int, int with
// float (left operand first). Where only the first is named, add the variant: 1 for a left int,
// plus 2 for operands of different types.
enum Opcode : uint8_t {
    op_endOfLine = 0,
    op_stop = 1,
    op_nop = 2,
    op_jump = 3,
    op_branch = 4,
    op_branchTrue = 5,
    op_branchFalse = 6,
    op_jsr = 7,
    op_rts = 8,
    op_loadFloat = 9,  // each load and store has a float and an int code
    op_loadFloatElement = 11,
    op_loadFloatConstant = 13,
    op_loadIntConstant = 14,
    op_loadFloatObject = 15,
    op_storeFloat = 17,
    op_storeFloatElement = 19,
    op_storeFloatObject = 21,
    op_result = 23,     // 23 and 24 hand results over; never emitted
    op_increment = 25,  // each of these five has a float and an int code
    op_decrement = 27,
    op_negate = 29,
    op_not = 31,
    op_complement = 33,
    op_arrayAddress = 35,
    op_convert = 37,  // f<-f, i<-i, f<-i, i<-f
    op_multiply = 41,
    op_divide = 45,
    op_modulo = 49,
    op_add = 53,
    op_subtract = 57,
    op_shiftLeft = 61,
    op_shiftRight = 65,
    op_less = 69,
    op_lessOrEqual = 73,
    op_greater = 77,
    op_greaterOrEqual = 81,
    op_equal = 85,
    op_notEqual = 89,
    op_bitAnd = 93,
    op_bitXor = 97,
    op_bitOr = 101,
    op_logicalAnd = 105,
    op_logicalOr = 109,
    op_conditional = 113,
    op_alternative = 117,
    op_postIncrement = 121,  // float, int
    op_postDecrement = 123,  // float, int
    op_assign = 125,
    op_assignAdd = 129,
    op_assignSubtract = 133,
    op_assignMultiply = 137,
    op_assignDivide = 141,
    op_assignModulo = 145,
    op_assignAnd = 149,
    op_assignOr = 153,
    op_assignXor = 157,
    op_assignShiftLeft = 161,
    op_assignShiftRight = 165,
    op_callFloat = 169,
    op_callInt = 170,
    op_callFloatObject = 171,
    op_callIntObject = 172,
    op_done = 173,
    numOpcodes = 174,
};

constexpr Opcode getVariant(Opcode first, int variant) {
    return static_cast<Opcode>(first + variant);
}

// One row of the instruction table.
struct Operation {
    MachineRoutine routine = nullptr;
    uint8_t precedence = 0;  // of operators with a right operand: 5 binds closest, 12 assigns
    char name[24] = {};
};

inline constexpr uint8_t closestPrecedence = 5;
inline constexpr uint8_t assignmentPrecedence = 12;

// All operations, in the order of their codes.
std::span<const Operation, numOpcodes> getOperations();
std::span<const FunctionRecord> getBuiltInFunctions();

// One compiled instruction.
struct ByteCode {
    union Operand {
        int32_t immediate;  // a variable's number, an int, or a jump relative to this instruction
        float constant;
        AMM_ObjectProperty* object;
        AMM_ObjectMethod* method;
        const AM_Symbol* function;
    };

    explicit ByteCode(Opcode opcode_, uint8_t mainRegister_ = 0, uint8_t auxRegister_ = 0,
                      Operand operand_ = {})
        : opcode(opcode_),
          mainRegister(mainRegister_),
          auxRegister(auxRegister_),
          operand(operand_),
          routine(getOperations()[opcode_].routine) {}

    Opcode opcode;
    uint8_t mainRegister;  // left operand and result, or the first float argument of a call
    uint8_t auxRegister;   // right operand, index, or the first int argument of a call
    Operand operand;
    MachineRoutine routine;  // a call has the one of its function
};

// Holds the program of one preset text and runs it. Belongs to the thread that parses the preset.
//
// Scripts come with presets from anywhere, so every way to keep the machine busy has its limit.
// Reaching one ends the run.
class AM_Machine {
public:
    static constexpr uint32_t maxCodes = 32768;
    static constexpr uint32_t numRegisters = 256;
    static constexpr int32_t maxChains = 100'000;           // of one run; a chain is one statement
    static constexpr int32_t maxBackwardJumps = 100'000;    // of one run
    static constexpr int32_t maxInstructions = 10'000'000;  // of all runs
    static constexpr int32_t maxCallDepth = 64;

    // Runs the codes from `first` on; the last one ends a line.
    void runCodes(int32_t first);

    // --- For the instructions

    const ByteCode& getCode() const { return codes[instructionCounter]; }
    template <typename Value>
    Value& getRegister(uint32_t number) {
        if constexpr (std::is_same_v<Value, float>)
            return floatRegisters[number];
        else
            return intRegisters[number];
    }
    bool next() {
        ++instructionCounter;
        return true;
    }
    bool jump();
    bool callFunction();

    std::vector<ByteCode> codes;
    int32_t instructionCounter = 0;
    std::array<float, numRegisters> floatRegisters{};
    std::array<int32_t, numRegisters> intRegisters{};
    ExpScope scope;

private:
    void runChain();
    void runBody(const AM_Symbol& function);
    void stop(const char* reason, int32_t limit);

    bool isStopped_ = false;
    int32_t numChains_ = 0;
    int32_t numBackwardJumps_ = 0;
    int32_t numInstructions_ = 0;
    int32_t callDepth_ = 0;
};
