// The text form of a preset's binary data.
//
// It starts with "?", then come the ten most frequent 32-bit words and the 26 most frequent bytes,
// then "!". Behind it "A" to "Z" stand for these bytes, "q" to "z" for these words, two letters
// from "a" to "p" for any other byte, and a number repeats what stands before it. "=" and a sum of
// the characters close it. Blanks and line ends may stand anywhere.
#include "AudioModulesFrame/formats/AM_StateCodec.h"

#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>
#include <unordered_map>
#include <utility>

namespace {

constexpr size_t numWords = 10;
constexpr size_t numBytes = 26;
constexpr size_t wordSize = 4;
constexpr int maxDigits = 15;

using Word = std::array<std::byte, wordSize>;

struct References {
    std::array<Word, numWords> words{};
    std::array<std::byte, numBytes> bytes{};
};

// Writes characters in lines, and sums them up.
class LineWriter {
public:
    explicit LineWriter(size_t expectedSize) { text_.reserve(expectedSize); }

    void put(char character) {
        constexpr int lineLength = 64;
        text_ += character;
        sum_ += static_cast<unsigned char>(character);
        if (++column_ == lineLength) {
            text_ += '\n';
            column_ = 0;
        }
    }
    void putByte(std::byte value) {
        put(static_cast<char>('a' + (std::to_integer<int>(value) >> 4)));
        put(static_cast<char>('a' + (std::to_integer<int>(value) & 0xF)));
    }
    void putNumber(int64_t number) {
        for (const char digit : std::to_string(number))
            put(digit);
    }
    // Nothing is written for no repetition.
    void putCount(size_t count) {
        if (count != 0)
            putNumber(static_cast<int64_t>(count));
    }
    void putChecksum() {
        const int32_t sum = static_cast<int32_t>(sum_);
        put('=');
        putNumber(sum);
    }
    std::string take() { return std::move(text_); }

private:
    std::string text_;
    uint32_t sum_ = 0;
    int column_ = 0;
};

Word wordAt(std::span<const std::byte> data, size_t position) {
    Word word;
    std::memcpy(word.data(), &data[position], wordSize);
    return word;
}

// The frequent values of a block. Among equally frequent words the first in the data wins, among
// equally frequent bytes the smallest.
References chooseReferences(std::span<const std::byte> data) {
    struct Counted {
        Word word{};
        uint32_t count = 0;
    };
    std::vector<Counted> words;
    std::unordered_map<uint32_t, size_t> places;
    for (size_t position = 0; position + wordSize <= data.size(); position += wordSize) {
        const Word word = wordAt(data, position);
        if (std::ranges::count(word, word[0]) == static_cast<ptrdiff_t>(wordSize))
            continue;
        uint32_t key = 0;
        std::memcpy(&key, word.data(), wordSize);
        const auto [place, isNew] = places.try_emplace(key, words.size());
        if (isNew)
            words.push_back({word, 0});
        ++words[place->second].count;
    }
    std::ranges::stable_sort(words, std::greater(), &Counted::count);
    words.resize(numWords);

    // What a reference word stands for needs no reference byte. A count may fall below zero and
    // then is a very large one, as it always has been.
    std::array<uint32_t, 256> counts{};
    for (size_t i = 0; i < data.size(); ++i) {
        if (i == 0 || data[i] != data[i - 1])
            ++counts[std::to_integer<size_t>(data[i])];
    }
    References references;
    for (size_t i = 0; i < numWords; ++i) {
        const Word& word = references.words[i] = words[i].word;
        for (size_t k = 0; k < wordSize; ++k) {
            if (k == 0 || word[k] != word[k - 1])
                counts[std::to_integer<size_t>(word[k])] -= words[i].count;
        }
    }
    std::array<uint8_t, 256> order;
    std::iota(order.begin(), order.end(), uint8_t{0});
    std::ranges::stable_sort(order, std::greater(), [&](uint8_t value) { return counts[value]; });
    std::transform(order.begin(), order.begin() + numBytes, references.bytes.begin(),
                   [](uint8_t value) { return std::byte(value); });
    return references;
}

void writeHeader(LineWriter& out, const References& references) {
    out.put('?');
    for (const Word& word : references.words) {
        for (const std::byte value : word)
            out.putByte(value);
        out.put(':');
    }
    for (size_t i = 0; i < numBytes; ++i) {
        if (i != 0)
            out.put(':');
        out.putByte(references.bytes[i]);
    }
    out.put('!');
}

void writeBody(LineWriter& out, std::span<const std::byte> data, const References& references) {
    const bool usesWords = data.size() % wordSize == 0;
    constexpr int none = -1;
    int previous = none;
    size_t repetitions = 0;
    size_t position = 0;
    while (position < data.size()) {
        if (usesWords && position + wordSize <= data.size()) {
            const Word word = wordAt(data, position);
            const auto found = std::ranges::find(references.words, word);
            if (found != references.words.end()) {
                out.putCount(std::exchange(repetitions, 0));
                out.put(static_cast<char>('q' + (found - references.words.begin())));
                size_t count = 0;
                for (position += wordSize;
                     position + wordSize <= data.size() && wordAt(data, position) == word;
                     position += wordSize)
                    ++count;
                out.putCount(count);
                previous = none;
                continue;
            }
        }
        const std::byte value = data[position++];
        if (std::to_integer<int>(value) == previous) {
            ++repetitions;
            continue;
        }
        out.putCount(std::exchange(repetitions, 0));
        const auto found = std::ranges::find(references.bytes, value);
        if (found != references.bytes.end())
            out.put(static_cast<char>('A' + (found - references.bytes.begin())));
        else
            out.putByte(value);
        previous = std::to_integer<int>(value);
    }
    out.putCount(repetitions);
}

// Reads the encoded form between "?" and "=". It runs twice: the first time to check the text and
// to learn the size, so that a forged text can't make it allocate more than it really holds.
class Decoder {
public:
    // The text starts behind "?" and ends with "=".
    Decoder(std::string_view text, size_t limit) : text_(text), limit_(limit) {}

    bool readHeader() {
        References& references = references_;
        size_t numReadWords = 0;
        size_t numReadBytes = 0;
        std::array<std::byte, 2 * wordSize> group{};  // two nibbles make a byte
        size_t numNibbles = 0;
        while (true) {
            const char character = next();
            if (character == '=') {
                AM_STD::trace("reached EOF too early!");
                return false;
            }
            if (character >= 'a') {
                const std::byte nibble{static_cast<uint8_t>(character - 'a')};
                if (numNibbles == 2 * group.size() - 1)
                    return false;
                std::byte& target = group[numNibbles / 2];
                target = numNibbles % 2 == 0 ? nibble << 4 : target | nibble;
                ++numNibbles;
                continue;
            }
            if (numNibbles == 2 * wordSize) {
                if (numReadWords == numWords) {
                    AM_STD::trace("more than 10 reference longs!");
                    return false;
                }
                std::copy_n(group.begin(), wordSize, references.words[numReadWords++].begin());
            } else if (numNibbles == 2) {
                if (numReadBytes == numBytes) {
                    AM_STD::trace("more than 26 reference bytes!");
                    return false;
                }
                references.bytes[numReadBytes++] = group[0];
            }
            numNibbles = 0;
            if (character == '!') {
                body_ = position_;
                return true;
            }
        }
    }

    // The size of the data; nothing for a broken text. Fills `out` where it isn't null.
    std::optional<size_t> readBody(std::byte* out) {
        position_ = body_;
        size_t size = 0;
        char character = next();
        if (character == '=')
            AM_STD::trace("EEEK! - We've read '?' at %d of %d", place(), end());
        while (character != '=') {
            Word literal{};
            std::span<const std::byte> token;
            if (character < 'A') {
                AM_STD::trace("BUG! - Number identifier omitted by previous action");
                return std::nullopt;
            } else if (character <= 'Z') {
                token = {&references_.bytes[static_cast<size_t>(character - 'A')], 1};
            } else if (character >= 'a' && character <= 'p') {
                const int low = next() - 'a';
                literal[0] = std::byte(static_cast<uint8_t>((character - 'a') << 4 | (low & 0xF)));
                token = {literal.data(), 1};
            } else if (character >= 'q' && character <= 'z') {
                token = references_.words[static_cast<size_t>(character - 'q')];
            }
            const uint64_t repetitions = readCount(character) + 1;
            if (repetitions * token.size() > limit_ - size) {
                AM_STD::trace("BUG! - bytesExpanded > maxBytes %d : %d at %d of %d",
                              static_cast<int>(size), static_cast<int>(limit_), place(), end());
                return std::nullopt;
            }
            for (uint64_t i = 0; out && i < repetitions; ++i)
                out = std::copy(token.begin(), token.end(), out);
            size += repetitions * token.size();
        }
        return size;
    }

private:
    // The next character that isn't blank; at the end "=", again and again.
    char next() {
        while (position_ < text_.size() && static_cast<unsigned char>(text_[position_]) <= ' ')
            ++position_;
        return position_ < text_.size() ? text_[position_++] : '=';
    }
    // `following` becomes the first character behind the digits.
    uint64_t readCount(char& following) {
        uint64_t count = 0;
        following = next();
        for (int i = 0; i < maxDigits && AM_STD::isDigit(following); ++i) {
            count = count * 10 + static_cast<uint64_t>(following - '0');
            following = next();
        }
        return count;
    }
    int place() const { return static_cast<int>(position_); }
    int end() const { return static_cast<int>(text_.size()); }

    std::string_view text_;
    size_t limit_;
    References references_;
    size_t position_ = 0;
    size_t body_ = 0;
};

// Whether the number behind "=" is the sum of the characters from "?" to it.
bool hasValidChecksum(std::string_view encoded, std::string_view behind) {
    uint32_t sum = 0;
    for (const char character : encoded) {
        if (static_cast<unsigned char>(character) > ' ')
            sum += static_cast<unsigned char>(character);
    }
    for (const char digit : std::to_string(static_cast<int32_t>(sum))) {
        while (!behind.empty() && static_cast<unsigned char>(behind[0]) <= ' ' && behind[0] != '\0')
            behind.remove_prefix(1);
        if (behind.empty() || behind[0] == '\0')
            return false;
        if (behind[0] != digit) {
            AM_STD::trace("Checksum mismatch: %d", static_cast<int32_t>(sum));
            return false;
        }
        behind.remove_prefix(1);
    }
    return true;
}

}  // namespace

std::string encodeBinaryChunk(std::span<const std::byte> data) {
    const References references = chooseReferences(data);
    LineWriter out(data.size() * 2 + data.size() / 32 + 200);
    writeHeader(out, references);
    writeBody(out, data, references);
    out.putChecksum();
    return out.take();
}

std::optional<std::vector<std::byte>> decodeBinaryChunk(std::string_view text, size_t limit) {
    text = text.substr(0, text.find('\0'));
    const size_t start = text.find('?');
    const size_t end = text.find('=', std::min(start, text.size()));
    if (end == text.npos ||
        !hasValidChecksum(text.substr(start, end - start), text.substr(end + 1)))
        return std::nullopt;

    Decoder decoder(text.substr(start + 1, end - start - 1), limit);
    if (!decoder.readHeader())
        return std::nullopt;
    const std::optional<size_t> size = decoder.readBody(nullptr);
    if (!size)
        return std::nullopt;
    std::vector<std::byte> data(*size);
    if (!data.empty())
        decoder.readBody(data.data());
    return data;
}
