// Expressions in preset scripts: operands, operators, calls and object paths.
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/scripts/AM_MachineCompiler.h"

#include <algorithm>

namespace {

// Reads expressions into operands_, where an operand carries the operator behind it and
// op_endOfLine marks the last; prefixes are entries of their own in front. Parts in brackets,
// indexes and arguments don't stay in the list: compileExpression writes them at once and leaves a
// register, while the operands around them wait. Waiting operands are loaded only in
// writeByteCode, so in "a + f(b)" the call runs before a is loaded. usedRegisters_ is saved and
// put back around inner parts, so that only registers still needed stay taken.
struct BinaryOperator {
    std::string_view text;
    Opcode opcode;
};

// Of two that begin alike, the longer one first.
constexpr BinaryOperator binaryOperators[] = {
    {"*=", op_assignMultiply},
    {"/=", op_assignDivide},
    {"+=", op_assignAdd},
    {"-=", op_assignSubtract},
    {"==", op_equal},
    {"!=", op_notEqual},
    {"<=", op_lessOrEqual},
    {">=", op_greaterOrEqual},
    {"<<", op_shiftLeft},
    {">>", op_shiftRight},
    {"*", op_multiply},
    {"/", op_divide},
    {"+", op_add},
    {"-", op_subtract},
    {"<", op_less},
    {">", op_greater},
    {"=", op_assign},
};

// None of these can be a name within an expression. Type names are checked apart, through
// parseTypeName.
constexpr std::string_view keywords[] = {"if", "else", "for", "break", "return"};

}  // namespace

AM_MachineCompiler::RegisterPlace AM_MachineCompiler::compileExpression(std::string_view ends,
                                                                        Wanted wanted) {
    const Nesting nesting(nesting_);
    // Operands below this one belong to the expression around and stay in the list.
    const size_t firstOperand = operands_.size();
    // With 2 ints in use, "i++" loads its copy into register 2 and its value into 3. The result is
    // 3, so ints go on at 4, while floats drop back to the saved count.
    const auto usedBefore = usedRegisters_;
    readExpression();
    const char end = reader_.peek();
    if (ends.find(end) == ends.npos)
        failAt(end);
    const RegisterPlace result = writeByteCode(firstOperand, wanted);
    // Nothing but the result is needed any more.
    usedRegisters_ = usedBefore;
    (result.isInteger ? usedRegisters_.ints : usedRegisters_.floats) = result.number + 1u;
    return result;
}

void AM_MachineCompiler::readExpression() {
    do {
        readOperand();
        // The last entry is the operand itself even after "++", since readStep moves the copy to
        // the front.
        operands_.back().opcode = takeOperator();
    } while (operands_.back().opcode != op_endOfLine);
}

void AM_MachineCompiler::readOperand() {
    const size_t first = operands_.size();
    while (readPrefix()) {
    }
    const char next = reader_.peek();
    if (next == '(') {
        reader_.skip();
        const RegisterPlace result = compileExpression(")", Wanted::anyValue);
        reader_.skip();
        addResult(result);
    } else if (!reader_.peekName().empty()) {
        readNamed();
    } else if (next == '.' || AM_STD::isDigit(next)) {
        readNumber();
    } else if (takeOperator() != op_endOfLine) {
        // Such as "a * / b". The operator is taken only to tell this error from a misplaced
        // character.
        fail(ScriptError::operatorWithoutOperand);
    } else {
        failAt(next);
    }
    readStep(first);
}

bool AM_MachineCompiler::readPrefix() {
    PreCode prefix{.kind = PreCode::prefix};
    // The signs of two characters are tried first, or "--a" would be read as two negations.
    if (reader_.take("++"))
        prefix.opcode = op_increment;
    else if (reader_.take("--"))
        prefix.opcode = op_decrement;
    else if (reader_.take("-"))
        prefix.opcode = op_negate;
    else if (reader_.take("!"))
        prefix.opcode = op_not;
    else
        return false;
    addOperand(prefix);
    return true;
}

// "++" or "--" behind an operand: a copy in front of it and its prefixes is stepped after all else,
// so that the expression sees the old value.
void AM_MachineCompiler::readStep(size_t position) {
    const Opcode step = reader_.take("++")   ? op_postIncrement
                        : reader_.take("--") ? op_postDecrement
                                             : op_endOfLine;
    if (step == op_endOfLine)
        return;
    // The index register is copied as well, so the index of a stepped array element is worked out
    // only once.
    PreCode stepped = operands_.back();
    if (!stepped.hasStorage())
        fail(ScriptError::stepWithoutStorage);
    stepped.opcode = step;
    addOperand(stepped);
    // "-a++" is listed as the copy, '-', a. With the copy behind the '-', writeByteCode would
    // apply the prefix to the copy instead of the operand.
    std::rotate(operands_.begin() + static_cast<ptrdiff_t>(position), operands_.end() - 1,
                operands_.end());
}

void AM_MachineCompiler::readNumber() {
    const std::optional<ScriptReader::Number> number = reader_.readNumber();
    if (!number)
        fail(ScriptError::malformedNumber);
    PreCode operand{.kind = PreCode::constant, .isInteger = number->isInteger};
    if (number->isInteger)
        operand.operand.immediate = number->intValue;
    else
        operand.operand.constant = number->floatValue;
    addOperand(operand);
}

void AM_MachineCompiler::readNamed() {
    if (parseTypeName(reader_.peekName()) != noType)
        fail(ScriptError::misplacedDeclaration);
    if (std::ranges::find(keywords, reader_.peekName()) != std::end(keywords))
        fail(ScriptError::misplacedKeyword);

    const std::string_view name = readName();
    const char next = reader_.peekDirectly();
    // A variable goes before an object of the same name, unless a '.' shows that a path is meant.
    if (const ScriptVariable* variable = scope.findVariable(name); variable && next != '.') {
        readVariable(*variable);
    } else if (next == '.' || next == '[') {
        readObject(name);
    } else if (reader_.peek() == '(') {
        const std::optional<FunctionRecord> function = keyWords_.findFunction(name);
        if (!function)
            fail(ScriptError::unknownFunction);
        ByteCode call(function->signature[0] == 'I' ? op_callInt : op_callFloat, 0, 0,
                      {.function = function->symbol});
        // Takes the place of the routine that came with the opcode. The opcode still tells
        // readCall the type of the result.
        call.routine = function->routine;
        readCall(function->signature, call);
    } else {
        fail(ScriptError::unknownName);
    }
}

void AM_MachineCompiler::readVariable(const ScriptVariable& variable) {
    PreCode operand{.kind = PreCode::variable,
                    .isInteger = variable.isInteger(),
                    .operand = {.immediate = variable.number}};
    if (variable.isArray()) {
        // An array can stand without an index only as an argument, and there readArgument takes
        // the name itself.
        if (!reader_.take("["))
            fail(ScriptError::arrayOutsideCall);
        operand.kind = PreCode::element;
        // This register stays counted as used, so loads that follow in the expression don't
        // overwrite the index before the element is read or stored.
        operand.indexRegister = compileExpression("]", Wanted::intValue).number;
        reader_.skip();
    }
    addOperand(operand);
}

// "VCF.Cutoff.max", "Osc[ i ].Tune", "Grid.clear()"
void AM_MachineCompiler::readObject(std::string_view name) {
    std::string path(name);
    auto indexRegisters = AMM_ObjectAccessor::noIndexRegisters;
    for (size_t component = 0;; ++component) {
        if (reader_.peekDirectly() == '[') {
            reader_.skip();
            const RegisterPlace index = compileExpression("]", Wanted::intValue);
            reader_.skip();
            // The place in the path picks the slot. An index further along than there are slots
            // goes into the last one.
            indexRegisters[std::min(component, indexRegisters.size() - 1)] = index.number;
            // The path holds '@' in place of the index, so "Osc[ i ].Tune" is looked up as
            // "Osc@.Tune" whatever i is.
            path += '@';
        }
        if (reader_.peekDirectly() != '.')
            break;
        reader_.skip();
        if (reader_.peekName().empty())
            fail(ScriptError::pathEndsInPoint);
        path += '.';
        path += readName();
    }

    if (reader_.peek() == '(') {
        AMM_ObjectMethod* const method = keyWords_.findObjectFunction(path);
        if (!method)
            fail(ScriptError::unknownObject);
        method->indexRegisters = indexRegisters;
        readCall(method->signature,
                 ByteCode(method->signature[0] == 'F' ? op_callFloatObject : op_callIntObject, 0, 0,
                          {.method = method}));
    } else {
        AMM_ObjectProperty* const property = keyWords_.findObject(path);
        if (!property)
            fail(ScriptError::unknownObject);
        property->indexRegisters = indexRegisters;
        addOperand({.kind = PreCode::object,
                    .isInteger = property->isInteger,
                    .operand = {.object = property}});
    }
}

// The arguments of each type stand in registers in a row; the result replaces the first of its
// type.
void AM_MachineCompiler::readCall(std::string_view signature, ByteCode call) {
    const auto usedBefore = usedRegisters_;
    // Arguments begin at the first free registers: with 2 floats and 1 int in use, at float 2 and
    // int 1. A float result then comes back in float 2.
    call.mainRegister = static_cast<uint8_t>(usedBefore.floats);
    call.auxRegister = static_cast<uint8_t>(usedBefore.ints);

    reader_.take("(");
    const std::string_view types = signature.substr(1);
    if (types.empty() && !reader_.take(")"))
        fail(ScriptError::malformedCall);
    if (!types.empty() && reader_.peek() == ')')
        fail(ScriptError::wrongNumberOfArguments);
    for (size_t i = 0; i < types.size(); ++i) {
        readArgument(types[i]);
        // The ')' is accepted only behind the last argument, so too few and too many both fail.
        const bool isLast = i + 1 == types.size();
        if (!reader_.take(isLast ? ")" : ","))
            fail(ScriptError::wrongNumberOfArguments);
    }

    write(call);
    usedRegisters_ = usedBefore;
    addResult(takeRegister(call.opcode == op_callInt || call.opcode == op_callIntObject));
}

void AM_MachineCompiler::readArgument(char type) {
    const bool isArray = type == 'f' || type == 'i';
    if (type != 'F' && type != 'I' && !isArray)
        fail(ScriptError::unknownArgumentType);
    if (isArray) {  // goes over as its number
        const std::string_view name = reader_.peekName();
        const ScriptVariable* const array = scope.findVariable(name);
        if (array && array->isArray() && array->isInteger() == (type == 'i')) {
            reader_.skip(name.size());
            write(ByteCode(op_loadIntConstant, takeRegister(true).number, 0,
                           {.immediate = array->number}));
            return;
        }
        // This is no error: the value is read below as an int and goes over in place of the
        // array's number.
        AM_STD::trace("WARNING: expected %s[]\n", type == 'f' ? "float" : "int");
    }
    const auto usedBefore = usedRegisters_;
    const RegisterPlace value = compileExpression(",)", Wanted::anyValue);
    // Given back first, so that the argument gets the first free register of its type. With no
    // ints in use, an int argument "i++" ends in register 1 and is copied to 0.
    usedRegisters_ = usedBefore;
    // The number of an array is an int, for float arrays too.
    const RegisterPlace place = takeRegister(type != 'F');
    if (value != place)
        writeCopy(value, place);
}

std::string_view AM_MachineCompiler::readName() {
    const std::string_view name = reader_.peekName();
    if (name.empty())
        fail(ScriptError::nameExpected);
    if (name.size() > maxScriptNameLength)
        fail(ScriptError::nameTooLong);
    reader_.skip(name.size());
    return name;
}

// op_endOfLine when none comes next.
Opcode AM_MachineCompiler::takeOperator() {
    // The search ends at the first text that take accepts, so no more than one operator is taken.
    const auto found = std::ranges::find_if(
        binaryOperators, [this](const BinaryOperator& each) { return reader_.take(each.text); });
    return found == std::end(binaryOperators) ? op_endOfLine : found->opcode;
}

void AM_MachineCompiler::addOperand(const PreCode& operand) {
    // Prefixes, copies for "++" and "--", and the waiting operands of expressions around this one
    // count too.
    if (operands_.size() == maxOperands)
        fail(ScriptError::tooManyOperands);
    operands_.push_back(operand);
}

void AM_MachineCompiler::addResult(RegisterPlace place) {
    // The value is already in its register, so writeLoad writes nothing for it. Having no storage,
    // it can't be stepped.
    addOperand(
        {.kind = PreCode::result, .isInteger = place.isInteger, .registerNumber = place.number});
}
