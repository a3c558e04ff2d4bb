// Runs compiled scripts: chains of instructions, and calls of the functions that scripts define.
#include "AudioModulesFrame/scripts/AM_Machine.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <utility>

void AM_Machine::runCodes(int32_t first) {
    const auto end = static_cast<int32_t>(codes.size());
    // Chains and backward jumps are counted anew for each run; `numInstructions_` isn't reset,
    // since its limit spans all runs.
    isStopped_ = false;
    numChains_ = 0;
    numBackwardJumps_ = 0;
    // A chain leaves the counter at its last instruction, so the step leads to the next chain.
    for (instructionCounter = first; instructionCounter < end && !isStopped_; ++instructionCounter)
        runChain();
}

// Ends with the instruction counter at the instruction that ended the chain.
void AM_Machine::runChain() {
    do {
        // Counted before the routine is called, so the instruction that exceeds the limit doesn't
        // run. A routine returns false to end the chain.
        if (++numInstructions_ > maxInstructions)
            stop("stopped machine after %d instructions\n", maxInstructions);
    } while (!isStopped_ && getCode().routine(*this));
    if (++numChains_ > maxChains)
        stop("stopped machine after %d instruction chains\n", maxChains);
}

void AM_Machine::stop(const char* reason, int32_t limit) {
    // Only the first reason is traced.
    if (!isStopped_)
        AM_STD::trace(reason, limit);
    isStopped_ = true;
}

bool AM_Machine::jump() {
    const int32_t distance = getCode().operand.immediate;
    // A distance of 0 leads back to the same instruction, so it counts as backward too.
    if (distance <= 0 && ++numBackwardJumps_ > maxBackwardJumps)
        stop("stopped machine after %d backward jumps\n", maxBackwardJumps);
    instructionCounter += distance;
    return true;
}

// The caller keeps all registers below those of the arguments, and the values that the variables
// of the function's parameters had.
bool AM_Machine::callFunction() {
    // Each call keeps both register sets on the native stack, 2 * 256 * 4 = 2048 bytes, so 64
    // nested calls need 128 KiB for them.
    if (callDepth_ == maxCallDepth) {
        stop("stopped machine after %d nested calls\n", maxCallDepth);
        return false;
    }
    const int32_t position = instructionCounter;
    // Refers into `codes`, which therefore mustn't grow while a script runs.
    const ByteCode& call = getCode();
    const AM_Symbol& function = *call.operand.function;
    const std::array<float, numRegisters> savedFloats = floatRegisters;
    const std::array<int32_t, numRegisters> savedInts = intRegisters;

    std::array<ByteCode::Operand, maxScriptParameters> savedParameters;
    // Floats and ints are counted separately. With mainRegister 3 and auxRegister 1, parameters of
    // the types float, int, float come from float register 3, int register 1 and float register 4.
    uint32_t floatArgument = call.mainRegister;
    uint32_t intArgument = call.auxRegister;
    for (size_t i = 0; i < function.parameters.size(); ++i) {
        const ScriptVariable& parameter = *function.parameters[i];
        if (parameter.isInteger()) {
            int32_t& value = scope.intValues[parameter.number];
            savedParameters[i].immediate = std::exchange(value, intRegisters[intArgument++]);
        } else {
            float& value = scope.floatValues[parameter.number];
            savedParameters[i].constant = std::exchange(value, floatRegisters[floatArgument++]);
        }
    }

    ++callDepth_;
    runBody(function);
    --callDepth_;

    const char resultType = function.signature[0];
    if (resultType == 'F')
        floatRegisters[call.mainRegister] = floatRegisters[0];
    else if (resultType == 'I')
        intRegisters[call.auxRegister] = intRegisters[0];
    else
        AM_STD::trace("ERROR: unknown ObjFunc Attribute '%c' on execution\n", resultType);
    // Restores only the registers below the arguments. With mainRegister 3 these are 0 to 2, so a
    // float result, just put into 3, survives.
    std::copy_n(savedFloats.begin(), call.mainRegister, floatRegisters.begin());
    std::copy_n(savedInts.begin(), call.auxRegister, intRegisters.begin());

    // Backwards, because two parameters may share a variable.
    for (size_t i = function.parameters.size(); i-- > 0;) {
        const ScriptVariable& parameter = *function.parameters[i];
        if (parameter.isInteger())
            scope.intValues[parameter.number] = savedParameters[i].immediate;
        else
            scope.floatValues[parameter.number] = savedParameters[i].constant;
    }
    // The body has moved the counter, so it is set to the instruction after the call, where the
    // caller's chain goes on.
    instructionCounter = position + 1;
    return true;
}

void AM_Machine::runBody(const AM_Symbol& function) {
    instructionCounter = function.codePosition;
    while (!isStopped_) {
        runChain();
        // Ends at the return instruction; a chain that ended at another one is followed by the
        // next. A call inside the body restores the counter, so its return isn't mistaken for this
        // one.
        if (getCode().opcode == op_rts)
            return;
        ++instructionCounter;
    }
}
