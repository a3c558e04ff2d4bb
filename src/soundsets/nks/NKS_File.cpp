// Puts the chunks of an NKS preset together and takes them apart. No size in a file is trusted.
#include "soundsets/nks/NKS_File.h"

#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_ByteOrder.h"
#include "AM_STD/AM_Text.h"
#include "AudioModulesFrame/formats/AM_PresetFileReader.h"
#include "soundsets/nks/AM_Exception.h"

namespace NKS_File {

namespace {

constexpr std::string_view containerId = "RIFF";
constexpr std::string_view formType = "NIKS";
constexpr std::string_view soundInfoId = "NISI";
constexpr std::string_view controllerAssignmentId = "NICA";
constexpr std::string_view pluginInfoId = "PLID";
constexpr std::string_view stateId = "PCHK";

constexpr std::size_t wordSize = 4;               // of ids, sizes and versions; little-endian
constexpr std::size_t headerSize = 2 * wordSize;  // a chunk's id and the size of its body
constexpr std::uint32_t chunkVersion = 1;

std::string encodeWord(std::size_t value) {
    return {char(value), char(value >> 8), char(value >> 16), char(value >> 24)};
}

// A body of odd size is followed by a zero that doesn't count.
std::string makeChunk(std::string_view id, const std::string& body) {
    return std::string(id) + encodeWord(body.size()) + body + std::string(body.size() % 2, '\0');
}

std::string makeVersionedChunk(std::string_view id, const std::string& payload) {
    return makeChunk(id, encodeWord(chunkVersion) + payload);
}

// Gives the body of the first chunk and moves behind it.
std::string_view takeChunk(std::string_view& chunks) {
    const std::size_t size = AM_STD::readLittleEndian(chunks.substr(wordSize, wordSize));
    chunks.remove_prefix(headerSize);
    if (size > chunks.size())
        throw FormatException("Broken NKS file (a chunk is longer than the file)");
    const std::string_view body = chunks.substr(0, size);
    chunks.remove_prefix(std::min(size + size % 2, chunks.size()));
    return body;
}

// What follows the chunk's version.
std::string_view findPayload(std::string_view chunks, std::string_view id) {
    while (chunks.size() >= headerSize) {
        const bool isWanted = chunks.starts_with(id);
        const std::string_view body = takeChunk(chunks);
        if (isWanted && body.size() < wordSize)
            throw FormatException(AM_STD::toText("Broken NKS file (%s chunk too short)", id));
        if (isWanted)
            return body.substr(wordSize);
    }
    throw FormatException(AM_STD::toText("Broken NKS file (missing %s chunk)", id));
}

// The file's plug-in code isn't compared with ours: the state itself names its product.
std::string readState(const std::filesystem::path& file, std::uint32_t /*pluginCode*/) {
    return read(AM_FileView::FileMap::open(file).text()).state;
}

[[maybe_unused]] const bool isReaderInstalled = (AM_setForeignPresetReader(readState), true);

}  // namespace

std::string write(const NKS_Data& data) {
    std::string form(formType);
    form += makeVersionedChunk(soundInfoId, data.soundInfo.pack());
    form += makeVersionedChunk(controllerAssignmentId, data.controllerAssignment.pack());
    form += makeVersionedChunk(pluginInfoId, data.pluginInfo.pack());
    form += makeVersionedChunk(stateId, data.state);
    return makeChunk(containerId, form);
}

NKS_Data read(std::string_view bytes) {
    if (bytes.size() < headerSize || !bytes.starts_with(containerId))
        throw FormatException("Not a RIFF file");
    const std::string_view form = takeChunk(bytes);
    if (!form.starts_with(formType))
        throw FormatException("Not a NKS file");
    const std::string_view chunks = form.substr(formType.size());

    NKS_Data data;
    data.soundInfo.unpack(findPayload(chunks, soundInfoId));
    data.controllerAssignment.unpack(findPayload(chunks, controllerAssignmentId));
    data.pluginInfo.unpack(findPayload(chunks, pluginInfoId));
    data.state = findPayload(chunks, stateId);
    return data;
}

}  // namespace NKS_File
