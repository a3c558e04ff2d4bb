// The multipoint editor's two menus, and the commands behind their entries.
#include "AM_View/ControlsForThemes/envelopes/AM_View_Multipoint.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"

namespace {

struct CopiedWaveSet {
    WaveSet::CurveRecord curves;
    WaveSet::ValueRecord values;
};
// For all editors of the process.
std::optional<CopiedWaveSet> copiedWaveSet;

// The menu's label and the branch in editCurve both rest on this test, so the entry does what it
// says; from three selected points on it means lining up.
bool isEnoughToLineUp(const WaveSet::Selection& selection) {
    return selection.count() > 2;
}

// Of all points while none is selected.
void setSmoothness(WaveSet::Curve& curve, const WaveSet::Selection& selection, float smoothness) {
    // The loop covers every slot up to maximumPoints, not just the points in use, so with nothing
    // selected the slots beyond the curve's count are written as well.
    for (int index = 0; index < WaveSet::maximumPoints; ++index) {
        if (selection.none() || selection[index])
            curve.points[index].smoothIn = curve.points[index].smoothOut = smoothness;
    }
}

}  // namespace

void AM_View_Multipoint::addCommandItem(Command command, std::string_view text) {
    viewMan().menus().addMenuItem(AM_Menu::rootMenu, AM_Menu::makeId(ControlCommand::own, command),
                                  text);
}

void AM_View_Multipoint::addClipboardItems() {
    viewMan().menus().addMenuSeparator();
    addCommandItem(copyWaveSet, "copy waveset");
    // The entry appears once any editor of the process has copied something.
    if (copiedWaveSet)
        addCommandItem(pasteWaveSet, "paste waveset");
}

// The menu's commands run only after a choice is made, so the place and the point of the click are
// kept in menuPosition_ and menuPoint_ for runCommand to read.
void AM_View_Multipoint::showCurveMenu(vec2 point, std::optional<int> index) {
    menuPosition_ = fromScreen(point);
    // A click beside all points stores point 0, and the removal test below is then asked about
    // that point.
    menuPoint_ = index.value_or(0);
    viewMan().menus().beginMenu(this, point);
    if (!index && curves_.canInsertPoint())
        addCommandItem(insertPoint, "insert point");
    if (curves_.canRemovePoint(menuPoint_))
        addCommandItem(removePoint, "remove point");
    viewMan().menus().addMenuSeparator();

    const bool isForAll = selection_.none();
    addCommandItem(makeSmooth, isForAll ? "all smooth" : "smooth selected");
    addCommandItem(makeLinear, isForAll ? "all linear" : "linear selected");
    addCommandItem(makePeaks, isForAll ? "all peaks" : "peaks selected");
    viewMan().menus().addMenuSeparator();

    addCommandItem(distribute, "distribute all");
    // One command serves both labels; editCurve decides again from the selection which of the two
    // to run.
    addCommandItem(lineUpOrClear, isEnoughToLineUp(selection_) ? "line up selected" : "clear");
    addClipboardItems();
    viewMan().menus().addMenuSeparator();
    buildMidiLearnMenu();
    viewMan().menus().popupMenu();
}

void AM_View_Multipoint::showSampleMenu(vec2 point) {
    viewMan().menus().beginMenu(this, point);
    addCommandItem(blur, "blur");
    addCommandItem(sharpen, "sharpen");
    addCommandItem(maximize, "maximize");
    addClipboardItems();
    viewMan().menus().popupMenu();
}

bool AM_View_Multipoint::executeMenuCommand(const AM_MenuChoice& choice) {
    // Only entries made by addCommandItem carry ControlCommand::own with the command as their
    // index; anything else belongs to the base class.
    if (choice.index == 0 || choice.context != 0 || choice.entry.command() != ControlCommand::own)
        return AM_ViewControl::executeMenuCommand(choice);
    runCommand(choice.entry.index());
    return true;
}

void AM_View_Multipoint::runCommand(uint32_t command) {
    // Commands below followSelect are wave numbers themselves, so command 0 shows wave 0. Their
    // values must stay in front of followSelect in the enum, and the other commands behind it.
    if (command <= followSelect) {
        followsSelect_ = command == followSelect;
        showWave(followsSelect_ ? getNearestWave() : static_cast<int>(command));
        return;
    }
    switch (command) {
        case copyWaveSet:
            copiedWaveSet = {curves_, values_};
            return;
        case pasteWaveSet:
            if (!copiedWaveSet)
                return;
            // The selection names points of the curves about to be replaced, so it is dropped
            // first.
            selection_.reset();
            curves_ = copiedWaveSet->curves;
            // Curves and values travel through separate ports, so a paste sends twice, each time
            // for all waves because the whole record was replaced.
            sendRecord(curvePort, Changed::allWaves);
            values_ = copiedWaveSet->values;
            return sendRecord(valuesPort, Changed::allWaves);
        case insertPoint:
            return addPoint(menuPosition_);
        case removePoint:
            return dropPoint(menuPoint_);
        case blur:
            return editSamples(WaveSet::blur);
        case sharpen:
            return editSamples(WaveSet::sharpen);
        case maximize:
            return editSamples(WaveSet::maximize);
        default:
            // What is not handled above goes to editCurve, which returns without sending if it
            // does not know the command either.
            return editCurve(static_cast<Command>(command));
    }
}

void AM_View_Multipoint::editCurve(Command command) {
    // The edit works on a copy of the current wave's curve, and setWave puts it back before the
    // record is sent.
    WaveSet::Curve curve = getCurve();
    if (command == makeSmooth)
        setSmoothness(curve, selection_, WaveSet::Smoothness::smooth);
    else if (command == makeLinear)
        setSmoothness(curve, selection_, WaveSet::Smoothness::linear);
    else if (command == makePeaks)
        setSmoothness(curve, selection_, WaveSet::Smoothness::peak);
    else if (command == distribute)
        curve.distribute();
    else if (command == lineUpOrClear && isEnoughToLineUp(selection_))
        curve.lineUp(selection_);
    else if (command == lineUpOrClear)
        curve.flatten();
    else
        return;
    curves_.setWave(currentWave_, curve);
    sendRecord(curvePort, Changed::currentWave);
}

void AM_View_Multipoint::editSamples(void (*edit)(WaveSet::Samples&)) {
    // Unlike editCurve this changes the samples in place, so only the sending remains.
    edit(values_.waves[currentWave_]);
    sendRecord(valuesPort, Changed::currentWave);
}
