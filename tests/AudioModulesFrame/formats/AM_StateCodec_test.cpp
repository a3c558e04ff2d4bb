// Binary blocks as text, and back from texts of any origin.
#include "AudioModulesFrame/formats/AM_StateCodec.h"

#include "AudioModulesFrame/basics/AM_Types.h"

#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>
#include <random>

namespace AM_StateCodec_test {

using Bytes = std::vector<std::byte>;

Bytes toBytes(std::string_view text) {
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}

std::string withoutLineEnds(std::string text) {
    std::erase(text, '\n');
    return text;
}

// Runs, words that repeat, and noise, as patterns and texts have them.
Bytes makeBlock(std::mt19937& random, size_t size) {
    Bytes block(size);
    const uint32_t numValues = 1 + random() % 300;
    for (size_t i = 0; i < size;) {
        const auto value = static_cast<std::byte>(random() % numValues);
        for (size_t run = random() % 4 == 0 ? random() % 20 : 1; run > 0 && i < size; --run)
            block[i++] = value;
        if (i >= 8 && i + 4 <= size && random() % 3 == 0) {
            std::copy_n(block.begin() + i - 8, 4, block.begin() + i);
            i += 4;
        }
    }
    return block;
}

// The number behind "=" made right again, so that broken texts get past it.
std::string withChecksum(std::string text) {
    text = text.substr(0, text.find('='));
    int32_t sum = 0;
    for (const char character : text.substr(std::min(text.find('?'), text.size())))
        sum +=
            static_cast<unsigned char>(character) > ' ' ? static_cast<unsigned char>(character) : 0;
    return text + "=" + std::to_string(sum) + "\n";
}

TEST(StateCodec, WritesTheSameTextAsEver) {
    const std::string empty = encodeBinaryChunk({});
    EXPECT_EQ(empty.substr(0, 65),
              "?aaaaaaaa:aaaaaaaa:aaaaaaaa:aaaaaaaa:aaaaaaaa:aaaaaaaa:aaaaaaaa:\n");
    EXPECT_EQ(
        withoutLineEnds(empty).substr(91, 85),
        "aa:ab:ac:ad:ae:af:ag:ah:ai:aj:ak:al:am:an:ao:ap:ba:bb:bc:bd:be:bf:bg:bh:bi:bj!=15105");

    const auto bodyOf = [](const Bytes& data) {
        const std::string text = withoutLineEnds(encodeBinaryChunk(data));
        return text.substr(text.find('!'), text.find('=') - text.find('!'));
    };
    EXPECT_EQ(bodyOf(Bytes(100)), "!q24");
    EXPECT_EQ(bodyOf(Bytes(101)), "!A100");
    EXPECT_EQ(bodyOf(toBytes("abcdabcdxxxxxabc")), "!q1hi3r");
}

TEST(StateCodec, GivesEveryBlockBack) {
    std::mt19937 random(1);
    for (size_t size = 0; size < 400; ++size) {
        const Bytes block = makeBlock(random, size);
        std::string text = encodeBinaryChunk(block);
        EXPECT_EQ(decodeBinaryChunk(text, size), block);
        EXPECT_EQ(decodeBinaryChunk(text, size - std::min<size_t>(size, 1)).has_value(), size == 0);
        // Editors and mail programs break lines.
        for (size_t i = text.size(); i > 0; i -= std::min<size_t>(i, 1 + random() % 9))
            text.insert(i, " \r\n");
        EXPECT_EQ(decodeBinaryChunk("old text " + text + " more", size), block);
    }
}

TEST(StateCodec, RefusesBrokenTexts) {
    const std::string text = encodeBinaryChunk(toBytes("some text, some more text"));
    for (size_t i = 1; i < text.find('='); ++i) {
        std::string broken = text;
        broken[i] ^= 1;
        EXPECT_EQ(decodeBinaryChunk(broken, 100).has_value(), text[i] == '\n') << i;
        EXPECT_FALSE(decodeBinaryChunk(text.substr(0, i), 100)) << i;
    }
    const std::string header = text.substr(0, text.find('!') + 1);
    EXPECT_TRUE(decodeBinaryChunk(withChecksum(header + "ab15"), 100));
    EXPECT_FALSE(decodeBinaryChunk(withChecksum(header + "ab1234567890123456"), 100));
    EXPECT_FALSE(decodeBinaryChunk(withChecksum(header + "q999999999999999"), 32'000'000));
}

// Meant for AddressSanitizer.
TEST(StateCodec, SurvivesForgedTexts) {
    std::mt19937 random(2);
    constexpr std::string_view characters = "?:!=AZapqz0159 \n{$";
    size_t numDecoded = 0;
    for (int i = 0; i < 20000; ++i) {
        std::string text = encodeBinaryChunk(makeBlock(random, random() % 64));
        for (uint32_t change = random() % 4; change > 0; --change)
            text[random() % text.size()] = characters[random() % characters.size()];
        if (auto data = decodeBinaryChunk(withChecksum(text), 1000)) {
            ++numDecoded;
            BinaryRecords records(std::move(*data));
            records.findBinaryChunk(static_cast<int32_t>(random()), false);
        }
    }
    EXPECT_GT(numDecoded, 1000u);
}

TEST(BinaryRecords, AreFoundByNumber) {
    Bytes records;
    const ParamInfo block("A", "A", ComplexType::bytes, 8, 0);
    appendBinaryRecord(records, block, toBytes("12345678"));
    appendBinaryRecord(records, block, toBytes("ab"));
    appendBinaryRecord(records, block, {});
    ASSERT_EQ(records.size(), 3 * (16 + 8));

    BinaryRecords reader(records);
    const auto find = [&](int32_t index) {
        const auto data = reader.findBinaryChunk(index, false);
        return std::string(reinterpret_cast<const char*>(data.data()), data.size());
    };
    EXPECT_EQ(find(2), std::string(8, '\0'));
    EXPECT_EQ(find(1), std::string("ab\0\0\0\0\0\0", 8));
    EXPECT_EQ(find(0), "12345678");
    EXPECT_EQ(find(3), "");
    EXPECT_EQ(find(-1), "");

    // Cut off anywhere, a record is whole or missing.
    for (size_t size = 0; size < records.size(); ++size) {
        BinaryRecords part({records.begin(), records.begin() + size});
        for (int32_t i = 0; i < 3; ++i)
            EXPECT_EQ(part.findBinaryChunk(i, false).size(), size >= (i + 1) * 24u ? 8u : 0u);
    }
}

TEST(BinaryRecords, ConvertTheOtherByteOrder) {
    const Bytes foreign =
        toBytes(std::string_view("AMbc\0\0\0\x04"
                                 "\0\0\0\0\0\0\0\0"
                                 "4321"
                                 "AMbc\0\0\0\x04"
                                 "\0\0\0\0\0\0\0\0"
                                 "text",
                                 40));
    BinaryRecords records(foreign);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(std::memcmp(records.findBinaryChunk(1, true).data(), "text", 4), 0);
        EXPECT_EQ(std::memcmp(records.findBinaryChunk(0, false).data(), "1234", 4), 0);
    }
}

}  // namespace AM_StateCodec_test
