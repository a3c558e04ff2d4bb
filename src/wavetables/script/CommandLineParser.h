// Finds a script line's command, and converts its named arguments into the caller's variables.
//
//   Wave end=0 blend=add "sin(pi*2*phase)"
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Names and words match whatever their case; they and the variables outlive the parser.
namespace tolv_CLP {

enum class Result { ok, unknownArgument, noArguments, badValue, unknownCommand, missingArgument };
enum class Presence { optional, required };

struct Pair {
    std::string name;
    std::string value;
};

template <typename Value>
struct Word {
    std::string_view text;
    Value value;
};

class iArgument;

// One command. An optional argument's default is what its variable holds when it is added, and
// comes back before each line; only a text stays as it was.
class argumentParser {
public:
    argumentParser(std::string_view name, uint32_t id);
    ~argumentParser();

    void addStringArgument(std::string_view name, std::optional<std::string>& target,
                           Presence presence = Presence::optional);
    // With a source, the default is what that variable holds at the time.
    void addIntArgument(std::string_view name, int& target, Presence presence = Presence::optional,
                        const int* defaultSource = nullptr);
    void addFloatArgument(std::string_view name, float& target);
    template <typename Value, std::size_t count>
    void addListArgument(std::string_view name, const Word<Value> (&words)[count], Value& target) {
        std::vector<Word<int>> numbered;
        for (const Word<Value>& word : words)
            numbered.push_back({word.text, static_cast<int>(word.value)});
        addWords(name, std::move(numbered), static_cast<int>(target),
                 [&target](int value) { target = static_cast<Value>(value); });
    }

    std::string_view getName() const { return name_; }
    uint32_t getId() const { return id_; }
    // Such an argument takes its value under any name.
    bool hasSingleArgument() const { return arguments_.size() == 1; }

    Result parse(std::span<const Pair> pairs, std::string& error);
    void printHelp() const;

private:
    void addWords(std::string_view name, std::vector<Word<int>> words, int defaultValue,
                  std::function<void(int)> store);
    iArgument* findArgument(std::string_view name) const;

    std::string_view name_;
    uint32_t id_;
    std::vector<std::unique_ptr<iArgument>> arguments_;
};

class commandLineParser {
public:
    argumentParser& addParser(std::string_view name, uint32_t id);

    // The command is the first whose name the line starts with. Some failures have no message.
    Result parseLine(std::string_view line, uint32_t& commandId, std::string& error);
    void printHelp() const;

private:
    std::deque<argumentParser> commands_;
};

}  // namespace tolv_CLP
