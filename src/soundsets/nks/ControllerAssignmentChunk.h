// Which parameter each knob of an NKS controller moves, page by page.
#pragma once

#include "AudioModulesFrame/description/AM_ControllerPages.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// One knob. What isn't set isn't written.
struct ParameterAssignmetChunk {
    std::optional<int32_t> id;  // the parameter's published index
    std::optional<std::string> name = "unassigned";
    std::optional<std::string> section;  // on the first knob of a section alone
    std::optional<bool> autoname;
    std::optional<bool> vflag;
};

class ControllerAssignmentChunk {
public:
    using Page = std::vector<ParameterAssignmetChunk>;  // at most eight; ours have all

    ControllerAssignmentChunk() = default;
    // Throws IndexOutOfBoundsException when a page has more parameters than there are knobs.
    explicit ControllerAssignmentChunk(std::span<const AM_ControllerLayoutPage> layout);

    // As a MessagePack document. Both throw an AM_Exception for what controllers would refuse;
    // unpacking appends the document's pages.
    std::string pack() const;
    void unpack(std::string_view document);

private:
    void validateState() const;

    std::vector<Page> pages_;
};
