// What preset scripts reach by name: functions, variables, and the objects behind dotted paths.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class AM_AudioObject;
class AM_Machine;

inline constexpr uint32_t maxScriptVariables = 256;  // of each type, over the whole script
inline constexpr uint32_t maxScriptArrays = 16;      // of each type, over the whole script
inline constexpr int32_t maxScriptArraySize = 65536;
inline constexpr uint32_t maxScriptNameLength = 31;
inline constexpr uint32_t maxScriptParameters = 7;

// How scripts turn floats into whole numbers: toward 0, and the lowest number for all that has no
// whole number of 32 bits.
constexpr int32_t toScriptInteger(float value) {
    constexpr float limit = 2147483648.0f;
    return value >= -limit && value < limit ? static_cast<int32_t>(value) : INT32_MIN;
}

// A variable or array of a script. Its number is its place among the values of its type; numbers
// are never reused, not even after a scope has closed.
struct ScriptVariable {
    enum Type : uint32_t { floatValue = 0, intValue = 1, floatArray = 2, intArray = 3 };

    std::string name;
    int32_t number = 0;
    Type type = floatValue;
    int32_t size = 0;  // elements of an array, 0 for a single value
    uint32_t declaredDepth = 0;

    bool isArray() const { return type >= floatArray; }
    bool isInteger() const { return type == intValue || type == intArray; }
};

// The variables of one script machine: values, names, and which names the open scopes show.
// Belongs to the thread that parses the preset.
class ExpScope {
public:
    // `baseType` is floatValue or intValue; a size of 1 or more makes an array. A visible variable
    // of the same name, type and size is returned as it is. Null, with one trace line, if the name
    // is taken otherwise or the tables are full.
    const ScriptVariable* declareVariable(std::string_view name, uint32_t baseType, int32_t size);
    // Only what the open scopes show.
    const ScriptVariable* findVariable(std::string_view name) const;

    void enterScope() { ++depth_; }
    void leaveScope();  // hides what was declared since the matching enterScope
    uint32_t getDepth() const { return depth_; }

    // The final values: shortest names first, the newest of each length first, then those of closed
    // scopes.
    void traceVariables() const;

    // Read and written by running scripts through a variable's number.
    std::array<float, maxScriptVariables> floatValues{};
    std::array<int32_t, maxScriptVariables> intValues{};
    std::array<std::vector<float>, maxScriptArrays> floatArrays;
    std::array<std::vector<int32_t>, maxScriptArrays> intArrays;

private:
    void traceVariable(const ScriptVariable& variable) const;

    std::deque<ScriptVariable> variables_;        // all, in order of declaration
    std::vector<const ScriptVariable*> visible_;  // in order of declaration
    std::vector<const ScriptVariable*> retired_;  // of closed scopes, newest last
    std::array<uint32_t, 4> counts_{};            // by ScriptVariable::Type
    uint32_t depth_ = 0;
};

// A function that a script defines.
struct AM_Symbol {
    std::string name;
    int32_t codePosition = 0;  // first instruction of the body
    std::string signature;     // result, then one letter per parameter: F float, I int, C text
    std::vector<const ScriptVariable*> parameters;  // the variables that hold them in the body
};

// Performs the instruction at the machine's instruction counter and moves the counter on. False
// ends the chain: the machine takes over with the next instruction. Because routines return to a
// small loop instead of calling each other, a chain of any length needs the same stack.
using MachineRoutine = bool (*)(AM_Machine& machine);

// A function that scripts may call.
struct FunctionRecord {
    std::string_view name;
    std::string_view signature;  // as in AM_Symbol
    MachineRoutine routine = nullptr;
    const AM_Symbol* symbol = nullptr;  // none for built-in functions
};

// What a dotted path resolves to. Before each access the machine fills the indices: indices[k] is
// the one in the brackets behind component k of the path, and 0 where there are none.
class AMM_ObjectAccessor {
public:
    static constexpr uint32_t maxIndices = 8;
    static constexpr int16_t noRegister = -1;
    static constexpr std::array<int16_t, maxIndices> noIndexRegisters = {-1, -1, -1, -1,
                                                                         -1, -1, -1, -1};

    virtual ~AMM_ObjectAccessor() = default;

    // The int register that holds each index; written by the compiler.
    std::array<int16_t, maxIndices> indexRegisters = noIndexRegisters;
    std::array<uint16_t, maxIndices> indices{};
};

// A value that scripts read, and that some of them may write.
class AMM_ObjectProperty : public AMM_ObjectAccessor {
public:
    virtual float getFloat() = 0;
    virtual void setFloat(float) {}  // most properties are read-only
    int32_t getInt() { return toScriptInteger(getFloat()); }
    void setInt(int32_t value) { setFloat(static_cast<float>(value)); }

    bool isInteger = false;  // the type in which a script sees it
};

// A function that scripts call on an object.
class AMM_ObjectMethod : public AMM_ObjectAccessor {
public:
    union Argument {
        float floatValue;
        int32_t intValue;  // also the number of an array
    };

    // Result, then arguments: F float, I int, f float array, i int array.
    explicit AMM_ObjectMethod(std::string_view signature_) : signature(signature_) {}

    // The machine fills the arguments, then calls the one that the result type asks for.
    virtual int32_t call() = 0;
    virtual float callFloat() { return static_cast<float>(call()); }

    const std::string signature;
    std::array<Argument, 15> arguments{};
};

// A method of a module, or of a family of modules such as "Osc1", "Osc2", "Osc3".
class AM_AudioObjectMethod : public AMM_ObjectMethod {
public:
    using AMM_ObjectMethod::AMM_ObjectMethod;

    // The module that the first index picks, counted from 1; what lies beyond the family counts as
    // its last.
    AM_AudioObject* getModule() const {
        return modules[std::clamp<size_t>(indices[0], 1, modules.size()) - 1];
    }

    std::vector<AM_AudioObject*> modules;  // 1 to 8, filled by whoever resolves the path
};

// Resolves the names in the scripts of one preset text, and owns what they resolve to.
class KeyWordMan {
public:
    virtual ~KeyWordMan() = default;

    // A built-in function, else one that a script has defined.
    std::optional<FunctionRecord> findFunction(std::string_view name) const;
    void addFunction(std::unique_ptr<AM_Symbol> symbol);
    // Forgets the functions whose code starts there or behind.
    void removeFunctions(int32_t codePosition);

    // The object or method behind a path, or null. Indexed components end in '@'.
    virtual AMM_ObjectProperty* findObject(std::string_view path) = 0;
    virtual AMM_ObjectMethod* findObjectFunction(std::string_view path) = 0;

protected:
    template <typename Accessor>
    Accessor* addAccessor(std::unique_ptr<Accessor> accessor) {
        Accessor* const added = accessor.get();
        accessors_.push_back(std::move(accessor));
        return added;
    }

private:
    std::vector<std::unique_ptr<AMM_ObjectAccessor>> accessors_;
    std::vector<std::unique_ptr<AM_Symbol>> functions_;
};
