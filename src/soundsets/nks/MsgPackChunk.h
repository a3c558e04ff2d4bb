// What the chunks of an NKS file share: MessagePack maps, read and written by a table of keys.
#pragma once

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "soundsets/nks/AM_Exception.h"

#include <algorithm>
#include <map>
#include <msgpack.hpp>
#include <optional>
#include <span>
#include <sstream>
#include <variant>

// For the chunks' own sources. Values of the wrong form throw MessagePack's standard exceptions.
namespace MsgPackChunk {

using Packer = msgpack::packer<std::ostringstream>;

// A key and the chunk's field for it. Arrays have no such field: each chunk sees to its own.
template <class Chunk>
struct KeyDefinition {
    template <class Value>
    using Field = std::optional<Value> Chunk::*;

    std::string_view name;
    std::variant<std::monostate, Field<std::int32_t>, Field<bool>, Field<std::string>> field = {};
    bool isRequired = false;

    // Calls the function with the chunk's field, if the key has one.
    template <class Owner, class Function>
    void withField(Owner& chunk, Function function) const {
        std::visit(
            [&](auto member) {
                if constexpr (std::is_member_pointer_v<decltype(member)>)
                    function(chunk.*member);
            },
            field);
    }
    bool isSetIn(const Chunk& chunk) const {
        bool isSet = false;
        withField(chunk, [&](const auto& value) { isSet = value.has_value(); });
        return isSet;
    }
    // A value of another type than the key's is passed over.
    template <class Value>
    void set(Chunk& chunk, Value value) const {
        if (const auto* member = std::get_if<Field<Value>>(&field))
            chunk.** member = std::move(value);
    }
};
template <class Chunk>
using Keys = std::span<const KeyDefinition<std::type_identity_t<Chunk>>>;

// The first object of the bytes. No count in it may promise more than the bytes can hold.
inline msgpack::object_handle decode(std::string_view bytes) {
    constexpr std::size_t maximumDepth = 16;
    constexpr std::size_t longestMap = 1 << 20;  // honest ones have some thousand bytes
    const std::size_t size = bytes.size();
    if (size > longestMap)
        throw FormatException("Broken NKS file (a description is too long)");
    return msgpack::unpack(bytes.data(), size, nullptr, nullptr,
                           msgpack::unpack_limit(size, size, size, size, size, maximumDepth));
}

// Takes the keys in byte order and stops at a nested map. Arrays go to parseArray(key, array).
template <class Chunk, class ArrayParser>
void parseMap(Chunk& chunk, Keys<Chunk> keys, const msgpack::object& map, ArrayParser parseArray) {
    for (const auto& [name, value] : map.as<std::map<std::string, msgpack::object>>()) {
        const auto key = std::ranges::find(keys, name, &KeyDefinition<Chunk>::name);
        if (key == keys.end()) {
            AM_STD::trace("Error! MsgPackChunk::parseMap couldn't find definition for key \"%s\"\n",
                          name);
            continue;
        }
        switch (value.type) {
            case msgpack::type::BOOLEAN:
                key->set(chunk, value.template as<bool>());
                break;
            case msgpack::type::POSITIVE_INTEGER:
            case msgpack::type::NEGATIVE_INTEGER:
                key->set(chunk, value.template as<std::int32_t>());
                break;
            case msgpack::type::STR:
            case msgpack::type::BIN:
                key->set(chunk, value.template as<std::string>());
                break;
            case msgpack::type::FLOAT64:  // no key takes one
                break;
            case msgpack::type::ARRAY:
                parseArray(name, value);
                break;
            case msgpack::type::MAP:
                return AM_STD::trace("Error! no subchunk defined for key %s", name);
            default:
                AM_STD::trace("can't find property with matching type for name %s\n", name);
        }
    }
}

// For chunks without arrays.
template <class Chunk>
void parseMap(Chunk& chunk, Keys<Chunk> keys, const msgpack::object& map) {
    parseMap(chunk, keys, map, [](const std::string&, const msgpack::object&) {});
}

// At most so many elements from the start of an array.
inline std::span<const msgpack::object> elementsOf(const msgpack::object& array,
                                                   std::uint32_t most = UINT32_MAX) {
    if (array.type != msgpack::type::ARRAY)
        throw msgpack::type_error();
    return {array.via.array.ptr, std::min(array.via.array.size, most)};
}

template <class Chunk>
void requireProperties(const Chunk& chunk, Keys<Chunk> keys) {
    for (const KeyDefinition<Chunk>& key : keys)
        if (key.isRequired && !key.isSetIn(chunk))
            throw ValueNotSetException(AM_STD::toText(
                "Error! doValidateState missing required property \"%s\"\n\n", key.name));
}

// Begins the map, with room for so many arrays, and writes the fields that are set.
template <class Chunk>
void packProperties(Packer& packer, const Chunk& chunk, Keys<Chunk> keys,
                    std::uint32_t numArrays = 0) {
    const auto isSet = [&](const KeyDefinition<Chunk>& key) { return key.isSetIn(chunk); };
    packer.pack_map(numArrays + static_cast<std::uint32_t>(std::ranges::count_if(keys, isSet)));
    for (const KeyDefinition<Chunk>& key : keys)
        key.withField(chunk, [&](const auto& value) {
            if (value)
                packer.pack(key.name).pack(*value);
        });
}

}  // namespace MsgPackChunk
