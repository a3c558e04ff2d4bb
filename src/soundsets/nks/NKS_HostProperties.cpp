/*
 * Answers a host's questions about a fixed table of properties and builds the messages that colour
 * the keys. A request is split into its kind and a property number; the number is looked up in the
 * table, and the kind decides whether the value is copied out, described or set. Setting a
 * property only checks and traces what the host sent: the table is constant, so a later get still
 * gives the same value.
 */
#include "soundsets/nks/NKS_HostProperties.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <cstring>

namespace {

// The high half of a request: 0x4E490020 is a get of property 0x20, the version.
enum Request : uint32_t { get = 0x4E49, describe = 0x4E69, set = 0x6E69 };

enum Number : uint16_t {
    protocol = 0x0C,
    embeddedView = 0x0D,
    callbacks = 0x1C,
    version = 0x20,
    controllersChanged = 0x22
};

struct Property {
    uint16_t number;
    uint8_t size;  // bytes; 0 for a message that has neither a value nor a description
    bool isSettable;
    uint64_t value;
    bool isOfVst2Only = false;
};
constexpr Property properties[] = {
    {protocol, 4, false, 3},
    {embeddedView, 4, true, 0},
    {callbacks, 1, false, 1, true},
    {version, 8, true, 2},
    {controllersChanged, 0, true, 0, true},
};

struct Description {
    uint64_t size;
    uint8_t isSettable;
};

void traceRequest(uint32_t kind) {
    if (kind == get)
        AM_STD::trace("nks::vse::PROPERTY_GET");
    else if (kind == describe)
        AM_STD::trace("nks::vse::PROPERTY_INFO");
    else if (kind == set)
        AM_STD::trace("nks::vse::PROPERTY_SET");
}

// Only the embedded view and the version get here with a value, so the last branch needs no test
// of its own.
void traceSetting(uint16_t number, uint64_t value) {
    if (number == embeddedView)
        AM_STD::trace("Set the plugin to %s view", value == 2   ? "compact"
                                                   : value == 1 ? "big"
                                                                : "not embedded");
    else
        AM_STD::trace("Current nks version of the host is: %d", value);
}

bool setProperty(const Property& property, uint64_t size, const void* data) {
    // Has to come before the checks below, which would refuse this message for its missing data.
    if (property.number == controllersChanged) {
        if (size != 0)
            AM_STD::trace("nks::vse::CONTROLLER_ASSIGNMENTS_CHANGED %d", size);
        return true;
    }
    // The exact match also keeps the copy within the eight bytes of value.
    if (!property.isSettable || !data || size != property.size)
        return false;
    // Zeroed because a property of four bytes fills only half of it.
    uint64_t value = 0;
    std::memcpy(&value, data, property.size);
    traceSetting(property.number, value);
    return true;
}

}  // namespace

bool NKS::answerHost(Format format, uint32_t request, uint64_t size, void* data) {
    const uint32_t kind = request >> 16;
    if (format == Format::vst2)
        traceRequest(kind);
    const auto number = static_cast<uint16_t>(request);
    const auto property = std::ranges::find(properties, number, &Property::number);
    // VST 3 hosts get the same answer for a VST 2 property as for an unknown number.
    if (property == std::end(properties) || (property->isOfVst2Only && format == Format::vst3))
        return false;
    // A message without a value can only be set.
    if (kind != set && property->size == 0)
        return false;
    switch (kind) {
        case get:
            if (data)
                std::memcpy(data, &property->value, property->size);
            return data != nullptr;
        case describe: {
            const Description description{property->size, property->isSettable};
            // Nine bytes, without the padding that the compiler puts behind the struct's last
            // member.
            constexpr size_t describedSize = sizeof(uint64_t) + sizeof(uint8_t);
            // Unlike a get, a description without a buffer still succeeds, which tells the host
            // that the property exists.
            if (data)
                std::memcpy(data, &description, describedSize);
            return true;
        }
        case set:
            return setProperty(*property, size, data);
        default:
            return false;
    }
}

std::array<NKS::KeyMessage, NKS::numKeys> NKS::makeKeyColours(int32_t colour) {
    constexpr int32_t ourLast = 100;
    constexpr int32_t theirLast = 15;
    // Clamped first, then rounded down: 6 gives 90 / 100 = 0, 7 gives 1, 50 gives 7 and 100 gives
    // 15.
    const auto number = static_cast<uint8_t>(std::clamp(colour, 0, ourLast) * theirLast / ourLast);
    std::array<KeyMessage, numKeys> messages;
    for (uint8_t key = 0; key < numKeys; ++key)
        messages[key] = {key, number};
    return messages;
}
