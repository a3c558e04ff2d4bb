#include "AudioModulesFrame/preferences/AM_MIDIAssign.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>

template <typename Edit>
bool MidiAssignMap::change(Edit edit) {
    const std::lock_guard guard(lock_);
    if (!edit(content_.assigns))
        return false;
    ++revision_;
    return true;
}

MidiAssignMap::Content MidiAssignMap::getContent() const {
    const std::lock_guard guard(lock_);
    return content_;
}

uint32_t MidiAssignMap::getRevision() const {
    const std::lock_guard guard(lock_);
    return revision_;
}

std::optional<int32_t> MidiAssignMap::findAssign(const MidiAssign& assign, int32_t position) const {
    const std::lock_guard guard(lock_);
    const std::vector<MidiAssign>& assigns = content_.assigns;
    if (position >= 0 && position < std::ssize(assigns) && assigns[position] == assign)
        return position;
    const auto found = std::ranges::find(assigns, assign);
    return found == assigns.end() ? std::nullopt
                                  : std::optional(static_cast<int32_t>(found - assigns.begin()));
}

bool MidiAssignMap::addAssign(const MidiAssign& assign) {
    return change([&](std::vector<MidiAssign>& assigns) {
        if (assigns.size() >= maximumAssigns) {
            AM_STD::trace("error: too many midi assigns. cannot set any more!");
            return false;
        }
        assigns.push_back(assign);
        return true;
    });
}

bool MidiAssignMap::setAssign(int32_t position, const MidiAssign& assign) {
    return change([&](std::vector<MidiAssign>& assigns) {
        if (position < 0 || static_cast<size_t>(position) >= assigns.size())
            return false;
        assigns[position] = assign;
        return true;
    });
}

bool MidiAssignMap::removeAssign(int32_t position) {
    return change([&](std::vector<MidiAssign>& assigns) {
        if (position < 0 || static_cast<size_t>(position) >= assigns.size())
            return false;
        assigns.erase(assigns.begin() + position);
        return true;
    });
}

void MidiAssignMap::replaceAssign(const MidiAssign& old, const MidiAssign& replacement) {
    change([&](std::vector<MidiAssign>& assigns) {
        std::replace(assigns.begin(), assigns.end(), MidiAssign(old), replacement);
        return true;
    });
}

void MidiAssignMap::removeAssignsForParameter(int32_t parameter) {
    change([&](std::vector<MidiAssign>& assigns) {
        return std::erase_if(assigns, [=](const MidiAssign& assign) {
                   return assign.parameter == parameter;
               }) != 0;
    });
}

void MidiAssignMap::removeAllAssigns() {
    setNumberOfMIDIassigns(0);
}

void MidiAssignMap::setNumberOfMIDIassigns(size_t count) {
    change([&](std::vector<MidiAssign>& assigns) {
        if (count >= assigns.size())
            return false;
        assigns.resize(count);
        return true;
    });
}
