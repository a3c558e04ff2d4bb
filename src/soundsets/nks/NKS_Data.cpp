// The sound information and the plug-in's identity as MessagePack documents.
#include "soundsets/nks/NKS_Data.h"

#include "soundsets/nks/MsgPackChunk.h"

namespace {

// The entries without a member are arrays. parseSoundInfoArray reads them and pack() writes them
// by hand, so a new array key needs a line in both places.
constexpr MsgPackChunk::KeyDefinition<SoundInfoChunk> soundInfoKeys[] = {
    {"author", &SoundInfoChunk::author},
    {"name", &SoundInfoChunk::name, true},
    {"comment", &SoundInfoChunk::comment},
    {"vendor", &SoundInfoChunk::vendor, true},
    {"deviceType", &SoundInfoChunk::deviceType, true},
    {"UUID", &SoundInfoChunk::UUID},
    {"uuid", &SoundInfoChunk::uuid},
    {"bankchain"},
    {"types"},
    {"modes"},
};

constexpr MsgPackChunk::KeyDefinition<PluginInfoChunk> pluginInfoKeys[] = {
    {"VST.magic", &PluginInfoChunk::vstMagic},
};

// Appends without clearing first. An element that isn't a string makes as() throw and leaves the
// earlier ones in place.
void appendStrings(std::vector<std::string>& strings, std::span<const msgpack::object> elements) {
    for (const msgpack::object& element : elements)
        strings.push_back(element.as<std::string>());
}

void parseSoundInfoArray(SoundInfoChunk& info, const std::string& key,
                         const msgpack::object& array) {
    constexpr std::uint32_t typeAndSubType = 2;
    const auto elements = MsgPackChunk::elementsOf(array);
    if (key == "bankchain") {
        appendStrings(info.bankchain, elements);
    } else if (key == "modes") {
        appendStrings(info.modes, elements);
    } else if (key == "types") {
        for (const msgpack::object& type : elements)
            appendStrings(info.types.emplace_back(),
                          MsgPackChunk::elementsOf(type, typeAndSubType));
    } else {
        // An array under another key is only traced, so the rest of the document still gets read.
        AM_STD::trace("Error: unexpected array, key %s", key);
    }
}

void validateSoundInfo(const SoundInfoChunk& info) {
    MsgPackChunk::requireProperties(info, soundInfoKeys);
    // An empty first level counts as missing: {""} throws, while {"Product", ""} passes.
    if (info.bankchain.empty() || info.bankchain.front().empty())
        throw ValueNotSetException("bankChain has to have at least one entry\n");
}

}  // namespace

std::string SoundInfoChunk::pack() const {
    validateSoundInfo(*this);
    std::ostringstream document;
    MsgPackChunk::Packer packer(document);
    // A MessagePack map states its number of entries up front, so the last argument must match the
    // arrays packed below. With types but no modes it is 1 + 1 + 0 = 2.
    MsgPackChunk::packProperties(packer, *this, soundInfoKeys, 1 + !types.empty() + !modes.empty());
    packer.pack("bankchain").pack(bankchain);
    if (!types.empty())
        packer.pack("types").pack(types);
    if (!modes.empty())
        packer.pack("modes").pack(modes);
    return document.str();
}

void SoundInfoChunk::unpack(std::string_view document) {
    // The decoded document is a temporary that lives until parseMap returns, so the callback has
    // to copy the strings out.
    MsgPackChunk::parseMap(*this, soundInfoKeys, *MsgPackChunk::decode(document),
                           [this](const std::string& key, const msgpack::object& array) {
                               parseSoundInfoArray(*this, key, array);
                           });
    // Checked only after the members are filled: when this throws, the chunk keeps what was read.
    validateSoundInfo(*this);
}

std::string PluginInfoChunk::pack() const {
    std::ostringstream document;
    MsgPackChunk::Packer packer(document);
    MsgPackChunk::packProperties(packer, *this, pluginInfoKeys);
    return document.str();
}

// Nothing is validated here, as the only key isn't marked as required.
void PluginInfoChunk::unpack(std::string_view document) {
    MsgPackChunk::parseMap(*this, pluginInfoKeys, *MsgPackChunk::decode(document));
}
