// Compiles the scripts that a preset text carries and runs them.
#pragma once

#include "AudioModulesFrame/scripts/AM_Machine.h"
#include "AudioModulesFrame/scripts/AM_ScriptReader.h"

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

// Why a script doesn't compile; its author finds the number in the trace.
enum class ScriptError : int32_t {
    unknownName = -1,
    nameExpected = -2,
    nameVisible = -3,
    nameTooLong = -4,
    nestedTooDeep = -5,
    programTooLong = -6,
    tooManyParameters = -7,
    malformedNumber = -8,
    operatorExpected = -9,
    statementEnds = -10,
    arraySizeBelow1 = -13,
    constWithoutType = -14,
    noVariable = -15,
    parenthesisAfterOperand = -21,
    arrayOutsideCall = -23,
    unmatchedParenthesis = -24,
    unmatchedBracket = -25,
    pathEndsInPoint = -26,
    textEnds = -28,
    stepWithoutStorage = -29,
    operatorWithoutOperand = -30,
    tooManyOperands = -34,
    tooManyIntRegisters = -35,
    tooManyFloatRegisters = -36,
    misplacedOpeningBrace = -37,
    misplacedClosingBrace = -38,
    misplacedComma = -39,
    misplacedDeclaration = -44,
    misplacedKeyword = -45,
    scriptEnds = -50,
    arraySizeNotClosed = -51,
    wrongDeclarationEnd = -52,
    tooManyValues = -53,
    conditionExpected = -56,
    elseWithoutIf = -58,
    misplacedNot = -59,
    loopStepTooLong = -60,
    breakNotEnded = -61,
    breakOutsideScope = -62,
    unknownFunction = -63,
    unknownArgumentType = -64,
    malformedCall = -66,
    wrongNumberOfArguments = -67,
    unknownObject = -68,
    secondFunction = -70,
    malformedParameters = -71,
    misplacedParameter = -72,
    breakOutsideLoop = -73,
    returnOutsideFunction = -74,
};

// The machine of one preset parse. Created at the preset's first script and kept to its end, so
// that later scripts see the variables and functions of earlier ones.
//
// Each statement is read into a list of operands and the operators between them, and then written
// as instructions: loads, operators by precedence, stores.
class AM_MachineCompiler : public AM_Machine {
public:
    explicit AM_MachineCompiler(KeyWordMan& keyWords) : keyWords_(keyWords) {}
    ~AM_MachineCompiler() { scope.traceVariables(); }

    // Compiles the text up to "?>" and runs it if it has no error. `line` is the preset's line on
    // which the text starts. Returns how many characters belong to the script.
    int32_t run(std::string_view text, int32_t line);

private:
    static constexpr int32_t maxNesting = 256;
    static constexpr size_t maxOperands = 127;              // of one statement
    static constexpr uint32_t maxStatementRegisters = 255;  // of each type
    static constexpr size_t maxStepLength = 64;             // of a loop

    // The first two are the types of ScriptVariable.
    enum TypeName : uint32_t { floatName, intName, constName, textName, noType };
    static TypeName parseTypeName(std::string_view word);

    // A value of the running script.
    struct RegisterPlace {
        bool isInteger = false;
        uint8_t number = 0;
        bool operator==(const RegisterPlace&) const = default;
    };

    // One operand of the statement being compiled, with the operator that follows it.
    struct PreCode {
        enum Kind : uint8_t { variable, element, object, constant, result, prefix };

        Kind kind = result;
        bool isInteger = false;
        uint8_t indexRegister = 0;   // of an array element
        uint8_t registerNumber = 0;  // where it is once it is loaded
        Opcode opcode = op_endOfLine;
        ByteCode::Operand operand{};

        bool hasStorage() const { return kind <= object; }
    };

    enum class Wanted : uint8_t { floatValue, intValue, anyValue };

    // Statements and brackets within others.
    class Nesting {
    public:
        explicit Nesting(int32_t& depth) : depth_(depth) {
            if (depth_ == maxNesting)
                fail(ScriptError::nestedTooDeep);
            ++depth_;
        }
        ~Nesting() { --depth_; }
        Nesting(const Nesting&) = delete;
        Nesting& operator=(const Nesting&) = delete;

    private:
        int32_t& depth_;
    };

    // Statements: AM_MachineCompiler.cpp
    void compile();
    void compileStatement();
    bool compileKeyword(std::string_view word);
    void compileBlock();
    void compileExpressionStatement();
    void compileIf();
    void compileFor();
    void compileBreak();
    void compileReturn();
    // Writes the statement that has been read if one of these characters comes next.
    void endStatement(std::string_view ends);
    bool isCutOff(char end) const;

    // Declarations: AM_MachineCompiler_Declarations.cpp
    void compileDeclaration();
    TypeName readType();
    const ScriptVariable& declare(TypeName type, std::string_view name);
    int32_t parseArraySize();
    void compileInitializer(const ScriptVariable& array);
    void compileFunction(TypeName type, std::string_view name);
    void readParameters(AM_Symbol& function);

    // Expressions: AM_MachineCompiler_Expressions.cpp
    // Reads and writes an expression up to one of these characters.
    RegisterPlace compileExpression(std::string_view ends, Wanted wanted);
    void readExpression();
    void readOperand();
    bool readPrefix();
    void readStep(size_t position);
    void readNumber();
    void readNamed();
    void readVariable(const ScriptVariable& variable);
    void readObject(std::string_view name);
    void readCall(std::string_view signature, ByteCode call);
    void readArgument(char type);
    std::string_view readName();
    Opcode takeOperator();
    void addOperand(const PreCode& operand);
    void addResult(RegisterPlace place);

    // Instructions: AM_MachineCompiler_Codes.cpp
    // Writes the operands from this one on and forgets them.
    RegisterPlace writeByteCode(size_t firstOperand, Wanted wanted);
    void writeLoad(PreCode& operand);
    void writePrefix(Opcode prefix, const PreCode& operand);
    void writeOperator(PreCode& left, const PreCode& right);
    void writeStore(const PreCode& operand);
    void writeCopy(RegisterPlace from, RegisterPlace to);
    void writeEndOfLine();
    size_t write(const ByteCode& code);
    void changeConstant(const ByteCode& change);
    // Lets a jump lead to the next instruction that will be written.
    void landHere(size_t jump);
    RegisterPlace takeRegister(bool isInteger);
    void traceCodes(size_t first) const;

    // Both end the compilation of the script.
    [[noreturn]] static void fail(ScriptError error) { throw error; }
    [[noreturn]] static void failAt(char unexpected);

    KeyWordMan& keyWords_;

    // Of the script being compiled
    ScriptReader reader_{{}, 0};
    int32_t nesting_ = 0;
    bool hasFunction_ = false;
    const AM_Symbol* function_ = nullptr;  // whose body is being compiled
    bool isInLoop_ = false;
    std::vector<size_t> exits_;  // jumps that lead behind the loops around

    // Of the statement being compiled
    struct {
        uint32_t floats = 0;
        uint32_t ints = 0;
    } usedRegisters_;
    std::vector<PreCode> operands_;
};
