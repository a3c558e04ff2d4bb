// Statements of preset scripts: blocks, conditions and loops.
#include "AudioModulesFrame/scripts/AM_MachineCompiler.h"

#include "AM_STD/AM_Trace.h"

#include <utility>

// Turns script text into instructions at the end of codes and then runs the new ones. Statements
// nest through compileStatement, read from the one reader_, and write forward jumps whose distance
// landHere fills in once the target is known. Jumps out of a loop wait in exits_ until compileFor
// reaches the loop's end. An error may be thrown at any depth and is caught in run, which takes
// back the script's open scopes, functions and instructions, so that a script with an error isn't
// run.
int32_t AM_MachineCompiler::run(std::string_view text, int32_t line) {
    const size_t first = codes.size();
    reader_ = ScriptReader(text, line);
    // An error leaves these as they were at the throw, so each script sets them anew. nesting_
    // needs no reset, because the destructors of Nesting count it down.
    hasFunction_ = false;
    function_ = nullptr;
    isInLoop_ = false;
    exits_.clear();
    operands_.clear();
    try {
        compile();
        // A jump may lead behind the last statement; this gives it an instruction to land on.
        writeEndOfLine();
    } catch (ScriptError error) {
        AM_STD::trace("Error in Line %d: Code %d\n", reader_.getLine(), error);
        // Blocks, loops and functions leave their scope by a plain call, which an error skips.
        while (scope.getDepth() > 0)
            scope.leaveScope();
        // A function's codePosition leads into the instructions that are erased next, so it must
        // not stay callable.
        keyWords_.removeFunctions(static_cast<int32_t>(first));
        codes.erase(codes.begin() + static_cast<ptrdiff_t>(first), codes.end());
        return static_cast<int32_t>(reader_.getPosition());
    }
    traceCodes(first);
    runCodes(static_cast<int32_t>(first));
    return static_cast<int32_t>(reader_.getPosition());
}

void AM_MachineCompiler::compile() {
    while (reader_.peek() != ScriptReader::endOfScript && reader_.peek() != ScriptReader::endOfText)
        compileStatement();
    if (reader_.take("?>"))
        AM_STD::trace("finished compile in Line %d\n", reader_.getLine());
}

void AM_MachineCompiler::compileStatement() {
    // nesting_ is 1 within a statement at the top level; isCutOff and compileBreak rely on that.
    const Nesting nesting(nesting_);
    usedRegisters_ = {};
    switch (const char next = reader_.peek()) {
        case '{':
            compileBlock();
            break;
        case ';':
            AM_STD::trace("nothing to write in Line %d\n", reader_.getLine());
            reader_.skip();
            break;
        case '}':
        case ScriptReader::endOfScript:
            failAt(next);
        case ScriptReader::endOfText:
            break;
        default:
            if (!compileKeyword(reader_.peekName()))
                compileExpressionStatement();
    }
}

// False means that the word still stands in the text and begins an expression. A type name is left
// there too, for readType. An "else" gets here when no "if" has taken it.
bool AM_MachineCompiler::compileKeyword(std::string_view word) {
    if (parseTypeName(word) != noType)
        compileDeclaration();
    else if (reader_.takeName("if"))
        compileIf();
    else if (reader_.takeName("for"))
        compileFor();
    else if (reader_.takeName("break"))
        compileBreak();
    else if (reader_.takeName("return"))
        compileReturn();
    else if (word == "else")
        fail(ScriptError::elseWithoutIf);
    else
        return false;
    return true;
}

void AM_MachineCompiler::compileBlock() {
    reader_.take("{");
    scope.enterScope();
    // "?>" goes on into compileStatement, which fails, while the end of the text closes the block
    // like a '}'.
    while (reader_.peek() != '}' && reader_.peek() != ScriptReader::endOfText)
        compileStatement();
    reader_.take("}");
    scope.leaveScope();
}

void AM_MachineCompiler::compileExpressionStatement() {
    readExpression();
    endStatement(";");
    reader_.take(";");
}

void AM_MachineCompiler::endStatement(std::string_view ends) {
    const char end = reader_.peek();
    if (ends.find(end) != ends.npos) {
        writeByteCode(0, Wanted::anyValue);
        writeEndOfLine();
    } else if (isCutOff(end)) {
        AM_STD::trace("Warning: the statement in Line %d has no end and doesn't count\n",
                      reader_.getLine());
        operands_.clear();
    } else {
        failAt(end);
    }
}

bool AM_MachineCompiler::isCutOff(char end) const {
    // "a = 1 ?>" at the top level is dropped with a warning, but "{ a = 1 ?>" is an error, as the
    // block is still open.
    return end == ScriptReader::endOfText || (end == ScriptReader::endOfScript && nesting_ == 1);
}

// The condition's register tells "else" what has happened: it is 0, or 1 once the statement ran.
void AM_MachineCompiler::compileIf() {
    if (!reader_.take("("))
        fail(ScriptError::conditionExpected);
    const RegisterPlace condition = compileExpression(")", Wanted::intValue);
    reader_.take(")");
    const size_t skipsStatement = write(ByteCode(op_branchFalse, condition.number));
    compileStatement();
    // The statement may have used the same register, so the 1 is loaded after it. If the condition
    // is false, the jump skips this load as well; the register still holds 0 and the branch in
    // front of the "else" part isn't taken.
    write(ByteCode(op_loadIntConstant, condition.number, 0, {.immediate = 1}));
    landHere(skipsStatement);

    if (reader_.takeName("else")) {
        const size_t skipsElse = write(ByteCode(op_branchTrue, condition.number));
        compileStatement();
        landHere(skipsElse);
    }
}

void AM_MachineCompiler::compileFor() {
    if (!reader_.take("("))
        fail(ScriptError::conditionExpected);
    scope.enterScope();
    if (parseTypeName(reader_.peekName()) != noType)
        compileDeclaration();
    else if (!reader_.take(";"))
        compileExpressionStatement();

    const size_t start = codes.size();
    // Nested loops share exits_; the entries from here on belong to this loop.
    const size_t firstExit = exits_.size();
    usedRegisters_ = {};
    if (!reader_.take(";")) {
        const RegisterPlace condition = compileExpression(";", Wanted::intValue);
        reader_.take(";");
        exits_.push_back(write(ByteCode(op_branchFalse, condition.number)));
    }

    // What stands behind the second ";" is done after the loop's statement.
    const std::optional<ScriptReader::Piece> step = reader_.skipToParenthesis();
    if (!step)
        failAt(reader_.peek());
    if (step->end - step->position > maxStepLength)
        fail(ScriptError::loopStepTooLong);
    const bool wasInLoop = std::exchange(isInLoop_, true);
    compileStatement();
    isInLoop_ = wasInLoop;

    // Puts the reader on the step alone, whose end then reads as the end of the text. "behind" is
    // where reading goes on afterwards.
    const ScriptReader::Piece behind = reader_.enter(*step);
    usedRegisters_ = {};
    if (reader_.peek() != ScriptReader::endOfText) {
        readExpression();
        endStatement({&ScriptReader::endOfText, 1});
    }
    reader_.enter(behind);

    // Counted from the jump itself: with the start at 10 and the jump at 25 it is -15. The casts
    // come first, since size_t has no negative values.
    const auto distance = static_cast<int32_t>(start) - static_cast<int32_t>(codes.size());
    write(ByteCode(op_branch, 0, 0, {.immediate = distance}));
    // Done after the jump back is written, so that the exits land behind it.
    for (; exits_.size() > firstExit; exits_.pop_back())
        landHere(exits_.back());
    scope.leaveScope();
}

void AM_MachineCompiler::compileBreak() {
    if (nesting_ == 1)
        fail(ScriptError::breakOutsideScope);
    if (!isInLoop_)
        fail(ScriptError::breakOutsideLoop);
    if (!reader_.take(";"))
        fail(ScriptError::breakNotEnded);
    exits_.push_back(write(ByteCode(op_branch)));
}

// The result goes into the first register of its type.
void AM_MachineCompiler::compileReturn() {
    if (!function_)
        fail(ScriptError::returnOutsideFunction);
    if (reader_.peek() != ';') {
        const RegisterPlace value = compileExpression(";", Wanted::anyValue);
        // The comparison includes the type: an int in register 0 is not yet the result of a float
        // function and gets converted.
        const RegisterPlace result{function_->signature[0] == 'I', 0};
        if (value != result)
            writeCopy(value, result);
    }
    reader_.take(";");
    write(ByteCode(op_rts));
}

void AM_MachineCompiler::failAt(char unexpected) {
    switch (unexpected) {
        case ScriptReader::endOfText:
            fail(ScriptError::textEnds);
        case ScriptReader::endOfScript:
            fail(ScriptError::scriptEnds);
        case '(':
            fail(ScriptError::parenthesisAfterOperand);
        case ')':
            fail(ScriptError::unmatchedParenthesis);
        case '[':
        case ']':
            fail(ScriptError::unmatchedBracket);
        case '{':
            fail(ScriptError::misplacedOpeningBrace);
        case '}':
            fail(ScriptError::misplacedClosingBrace);
        case ',':
            fail(ScriptError::misplacedComma);
        case ';':
            fail(ScriptError::statementEnds);
        case '!':
            fail(ScriptError::misplacedNot);
        default:
            fail(ScriptError::operatorExpected);
    }
}
