#include "AudioModulesFrame/formats/Vst2File.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_ByteOrder.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>

namespace {

// "CcnK", the file's size, the kind's mark and more, then the size of the state; big-endian.
constexpr size_t kindPosition = 8;
struct Kind {
    std::string_view mark;
    size_t headerSize;
    bool isBank;
};
constexpr Kind kinds[] = {{"FPCh", 60, false}, {"FBCh", 160, true}};

// Some hosts turn the words of the header round, the sizes among them.
bool isMark(std::string_view text, size_t position, std::string_view mark) {
    const std::string_view found = text.substr(position, mark.size());
    return found == mark || std::equal(found.rbegin(), found.rend(), mark.begin(), mark.end());
}

size_t readWord(std::string_view text, size_t position, bool isTurned) {
    const std::string_view bytes = text.substr(position, sizeof(uint32_t));
    return isTurned ? AM_STD::readLittleEndian(bytes) : AM_STD::readBigEndian(bytes);
}

}  // namespace

std::optional<Vst2File> readVst2File(std::string_view file) {
    for (const Kind& kind : kinds) {
        if (file.size() < kind.headerSize || !isMark(file, 0, "CcnK") ||
            !isMark(file, kindPosition, kind.mark))
            continue;
        const bool isTurned = !file.starts_with('C');
        const size_t size = readWord(file, kind.headerSize - sizeof(uint32_t), isTurned);
        const std::string_view rest = file.substr(kind.headerSize);
        return Vst2File{rest.substr(0, size), size <= rest.size(), kind.isBank};
    }
    return {};
}

void appendBigEndian(std::string& bytes, size_t word) {
    for (const int shift : {24, 16, 8, 0})
        bytes.push_back(static_cast<char>(word >> shift));
}

std::string writeVst2Program(std::string_view state, std::string_view name, uint32_t pluginCode,
                             uint32_t numParameters) {
    constexpr Kind program = kinds[0];
    constexpr uint32_t version = 1;  // of the format, and of the program
    char nameField[28] = {};
    AM_STD::copyText(name, nameField);

    std::string file = "CcnK";
    appendBigEndian(file, program.headerSize - kindPosition + state.size());
    file += program.mark;
    for (const uint32_t word : {version, pluginCode, version, numParameters})
        appendBigEndian(file, word);
    file.append(nameField, sizeof nameField);
    appendBigEndian(file, state.size());
    return file += state;
}
