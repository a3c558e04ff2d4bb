// NKS files as other programs write them, and as they get damaged.
#include "soundsets/nks/NKS_File.h"

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>
#include <random>

namespace NKS_File_test {

using namespace std::string_literals;
using Texts = std::vector<std::string>;

std::string word(std::uint32_t value) {
    return {reinterpret_cast<const char*>(&value), sizeof(value)};
}

std::string chunk(const std::string& id, const std::string& body) {
    return id + word(body.size()) + body + (body.size() % 2 ? "\0"s : "");
}

// By another MessagePack writer than ours; the keys keep their order.
std::string document(const std::string& id, std::string_view json) {
    const auto bytes = nlohmann::ordered_json::to_msgpack(nlohmann::ordered_json::parse(json));
    return chunk(id, word(1) + std::string(bytes.begin(), bytes.end()));
}

const std::string sound = document("NISI", R"({"name": "Deep", "vendor": "V", "deviceType": "INST",
    "bankchain": ["P", "Core"], "types": [["Bass"], ["Bass", "Synth"]], "modes": ["Dark"]})");
const std::string knobs = document("NICA", R"({"ni8": [[{"id": 300, "name": "Cutoff"}]]})");
const std::string plugin = document("PLID", R"({"VST.magic": 1483431729})");
const std::string state = chunk("PCHK", word(1) + "odd");

std::string file(const std::string& chunks) {
    return chunk("RIFF", "NIKS" + chunks);
}

TEST(NKS_File, WritesByteForByteWhatItHasReadInAnyOrder) {
    const NKS_Data data = NKS_File::read(file(state + plugin + chunk("JUNK", "x") + knobs + sound));
    EXPECT_EQ(data.state, "odd");
    EXPECT_EQ(NKS_File::write(data), file(sound + knobs + plugin + state));
}

TEST(NKS_File, PassesOverWhatItDoesNotKnow) {
    const NKS_Data data = NKS_File::read(file(
        document("NISI", R"({"name": "N", "Name": "other", "author": 5, "comment": null,
            "vendor": "V", "deviceType": "FX", "UUID": "A", "uuid": "b", "tempo": 0.1,
            "bankchain": ["1", "2", "3", "4"], "types": [["a", "b", 3], []]})") +
        document("NICA", R"({"ni8": [[{"id": {}, "name": "unread"},{},{},{},{},{},{},{}, 9]]})") +
        document("PLID", "{}") + chunk("PCHK", word(7))));
    const SoundInfoChunk& info = data.soundInfo;
    EXPECT_EQ(std::tuple(*info.name, *info.UUID, *info.uuid), std::tuple("N", "A", "b"));
    EXPECT_FALSE(info.author || info.comment || data.pluginInfo.vstMagic);
    EXPECT_EQ(info.bankchain.size(), 4u);
    EXPECT_EQ(info.types, (std::vector<Texts>{{"a", "b"}, {}}));
    EXPECT_THAT(
        nlohmann::json::from_msgpack(data.controllerAssignment.pack()).at("ni8").at(0),
        testing::AllOf(testing::SizeIs(8), testing::Each(nlohmann::json{{"name", "unassigned"}})));
    EXPECT_EQ(data.state, "");
}

TEST(NKS_File, SaysWhatIsWrongWithADamagedFile) {
    const auto withSound = [](const std::string& info) {
        return file(info + knobs + plugin + state);
    };
    const std::pair<std::string, const char*> cases[] = {
        {"", "Not a RIFF file"},
        {chunk("RIFF", "WAVE"), "Not a NKS file"},
        {"RIFF" + word(0xFFFFFFFF) + "NIKS" + sound, "longer than the file"},
        {file("NISI" + word(0xFFFFFFFF) + "abcd"), "longer than the file"},
        {file(sound + knobs + state), "missing PLID chunk"},
        {file(sound + knobs + plugin + chunk("PCHK", "abc")), "PCHK chunk too short"},
        {file(sound + document("NICA", "{}")), "no pages!"},
        {file(sound + document("NICA", R"({"ni8": [[{"section": "A"}, {}, {"section": "A"}]]})")),
         "same section name"},
        {file(sound + document("NICA", R"({"ni8": [[{"id": 2147483648}]]})")), "bad_cast"},
        {file(sound + document("NICA", R"({"ni8": [1]})")), "bad_cast"},
        {withSound(document("NISI", R"({"name": "N", "deviceType": "FX"})")), "\"vendor\""},
        {withSound(document("NISI", R"({"name": "N", "vendor": "V", "deviceType": "FX"})")),
         "bankChain"},
        {withSound(chunk("NISI", word(1) + "\xDD\xFF\xFF\xFF\xFF")), "array size overflow"},
        {withSound(chunk("NISI", word(1) + "\xDF\xFF\xFF\xFF\xFF")), "map size overflow"},
        {withSound(chunk("NISI", word(1) + std::string(1000, '\x91'))), "depth size overflow"},
        {withSound(chunk("NISI", word(1) + std::string(2'000'000, '\x90'))), "too long"},
    };
    for (const auto& [bytes, message] : cases)
        EXPECT_THAT([&bytes = bytes] { NKS_File::read(bytes); },
                    testing::ThrowsMessage<std::exception>(testing::HasSubstr(message)));
}

TEST(NKS_File, HostileBytesAreReadOrRefused) {
    const std::string good = file(sound + knobs + plugin + state);
    std::mt19937 random(1);
    int refused = 0;
    for (int i = 0; i < 3000; ++i) {
        std::string bytes = good;
        bytes[random() % bytes.size()] = static_cast<char>(random());
        try {
            NKS_File::read(bytes);
        } catch (const std::exception&) {
            ++refused;
        }
    }
    EXPECT_THAT(refused, testing::AllOf(testing::Gt(0), testing::Lt(3000)));
}

}  // namespace NKS_File_test
