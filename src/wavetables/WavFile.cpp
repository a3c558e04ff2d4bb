// The chunks and the sample formats of WAV files.
#include "wavetables/WavFile.h"

#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "Platform/AM_Platform.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <optional>

using AM_STD::trace;

namespace {

// Only pcm and ieeeFloat have decoders in sampleKinds. The two law formats are here to be named in
// the trace, and extensible is replaced by the tag from the sub-format.
enum FormatTag : uint16_t { pcm = 1, ieeeFloat = 3, aLaw = 6, muLaw = 7, extensible = 0xFFFE };

// Has the byte layout of a fmt chunk's first 16 bytes and is copied from and to the file as it
// stands, so order and sizes of the fields are fixed. The defaults matter for short chunks: one of
// 14 bytes ends before bitsPerSample and is taken as 24 bits.
struct FormatChunk {
    uint16_t tag = pcm;
    uint16_t channels = 0;
    uint32_t sampleRate = 0;
    uint32_t bytesPerSecond = 0;
    uint16_t blockSize = 0;
    uint16_t bitsPerSample = 24;
};
static_assert(sizeof(FormatChunk) == 16);
// The 16 bytes of FormatChunk are followed by the extension's size (2), the valid bits (2) and the
// channel mask (4): 16 + 2 + 2 + 4 = 24.
constexpr size_t subFormatOffset = 24;  // where an extensible header has its real tag

// Also a file layout: four numbers of 4 bytes and 256 bytes of name make 272.
struct WavetableChunk {
    uint32_t checksum = 0;
    uint32_t frameCount = 0;
    uint32_t samplesPerFrame = 0;
    uint32_t reserved = 0;
    char name[256] = {};
};
static_assert(sizeof(WavetableChunk) == 272);

// Tells other programs that the file is a wavetable.
constexpr std::string_view wavetableMarker = "<!>2048 00000000 wavetable (www.tolvane.example)";
// The length is even, as appendChunk needs it.
static_assert(wavetableMarker.size() == 48);

constexpr size_t idSize = 4;
constexpr size_t chunkHeaderSize = 8;
constexpr size_t fileHeaderSize = 12;
constexpr uint32_t wavetableSampleRate = 44100;

// What the bytes don't cover keeps its default.
template <typename Record>
Record readRecord(std::string_view bytes) {
    // Copying bytes instead of casting the pointer matters because a chunk can start at an address
    // that doesn't suit Record's alignment. Record has to be trivially copyable.
    Record record{};
    std::copy_n(bytes.data(), std::min(bytes.size(), sizeof(Record)),
                reinterpret_cast<char*>(&record));
    return record;
}

// The view points into the record, which must outlive its use.
template <typename Record>
std::string_view viewOfRecord(const Record& record) {
    return {reinterpret_cast<const char*>(&record), sizeof(Record)};
}

struct RiffChunk {
    std::string_view body;  // as much of it as the file has
    uint32_t declaredSize;
};

// Finds the first chunk with this id, searching from the start on each call, so the order of
// chunks in the file doesn't matter. At the end of a cut-off file, substr shortens the body while
// declaredSize keeps the header's number.
std::optional<RiffChunk> findChunk(std::string_view file, std::string_view id) {
    for (size_t position = fileHeaderSize; position + chunkHeaderSize <= file.size();) {
        const auto size = readRecord<uint32_t>(file.substr(position + idSize));
        if (file.substr(position, idSize) == id)
            return RiffChunk{file.substr(position + chunkHeaderSize, size), size};
        // Bodies of odd size are followed by a pad byte. A chunk at 12 with 5 bytes puts the next
        // one at 12 + 8 + 5 + 1 = 26.
        position += chunkHeaderSize + size + size % 2;
    }
    return std::nullopt;
}

// Writes no pad byte, so the body's size must be even for findChunk to find what follows. It must
// also fit into 32 bits; saveWavetable sees to that with its limit on samples.
void appendChunk(std::string& file, std::string_view id, std::string_view body) {
    file += id;
    file += viewOfRecord(static_cast<uint32_t>(body.size()));
    file += body;
}

template <typename Raw>
double decodePlain(const char* bytes) {
    return readRecord<Raw>({bytes, sizeof(Raw)});
}

// 8-bit WAV samples are unsigned with silence at 128, so 0 to 255 become -128 to 127.
double decodeUnsigned8(const char* bytes) {
    return decodePlain<uint8_t>(bytes) - 128.0;
}

// The low 16 bits are read unsigned and the top byte signed, so the sign comes from the top byte
// alone. FF FF FF gives 65535 - 65536 = -1.
double decodePacked24(const char* bytes) {
    return decodePlain<uint16_t>(bytes) + decodePlain<int8_t>(bytes + 2) * 65536.0;
}

struct SampleKind {
    uint16_t tag;
    uint16_t bits;
    double (*decode)(const char*);
    double scale;
};

// The integer scales bring full scale to about 0.5: for 16 bits, 32767 / 65535.5 is about 0.49999.
// Floats pass unscaled. A new format needs a row here and a decoder that reads bits / 8 bytes.
constexpr SampleKind sampleKinds[] = {
    {pcm, 8, decodeUnsigned8, 1.0 / 255.5},
    {pcm, 16, decodePlain<int16_t>, 1.0 / 65535.5},
    {pcm, 24, decodePacked24, 1.0 / 16777215.5},
    {pcm, 32, decodePlain<int32_t>, 1.0 / 4294967295.5},
    {ieeeFloat, 32, decodePlain<float>, 1.0},
    {ieeeFloat, 64, decodePlain<double>, 1.0},
};

// Null for a combination without a row, such as 12-bit PCM. Otherwise the pointer is into the
// static table and stays valid.
const SampleKind* findSampleKind(const FormatChunk& format) {
    const auto found = std::ranges::find_if(sampleKinds, [&](const SampleKind& kind) {
        return kind.tag == format.tag && kind.bits == format.bitsPerSample;
    });
    return found == std::end(sampleKinds) ? nullptr : found;
}

const char* nameOfFormat(uint16_t tag) {
    constexpr std::pair<uint16_t, const char*> names[] = {{pcm, "PCM"},
                                                          {ieeeFloat, "IEEE Float"},
                                                          {aLaw, "ALAW"},
                                                          {muLaw, "MULAW"},
                                                          {extensible, "SubFormat"}};
    for (const auto& [known, name] : names) {
        if (known == tag)
            return name;
    }
    return "Unknown";
}

// Rounds a sample up to whole bytes before multiplying by the channels: 12 bits in stereo give (12
// + 7) / 8 * 2 = 4.
size_t blockSizeOf(const FormatChunk& format) {
    return (format.bitsPerSample + size_t{7}) / 8 * format.channels;
}

FormatChunk readFormat(std::string_view chunk) {
    auto format = readRecord<FormatChunk>(chunk);
    trace("SampleFormat: %s", nameOfFormat(format.tag));
    trace("numChannels: %d", format.channels);
    trace("sampleRate: %d", format.sampleRate);
    trace("bitsPerSamples: %d", format.bitsPerSample);
    trace("dataBlockSize: %d", format.blockSize);
    // A wrong block size in the header is just traced; decodeSamples computes its own.
    if (blockSizeOf(format) != format.blockSize) {
        trace("ALERT! Malformed Wavefile dataBlockSize %d != waveHeader.dataBlockSize %d",
              blockSizeOf(format), format.blockSize);
    }
    // Done after the traces, which therefore name the tag that the header has.
    if (format.tag == extensible && chunk.size() > subFormatOffset)
        format.tag = readRecord<uint16_t>(chunk.substr(subFormatOffset));
    return format;
}

// Needs at least one channel, or the division below is by zero, and the kind that findSampleKind
// gave for this format, so that the steps through the bytes match the block size.
AM_AudioBuffer decodeSamples(std::string_view data, const FormatChunk& format,
                             const SampleKind& kind) {
    // An incomplete last frame is dropped: 10 bytes of 16-bit stereo make 2 frames, and 2 bytes
    // are left over.
    const size_t frames = data.size() / blockSizeOf(format);
    trace("numSamples: %d -> %d", frames, frames / 2048);
    if (kind.tag == pcm && kind.bits == 32)
        trace("UGH PCM32...");

    AM_AudioBuffer buffer(frames, format.channels, format.sampleRate);
    float smallest = 1024.0f;
    float largest = -1024.0f;
    const char* bytes = data.data();
    for (size_t frame = 0; frame < frames; ++frame) {
        // Samples are interleaved, so the pointer moves on by one sample for each channel and
        // never has to be set back.
        for (int channel = 0; channel < format.channels; ++channel, bytes += kind.bits / 8) {
            const auto sample = static_cast<float>(kind.decode(bytes) * kind.scale);
            buffer.channel(channel)[frame] = sample;
            smallest = std::min(smallest, sample);
            largest = std::max(largest, sample);
        }
    }
    trace("wav import min %.5f max %.5f", smallest, largest);
    // The last value traced is at index 1023 + 4 = 1027, which takes 1028 frames.
    if (frames >= 1028) {
        const float* middle = buffer.channel(0) + 1023;
        trace("Mid Samples 1023-1027 %.5f, %.5f, %.5f, %.5f, %.5f", middle[0], middle[1], middle[2],
              middle[3], middle[4]);
    }
    return buffer;
}

// Returns false so that a caller can trace its reason and leave in one statement.
bool refuseWav(const char* reason) {
    trace("%s", reason);
    return false;
}

bool parseWav(WaveRecord& record, std::string_view file) {
    if (file.size() < fileHeaderSize || !file.starts_with("RIFF"))
        return refuseWav("Not a RIFF file");

    // Cleared first, so that an old name doesn't survive and the copy below, which leaves out the
    // last byte, ends in a null. This happens before the format is checked: a RIFF file refused
    // later has already changed the name.
    std::ranges::fill(record.name, '\0');
    if (const auto chunk = findChunk(file, "kvWT")) {
        const auto wavetable = readRecord<WavetableChunk>(chunk->body);
        std::copy_n(wavetable.name, strnlen(wavetable.name, sizeof(record.name) - 1), record.name);
    }
    const auto formatChunk = findChunk(file, "fmt ");
    if (!formatChunk)
        return refuseWav("File contains no fmt chunk");
    const FormatChunk format = readFormat(formatChunk->body);
    const auto data = findChunk(file, "data");
    if (!data)
        return refuseWav("File contains no data chunk");
    const SampleKind* kind = findSampleKind(format);
    // Checked before decodeSamples, which divides by the size of a block.
    if (!kind || format.channels == 0)
        return refuseWav("File contains samples that can't be decoded");

    // A cut-off data chunk is no reason to refuse: what the file has of it is decoded.
    if (data->body.size() != data->declaredSize)
        trace("Actual chunk differs in size: %d <-> %d", data->body.size(), data->declaredSize);
    // Assigned last, so that no refusal touches the old buffer.
    record.buffer = decodeSamples(data->body, format, *kind);
    return true;
}

}  // namespace

bool loadWav(WaveRecord& record, const std::filesystem::path& file) {
    constexpr std::uint64_t longestRecording = 256 << 20;
    try {
        // The mapped file is a temporary that lives until parseWav returns. That is enough, since
        // name and samples are copied into the record.
        return parseWav(record, AM_FileView::FileMap::open(file, longestRecording).text());
    } catch (const std::exception&) {
        return refuseWav("Unknown exception while trying to parse file.");
    }
}

bool saveWavetable(const FileReference& description, const std::filesystem::path& file,
                   std::string_view name, std::span<const float> samples) {
    // 2147483647 / 4 gives 536870911 samples. Their bytes and the headers together still fit the
    // 32-bit sizes of the chunks.
    constexpr uint64_t mostSamples = std::numeric_limits<int32_t>::max() / sizeof(float);
    const uint64_t count = uint64_t{description.frameCount} * description.samplesPerFrame;
    // The second test keeps the write below from reading past the samples. Extra samples are
    // allowed and are not written.
    if (count == 0 || count > samples.size() || count > mostSamples)
        return refuseWav("Error: the wavetable's description doesn't fit its samples");

    constexpr FormatChunk format{
        ieeeFloat, 1, wavetableSampleRate, wavetableSampleRate * sizeof(float), sizeof(float), 32};
    // The fields not listed, reserved and name, start as zeros.
    WavetableChunk wavetable{description.checksum, description.frameCount,
                             description.samplesPerFrame};
    AM_STD::copyText(name, wavetable.name);

    // The RIFF chunk's body is built first, because its size has to stand before it.
    std::string form = "WAVE";
    appendChunk(form, "fmt ", viewOfRecord(format));
    appendChunk(form, "kvWT", viewOfRecord(wavetable));
    appendChunk(form, "clm ", wavetableMarker);
    appendChunk(form, "data",
                {reinterpret_cast<const char*>(samples.data()), count * sizeof(float)});
    std::string bytes;
    appendChunk(bytes, "RIFF", form);
    if (AM_Platform::writeFileSafely(file, bytes))
        return true;
    trace("Error: can't write the wavetable %s", file);
    return false;
}
