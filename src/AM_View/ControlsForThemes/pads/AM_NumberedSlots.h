// The tables of a control whose ports, colours or graphics come in numbered rows.
#pragma once

#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_ControlType.h"

#include <deque>

// Built once for each class. A pattern has one "%d" for the numbers from 1 to the count.
class AM_NumberedSlots {
public:
    AM_NumberedSlots() = default;
    AM_NumberedSlots(AM_NumberedSlots&&) = default;

    void addPort(std::string name, AM_PortKinds kinds) {
        ports_.push_back({keep(std::move(name)), kinds});
    }
    void addPorts(std::string_view pattern, int count, AM_PortKinds kinds) {
        for (int number = 1; number <= count; ++number)
            addPort(AM_STD::toText(pattern, number), kinds);
    }
    void addColours(std::string_view pattern, int count = 1) { add(colours_, pattern, count); }
    void addGraphics(std::string_view pattern, int count = 1) { add(graphics_, pattern, count); }

    AM_ControlSlots get(uint32_t flags = 0) const {
        return {.ports = ports_, .colours = colours_, .graphics = graphics_, .flags = flags};
    }

private:
    std::string_view keep(std::string name) { return names_.emplace_back(std::move(name)); }
    void add(std::vector<std::string_view>& table, std::string_view pattern, int count) {
        for (int number = 1; number <= count; ++number)
            table.push_back(keep(AM_STD::toText(pattern, number)));
    }

    std::deque<std::string> names_;  // they stay where they are
    std::vector<AM_PortDescriptor> ports_;
    std::vector<std::string_view> colours_;
    std::vector<std::string_view> graphics_;
};
