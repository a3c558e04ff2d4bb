// Which ports show which parameter, and the value that they were given last.
#pragma once

#include "AM_View/core/AM_View_Interface.h"

#include <array>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

// Parameters are addressed by their table index, which the caller has checked.
class AM_ControlBindings {
public:
    // Null for a free place.
    using Places = std::array<AM_Port*, AM_View_Interface::maximumControls>;

    explicit AM_ControlBindings(int numParameters) : rows_(numParameters) {}

    // At the first free place; false when there is none.
    bool add(AM_Port& port, int index);
    void remove(const AM_Port& port);
    const Places& getPlaces(int index) const { return rows_[index].places; }
    bool isBound(int index) const { return rows_[index].numPorts > 0; }

    // Remembers what the ports show from now on; true when they showed something else.
    bool noteShown(const ParamInfo& info, const AM_PortValue& value);
    // The next value counts as a change.
    void forgetShown(int index) { rows_[index].shown.reset(); }

private:
    struct Row {
        Places places{};
        int numPorts = 0;
        std::optional<std::string> shown;  // the bytes of a number, a text or a block
    };

    std::vector<Row> rows_;
    std::unordered_map<const AM_Port*, int> indices_;
};
