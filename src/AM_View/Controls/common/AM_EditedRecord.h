// For the controls that edit a copy of a complex parameter's record and send it back whole.
#pragma once

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_Port.h"

#include <algorithm>

namespace AM_EditedRecord {

// What is no finite number counts as 0.
inline float limit(float value, float lowest, float highest) {
    return std::clamp(finiteOrZero(value), lowest, highest);
}

// The record with as many of the value's bytes as it has room for. They are still to be checked.
template <typename Record>
requires std::is_trivially_copyable_v<Record> Record overlay(Record record,
                                                             const AM_PortValue& value) {
    const std::span<std::byte> room = std::as_writable_bytes(std::span(&record, 1));
    std::copy_n(value.bytes().begin(), std::min(value.bytes().size(), room.size()), room.begin());
    return record;
}

// Whether the value is the control's own copy, coming back while it is being sent.
inline bool isEcho(const AM_PortValue& value, const void* record) {
    return value.bytes().data() == record;
}

// An edit, with no more of the record than the port's parameter holds.
void send(AM_ViewControl& control, int port, const AM_PortValue& record);

// Records of different layouts share a kind, so a port tells them by their size. Traces a misfit.
bool fits(const AM_ViewControl& control, const ParamInfo* parameter, std::size_t recordSize);

// Shows one field of the record in the info line; nothing while the port is unbound.
void showField(AM_ViewControl& control, int port, std::string_view label, std::string_view text);

// Before a key edits: a run of keys is one undo step, which notes the first ports of the control.
void noteKeyEdit(AM_ViewControl& control, int numPorts);

}  // namespace AM_EditedRecord
