// Tokens and grammar of formulas, and the way from their tree to a list of calls.
#include "wavetables/script/Expression.h"

#include "AM_STD/AM_Characters.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <limits>

namespace {

// From the loosest binding to the tightest.
enum class Precedence { list, comparison, sum, term, power };

// One row of the operator table. The scanner finds it by its text, the parser groups by its
// precedence, and the function computes the result.
struct InfixOperator {
    std::string_view text;
    Precedence precedence;
    ExprFunction function;
};

// Fits the common signature of a context and three numbers, of which an operator uses two.
// Comparisons give 1 or 0, so they can be multiplied like any number.
template <typename Operation>
double applyInfix(void*, double a, double b, double) {
    return Operation()(a, b);
}

double raiseToPower(void*, double a, double b, double) {
    return std::pow(a, b);
}

double negateOperand(void*, double a, double, double) {
    return -a;
}

// Longer texts stand before their beginnings.
constexpr InfixOperator infixOperators[] = {
    {",", Precedence::list, [](void*, double, double b, double) { return b; }},
    {"<=", Precedence::comparison, applyInfix<std::less_equal<>>},
    {">=", Precedence::comparison, applyInfix<std::greater_equal<>>},
    {"==", Precedence::comparison, applyInfix<std::equal_to<>>},
    {"!=", Precedence::comparison, applyInfix<std::not_equal_to<>>},
    {"<", Precedence::comparison, applyInfix<std::less<>>},
    {">", Precedence::comparison, applyInfix<std::greater<>>},
    {"+", Precedence::sum, applyInfix<std::plus<>>},
    {"-", Precedence::sum, applyInfix<std::minus<>>},
    {"*", Precedence::term, applyInfix<std::multiplies<>>},
    {"/", Precedence::term, applyInfix<std::divides<>>},
    {"%", Precedence::term, [](void*, double a, double b, double) { return std::fmod(a, b); }},
    {"^", Precedence::power, raiseToPower},
};

// Carries nothing: the Expression constructor takes the position from the scanner, which stays
// where it stopped.
struct FormulaError {};

// Stands on one token at a time; throws at what is none.
class FormulaScanner {
public:
    // At most one of isNumber, binding and infix is set. Parentheses set none, and the parser
    // knows them by their text.
    struct Token {
        std::string_view text = {};  // empty at the end
        bool isNumber = false;
        double number = 0.0;
        const ExprBinding* binding = nullptr;
        const InfixOperator* infix = nullptr;
    };

    FormulaScanner(std::string_view text, std::span<const ExprBinding> bindings)
        : text_(text), bindings_(bindings) {}

    const Token& token() const { return token_; }
    size_t getPosition() const { return position_; }

    void nextToken() {
        position_ = std::min(text_.find_first_not_of(" \t\r\n", position_), text_.size());
        const size_t start = position_;
        token_ = {};
        // The first character decides the kind. Names start with a lower-case letter, so any other
        // letter ends up in readOperator, which throws. At the end of the text no branch moves on,
        // and the token's text stays empty.
        if (isAtDigit() || peek() == '.')
            token_ = {.isNumber = true, .number = readNumber()};
        else if (isAtLetter())
            token_.binding = readName();
        else if (start < text_.size() && !skip('(') && !skip(')'))
            token_.infix = readOperator();
        token_.text = text_.substr(start, position_ - start);
    }

    bool take(std::string_view text) {
        if (token_.text != text)
            return false;
        nextToken();
        return true;
    }

    void expect(std::string_view text) {
        if (!take(text))
            throw FormulaError();
    }

private:
    char peek() const { return position_ < text_.size() ? text_[position_] : '\0'; }
    bool isAtDigit() const { return AM_STD::isDigit(peek()); }
    bool isAtLetter() const { return peek() >= 'a' && peek() <= 'z'; }

    bool skip(char character) {
        const bool isThere = peek() == character;
        position_ += isThere;
        return isThere;
    }

    double readDigits() {
        uint64_t number = 0;
        while (isAtDigit())
            number = number * 10 + static_cast<uint64_t>(text_[position_++] - '0');
        return static_cast<double>(number);
    }

    // An exponent has no plus sign, and may lack its digits. Literals have single precision.
    double readNumber() {
        double value = readDigits();
        if (skip('.'))
            value += readFraction();
        // 5e-2 is 0.05. Without digits the power is 0, so 2e is 2, and 2e+3 reads as 2 plus 3.
        if (skip('e') || skip('E')) {
            const double sign = skip('-') ? -1.0 : 1.0;
            value *= std::pow(10.0, sign * readDigits());
        }
        return static_cast<float>(value);
    }

    double readFraction() {
        double fraction = 0.0;
        // For .25 this adds 2 * 0.1 and 5 * 0.01.
        for (double place = 0.1; isAtDigit(); place /= 10.0)
            fraction += place * (text_[position_++] - '0');
        return fraction;
    }

    const ExprBinding* readName() {
        const size_t start = position_;
        while (isAtLetter() || isAtDigit() || peek() == '_')
            ++position_;
        const std::string_view name = text_.substr(start, position_ - start);
        // The caller's bindings are searched first, so they hide built-in functions of the same
        // name. The token points into the caller's span, which must last until the formula is
        // compiled.
        const auto bound = std::ranges::find(bindings_, name, &ExprBinding::name);
        if (const ExprBinding* found =
                bound != bindings_.end() ? &*bound : findBuiltInFunction(name))
            return found;
        throw FormulaError();
    }

    const InfixOperator* readOperator() {
        for (const InfixOperator& infix : infixOperators) {
            if (text_.substr(position_).starts_with(infix.text)) {
                position_ += infix.text.size();
                return &infix;
            }
        }
        // Steps past the bad character, so that the position counts it from one: in "1 $" it is 3.
        ++position_;
        throw FormulaError();
    }

    std::string_view text_;
    std::span<const ExprBinding> bindings_;
    size_t position_ = 0;
    Token token_;
};

}  // namespace

// Parses the whole formula into nodes, then emits them as a list of calls into the Expression. The
// nodes live only as long as the compiler; what the Expression keeps are copies and pointers to
// variables and contexts.
class Expression::Compiler {
public:
    Compiler(Expression& target, FormulaScanner& scanner) : target_(target), scanner_(scanner) {}

    // Gives the place of the result.
    const double* compile() {
        scanner_.nextToken();
        // Parsing stops at the first token that can't continue the formula. If that is not the
        // end, as with a surplus ")", the formula is wrong.
        const ExprNode* root = parse(Precedence::list);
        if (!scanner_.token().text.empty())
            throw FormulaError();
        return emit(root);
    }

private:
    // Keeps the parser within the stack of an editor's event handler.
    static constexpr int deepestNesting = 100;

    struct ExprNode;
    using Operands = std::array<const ExprNode*, ExprBinding::mostArguments>;

    // A call, a variable or else a constant.
    struct ExprNode {
        ExprFunction function = nullptr;
        void* context = nullptr;
        Operands parameters = {};
        const double* variable = nullptr;
        double value = 0.0;
    };

    // Nodes point to each other, so they are kept in a deque, which does not move them as it
    // grows.
    const ExprNode* add(const ExprNode& node) { return &nodes_.emplace_back(node); }

    // Of a pure function: it is computed now when its operands are constant.
    const ExprNode* addFolded(ExprFunction function, const Operands& operands,
                              void* context = nullptr) {
        // 2*3 becomes the constant 6 here, while 2*x remains a call. The first null ends the
        // operands, and those after it count as 0.
        std::array<double, ExprBinding::mostArguments> values{};
        for (size_t i = 0; i < operands.size() && operands[i]; ++i) {
            if (operands[i]->function || operands[i]->variable)
                return add({function, context, operands});
            values[i] = operands[i]->value;
        }
        return add({.value = function(context, values[0], values[1], values[2])});
    }

    // Each level reads its operands from the next tighter one and joins them from the left: 7-2-3
    // becomes 5-3, then 2. The operator is fetched before nextToken, which overwrites the token;
    // the pointer stays good because it leads into the static table.
    const ExprNode* parse(Precedence precedence) {
        if (precedence == Precedence::power)
            return parseFactor();
        const auto tighter = static_cast<Precedence>(static_cast<int>(precedence) + 1);
        const ExprNode* left = parse(tighter);
        for (;;) {
            const InfixOperator* infix = scanner_.token().infix;
            if (!infix || infix->precedence != precedence)
                return left;
            scanner_.nextToken();
            left = addFolded(infix->function, {left, parse(tighter)});
        }
    }

    // -a^b^c is -(a^(b^c)).
    const ExprNode* parseFactor() {
        const bool isNegative = parseSigns();
        // Powers are collected first and joined from the right: 2^3^2 gives 3^2 = 9, then 2^9 =
        // 512. An exponent has its own signs, as in 2^-1, whereas the leading sign is applied
        // last, so that -2^2 is -4.
        std::vector<const ExprNode*> chain{parseBase()};
        while (scanner_.take("^"))
            chain.push_back(parseSigned());
        const ExprNode* power = chain.back();
        for (size_t i = chain.size() - 1; i-- > 0;)
            power = addFolded(raiseToPower, {chain[i], power});
        return negateIf(isNegative, power);
    }

    bool parseSigns() {
        for (bool isNegative = false;;) {
            if (scanner_.take("-"))
                isNegative = !isNegative;
            else if (!scanner_.take("+"))
                return isNegative;
        }
    }

    const ExprNode* negateIf(bool isNegative, const ExprNode* node) {
        return isNegative ? addFolded(negateOperand, {node}) : node;
    }

    const ExprNode* parseSigned() {
        const bool isNegative = parseSigns();
        return negateIf(isNegative, parseBase());
    }

    const ExprNode* parseBase() {
        // A copy, since nextToken overwrites the scanner's token before this one is used.
        const FormulaScanner::Token token = scanner_.token();
        // Parentheses and nested calls all pass through here, so this one counter bounds the
        // recursion. An exception leaves it raised, which does no harm as the compiler ends with
        // it.
        if (++nesting_ > deepestNesting || !(token.isNumber || token.binding || token.text == "("))
            throw FormulaError();
        scanner_.nextToken();
        const ExprNode* node = token.isNumber  ? add({.value = token.number})
                               : token.binding ? parseName(*token.binding)
                                               : parseParenthesised();
        --nesting_;
        return node;
    }

    const ExprNode* parseParenthesised() {
        // Within plain parentheses a comma is an operator that gives its right side: (1, 2) is 2.
        const ExprNode* list = parse(Precedence::list);
        scanner_.expect(")");
        return list;
    }

    const ExprNode* parseName(const ExprBinding& binding) {
        // The node refers to the caller's variable instead of copying its value, so an expression
        // with a variable is not folded.
        if (binding.variable)
            return add({.variable = binding.variable});
        const Operands operands = parseArguments(binding.arity);
        // A function that is not pure stays a call even when its operands are constant.
        return binding.isPure ? addFolded(binding.function, operands, binding.context)
                              : add({binding.function, binding.context, operands});
    }

    // One argument needs no parentheses of its own, and none may do without them.
    Operands parseArguments(int arity) {
        // Takes a signed base and no more, so sin x^2 is (sin x)^2, and sin -x needs no
        // parentheses.
        if (arity == 1)
            return {parseSigned()};
        Operands operands{};
        // The parentheses of a function without arguments may be left out; once opened, they must
        // be closed.
        if (arity == 0 && scanner_.token().text != "(")
            return operands;
        scanner_.expect("(");
        for (size_t i = 0; i < static_cast<size_t>(arity); ++i) {
            if (i > 0)
                scanner_.expect(",");
            // Starts above the comma, which separates arguments here, and above comparisons too: a
            // comparison as an argument needs parentheses of its own, as in f((a<b), c).
            operands[i] = parse(Precedence::sum);
        }
        scanner_.expect(")");
        return operands;
    }

    // Gives the address where the node's value will be found. Variables are used in place and take
    // no slot, and an operand that is not there reads as 0.
    const double* emit(const ExprNode* node) {
        static constexpr double missingArgument = 0.0;
        if (!node)
            return &missingArgument;
        if (node->variable)
            return node->variable;
        // The slot is taken before the operands add theirs, and calls keep such addresses. The
        // container must therefore not move its elements when it grows.
        double* value = &target_.values_.emplace_back(node->value);
        if (node->function) {
            Call call{node->function, node->context, {}, value};
            // Operands are emitted before their call is added, so each call finds its arguments
            // computed when the list runs in order. Going from last to first puts the calls of the
            // right operand ahead: for f(x)+g(x) the list is g, f, plus.
            for (size_t i = call.arguments.size(); i-- > 0;)
                call.arguments[i] = emit(node->parameters[i]);
            target_.calls_.push_back(call);
        }
        return value;
    }

    Expression& target_;
    FormulaScanner& scanner_;
    std::deque<ExprNode> nodes_;
    int nesting_ = 0;
};

Expression::Expression(std::string_view text, std::span<const ExprBinding> bindings) {
    FormulaScanner scanner(text, bindings);
    try {
        result_ = Compiler(*this, scanner).compile();
    } catch (const FormulaError&) {
        // At least 1, even for an empty formula, where the scanner is still at 0.
        errorPosition_ = std::max(static_cast<int>(scanner.getPosition()), 1);
        // Nothing is emitted until the whole formula has been parsed, so a faulty one leaves no
        // calls, and its result is not a number.
        result_ = &values_.emplace_back(std::numeric_limits<double>::quiet_NaN());
    }
}
