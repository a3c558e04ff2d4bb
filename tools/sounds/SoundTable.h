// The tables of data/sounds, read into sounds and their statements.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

struct Statement {
    std::string word;  // the first one
    std::string rest;
};

struct Sound {
    std::string path;                   // "Folder/Name"
    std::vector<Statement> statements;  // building blocks are filled in
};

// Throws std::runtime_error for a file that can't be read and a building block that isn't there.
std::vector<Sound> readSoundTable(const std::filesystem::path& file);

// The parts between separators, without their outer blanks; empty ones included.
std::vector<std::string> splitAndTrim(const std::string& text, char separator);
std::vector<std::string> splitIntoWords(const std::string& text);
