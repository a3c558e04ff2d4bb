/*
 * Keeps the table that pairs command codes with readable labels and hands it out as a read-only
 * span. The order of the rows is the order of the menu, so moving a row moves its entry. Skins
 * store the codes, so a label can be reworded without touching them.
 */
#include "AM_View/manager/AM_Command.h"

namespace {

// none, openLink and openFolder have codes but no row, so they aren't offered.
constexpr AM_CommandName commandNames[] = {
    {AM_Command::nextPreset, "next preset"},
    {AM_Command::previousPreset, "prev preset"},
    {AM_Command::undo, "undo"},
    {AM_Command::redo, "redo"},
    {AM_Command::transform, "transform"},
    {AM_Command::array, "array"},
    {AM_Command::alignTop, "align top"},
    {AM_Command::alignLeft, "align left"},
    {AM_Command::alignRight, "align right"},
    {AM_Command::alignBottom, "align bottom"},
    {AM_Command::goWebsite, "go website"},
    {AM_Command::clearMidiAssigns, "clear all MIDI assigns"},
    {AM_Command::messageBoxConfirm, "message box confirm"},
    {AM_Command::messageBoxAbort, "message box abort"},
    {AM_Command::messageBoxDisagree, "message box disagree"},
    {AM_Command::setUpMpe, "set all params for MPE"},
    {AM_Command::randomize, "randomize the sound"},
    {AM_Command::toggleShowJunk, "toggle show junk"},
    {AM_Command::toggleShowEmptyFolders, "toggle show empty folders"},
    {AM_Command::toggleTagInspector, "toggle tag inspector"},
    {AM_Command::folderUp, "folder up"},
    {AM_Command::clearFolder, "clear folder"},
    {AM_Command::restorePreset, "restore preset"},
    {AM_Command::showDirectory, "preset browser - show directory"},
    {AM_Command::showSearch, "preset browser - show search"},
    {AM_Command::submitPreset, "submit to Tolvane"},
    {AM_Command::lockPane, "lock all on this pane"},
};

}  // namespace

// The table is static, so the span stays valid throughout, and its length follows the number of
// rows.
std::span<const AM_CommandName> getCommandNames() {
    return commandNames;
}
