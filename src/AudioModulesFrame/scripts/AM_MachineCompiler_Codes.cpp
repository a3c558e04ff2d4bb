// Writes the instructions of preset scripts.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/scripts/AM_MachineCompiler.h"

// Turns the operands that the expression methods have gathered into instructions: a load for each,
// prefixes right behind it, operators by merging neighbours until one operand is left, and last
// the steps of "++" and "--". The register of that operand is the result, so at least one entry
// must be no prefix. Registers are handed out by takeRegister in rising order. Instructions go
// through write, which returns their position, so that landHere can complete a jump later.
AM_MachineCompiler::RegisterPlace AM_MachineCompiler::writeByteCode(size_t firstOperand,
                                                                    Wanted wanted) {
    std::vector<PreCode> operands;
    std::vector<PreCode> stepped;
    std::vector<Opcode> prefixes;
    for (size_t i = firstOperand; i < operands_.size(); ++i) {
        PreCode& operand = operands_[i];
        if (operand.kind == PreCode::prefix) {
            prefixes.push_back(operand.opcode);
            continue;
        }
        writeLoad(operand);
        // From the last to the first, as the prefix next to the operand works first: "-!a" negates
        // the result of "!a".
        for (; !prefixes.empty(); prefixes.pop_back())
            writePrefix(prefixes.back(), operand);
        const bool isStepped =
            operand.opcode == op_postIncrement || operand.opcode == op_postDecrement;
        (isStepped ? stepped : operands).push_back(operand);
    }
    operands_.resize(firstOperand);

    // All operators of one precedence from left to right, assignments too.
    for (uint8_t precedence = closestPrecedence; operands.size() > 1; ++precedence) {
        for (size_t left = 0; left + 1 < operands.size();) {
            // After a merge, left stays, because the merged operand now carries the next operator:
            // "a - b - c" becomes (a - b) - c. Likewise "a = b = 1" gives a the value of b and
            // then 1, and doesn't store to b.
            if (getOperations()[operands[left].opcode].precedence == precedence) {
                writeOperator(operands[left], operands[left + 1]);
                operands.erase(operands.begin() + static_cast<ptrdiff_t>(left) + 1);
            } else {
                ++left;
            }
        }
    }

    for (const PreCode& operand : stepped) {
        // Works in the copy's own register, so the result keeps the old value: with i at 3, "a =
        // i++" stores 3 in a and then 4 in i.
        write(ByteCode(getVariant(operand.opcode, operand.isInteger), operand.registerNumber));
        writeStore(operand);
    }

    const RegisterPlace result{operands[0].isInteger, operands[0].registerNumber};
    if (wanted == Wanted::anyValue || result.isInteger == (wanted == Wanted::intValue))
        return result;
    const RegisterPlace converted = takeRegister(!result.isInteger);
    writeCopy(result, converted);
    return converted;
}

void AM_MachineCompiler::writeLoad(PreCode& operand) {
    // Indexed by PreCode::Kind, so the order must match. A result has no entry and returns before
    // the table is used.
    constexpr Opcode loads[] = {op_loadFloat, op_loadFloatElement, op_loadFloatObject,
                                op_loadFloatConstant};
    if (operand.kind == PreCode::result)
        return;
    operand.registerNumber = takeRegister(operand.isInteger).number;
    write(ByteCode(getVariant(loads[operand.kind], operand.isInteger), operand.registerNumber,
                   operand.indexRegister, operand.operand));
}

void AM_MachineCompiler::writeStore(const PreCode& operand) {
    constexpr Opcode stores[] = {op_storeFloat, op_storeFloatElement, op_storeFloatObject};
    if (!operand.hasStorage()) {
        AM_STD::trace("WARNING: Can't store a Result Code\n");
        return;
    }
    write(ByteCode(getVariant(stores[operand.kind], operand.isInteger), operand.registerNumber,
                   operand.indexRegister, operand.operand));
}

void AM_MachineCompiler::writePrefix(Opcode prefix, const PreCode& operand) {
    const ByteCode change(getVariant(prefix, operand.isInteger), operand.registerNumber);
    // "-5" becomes a single load of -5. "++" on a constant changes the loaded value and stores
    // nothing.
    if (operand.kind == PreCode::constant) {
        changeConstant(change);
        return;
    }
    write(change);
    // Stored before the next prefix works: "-++a" leaves the raised value in a, not the negated
    // one.
    if (prefix == op_increment || prefix == op_decrement)
        writeStore(operand);
}

// Has the machine work out an operator on the constant that was loaded last.
void AM_MachineCompiler::changeConstant(const ByteCode& change) {
    // The constant's load must be the last instruction written. Routines get the machine and not
    // their instruction, so the counter is put on the load first.
    instructionCounter = static_cast<int32_t>(codes.size()) - 1;
    codes.back().routine(*this);
    // Stands there just for the call, so it goes past write and its limit. push_back may move the
    // instructions, which is why the reference to the load is taken afterwards.
    codes.push_back(change);
    codes.back().routine(*this);
    codes.pop_back();
    ByteCode& load = codes.back();
    if (load.opcode == op_loadFloatConstant)
        load.operand.constant = floatRegisters[load.mainRegister];
    else
        load.operand.immediate = intRegisters[load.mainRegister];
}

// The result has the type of the left operand and replaces it.
void AM_MachineCompiler::writeOperator(PreCode& left, const PreCode& right) {
    // 0 is float with float, 1 int with int, 2 a float on the left with an int, 3 an int on the
    // left with a float.
    const int variant = left.isInteger + (left.isInteger != right.isInteger ? 2 : 0);
    write(ByteCode(getVariant(left.opcode, variant), left.registerNumber, right.registerNumber));
    if (getOperations()[left.opcode].precedence == assignmentPrecedence)
        writeStore(left);
    else
        left.kind = PreCode::result;
    left.opcode = right.opcode;
}

void AM_MachineCompiler::writeCopy(RegisterPlace from, RegisterPlace to) {
    const int variant = to.isInteger + (to.isInteger != from.isInteger ? 2 : 0);
    write(ByteCode(getVariant(op_convert, variant), to.number, from.number));
}

void AM_MachineCompiler::writeEndOfLine() {
    write(ByteCode(op_endOfLine, 0, 0, {.immediate = reader_.getLine()}));
}

size_t AM_MachineCompiler::write(const ByteCode& code) {
    if (codes.size() == maxCodes)
        fail(ScriptError::programTooLong);
    codes.push_back(code);
    return codes.size() - 1;
}

void AM_MachineCompiler::landHere(size_t jump) {
    // Counted from the jump: at position 4 with 9 instructions written, the distance is 5.
    codes[jump].operand.immediate = static_cast<int32_t>(codes.size() - jump);
}

AM_MachineCompiler::RegisterPlace AM_MachineCompiler::takeRegister(bool isInteger) {
    uint32_t& used = isInteger ? usedRegisters_.ints : usedRegisters_.floats;
    // Numbers run from 0 to 254, so that even the count of used registers fits into the uint8_t
    // fields that readCall fills.
    if (used == maxStatementRegisters)
        fail(isInteger ? ScriptError::tooManyIntRegisters : ScriptError::tooManyFloatRegisters);
    return {isInteger, static_cast<uint8_t>(used++)};
}

void AM_MachineCompiler::traceCodes(size_t first) const {
    for (size_t i = first; i < codes.size(); ++i) {
        const ByteCode& code = codes[i];
        const char* const name = getOperations()[code.opcode].name;
        const int32_t distance = code.operand.immediate;
        if (code.opcode == op_endOfLine)
            AM_STD::trace("%d:\t eol\n", i);
        else if (code.opcode == op_branch || code.opcode == op_branchTrue ||
                 code.opcode == op_branchFalse)
            AM_STD::trace("%d:\t %s %d (%d)\n", i, name, distance,
                          static_cast<int32_t>(i) + distance);
        else
            AM_STD::trace("%d:\t %d %s %d\n", i, code.mainRegister, name, code.auxRegister);
    }
}
