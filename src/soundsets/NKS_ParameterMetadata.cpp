/*
 * Turns parameter descriptions and navigation pages into one MessagePack document, returned as a
 * string of bytes. serialize writes the outer maps and arrays and hands each parameter and each
 * page to one of the two pack overloads, which append to the same stream. MessagePack stores a
 * container's length ahead of its content, so what follows a pack_map or pack_array must match the
 * announced count. A field added to a map needs the number above it raised, or a reader takes the
 * following bytes for the wrong thing.
 */
#include "soundsets/NKS_ParameterMetadata.h"

#include <msgpack.hpp>
#include <sstream>

namespace {

using Packer = msgpack::packer<std::ostringstream>;

void pack(Packer& packer, const NKS::ParameterDescription& parameter) {
    packer.pack_map(4);
    packer.pack("type").pack(static_cast<uint32_t>(parameter.type));
    packer.pack("style").pack(static_cast<uint32_t>(parameter.style));
    packer.pack("value_count").pack(parameter.valueCount);
    packer.pack("display_values").pack(parameter.valueTexts);
}

void pack(Packer& packer, const NKS::NavigationPage& page) {
    packer.pack_map(2);
    packer.pack("name").pack(page.name);
    packer.pack("parameters").pack_array(static_cast<uint32_t>(page.entries.size()));
    for (const NKS::NavigationPage::Entry& entry : page.entries) {
        packer.pack_map(2);
        packer.pack("id").pack(entry.parameter);
        packer.pack("name").pack(entry.name);
    }
}

}  // namespace

std::string NKS::serialize(const ParameterMetadata& metadata) {
    std::ostringstream document;
    Packer packer(document);
    packer.pack_map(3);
    packer.pack("version").pack(1);
    packer.pack("parameter_descriptive_info")
        .pack_map(static_cast<uint32_t>(metadata.parameters.size()));
    for (const auto& [index, parameter] : metadata.parameters) {
        // The key is the integer index itself, not a string like the keys around it.
        packer.pack(index);
        pack(packer, parameter);
    }
    packer.pack("parameter_navigation").pack_map(2);
    packer.pack("performance_mode").pack_array(static_cast<uint32_t>(metadata.pages.size()));
    for (const NavigationPage& page : metadata.pages)
        pack(packer, page);
    // The product sorts its parameters by pages alone.
    packer.pack("groups").pack_array(0);
    return document.str();
}
