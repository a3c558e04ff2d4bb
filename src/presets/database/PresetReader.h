// Fills preset records with the texts and tags at the head of their files.
#pragma once

#include "presets/database/PresetRecord.h"

#include <map>

namespace AM_Presets {

// One reader serves any number of files, on one thread.
class PresetReader {
public:
    explicit PresetReader(const AM_Tags::Vocabulary& vocabulary) : vocabulary_(vocabulary) {}

    // Reads as much of the file as holds its meta block. False, and traced, when it can't be read.
    bool load(const std::filesystem::path& file);
    // Takes over what was loaded. An error is traced, and what came before it stays.
    void parse(PresetRecord& record);

    // Tells how often each tag that the vocabulary lacks was met.
    void traceDroppedTags() const;

private:
    const AM_Tags::Vocabulary& vocabulary_;
    std::string head_;
    std::map<std::string, int> droppedTags_;
};

}  // namespace AM_Presets
