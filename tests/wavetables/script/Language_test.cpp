// Formulas, and the arguments of a line.
#include "wavetables/script/CommandLineParser.h"
#include "wavetables/script/Expression.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace Language_test {

TEST(Formula, ComputesTheSameFoldedOrNot) {
    const std::pair<std::string, double> cases[] = {
        {"X*-3", -6},
        {"--X", 2},
        {"X^-1", 0.5},
        {"X^3^2", 512},
        {"-X^2", -4},
        {"(-X)^2", 4},
        {"-X^-2", -0.25},
        {"7-X-1", 4},
        {"1+X*3", 7},
        {"-5 % (X+1)", -2},
        {"1<X<3", 1},
        {"X>=2+1", 0},
        {"(1, X)", 2},
        {"sqrt X^2 != 0", 1},
        {"1e+3", 4},
        {"2e", 2},
        {"1e-3", 0.001f},
        {".1", 0.1f},
        {"log(e)", 1},
        {"pi()", std::numbers::pi},
        {"lin_db(X-2)", -150},
        {"db_lin(10*X)", 10},
        {"round(-1/X)", 0},
        {"frac(-0.5/X)", 0.75},
        {"sign(X-2)", 1},
        {"select((X<0), 1, 5)", 5},
        {"fac(X+1.7)", 6},
        {"fac(X+11)", INFINITY},
        {"ncr(5, X)", 10},
        {"npr(5, X)", 20},
        {"atan2(X, 0)", std::numbers::pi / 2},
    };
    const double two = 2.0;
    const ExprBinding bindings[] = {{"x", &two}};
    for (auto [text, expected] : cases) {
        for (const char operand : {'2', 'x'}) {
            std::string formula = text;
            std::ranges::replace(formula, 'X', operand);
            EXPECT_DOUBLE_EQ(Expression(formula, bindings).evaluate(), expected) << formula;
        }
    }
}

TEST(Formula, TellsWhereItStopsCompiling) {
    const std::pair<std::string, int> cases[] = {
        {"", 1},        {"1.5.2", 5}, {"Sin(1)", 1},          {"1 2 3", 3},
        {"e(1)", 3},    {"sin(1", 5}, {"pow(2)", 6},          {"pow(2,3,4)", 8},
        {"1+foo+1", 5}, {"1=2", 2},   {"select(1<0,1,2)", 9}, {std::string(1000, '('), 101}};
    for (const auto& [text, position] : cases)
        EXPECT_EQ(Expression(text, {}).getErrorPosition(), position) << text;
}

TEST(Formula, CallsTheLastArgumentFirstAndAtEveryEvaluation) {
    std::vector<double> calls;
    const ExprFunction note = [](void* list, double a, double, double) {
        return static_cast<std::vector<double>*>(list)->emplace_back(a);
    };
    const ExprBinding bindings[] = {{"sin", nullptr, note, 1, &calls}};
    Expression formula("sin(1) + pow(sin(2), sin(3))", bindings);
    EXPECT_EQ(formula.evaluate(), 9);
    formula.evaluate();
    EXPECT_EQ(calls, (std::vector<double>{3, 2, 1, 3, 2, 1}));
}

TEST(Arguments, AreSplitMatchedAndReset) {
    using enum tolv_CLP::Result;
    static constexpr tolv_CLP::Word<int> words[] = {{"one", 1}, {"two", 2}};
    int a = 7;
    int b = 1;
    std::optional<std::string> text;
    tolv_CLP::commandLineParser parser;
    parser.addParser("N", 1).addIntArgument("value", a, tolv_CLP::Presence::required);
    auto& m = parser.addParser("M", 2);
    m.addIntArgument("a", a);
    m.addListArgument("b", words, b);
    auto& t = parser.addParser("T", 3);
    t.addIntArgument("a", a);
    t.addStringArgument("value", text, tolv_CLP::Presence::required);

    uint32_t id = 0;
    std::string error;
    const std::tuple<const char*, int, int> accepted[] = {{"N=256", 256, 1},
                                                          {"n x=5", 5, 1},
                                                          {"M A = 1 b=TWO", 1, 2},
                                                          {"M b='two' c", 7, 2},
                                                          {"M a=-3", -3, 1}};
    for (const auto& [line, newA, newB] : accepted) {
        EXPECT_EQ(parser.parseLine(line, id, error), ok) << line;
        EXPECT_EQ(std::pair(a, b), std::pair(newA, newB)) << line;
    }
    const std::pair<const char*, tolv_CLP::Result> refused[] = {
        {"N 256", noArguments},       {"M =5", noArguments},        {"N=x", unknownArgument},
        {"M c a=1", unknownArgument}, {"M 'q r'", unknownArgument}, {"Mfoo a=1", unknownArgument},
        {"M a=x", badValue},          {"M b=tw", badValue},         {"T a=1", missingArgument},
        {"X a=1", unknownCommand}};
    for (const auto& [line, result] : refused)
        EXPECT_EQ(parser.parseLine(line, id, error), result) << line;
    EXPECT_EQ(error, "ERROR: Unknown command: X");

    EXPECT_EQ(parser.parseLine(R"(T "say \"\q\"\n" a=2)", id, error), ok);
    EXPECT_EQ(std::tuple(id, a, *text), std::tuple(3u, 2, "say \"q\"\n"));
}

}  // namespace Language_test
