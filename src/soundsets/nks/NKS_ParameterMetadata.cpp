/*
 * Writes the description of a plug-in's parameters and their navigation pages as one MessagePack
 * document. serialize() streams it from front to back, and the pack overloads each add one nested
 * value at the current position. Every map and array states its size before its content, so the
 * counts have to agree with what is packed after them.
 */
#include "soundsets/nks/NKS_ParameterMetadata.h"

#include <msgpack.hpp>
#include <sstream>

namespace {

using Packer = msgpack::packer<std::ostringstream>;

// The enums go out as plain numbers, so changing their values changes the document.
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

// Serves both the performance pages and the groups of a section, which have the same layout.
void pack(Packer& packer, const std::vector<NKS::NavigationPage>& pages) {
    packer.pack_array(static_cast<uint32_t>(pages.size()));
    for (const NKS::NavigationPage& page : pages)
        pack(packer, page);
}

}  // namespace

std::string NKS::serialize(const ParameterMetadata& metadata) {
    std::ostringstream document;
    Packer packer(document);
    packer.pack_map(3);
    packer.pack("version").pack(1);
    packer.pack("parameter_descriptive_info")
        .pack_map(static_cast<uint32_t>(metadata.parameters.size()));
    // The keys of this map are the parameter indices themselves, not strings.
    for (const auto& [index, parameter] : metadata.parameters) {
        packer.pack(index);
        pack(packer, parameter);
    }
    packer.pack("parameter_navigation").pack_map(2);
    // Packing the key returns the packer, so the pages follow directly as its value.
    pack(packer.pack("performance_mode"), metadata.pages);
    // The document calls a group what we call a section, and the other way round.
    packer.pack("groups").pack_array(static_cast<uint32_t>(metadata.sections.size()));
    for (const NavigationSection& section : metadata.sections) {
        packer.pack_map(2);
        packer.pack("name").pack(section.name);
        pack(packer.pack("sections"), section.groups);
    }
    return document.str();
}
