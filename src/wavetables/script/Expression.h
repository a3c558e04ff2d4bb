// A formula such as "sin(pi*2*phase)", compiled once and evaluated for every sample.
#pragma once

#include <array>
#include <deque>
#include <span>
#include <string_view>
#include <vector>

// Operators, functions and closures share one form; arguments beyond the arity are 0.
using ExprFunction = double (*)(void* context, double a, double b, double c);

// A name of a formula: a variable, which is read at every evaluation, or a function.
struct ExprBinding {
    static constexpr int mostArguments = 3;

    std::string_view name;
    const double* variable = nullptr;
    ExprFunction function = nullptr;
    int arity = 0;
    void* context = nullptr;
    bool isPure = false;  // it depends on its arguments alone
};

// Null for an unknown name.
const ExprBinding* findBuiltInFunction(std::string_view name);

// A list of calls in the order of their evaluation: the last argument first, which functions that
// keep a state rely on. What is constant has been computed. The bound variables outlive it.
class Expression {
public:
    // The bindings hide built-in functions of the same name.
    Expression(std::string_view text, std::span<const ExprBinding> bindings);
    Expression(const Expression&) = delete;
    Expression& operator=(const Expression&) = delete;

    // 0 when it has compiled; else the characters up to the end of the offending token, at least 1.
    int getErrorPosition() const { return errorPosition_; }

    // No number for a formula that didn't compile.
    double evaluate() {
        for (const Call& call : calls_) {
            *call.result = call.function(call.context, *call.arguments[0], *call.arguments[1],
                                         *call.arguments[2]);
        }
        return *result_;
    }

private:
    class Compiler;

    struct Call {
        ExprFunction function;
        void* context;
        std::array<const double*, ExprBinding::mostArguments> arguments;
        double* result;
    };

    std::vector<Call> calls_;
    std::deque<double> values_;  // the constants, and the results of the calls
    const double* result_ = nullptr;
    int errorPosition_ = 0;
};
