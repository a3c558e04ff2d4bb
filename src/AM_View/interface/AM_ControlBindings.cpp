/*
 * Keeps a row of ports for each parameter and, in the other direction, the index for each port, so
 * that a port can be removed without naming its parameter. Both change together. A port mustn't be
 * added twice, since the second index would replace the first.
 */
#include "AM_View/interface/AM_ControlBindings.h"

#include <algorithm>

bool AM_ControlBindings::add(AM_Port& port, int index) {
    Row& row = rows_[index];
    const auto place = std::ranges::find(row.places, nullptr);
    if (place == row.places.end())
        return false;
    *place = &port;
    ++row.numPorts;
    indices_[&port] = index;
    return true;
}

void AM_ControlBindings::remove(const AM_Port& port) {
    const auto entry = indices_.extract(&port);
    if (!entry)
        return;
    Row& row = rows_[entry.mapped()];
    *std::ranges::find(row.places, &port) = nullptr;
    --row.numPorts;
}

bool AM_ControlBindings::noteShown(const ParamInfo& info, const AM_PortValue& value) {
    const float number = value.number();
    std::string_view bytes(reinterpret_cast<const char*>(&number), sizeof number);
    if (info.complexType == ComplexType::text)
        bytes = value.text();
    else if (info.kind == ParamKind::complex)
        bytes = {reinterpret_cast<const char*>(value.bytes().data()), value.bytes().size()};

    std::optional<std::string>& shown = rows_[info.ParamID].shown;
    // Comparing bytes lets a repeated NaN count as unchanged. An empty text still counts as new
    // after forgetShown.
    if (shown == bytes)
        return false;
    shown = bytes;
    return true;
}
