// Reads a table of sounds line by line.
#include "sounds/SoundTable.h"

#include <fstream>
#include <iterator>
#include <map>
#include <sstream>
#include <stdexcept>

namespace {

using Blocks = std::map<std::string, std::vector<Statement>>;

Statement toStatement(const std::string& text) {
    const size_t blank = text.find(' ');
    // Without a blank the whole text becomes the word and the rest stays empty; "play a b" gives
    // "play" and "a b".
    return {text.substr(0, blank), blank == text.npos ? "" : text.substr(blank + 1)};
}

void addLine(const std::string& line, const Blocks& blocks, std::vector<Statement>& statements) {
    // These lines are kept whole, so a semicolon in their text doesn't split them.
    if (line.starts_with("about ") || line.starts_with("usage ")) {
        statements.push_back(toStatement(line));
        return;
    }
    for (const std::string& text : splitAndTrim(line, ';')) {
        const Statement statement = toStatement(text);
        if (statement.word != "use") {
            statements.push_back(statement);
            continue;
        }
        for (const std::string& name : splitIntoWords(statement.rest)) {
            const auto block = blocks.find(name);
            if (block == blocks.end())
                throw std::runtime_error("there is no building block " + name);
            // The statements are copied in as they stand now, so a block has to come before its
            // use in the table, and lines added to it later don't reach this copy.
            statements.insert(statements.end(), block->second.begin(), block->second.end());
        }
    }
}

}  // namespace

std::vector<std::string> splitAndTrim(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);) {
        part.erase(0, part.find_first_not_of(' '));
        // For a part of blanks only, npos + 1 wraps to 0 and the part stays empty. "a;;b" gives
        // three parts, but "a;" just one.
        parts.push_back(part.erase(part.find_last_not_of(' ') + 1));
    }
    return parts;
}

std::vector<std::string> splitIntoWords(const std::string& text) {
    std::istringstream stream(text);
    return {std::istream_iterator<std::string>(stream), {}};
}

std::vector<Sound> readSoundTable(const std::filesystem::path& file) {
    std::ifstream stream(file);
    if (!stream)
        throw std::runtime_error("can't read " + file.string());
    std::vector<Sound> sounds;
    Blocks blocks;
    // Lines ahead of the first header go to "start". Map elements don't move, so the pointer
    // outlasts new blocks.
    std::vector<Statement>* current = &blocks["start"];
    for (std::string line; std::getline(stream, line);) {
        // Has to be tested before the plain '[', which would match too.
        if (line.starts_with("[=")) {
            current = &blocks[line.substr(2, line.size() - 3)];
        } else if (line.starts_with('[')) {
            sounds.push_back({line.substr(1, line.size() - 2), blocks["start"]});
            // Set anew after each push_back, as that can move the sounds.
            current = &sounds.back().statements;
        } else if (!line.empty()) {
            addLine(line, blocks, *current);
        }
    }
    return sounds;
}
