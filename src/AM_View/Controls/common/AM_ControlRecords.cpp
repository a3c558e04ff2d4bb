#include "AM_View/Controls/common/AM_ControlRecords.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_ScriptOutput.h"

bool readSwitchRecord(const AM_SwitchRecords& switches, std::string_view name,
                      std::string_view value) {
    using enum AM_SwitchRecord::OtherWords;
    const auto row = std::ranges::find(switches, name, &AM_SwitchRecord::name);
    if (row == switches.end() || (value != row->word && row->otherWords == ignored))
        return false;
    const bool isWord = value == row->word || row->otherWords == count;
    row->member = isWord == row->stateOfWord;
    return true;
}

void writeSwitchRecords(std::ostream& script, const AM_ViewControl& control,
                        const AM_SwitchRecords& switches) {
    for (const AM_SwitchRecord& row : switches) {
        if (row.member == row.stateOfWord)
            printRecord(script, "\nPROPERTY control='%s' name='%s' id='%d' value='%s'",
                        control.getName(), row.name, row.id, row.word);
    }
}
