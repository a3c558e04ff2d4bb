// Declarations in preset scripts: variables, arrays and functions.
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/scripts/AM_MachineCompiler.h"

#include <memory>
#include <utility>

// Compiles declarations, starting in compileDeclaration: behind a type and a name, a '(' makes a
// function and anything else a variable or an array. A variable enters the scope before its value
// is read. A plain variable's value is compiled as an assignment, an array's values as one store
// for each element. A function's body is compiled where it stands, and its symbol goes to
// keyWords_, where calls look it up. The order of TypeName matters, since its values serve as
// variable types and as an index.
AM_MachineCompiler::TypeName AM_MachineCompiler::parseTypeName(std::string_view word) {
    if (word == "float")
        return floatName;
    if (word == "int")
        return intName;
    if (word == "const")
        return constName;
    return word == "string" ? textName : noType;
}

// "const" may stand on either side of the type. It promises nothing.
AM_MachineCompiler::TypeName AM_MachineCompiler::readType() {
    const bool hasConst = reader_.takeName("const");
    const std::string_view word = reader_.peekName();
    const TypeName type = parseTypeName(word);
    // Also refuses a doubled "const const".
    if (type == noType || type == constName)
        fail(ScriptError::constWithoutType);
    reader_.skip(word.size());
    if (!hasConst)
        reader_.takeName("const");
    return type;
}

void AM_MachineCompiler::compileDeclaration() {
    const TypeName type = readType();
    do {
        const std::string_view name = readName();
        if (reader_.peek() == '(')
            return compileFunction(type, name);

        usedRegisters_ = {};
        const ScriptVariable& variable = declare(type, name);
        const char next = reader_.peek();
        if (next == '=' && variable.isArray()) {
            compileInitializer(variable);
        } else if (next == '=') {
            // The variable becomes the first operand, so that its value is converted and stored as
            // in any assignment.
            readVariable(variable);
            operands_.back().opcode = takeOperator();
            // The '=' seen above may be the start of "==", which takeOperator reads as one
            // operator.
            if (operands_.back().opcode != op_assign)
                fail(ScriptError::wrongDeclarationEnd);
            readExpression();
            endStatement(",;");
        } else if (next != ',' && next != ';' && !isCutOff(next)) {
            fail(ScriptError::wrongDeclarationEnd);
        }
    } while (reader_.take(","));
    if (!reader_.take(";") && !isCutOff(reader_.peek()))
        fail(ScriptError::wrongDeclarationEnd);
}

const ScriptVariable& AM_MachineCompiler::declare(TypeName type, std::string_view name) {
    // Names from outer scopes count too, so a variable declared here can't hide one further out.
    if (scope.findVariable(name))
        fail(ScriptError::nameVisible);
    const int32_t size = reader_.take("[") ? parseArraySize() : 0;
    const ScriptVariable* const variable = scope.declareVariable(name, type, size);
    if (!variable)
        fail(ScriptError::noVariable);
    return *variable;
}

int32_t AM_MachineCompiler::parseArraySize() {
    const char first = reader_.peek();
    if (!AM_STD::isDigit(first))
        fail(ScriptError::noVariable);
    const std::optional<ScriptReader::Number> size = reader_.readNumber();
    if (!size || !size->isInteger || !reader_.take("]"))
        fail(ScriptError::arraySizeNotClosed);
    // A size of 0 is what declare passes for a plain variable.
    if (size->intValue < 1)
        fail(ScriptError::arraySizeBelow1);
    return size->intValue;
}

void AM_MachineCompiler::compileInitializer(const ScriptVariable& array) {
    reader_.take("=");
    if (!reader_.take("{"))
        fail(ScriptError::arrayOutsideCall);
    const Opcode storeElement = getVariant(op_storeFloatElement, array.isInteger());
    // "{1, 2,}" is accepted, since the '}' is looked for again after each comma. If there are
    // fewer values than elements, nothing is written for the rest.
    for (int32_t index = 0; !reader_.take("}"); ++index) {
        // With size 2, a third value is met at index 2 and fails before it is read.
        if (index == array.size) {
            AM_STD::trace("NumArguments %d -> %s length %d\n", index + 1, array.name, array.size);
            fail(ScriptError::tooManyValues);
        }
        usedRegisters_ = {};
        const RegisterPlace value =
            compileExpression(",}", array.isInteger() ? Wanted::intValue : Wanted::floatValue);
        // Taken after the value so that the two can't collide: an int value in register 0 puts the
        // index into 1, while a float value leaves int register 0 free for it.
        const RegisterPlace place = takeRegister(true);
        write(ByteCode(op_loadIntConstant, place.number, 0, {.immediate = index}));
        write(ByteCode(storeElement, value.number, place.number, {.immediate = array.number}));
        reader_.take(",");
    }
    writeEndOfLine();
}

// The body stands where it is defined, behind a jump over it.
void AM_MachineCompiler::compileFunction(TypeName type, std::string_view name) {
    if (keyWords_.findFunction(name))
        fail(ScriptError::misplacedParameter);
    // This also rules out a function within another, so function_ can simply go back to null after
    // the body.
    if (std::exchange(hasFunction_, true))
        fail(ScriptError::secondFunction);

    const size_t skipsBody = write(ByteCode(op_branch));
    auto symbol = std::make_unique<AM_Symbol>();
    AM_Symbol& function = *symbol;
    function.name = name;
    function.codePosition = static_cast<int32_t>(codes.size());
    // The '-' stands at the place of constName, which readType doesn't return.
    function.signature = "FI-C"[type];
    scope.enterScope();
    readParameters(function);
    AM_STD::trace("Okay, Symbol '%s' has %d Arguments: %s\n", function.name,
                  function.parameters.size() + 1, function.signature);
    // Comes after the parameters, because a call needs the whole signature, and before the body,
    // so that the function can call itself. The reference is used further on, so keyWords_ must
    // keep the symbol alive.
    keyWords_.addFunction(std::move(symbol));

    // A "break" in the body must not lead to the end of a loop around the definition.
    const bool wasInLoop = std::exchange(isInLoop_, false);
    function_ = &function;
    compileStatement();
    function_ = nullptr;
    isInLoop_ = wasInLoop;
    scope.leaveScope();

    // Also behind a "return": an "else" may lead here.
    write(ByteCode(op_rts));
    landHere(skipsBody);
}

void AM_MachineCompiler::readParameters(AM_Symbol& function) {
    reader_.take("(");
    if (reader_.take(")"))
        return;
    do {
        if (parseTypeName(reader_.peekName()) == noType)
            fail(ScriptError::malformedParameters);
        if (function.parameters.size() == maxScriptParameters)
            fail(ScriptError::tooManyParameters);
        const TypeName type = readType();
        const ScriptVariable* const variable = scope.declareVariable(readName(), type, 0);
        if (!variable)
            fail(ScriptError::noVariable);
        function.parameters.push_back(variable);
        // "int f(float a, int b)" gets "IFI": the result first, then the parameters in order.
        function.signature += variable->isInteger() ? 'I' : 'F';
    } while (reader_.take(","));
    if (reader_.peek() == ScriptReader::endOfText)
        fail(ScriptError::textEnds);
    if (!reader_.take(")"))
        fail(ScriptError::malformedParameters);
}
