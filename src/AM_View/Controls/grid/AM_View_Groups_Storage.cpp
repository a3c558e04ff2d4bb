// The groups of modules as the bytes of a parameter.
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/grid/AM_View_Groups.h"

#include <nlohmann/json.hpp>

namespace AM_View_Groups {

namespace {

using StoredLength = uint32_t;

Groups groupsOfList(const nlohmann::json& list) {
    const auto& entries = list.get_ref<const nlohmann::json::array_t&>();
    if (entries.size() != numGroups)
        throw std::runtime_error("groups count differs from installed groups");
    Groups groups;
    for (const nlohmann::json& entry : entries) {
        groups.at(entry.at("id").get<std::size_t>()) = {
            entry.at("name").get<std::string>(),
            entry.value("elements", std::vector<std::string>())};
    }
    return groups;
}

}  // namespace

std::optional<std::vector<std::byte>> writeGroups(const Groups& groups, std::size_t blockSize) {
    nlohmann::json list = nlohmann::json::array();
    for (const Group& group : groups) {
        nlohmann::json entry{{"id", list.size()}, {"name", group.name}};
        if (!group.elements.empty())
            entry["elements"] = group.elements;
        list.push_back(std::move(entry));
    }
    const std::vector<uint8_t> cbor = nlohmann::json::to_cbor(list);
    if (cbor.size() + sizeof(StoredLength) > blockSize) {
        AM_STD::trace(
            "AM_View_Groups::Control::groupsToAudioMan(): data too large, will not store");
        return std::nullopt;
    }
    std::vector<std::byte> block(blockSize);
    const auto length = static_cast<StoredLength>(cbor.size());
    std::memcpy(block.data(), cbor.data(), cbor.size());
    std::memcpy(&block[blockSize - sizeof length], &length, sizeof length);
    return block;
}

std::optional<Groups> readGroups(std::span<const std::byte> block) {
    StoredLength length = 0;
    if (block.size() > sizeof length)
        std::memcpy(&length, block.last(sizeof length).data(), sizeof length);
    if (length == 0 || length > block.size() - sizeof length)
        return std::nullopt;
    try {
        const auto* const cbor = reinterpret_cast<const uint8_t*>(block.data());
        return groupsOfList(nlohmann::json::from_cbor(cbor, cbor + length));
    } catch (const std::exception& error) {
        AM_STD::trace("AM_View_Groups::Control::setParameterValue(0) error: '%s'", error.what());
        return std::nullopt;
    }
}

}  // namespace AM_View_Groups
