// Checked access to a control's ports, listeners, colours and graphics, whose numbers come from
// skins.
#pragma once

#include <iterator>

template <typename Slots>
bool hasSlot(const Slots& slots, int index) {
    return index >= 0 && index < std::ssize(slots);
}

// Null outside the slots.
template <typename Slots>
auto* findSlot(Slots& slots, int index) {
    return hasSlot(slots, index) ? std::data(slots) + index : nullptr;
}

// A null pointer or an empty name outside the slots.
template <typename Slots>
typename Slots::value_type slotOrNone(const Slots& slots, int index) {
    return hasSlot(slots, index) ? *findSlot(slots, index) : typename Slots::value_type{};
}
