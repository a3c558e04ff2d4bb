/*
 * Keeps the variables and functions of a script and finds them by name. A declaration takes the
 * next number of its type, which running code uses as an index into the value tables, and enters
 * the variable in the list that lookups search. Closing a scope moves its variables to a second
 * list, so their final values can still be traced. Function lookups try the built-in table first,
 * then the functions that scripts have added, and return both in the same form.
 */
#include "AudioModulesFrame/scripts/AM_PScript.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/scripts/AM_Machine.h"

#include <ranges>

const ScriptVariable* ExpScope::declareVariable(std::string_view name, uint32_t baseType,
                                                int32_t size) {
    // Adding 2 turns a value type into its array type: intValue, 1, with size 4 becomes intArray,
    // 3.
    const uint32_t type = baseType + (size >= 1 ? 2 : 0);
    if (const ScriptVariable* known = findVariable(name)) {
        // Declaring the same variable again keeps its current value.
        if (known->type == type && known->size == size)
            return known;
        AM_STD::trace("ERROR can't redeclare variable %s\n", name);
        return nullptr;
    }
    // This has to precede the uses of type as an index below: a larger baseType could lead past
    // the four counters.
    if (baseType > ScriptVariable::intValue) {
        AM_STD::trace("ERROR can't create variable %s of type %d\n", name, type);
        return nullptr;
    }

    constexpr const char* typeNames[] = {"float", "int", "float array", "int array"};
    const bool isArray = size >= 1;
    const uint32_t number = counts_[type];
    if (number == (isArray ? maxScriptArrays : maxScriptVariables)) {
        AM_STD::trace("OUT OF MEMORY ERROR: can't create %s %s\n", typeNames[type], name);
        return nullptr;
    }
    if (size > maxScriptArraySize) {
        AM_STD::trace("OUT OF MEMORY ERROR: can't create %s %s[ %d ]\n", typeNames[type], name,
                      size);
        return nullptr;
    }
    if (type == ScriptVariable::floatArray)
        floatArrays[number].resize(static_cast<size_t>(size));
    else if (type == ScriptVariable::intArray)
        intArrays[number].resize(static_cast<size_t>(size));

    ++counts_[type];
    // A deque does not move its elements when it grows at the end, so the pointers in the lists
    // and those handed out stay valid.
    variables_.push_back({std::string(name), static_cast<int32_t>(number),
                          static_cast<ScriptVariable::Type>(type), size, depth_});
    visible_.push_back(&variables_.back());
    return visible_.back();
}

const ScriptVariable* ExpScope::findVariable(std::string_view name) const {
    // Visible names are unique, since declareVariable refuses a second one even in an inner scope,
    // so the search order does not matter.
    const auto found = std::ranges::find_if(
        visible_, [=](const ScriptVariable* variable) { return variable->name == name; });
    return found == visible_.end() ? nullptr : *found;
}

void ExpScope::leaveScope() {
    // Declarations of the innermost scope are at the end of the list, so the loop can stop at the
    // first one from further out. Each call needs a matching enterScope.
    while (!visible_.empty() && visible_.back()->declaredDepth == depth_) {
        retired_.push_back(visible_.back());
        visible_.pop_back();
    }
    --depth_;
}

void ExpScope::traceVariables() const {
    // Starting from newest to oldest, the stable sort keeps that order within each length: a, bb,
    // c are traced as c, a, bb.
    std::vector<const ScriptVariable*> sorted(visible_.rbegin(), visible_.rend());
    std::ranges::stable_sort(sorted, {},
                             [](const ScriptVariable* variable) { return variable->name.size(); });
    for (const ScriptVariable* variable : sorted)
        traceVariable(*variable);
    for (const ScriptVariable* variable : std::views::reverse(retired_))
        traceVariable(*variable);
}

void ExpScope::traceVariable(const ScriptVariable& variable) const {
    switch (variable.type) {
        case ScriptVariable::floatValue:
            AM_STD::trace("%s = %.2f\n", variable.name, floatValues[variable.number]);
            break;
        case ScriptVariable::intValue:
            AM_STD::trace("%s = %d\n", variable.name, intValues[variable.number]);
            break;
        case ScriptVariable::floatArray:
            for (int32_t i = 0; i < variable.size; ++i)
                AM_STD::trace("%s[ %d ] = %f\n", variable.name, i, floatArrays[variable.number][i]);
            break;
        case ScriptVariable::intArray:
            for (int32_t i = 0; i < variable.size; ++i)
                AM_STD::trace("%s[ %d ] = %d\n", variable.name, i, intArrays[variable.number][i]);
            break;
    }
}

std::optional<FunctionRecord> KeyWordMan::findFunction(std::string_view name) const {
    for (const FunctionRecord& function : getBuiltInFunctions()) {
        if (function.name == name)
            return function;
    }
    for (const std::unique_ptr<AM_Symbol>& symbol : functions_) {
        if (symbol->name == name) {
            // Every script function shares the JSR routine and is told apart by its symbol. The
            // record's views and pointer refer to that symbol, so they must not be used after
            // removeFunctions has dropped it.
            return FunctionRecord{symbol->name, symbol->signature, getOperations()[op_jsr].routine,
                                  symbol.get()};
        }
    }
    return std::nullopt;
}

void KeyWordMan::addFunction(std::unique_ptr<AM_Symbol> symbol) {
    functions_.push_back(std::move(symbol));
}

void KeyWordMan::removeFunctions(int32_t codePosition) {
    // With functions at 0, 40 and 90, a position of 40 leaves only the first.
    std::erase_if(functions_, [=](const std::unique_ptr<AM_Symbol>& symbol) {
        return symbol->codePosition >= codePosition;
    });
}
