#include "soundsets/nks/ControllerAssignmentChunk.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Types.h"
#include "soundsets/nks/AM_Exception.h"

#include <msgpack.hpp>
#include <sstream>
#include <utility>

namespace {

using Page = ControllerAssignmentChunk::Page;
using Packer = msgpack::packer<std::ostringstream>;

ParameterAssignmetChunk& findKnob(Page& page, size_t pageIndex, size_t index) {
    if (index < page.size())
        return page[index];
    AM_STD::trace("Too many param on page %d, param %d", pageIndex, index);
    throw IndexOutOfBoundsException(
        AM_STD::toText("Error: index %d out of bounds, only 8 params exist", index));
}

Page makePage(const AM_ControllerLayoutPage& layout, size_t pageIndex) {
    Page page;
    size_t index = 0;
    for (const AM_ControllerLayoutPageSection& section : layout.getSections()) {
        std::optional<std::string> heading = section.name;
        for (const AM_ControllerLayoutParameter& parameter : section.parameters) {
            ParameterAssignmetChunk& knob = findKnob(page, pageIndex, index++);
            if (parameter.descriptor) {
                knob = {parameter.descriptor->publishedIndex, parameter.label,
                        std::exchange(heading, std::nullopt), false, false};
                AM_STD::trace("added %s to section %s on page %s", parameter.label, section.name,
                              layout.getName());
            } else {
                knob = {std::nullopt, "unset", std::nullopt, false, false};
                AM_STD::trace("added empty controller slot section %s on page %s", section.name,
                              layout.getName());
            }
        }
    }
    return page;
}

void requireDistinctSections(const Page& page) {
    std::string last;
    for (const ParameterAssignmetChunk& knob : page) {
        if (!last.empty() && knob.section == last)
            throw NotStandardConformException(AM_STD::toText(
                "Two controllers with same section name \"%s\" next to each other, on the same "
                "page. NI really doesn't like that.. Death by snu snu!!",
                last));
        last = knob.section.value_or(last);
    }
}

template <class Value>
void packIfSet(Packer& packer, const char* key, const std::optional<Value>& value) {
    if (value)
        packer.pack(key).pack(*value);
}

void packKnob(Packer& packer, const ParameterAssignmetChunk& knob) {
    packer.pack_map(1 + knob.id.has_value() + knob.section.has_value() + knob.autoname.has_value() +
                    knob.vflag.has_value());
    packIfSet(packer, "id", knob.id);
    packer.pack("name").pack(knob.name);
    packIfSet(packer, "section", knob.section);
    packIfSet(packer, "autoname", knob.autoname);
    packIfSet(packer, "vflag", knob.vflag);
}

}  // namespace

ControllerAssignmentChunk::ControllerAssignmentChunk(
    std::span<const AM_ControllerLayoutPage> layout) {
    for (const AM_ControllerLayoutPage& page : layout)
        pages_.push_back(makePage(page, pages_.size()));
}

void ControllerAssignmentChunk::validateState() const {
    if (pages_.empty())
        throw ValueNotSetException("no pages!");
    for (const Page& page : pages_)
        requireDistinctSections(page);
}

std::string ControllerAssignmentChunk::pack() const {
    validateState();
    std::ostringstream document;
    Packer packer(document);
    packer.pack_map(1).pack("ni8").pack_array(static_cast<uint32_t>(pages_.size()));
    for (const Page& page : pages_) {
        packer.pack_array(static_cast<uint32_t>(page.size()));
        for (const ParameterAssignmetChunk& knob : page)
            packKnob(packer, knob);
    }
    return document.str();
}
