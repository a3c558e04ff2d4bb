// How the table of MIDI assignments follows the map, and what it tells the engine.
#include "AM_View/Controls/tables/AM_View_MidiAssignMenu.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPreferences.h"

namespace {

// Keeps the rows in step with the MidiAssignMap and passes edits on to the engine. The timer, a
// message or the showing of the table leads to loadFileIfChanged() and updateRows(), which compare
// a write counter and a revision and do nothing if these are unchanged. An edit goes the other
// way: it changes the map first and sends a message only if the map took the change. rows_ is a
// copy that may lag behind the map, so an edit looks its record up again by content.
constexpr float assignRowGap = 5.0f;
// Counted in timer() calls while the table is visible. Between polls only the map's revision is
// compared.
constexpr int ticksBetweenFilePolls = 25;
// What the extra row holds at first. Its text is set apart in the constructor, so parameter 0
// isn't described there.
constexpr MidiAssign firstNewAssign{.channel = 1,
                                    .controller = 1,
                                    .parameter = 0,
                                    .mode = MidiAssignMode::normal,
                                    .type = MidiAssignType::continuous7bit};

// Pairs a parameter of the engine with the preference that keeps its default.
struct ControllerDefault {
    std::string_view parameter;
    std::string_view preference;
};
constexpr ControllerDefault controllerDefaults[] = {{"CtrlA", "Control A Default"},
                                                    {"CtrlB", "Control B Default"}};

}  // namespace

const AM_ControlType AM_View_MidiAssignMenu::type =
    AM_ControlType::of<AM_View_MidiAssignMenu>("MidiAssignMenu", newTableSize);

AM_View_MidiAssignMenu::AM_View_MidiAssignMenu(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_AbstractTableControl(viewMan, bounds, type, assignRowGap),
      parameters_(viewInterface()),
      extraRow_{firstNewAssign, " -not assigned- "} {
    addColumns();
    // The second function of a button says whether it is enabled, so Add is off while the extra
    // row is already shown.
    addButton(
        {"Add", "AddButton"}, [this] { setAddRowShown(true); },
        [this] { return !isAddRowShown(); });
    addButton(
        {"Delete all", "DeleteAll"}, [this] { deleteAllMidiAssigns(); },
        [this] { return canDeleteAll(); });
    finishTable();
    offerButtonAction("Control A/B make default", View_ButtonAction::Scope::type,
                      [this] { saveCurrentControlAB_asDefault(); });
}

// A number outside the data gives the extra row's record. With 4 rows, 0 to 3 come from rows_,
// while 4 and noRow both give extraRow_.
const AM_View_MidiAssignMenu::Row& AM_View_MidiAssignMenu::getRow(int row) const {
    return row >= 0 && row < getNumRows() ? rows_[static_cast<std::size_t>(row)] : extraRow_;
}

// Shares the range check above. Casting const away is allowed here, since this object isn't const.
AM_View_MidiAssignMenu::Row& AM_View_MidiAssignMenu::getRow(int row) {
    return const_cast<Row&>(std::as_const(*this).getRow(row));
}

// ---- Following the map ----

MidiAssignMap* AM_View_MidiAssignMenu::getMap() const {
    // Null while there is no preferences view. Once findInMap() has given a position there must be
    // a map, so the edits below use it without another test.
    AM_PreferencesView* preferences = viewMan().preferences().getPreferencesView();
    return preferences ? &preferences->getMidiAssignMap() : nullptr;
}

void AM_View_MidiAssignMenu::loadFileIfChanged() {
    const uint32_t version = MidiAssignMap::getWriteCounter();
    // The counter is noted before the file is loaded, so a write that comes during the load leads
    // to another load next time.
    if (std::exchange(loadedFileVersion_, version) != version)
        viewMan().midiLearn().loadMidiAssignFile();
}

// The rows stand still while one of them is dragged.
void AM_View_MidiAssignMenu::updateRows() {
    const MidiAssignMap* map = getMap();
    // The revision isn't noted during a drag, so a change made meanwhile is picked up by the first
    // update after it.
    if (!map || isDraggingNumber_ || shownRevision_ == map->getRevision())
        return;
    shownRevision_ = map->getRevision();
    rows_.clear();
    for (const MidiAssign& assign : map->getContent().assigns) {
        // A mode with a name of its own shows that name in place of the parameter's description.
        const std::string_view role = nameLastClicked(assign.mode);
        rows_.push_back(
            {assign, role.empty() ? parameters_.describe(assign.parameter) : std::string(role)});
    }
    rowsChanged();
}

void AM_View_MidiAssignMenu::timer() {
    // A hidden table falls behind, and setVisibleForLayer() catches up when it is shown.
    if (!isVisible())
        return;
    if (++ticksSincePoll_ >= ticksBetweenFilePolls) {
        ticksSincePoll_ = 0;
        loadFileIfChanged();
    }
    updateRows();
    // The exchange stores the new answer and returns the old one, so the table is repainted only
    // when the answer changes, such as when the pane is closed.
    if (const bool can = canDeleteAll(); std::exchange(couldDeleteAll_, can) != can)
        invalidate();
}

void AM_View_MidiAssignMenu::receiveCom(std::string_view subject, std::string_view) {
    // A change that is announced doesn't wait for the next poll, and is followed even while the
    // table is hidden.
    if (subject != "MIDI_ASSIGN_MAP_CHANGED")
        return;
    loadFileIfChanged();
    updateRows();
}

void AM_View_MidiAssignMenu::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    // Read before and after the base call, which may leave the state as it was. The overlays are
    // then touched once for a real change, not again for a repeated call.
    const bool wasVisible = isVisible(false);
    AM_View_AbstractTableControl::setVisibleForLayer(visible, layers, asked);
    if (isVisible(false) == wasVisible)
        return;
    suspendOverlays(suspendedOverlays_, visible, viewMan());
    if (visible) {
        loadFileIfChanged();
        updateRows();
    }
}

// ---- Edits ----

// Where the record that was shown in that row stands now.
std::optional<int> AM_View_MidiAssignMenu::findInMap(const MidiAssign& assign, int row) {
    // Loading comes first, so the position counts in the newest map and not in rows_.
    loadFileIfChanged();
    return getMap() ? getMap()->findAssign(assign, row) : std::nullopt;
}

void AM_View_MidiAssignMenu::send(std::string_view subject, std::string_view body) {
    viewInterface().sendCom("Preferences", subject, body);
}

void AM_View_MidiAssignMenu::changeAssign(int row, const MidiAssign& before,
                                          const MidiAssign& after) {
    // An edit that changes nothing ends here, without a lookup or a message. Otherwise the message
    // is the position, an arrow and the new record, so position 3 starts with "3->".
    const std::optional<int> position = before == after ? std::nullopt : findInMap(before, row);
    if (position && getMap()->setAssign(*position, after))
        send("SINGLE_MIDI_ASSIGN_CHANGED",
             std::to_string(*position) + "->" +
                 MidiAssignMap::formatAssignLine(after, viewInterface()));
}

// The extra row is hidden even if the map refuses the record, and only after the rows have been
// brought up to date.
void AM_View_MidiAssignMenu::addAssign(const MidiAssign& assign) {
    loadFileIfChanged();
    if (getMap() && getMap()->addAssign(assign))
        send("ADD_MIDI_ASSIGN", MidiAssignMap::formatAssignLine(assign, viewInterface()));
    updateRows();
    setAddRowShown(false);
}

void AM_View_MidiAssignMenu::deleteRow(int row) {
    // The selection is a row number, and after a removal it would point to another record.
    selectRow(noRow);
    // The extra row isn't in the map, so deleting it only hides it.
    if (row == getNumRows()) {
        setAddRowShown(false);
        return;
    }
    const std::optional<int> position = findInMap(getAssign(row), row);
    if (position && getMap()->removeAssign(*position))
        send("SINGLE_MIDI_ASSIGN_DELETED", std::to_string(*position));
}

// Needs an attached pane that isn't open yet and at least one row. timer() watches this answer to
// repaint the button.
bool AM_View_MidiAssignMenu::canDeleteAll() const {
    const AM_ViewControl* pane = getDeleteAllPane();
    return pane && !pane->isVisible() && !rows_.empty();
}

// The skin's pane asks, and its button deletes.
void AM_View_MidiAssignMenu::deleteAllMidiAssigns() {
    // Past this test the pane is known to exist, so it can be dereferenced below.
    if (!canDeleteAll()) {
        AM_STD::trace("AM_View_MidiAssignMenu::deleteAllMidiAssigns -> no pane attached!");
        return;
    }
    AM_ViewControl& pane = *getDeleteAllPane();
    pane.setVisibleForLayer(true);
    if (pane.getLevel() != 0) {  // above the others of its level
        viewMan().painter().setOverlay(pane, false);
        viewMan().painter().setOverlay(pane, true);
    }
}

// The parameter's value is an index into the list of controller names, and the name is what gets
// stored. One control without a usable value doesn't keep the other from being saved.
void AM_View_MidiAssignMenu::saveCurrentControlAB_asDefault() {
    const std::vector<std::string>& names = makeDefaultControllerList();
    for (const ControllerDefault& control : controllerDefaults) {
        const ParamInfo* parameter =
            viewInterface().findParameterByName("PCore", control.parameter);
        // A missing parameter gives -1, which fails the same range test as a bad value. With 5
        // names, values from 0 to just under 5 pass, and 2.7 is cut to index 2.
        const float controller =
            parameter ? viewInterface().getParameterValue(parameter->ParamID) : -1.0f;
        if (controller >= 0.0f && controller < static_cast<float>(names.size()))
            viewMan().preferences().setPreference(audioPreferenceSection, control.preference,
                                                  names[static_cast<std::size_t>(controller)], 0,
                                                  AM_PreferenceType::audio);
        else
            AM_STD::trace("%s has no controller that can be a default", control.parameter);
    }
}
