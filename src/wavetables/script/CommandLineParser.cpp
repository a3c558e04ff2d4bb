// The kinds of argument, and how a line is split into names and values.
#include "wavetables/script/CommandLineParser.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

namespace tolv_CLP {

using AM_STD::trace;

// Converts the text of one argument and writes it straight to the caller's variable. The flag
// found belongs to the line being parsed; the rest is fixed at registration.
class iArgument {
public:
    iArgument(std::string_view argumentName, Presence presence)
        : name(argumentName), required(presence == Presence::required) {}
    virtual ~iArgument() = default;

    virtual void printHelp() const = 0;
    virtual bool parseValue(std::string_view text) = 0;
    virtual void applyDefault() {}

    // A required argument keeps its old value, as a line that lacks it is not accepted anyway.
    void reset() {
        found = false;
        if (!required)
            applyDefault();
    }
    const char* describePresence() const { return required ? "required" : "optional"; }

    const std::string_view name;
    const bool required;
    bool found = false;
};

namespace {

// Further pairs on a line are dropped without an error, so no command should need more than this.
constexpr size_t mostPairs = 20;
constexpr size_t longestText = 1023;
constexpr size_t longestReportedCommand = 99;
constexpr std::string_view blanks = " \t";

bool matches(std::string_view a, std::string_view b) {
    return AM_STD::equalsIgnoringCase(a, b);
}

// The number at the start of the text.
template <typename Number>
bool scanNumber(std::string_view text, Number& target) {
    // What follows the number is ignored: "64 frames" gives 64, and "2.7" gives 2 for an int.
    text = AM_STD::trim(text);
    // std::from_chars takes a minus sign but no plus.
    if (text.starts_with('+'))
        text.remove_prefix(1);
    Number number{};
    // std::from_chars also reads "inf" and "nan", hence the second test. The target changes only
    // on success, so a bad value leaves the default there.
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec != std::errc() ||
        !std::isfinite(number))
        return false;
    target = number;
    return true;
}

class StringArgument : public iArgument {
public:
    StringArgument(std::string_view name, std::optional<std::string>& target, Presence presence)
        : iArgument(name, presence), target_(target) {}

    void printHelp() const override { trace("\tstring %s [%s]", name, describePresence()); }
    bool parseValue(std::string_view text) override {
        target_ = text;
        return true;
    }

private:
    std::optional<std::string>& target_;
};

// The default is copied from the target in the constructor, so the variable must have its initial
// value before the argument is added.
template <typename Number>
class NumberArgument : public iArgument {
public:
    NumberArgument(std::string_view name, Number& target, Presence presence, const Number* source)
        : iArgument(name, presence), target_(target), default_(target), source_(source) {}

    void printHelp() const override {
        trace(std::is_integral_v<Number> ? "\tint %s [%s, default=%d]"
                                         : "\tfloat %s [%s, default=%.6f]",
              name, describePresence(), default_);
    }
    bool parseValue(std::string_view text) override { return scanNumber(text, target_); }
    // The source is read anew for each line, which lets one command set the default of another.
    void applyDefault() override { target_ = source_ ? *source_ : default_; }

private:
    Number& target_;
    const Number default_;
    const Number* source_;
};
using IntArgument = NumberArgument<int>;
using FloatArgument = NumberArgument<float>;

// Works on plain ints, so that one class serves every enum; the store function casts back to the
// caller's type. The whole word must match, and an unknown one stores nothing.
class ListArgument : public iArgument {
public:
    ListArgument(std::string_view name, std::vector<Word<int>> words, int defaultValue,
                 std::function<void(int)> store)
        : iArgument(name, Presence::optional),
          words_(std::move(words)),
          default_(defaultValue),
          store_(std::move(store)) {}

    void printHelp() const override {
        trace("\tlist %s [%s]", name, describePresence());
        for (const Word<int>& word : words_)
            trace("\t\t%s %s", word.text, word.value == default_ ? "(default)" : "");
    }
    bool parseValue(std::string_view text) override {
        const auto word = std::ranges::find_if(
            words_, [&](const Word<int>& known) { return matches(known.text, text); });
        if (word != words_.end())
            store_(word->value);
        return word != words_.end();
    }
    void applyDefault() override { store_(default_); }

private:
    const std::vector<Word<int>> words_;
    const int default_;
    const std::function<void(int)> store_;
};

// False at the end of the line.
bool skipBlanks(std::string_view& rest) {
    rest = AM_STD::skipBlanks(rest, blanks);
    return !rest.empty();
}

char takeCharacter(std::string_view& rest) {
    const char character = rest.front();
    rest.remove_prefix(1);
    return character;
}

// The ending character stays in the rest. Without one, the text runs to the end of the line. The
// rest moves past the whole text even when the copy is cut to longestText.
std::string takeUntil(std::string_view& rest, std::string_view ends) {
    const std::string_view text = rest.substr(0, rest.find_first_of(ends));
    rest.remove_prefix(text.size());
    return std::string(text.substr(0, longestText));
}

bool startsWithQuote(std::string_view rest) {
    return rest.starts_with('"') || rest.starts_with('\'');
}

// Any other letter stands for itself, which is how an escaped quote or backslash gets into a
// value.
char unescape(char letter) {
    return letter == 'n' ? '\n' : letter == 'r' ? '\r' : letter == 't' ? '\t' : letter;
}

// Either kind of quote may enclose a value, and the other kind is then an ordinary character.
// Without a closing quote, the value runs to the end of the line. Escapes count only within
// quotes.
std::string takeValue(std::string_view& rest) {
    if (!startsWithQuote(rest))
        return takeUntil(rest, blanks);
    const char quote = takeCharacter(rest);
    std::string value;
    while (!rest.empty()) {
        const char character = takeCharacter(rest);
        if (character == quote)
            break;
        value += character == '\\' && !rest.empty() ? unescape(takeCharacter(rest)) : character;
    }
    return value.substr(0, longestText);
}

// A name without a value counts only when something follows it.
std::vector<Pair> splitIntoPairs(std::string_view rest, bool hasSingleArgument) {
    // The text end=0 blend=add "sin(phase)" gives {end, 0}, {blend, add} and {value, sin(phase)}.
    // A word is held in name until the next round shows whether "=" follows. If not, it becomes a
    // pair with an empty value, and that round takes nothing from the rest. A word that ends the
    // line is dropped.
    std::vector<Pair> pairs;
    std::string name;
    while (pairs.size() < mostPairs && skipBlanks(rest)) {
        if (rest.starts_with('=')) {
            takeCharacter(rest);
            skipBlanks(rest);
            // A single argument needs no name, so NumFrames=64 works. With several, "=" without a
            // name gives a pair with an empty name, which parse skips.
            pairs.push_back({hasSingleArgument ? "value" : name, takeValue(rest)});
            name.clear();
        } else if (!name.empty())
            pairs.push_back({std::exchange(name, {}), {}});
        else if (startsWithQuote(rest))
            pairs.push_back({"value", takeValue(rest)});
        else
            name = takeUntil(rest, " \t=");
    }
    return pairs;
}

// Returns the result that it was given, so that parse can report and leave in one statement.
Result reject(Result result, const Pair& pair, std::string& error) {
    error = result == Result::badValue
                ? AM_STD::toText("ERROR: Unidentified value '%s' for argument '%s'", pair.value,
                                 pair.name)
                : AM_STD::toText("ERROR: Unidentified argument '%s' with value '%s'", pair.name,
                                 pair.value);
    AM_STD::traceText(error);
    return result;
}

}  // namespace

argumentParser::argumentParser(std::string_view name, uint32_t id) : name_(name), id_(id) {}
// Defined here because the header only declares iArgument, and destroying the unique_ptrs needs
// the complete type.
argumentParser::~argumentParser() = default;

void argumentParser::addStringArgument(std::string_view name, std::optional<std::string>& target,
                                       Presence presence) {
    arguments_.push_back(std::make_unique<StringArgument>(name, target, presence));
}

void argumentParser::addIntArgument(std::string_view name, int& target, Presence presence,
                                    const int* defaultSource) {
    arguments_.push_back(std::make_unique<IntArgument>(name, target, presence, defaultSource));
}

void argumentParser::addFloatArgument(std::string_view name, float& target) {
    arguments_.push_back(
        std::make_unique<FloatArgument>(name, target, Presence::optional, nullptr));
}

void argumentParser::addWords(std::string_view name, std::vector<Word<int>> words, int defaultValue,
                              std::function<void(int)> store) {
    arguments_.push_back(
        std::make_unique<ListArgument>(name, std::move(words), defaultValue, std::move(store)));
}

// A single argument is returned without comparing names. Otherwise the first match counts, and
// null means that there is none.
iArgument* argumentParser::findArgument(std::string_view name) const {
    for (const auto& argument : arguments_) {
        if (hasSingleArgument() || matches(argument->name, name))
            return argument.get();
    }
    return nullptr;
}

// Values are written while the pairs are read, so after a failure the pairs before the bad one
// have already taken effect. When a name occurs twice, the last value stays.
Result argumentParser::parse(std::span<const Pair> pairs, std::string& error) {
    for (const auto& argument : arguments_)
        argument->reset();

    Result result = Result::noArguments;
    for (const Pair& pair : pairs) {
        if (pair.name.empty())
            continue;
        iArgument* argument = findArgument(pair.name);
        if (!argument)
            return reject(Result::unknownArgument, pair, error);
        // With a single argument any name is accepted, so NumFrames=abc is reported as an unknown
        // argument instead of a bad value.
        if (!argument->parseValue(pair.value))
            return reject(hasSingleArgument() ? Result::unknownArgument : Result::badValue, pair,
                          error);
        argument->found = true;
        result = Result::ok;
    }
    const auto isMissing = [](const auto& argument) {
        return argument->required && !argument->found;
    };
    // Tested only after some pair was accepted: an empty line gives noArguments even when
    // arguments are required. Neither case sets a message.
    if (result == Result::ok && std::ranges::any_of(arguments_, isMissing))
        return Result::missingArgument;
    return result;
}

void argumentParser::printHelp() const {
    trace("\n---------------------------------------------------\n> %s\n\n", name_);
    for (const auto& argument : arguments_)
        argument->printHelp();
}

argumentParser& commandLineParser::addParser(std::string_view name, uint32_t id) {
    // The deque keeps its elements in place as it grows, so the returned reference survives later
    // calls. A vector would have to move them.
    return commands_.emplace_back(name, id);
}

Result commandLineParser::parseLine(std::string_view line, uint32_t& commandId,
                                    std::string& error) {
    for (argumentParser& command : commands_) {
        const size_t length = command.getName().size();
        // Nothing has to separate the name from what follows, which allows Wave"sin(phase)" and
        // NumFrames=64. The id is written only once a command is found.
        if (!matches(line.substr(0, length), command.getName()))
            continue;
        commandId = command.getId();
        return command.parse(splitIntoPairs(line.substr(length), command.hasSingleArgument()),
                             error);
    }
    trace("unknown parser command: %s", line);
    // Without a blank, find gives npos, and the limit applies.
    error = AM_STD::toText("ERROR: Unknown command: %s",
                           line.substr(0, std::min(line.find(' '), longestReportedCommand)));
    return Result::unknownCommand;
}

void commandLineParser::printHelp() const {
    for (const argumentParser& command : commands_)
        command.printHelp();
}

}  // namespace tolv_CLP
