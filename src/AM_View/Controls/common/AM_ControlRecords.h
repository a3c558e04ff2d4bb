// The switches of a control that its properties don't hold yet.
#pragma once

#include <iosfwd>
#include <string_view>
#include <vector>

class AM_ViewControl;

// A switch that is written, as one word, only while it differs from its starting state.
struct AM_SwitchRecord {
    enum class OtherWords { ignored, undo, count };

    std::string_view name;
    bool& member;
    std::string_view word;
    int id = 0;
    OtherWords otherWords = OtherWords::ignored;
    bool stateOfWord = true;
};
using AM_SwitchRecords = std::vector<AM_SwitchRecord>;

// True when one of the switches has taken the record.
bool readSwitchRecord(const AM_SwitchRecords& switches, std::string_view name,
                      std::string_view value);
void writeSwitchRecords(std::ostream& script, const AM_ViewControl& control,
                        const AM_SwitchRecords& switches);
