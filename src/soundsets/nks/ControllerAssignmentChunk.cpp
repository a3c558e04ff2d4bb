#include "soundsets/nks/ControllerAssignmentChunk.h"

#include "AudioModulesFrame/basics/AM_Types.h"
#include "soundsets/nks/MsgPackChunk.h"

#include <utility>

namespace {

using Page = ControllerAssignmentChunk::Page;

constexpr MsgPackChunk::KeyDefinition<ParameterAssignmetChunk> knobKeys[] = {
    {"id", &ParameterAssignmetChunk::id},
    {"name", &ParameterAssignmetChunk::name, true},
    {"section", &ParameterAssignmetChunk::section},
    {"autoname", &ParameterAssignmetChunk::autoname},
    {"vflag", &ParameterAssignmetChunk::vflag},
};
constexpr MsgPackChunk::KeyDefinition<ControllerAssignmentChunk> assignmentKeys[] = {{"ni8"}};

ParameterAssignmetChunk& findKnob(Page& page, size_t pageIndex, size_t index) {
    if (index < page.size())
        return page[index];
    AM_STD::trace("Too many param on page %d, param %d", pageIndex, index);
    throw IndexOutOfBoundsException(
        AM_STD::toText("Error: index %d out of bounds, only 8 params exist", index));
}

Page makePage(const AM_ControllerLayoutPage& layout, size_t pageIndex) {
    Page page(AM_ControllerLayoutPage::maximum);
    size_t index = 0;
    for (const AM_ControllerLayoutPageSection& section : layout.getSections()) {
        std::optional<std::string> heading = section.name;
        for (const AM_ControllerLayoutParameter& parameter : section.parameters) {
            ParameterAssignmetChunk& knob = findKnob(page, pageIndex, index++);
            if (parameter.descriptor) {
                knob = {parameter.descriptor->publishedIndex.number(), parameter.label,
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

Page parsePage(const msgpack::object& knobs) {
    Page page;
    for (const auto& knob : MsgPackChunk::elementsOf(knobs, AM_ControllerLayoutPage::maximum))
        MsgPackChunk::parseMap(page.emplace_back(), knobKeys, knob);
    return page;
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
    MsgPackChunk::Packer packer(document);
    packer.pack_map(1).pack("ni8").pack_array(static_cast<uint32_t>(pages_.size()));
    for (const Page& page : pages_) {
        packer.pack_array(static_cast<uint32_t>(page.size()));
        for (const ParameterAssignmetChunk& knob : page)
            MsgPackChunk::packProperties(packer, knob, knobKeys);
    }
    return document.str();
}

void ControllerAssignmentChunk::unpack(std::string_view document) {
    MsgPackChunk::parseMap(*this, assignmentKeys, *MsgPackChunk::decode(document),
                           [this](const std::string&, const msgpack::object& pages) {
                               for (const msgpack::object& page : MsgPackChunk::elementsOf(pages))
                                   pages_.push_back(parsePage(page));
                           });
    validateState();
}
