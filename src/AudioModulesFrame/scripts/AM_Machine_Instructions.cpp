// The instruction table and the routines behind it, except for script functions' calls.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/scripts/AM_Machine.h"

#include <functional>

namespace {

// Float to int has to go through toScriptInteger, because a plain cast is undefined for values
// beyond 32 bits: -2.7 becomes -2, and 3e9 becomes INT32_MIN.
template <typename To, typename From>
To convert(From value) {
    if constexpr (std::is_same_v<To, int32_t> && std::is_same_v<From, float>)
        return toScriptInteger(value);
    else
        return static_cast<To>(value);
}

// ---- Operators: how two values of one type meet ---------------------------------------------
// Whole numbers wrap; a conversion from 64 to 32 bits keeps the low ones.

struct Multiply {
    static float apply(float left, float right) { return left * right; }
    static int32_t apply(int32_t left, int32_t right) {
        // The product is formed in 64 bits, since overflow of a signed 32-bit product is
        // undefined. 65536 * 65536 is 2^32, whose low half is 0.
        return static_cast<int32_t>(int64_t{left} * right);
    }
};

struct Divide {
    static float apply(float left, float right) { return left / right; }
    static int32_t apply(int32_t left, int32_t right) {
        // Division by zero yields 0 instead of a trap. INT32_MIN / -1 is 2^31 in 64 bits and wraps
        // back to INT32_MIN.
        return right == 0 ? 0 : static_cast<int32_t>(int64_t{left} / right);
    }
};

struct Add {
    static float apply(float left, float right) { return left + right; }
    static int32_t apply(int32_t left, int32_t right) {
        return static_cast<int32_t>(int64_t{left} + right);
    }
};

struct Subtract {
    static float apply(float left, float right) { return left - right; }
    static int32_t apply(int32_t left, int32_t right) {
        return static_cast<int32_t>(int64_t{left} - right);
    }
};

// The outcome has the operands' own type, 1.0 or 1 for true, so that it can replace the left
// operand in its register.
template <typename Predicate>
struct Test {
    static float apply(float left, float right) { return Predicate()(left, right) ? 1.0f : 0.0f; }
    static int32_t apply(int32_t left, int32_t right) { return Predicate()(left, right) ? 1 : 0; }
};

// These know whole numbers only; floats are truncated first.
struct IntegerOperator {};

struct Modulo : IntegerOperator {
    static int32_t apply(int32_t left, int32_t right) {
        // The remainder takes the sign of the left operand: -7 mod 3 is -1. The 64-bit step
        // matters for INT32_MIN mod -1, which overflows in 32 bits but gives 0 here.
        return right == 0 ? 0 : static_cast<int32_t>(int64_t{left} % right);
    }
};

struct ShiftLeft : IntegerOperator {
    static int32_t apply(int32_t left, int32_t right) {
        // Only the low five bits of the count matter, as a shift by 32 or more is undefined: 1 <<
        // 33 gives 2, and a count of -1 shifts by 31.
        return static_cast<int32_t>(static_cast<uint32_t>(left) << (right & 31));
    }
};

struct ShiftRight : IntegerOperator {
    // The sign bit is copied in from the left, so -8 >> 1 is -4.
    static int32_t apply(int32_t left, int32_t right) { return left >> (right & 31); }
};

template <typename Function>
struct Bitwise : IntegerOperator {
    static int32_t apply(int32_t left, int32_t right) { return Function()(left, right); }
};

// ---- Routines -------------------------------------------------------------------------------

bool endChain(AM_Machine&) {
    // The instruction counter is left alone, so it still points at this instruction when the chain
    // ends.
    return false;
}

bool pass(AM_Machine& machine) {
    return machine.next();
}

bool jump(AM_Machine& machine) {
    return machine.jump();
}

// The condition is read from an int register, whatever produced it; any value other than 0 counts
// as true. A jump that is not taken goes on with the next instruction.
template <bool condition>
bool jumpIf(AM_Machine& machine) {
    const bool isTrue = machine.intRegisters[machine.getCode().mainRegister] != 0;
    return isTrue == condition ? machine.jump() : machine.next();
}

bool callFunction(AM_Machine& machine) {
    return machine.callFunction();
}

// The left register is operand and destination at once, so the left type decides the type of the
// result. The right operand is converted to it before the operator runs: int 7 + float 2.9 is 7 +
// 2 = 9, and int 0 < float 0.5 compares 0 with 0 and gives 0.
template <typename Operator, typename Left, typename Right>
bool operate(AM_Machine& machine) {
    const ByteCode& code = machine.getCode();
    Left& left = machine.getRegister<Left>(code.mainRegister);
    const Right right = machine.getRegister<Right>(code.auxRegister);
    // Whole-number operators convert both sides to int and the result back to the left type: float
    // 7.9 mod int 4 is 7 mod 4, stored as 3.0.
    if constexpr (std::is_base_of_v<IntegerOperator, Operator>)
        left = convert<Left>(Operator::apply(convert<int32_t>(left), convert<int32_t>(right)));
    else
        left = Operator::apply(left, convert<Left>(right));
    return machine.next();
}

// Every copy passes through a float, also one from int to int: beyond 2^24 it is rounded.
template <typename To, typename From>
bool copy(AM_Machine& machine) {
    const ByteCode& code = machine.getCode();
    // The detour also affects the top of the range: 2147483647 rounds up to 2^31 as a float, which
    // no longer fits, so toScriptInteger turns it into INT32_MIN. 16777217 arrives as 16777216.
    machine.getRegister<To>(code.mainRegister) =
        convert<To>(static_cast<float>(machine.getRegister<From>(code.auxRegister)));
    return machine.next();
}

// Runs a function of one value on the main register in place. The aux register is not used.
template <typename Value, Value (*function)(Value)>
bool change(AM_Machine& machine) {
    Value& value = machine.getRegister<Value>(machine.getCode().mainRegister);
    value = function(value);
    return machine.next();
}

// Goes through Add so that ints wrap: INT32_MAX becomes INT32_MIN instead of overflowing.
template <typename Value>
Value increment(Value value) {
    return Add::apply(value, Value{1});
}

template <typename Value>
Value decrement(Value value) {
    return Subtract::apply(value, Value{1});
}

float negateFloat(float value) {
    return -value;
}

// Subtracting from 0 in 64 bits keeps INT32_MIN defined: its negation wraps to itself.
int32_t negateInt(int32_t value) {
    return Subtract::apply(0, value);
}

// Not the negation: presets rely on "!" telling whether a float is other than 0.
float isTrue(float value) {
    return value != 0.0f ? 1.0f : 0.0f;
}

// Unlike its float counterpart, this one does negate: 0 becomes 1, and anything else becomes 0.
int32_t isZero(int32_t value) {
    return value == 0 ? 1 : 0;
}

// A float is truncated, inverted as an int and converted back: ~5.0 is -6.0.
template <typename Value>
Value complement(Value value) {
    return convert<Value>(~convert<int32_t>(value));
}

// The return type must stay a reference, because store writes through it; a copy would lose the
// value.
template <typename Value>
auto& getVariables(AM_Machine& machine) {
    if constexpr (std::is_same_v<Value, float>)
        return machine.scope.floatValues;
    else
        return machine.scope.intValues;
}

// Null for an index outside of the array.
template <typename Value>
Value* findElement(AM_Machine& machine) {
    const ByteCode& code = machine.getCode();
    // The array number is fixed in the instruction and must be below maxScriptArrays. Only the
    // index, which comes from a register at run time, is tested here.
    const auto array = static_cast<size_t>(code.operand.immediate);
    // As unsigned, -1 becomes 4294967295, so the single comparison below rejects negative indices
    // as well as those past the end. An array that was never declared is empty and rejects every
    // index.
    const auto index = static_cast<uint32_t>(machine.intRegisters[code.auxRegister]);
    std::vector<Value>* elements = nullptr;
    if constexpr (std::is_same_v<Value, float>)
        elements = &machine.scope.floatArrays[array];
    else
        elements = &machine.scope.intArrays[array];
    return index < elements->size() ? &(*elements)[index] : nullptr;
}

template <typename Value>
bool load(AM_Machine& machine) {
    const ByteCode& code = machine.getCode();
    machine.getRegister<Value>(code.mainRegister) =
        getVariables<Value>(machine)[code.operand.immediate];
    return machine.next();
}

template <typename Value>
bool store(AM_Machine& machine) {
    const ByteCode& code = machine.getCode();
    getVariables<Value>(machine)[code.operand.immediate] =
        machine.getRegister<Value>(code.mainRegister);
    return machine.next();
}

template <typename Value>
bool loadElement(AM_Machine& machine) {
    const Value* const element = findElement<Value>(machine);
    // Reading outside of the array gives 0, and the script runs on.
    machine.getRegister<Value>(machine.getCode().mainRegister) = element ? *element : Value{};
    return machine.next();
}

template <typename Value>
bool storeElement(AM_Machine& machine) {
    // Writing outside of the array is dropped without a trace line; the array keeps its size.
    if (Value* const element = findElement<Value>(machine))
        *element = machine.getRegister<Value>(machine.getCode().mainRegister);
    return machine.next();
}

bool loadFloatConstant(AM_Machine& machine) {
    const ByteCode& code = machine.getCode();
    machine.floatRegisters[code.mainRegister] = code.operand.constant;
    return machine.next();
}

bool loadIntConstant(AM_Machine& machine) {
    const ByteCode& code = machine.getCode();
    machine.intRegisters[code.mainRegister] = code.operand.immediate;
    return machine.next();
}

// ---- Objects --------------------------------------------------------------------------------

void fillIndices(AMM_ObjectAccessor& accessor, const AM_Machine& machine) {
    // Every slot is written each time, so no index of an earlier access survives. Indices are cut
    // to 16 bits: -1 arrives as 65535, and 65536 as 0.
    for (size_t i = 0; i < accessor.indices.size(); ++i) {
        const int16_t number = accessor.indexRegisters[i];
        accessor.indices[i] = number == AMM_ObjectAccessor::noRegister
                                  ? uint16_t{0}
                                  : static_cast<uint16_t>(machine.intRegisters[number]);
    }
}

// The indices are kept in the property itself and the registers may have changed since the last
// access, so each load and store has to fetch the property through here.
AMM_ObjectProperty& getProperty(AM_Machine& machine) {
    AMM_ObjectProperty& property = *machine.getCode().operand.object;
    fillIndices(property, machine);
    return property;
}

bool loadFloatObject(AM_Machine& machine) {
    machine.floatRegisters[machine.getCode().mainRegister] = getProperty(machine).getFloat();
    return machine.next();
}

bool loadIntObject(AM_Machine& machine) {
    machine.intRegisters[machine.getCode().mainRegister] = getProperty(machine).getInt();
    return machine.next();
}

bool storeFloatObject(AM_Machine& machine) {
    getProperty(machine).setFloat(machine.floatRegisters[machine.getCode().mainRegister]);
    return machine.next();
}

bool storeIntObject(AM_Machine& machine) {
    getProperty(machine).setInt(machine.intRegisters[machine.getCode().mainRegister]);
    return machine.next();
}

// Arguments are taken from two runs of registers, floats from the main register on and all others
// from the aux register on. For the signature "IFIF" the floats come from main and main + 1, and
// the int from aux.
bool callMethod(AM_Machine& machine) {
    const ByteCode& code = machine.getCode();
    AMM_ObjectMethod& method = *code.operand.method;
    fillIndices(method, machine);
    uint32_t floatArgument = code.mainRegister;
    uint32_t intArgument = code.auxRegister;
    // Counting starts at 1 because letter 0 is the result, so letter i belongs to argument i - 1.
    // With room for 15 arguments, a signature may have at most 16 letters.
    for (size_t i = 1; i < method.signature.size(); ++i) {
        AMM_ObjectMethod::Argument& argument = method.arguments[i - 1];
        // Everything but 'F' is read as an int, including 'f' and 'i', for which the register
        // holds the number of an array.
        if (method.signature[i] == 'F')
            argument.floatValue = machine.floatRegisters[floatArgument++];
        else
            argument.intValue = machine.intRegisters[intArgument++];
    }
    // The result overwrites the first register of its kind, which is harmless because the
    // arguments have been copied by now.
    if (method.signature[0] == 'F')
        machine.floatRegisters[code.mainRegister] = method.callFloat();
    else
        machine.intRegisters[code.auxRegister] = method.call();
    return machine.next();
}

// ---- The table ------------------------------------------------------------------------------

struct OperationTable {
    // Opcodes that the constructor does not set keep the default values of Operation.
    std::array<Operation, numOpcodes> rows{};

    // The table is built during compilation, so an opcode beyond the table stops the build instead
    // of corrupting memory.
    constexpr void set(int code, std::string_view name, MachineRoutine routine) {
        Operation& row = rows[static_cast<size_t>(code)];
        row.routine = routine;
        for (size_t i = 0; i < name.size(); ++i)
            row.name[i] = name[i];
    }

    // The four rows of an operator; the names have the operands' types around the symbol.
    constexpr void setOperator(int code, std::string_view symbol, uint8_t precedence,
                               const std::array<MachineRoutine, 4>& routines) {
        // The first letter is the type of the left operand. This order fixes the offsets from the
        // base opcode: op_add + 2 is float plus int.
        constexpr std::string_view types[] = {"ff", "ii", "fi", "if"};
        for (int variant = 0; variant < 4; ++variant) {
            // The remaining characters are zero. With one letter on either side, a symbol can have
            // up to 22 characters; " < " in variant 2 becomes "f < i".
            char name[24] = {types[variant][0]};
            for (size_t i = 0; i < symbol.size(); ++i)
                name[i + 1] = symbol[i];
            name[symbol.size() + 1] = types[variant][1];
            set(code + variant, {name, symbol.size() + 2}, routines[static_cast<size_t>(variant)]);
            rows[static_cast<size_t>(code + variant)].precedence = precedence;
        }
    }
    template <typename Operator>
    constexpr void setOperator(int code, std::string_view symbol, uint8_t precedence) {
        // The routines must stand in the same order as the type pairs: ff, ii, fi, if.
        setOperator(code, symbol, precedence,
                    {operate<Operator, float, float>, operate<Operator, int32_t, int32_t>,
                     operate<Operator, float, int32_t>, operate<Operator, int32_t, float>});
    }
    // With the routines of the operator that it contains.
    constexpr void setCompound(int code, std::string_view symbol, int operatorCode) {
        // Copies the routines as they are at this moment, so the operator must have been set
        // before. The same routine serves both, since operate already leaves its result in the
        // left register.
        const auto first = static_cast<size_t>(operatorCode);
        setOperator(code, symbol, assignmentPrecedence,
                    {rows[first].routine, rows[first + 1].routine, rows[first + 2].routine,
                     rows[first + 3].routine});
    }

    // Opcodes come in runs: float then int for single operands, and four type pairs for operators.
    // A new opcode has to keep this layout, because the offsets are computed and not named.
    constexpr OperationTable() {
        set(op_endOfLine, "end of line", endChain);
        set(op_stop, "stop", endChain);
        set(op_nop, "nop", pass);
        set(op_jump, "Jump", jump);
        set(op_branch, "branch", jump);
        set(op_branchTrue, "branch equal/true", jumpIf<true>);
        set(op_branchFalse, "branch not equal/false", jumpIf<false>);
        set(op_jsr, "JSR", callFunction);
        set(op_rts, "RTS", endChain);

        set(op_loadFloat, "Load f", load<float>);
        set(op_loadFloat + 1, "Load I", load<int32_t>);
        set(op_loadFloatElement, "Load f[i]", loadElement<float>);
        set(op_loadFloatElement + 1, "Load i[i]", loadElement<int32_t>);
        set(op_loadFloatConstant, "Load #f", loadFloatConstant);
        set(op_loadFloatConstant + 1, "Load #i", loadIntConstant);
        set(op_loadFloatObject, "Load Obj f", loadFloatObject);
        set(op_loadFloatObject + 1, "Load Obj I", loadIntObject);
        set(op_storeFloat, "Store f", store<float>);
        set(op_storeFloat + 1, "Store i", store<int32_t>);
        set(op_storeFloatElement, "Store f[i]", storeElement<float>);
        set(op_storeFloatElement + 1, "Store i[i]", storeElement<int32_t>);
        set(op_storeFloatObject, "Store Obj f", storeFloatObject);
        set(op_storeFloatObject + 1, "Store Obj i", storeIntObject);

        set(op_result, "ix->ix(result)", endChain);
        set(op_result + 1, "ix->ix(result(ix))", endChain);
        set(op_increment, "++f", change<float, increment<float>>);
        set(op_increment + 1, "++i", change<int32_t, increment<int32_t>>);
        set(op_decrement, "--f", change<float, decrement<float>>);
        set(op_decrement + 1, "--i", change<int32_t, decrement<int32_t>>);
        set(op_negate, "-f", change<float, negateFloat>);
        set(op_negate + 1, "-i", change<int32_t, negateInt>);
        set(op_not, "!f", change<float, isTrue>);
        set(op_not + 1, "!i", change<int32_t, isZero>);
        set(op_complement, "~f", change<float, complement<float>>);
        set(op_complement + 1, "~i", change<int32_t, complement<int32_t>>);
        set(op_arrayAddress, "&f[0]->ix", endChain);
        set(op_arrayAddress + 1, "&i[0]->ix", endChain);

        // The order is destination type, then source type, matching the pairs of setOperator.
        // Conversion and assignment share these routines.
        constexpr std::array<MachineRoutine, 4> copies = {
            copy<float, float>, copy<int32_t, int32_t>, copy<float, int32_t>, copy<int32_t, float>};
        setOperator(op_convert, "<-", 0, copies);
        // A smaller number binds tighter, as multiplication at 5 against addition at 6 shows. The
        // levels are coarser than in C: comparisons and equality share 8, the three bitwise
        // operators share 9, and "&&" and "||" share 10.
        setOperator<Multiply>(op_multiply, "*", 5);
        setOperator<Divide>(op_divide, "/", 5);
        setOperator<Modulo>(op_modulo, " mod ", 5);
        setOperator<Add>(op_add, "+", 6);
        setOperator<Subtract>(op_subtract, "-", 6);
        setOperator<ShiftLeft>(op_shiftLeft, " << ", 7);
        setOperator<ShiftRight>(op_shiftRight, " >> ", 7);
        setOperator<Test<std::less<>>>(op_less, " < ", 8);
        setOperator<Test<std::less_equal<>>>(op_lessOrEqual, " <= ", 8);
        setOperator<Test<std::greater<>>>(op_greater, " > ", 8);
        setOperator<Test<std::greater_equal<>>>(op_greaterOrEqual, " >= ", 8);
        setOperator<Test<std::equal_to<>>>(op_equal, " == ", 8);
        setOperator<Test<std::not_equal_to<>>>(op_notEqual, " != ", 8);
        setOperator<Bitwise<std::bit_and<>>>(op_bitAnd, " & ", 9);
        setOperator<Bitwise<std::bit_xor<>>>(op_bitXor, " ^ ", 9);
        setOperator<Bitwise<std::bit_or<>>>(op_bitOr, " | ", 9);
        // Both operands are already in registers, so nothing is skipped here. Conversion to the
        // left type applies too: float 0.5 && int 1 is 1.0, but int 1 && float 0.5 is 0.
        setOperator<Test<std::logical_and<>>>(op_logicalAnd, " && ", 10);
        setOperator<Test<std::logical_or<>>>(op_logicalOr, " || ", 10);
        // A choice between two values has no routine of its own; these rows supply the name and
        // precedence and end the chain if reached.
        setOperator(op_conditional, " ? ", 11, {endChain, endChain, endChain, endChain});
        setOperator(op_alternative, " : ", 11, {endChain, endChain, endChain, endChain});

        set(op_postIncrement, "f ++", change<float, increment<float>>);
        set(op_postIncrement + 1, "i ++", change<int32_t, increment<int32_t>>);
        set(op_postDecrement, "f --", change<float, decrement<float>>);
        set(op_postDecrement + 1, "i --", change<int32_t, decrement<int32_t>>);
        setOperator(op_assign, " = ", assignmentPrecedence, copies);
        // The compound forms have to follow the plain operators above, or they would copy rows
        // whose routines are not set yet.
        setCompound(op_assignAdd, " += ", op_add);
        setCompound(op_assignSubtract, " -= ", op_subtract);
        setCompound(op_assignMultiply, " *= ", op_multiply);
        setCompound(op_assignDivide, " /= ", op_divide);
        setCompound(op_assignModulo, " mod= ", op_modulo);
        setCompound(op_assignAnd, " &= ", op_bitAnd);
        setCompound(op_assignOr, " |= ", op_bitOr);
        setCompound(op_assignXor, " ^= ", op_bitXor);
        setCompound(op_assignShiftLeft, " <<= ", op_shiftLeft);
        setCompound(op_assignShiftRight, " >>= ", op_shiftRight);

        set(op_callFloat, "f()", endChain);
        set(op_callInt, "i()", endChain);
        set(op_callFloatObject, "f callObj()", callMethod);
        set(op_callIntObject, "i callObj()", callMethod);
        set(op_done, "done", endChain);
    }
};

// Being a constant, the table is complete before any code runs, including the constructors of
// other global objects.
constexpr OperationTable operationTable;

}  // namespace

// The view stays valid for the life of the program, and an opcode is its index.
std::span<const Operation, numOpcodes> getOperations() {
    return operationTable.rows;
}
