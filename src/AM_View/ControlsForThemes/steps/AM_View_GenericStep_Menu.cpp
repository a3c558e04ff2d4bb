// The step editor's numbered commands, and the menu that offers them.
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/ControlsForThemes/steps/AM_View_GenericStep.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewUndo.h"

#include <numbers>

namespace {

// The rows of a table follow its first number.
namespace StepCommand {
constexpr int copy = 1;
constexpr int paste = 2;
constexpr int firstGrid = 20;
// The six shapes take 50 to 55, right up to the next command. editSelectedSteps() asks the shape
// table first, so a seventh row would take over the number of spectralize.
constexpr int firstShape = 50;
constexpr int spectralize = 56;
// 57 to 59 all run the same ramp.
constexpr int firstPhaseRamp = 57;
constexpr int firstTool = 60;
constexpr int firstSelection = 70;
// This range is open at its end. What is added to 100 is the choice that goes to "NumSteps".
constexpr int firstCount = 100;
}  // namespace StepCommand

struct StepOperation {
    std::string_view label;
    int number;
    void (StepRow::*run)();
};
// The numbers are looked up and not counted, so the rows can be put in another order, which is
// that of the menu, without changing what a number does.
constexpr StepOperation stepOperations[] = {
    {"Reverse", 15, &StepRow::reverseSteps},       {"Invert", 16, &StepRow::invertSteps},
    {"Randomize", 10, &StepRow::randomizeSteps},   {"Soften", 11, &StepRow::softenSteps},
    {"Normalize", 12, &StepRow::normalizeSteps},   {"Make Unipolar", 17, &StepRow::makeUnipolar},
    {"Straighten", 13, &StepRow::straightenSteps}, {"Reset", 14, &StepRow::resetSteps},
};

constexpr std::pair<std::string_view, int> stepGrids[] = {
    {"Quantise 4", 4},   {"Quantise 6", 6},   {"Quantise 8", 8},
    {"Quantise 12", 12}, {"Quantise 16", 16}, {"Quantise 24", 24},
};

constexpr float wholeTurn = 2.0f * std::numbers::pi_v<float>;
// Over x from 0 to 1 these stay within -1 and 1. The triangle, for instance, gives -1 at 0, 1 at
// 0.5 and -1 again at 1. The flag is set for the shapes that end on the value they began with.
constexpr std::pair<std::string_view, StepRow::Shape> shapeTable[] = {
    {"Ramp", {[](float x) { return 2 * x - 1; }, false}},
    {"Triangle", {[](float x) { return 1 - 2 * std::abs(1 - 2 * x); }, true}},
    {"Sine", {[](float x) { return std::sin(wholeTurn * x); }, true}},
    {"Cosine", {[](float x) { return -std::cos(wholeTurn * x); }, true}},
    {"Root", {[](float x) { return 2 * std::sqrt(x) - 1; }, false}},
    {"Quadric", {[](float x) { return 2 * x * x - 1; }, false}},
};
// Unlike the shapes of the menu, this one runs from 0 to 1 and so stays out of the negative half.
constexpr StepRow::Shape phaseRamp{[](float x) { return x; }, true};

// A position in this list is cast to StepRow::Tool, so the names have to keep the order of that
// enum.
constexpr std::string_view stepToolNames[] = {"Erase", "Scale", "Shift", "Warp", "Fine"};

struct SelectionOperation {
    std::string_view label;
    bool needsSelection;
    void (*run)(StepRow&);
};
// The position of a row gives its command number, counted from firstSelection. The flag just hides
// an entry from the menu while no selection is active; runCommand() does not test it.
constexpr SelectionOperation selectionOperations[] = {
    {"Deselect", true, [](StepRow& row) { row.deselect(); }},
    {"Invert", true, [](StepRow& row) { row.invertSelection(); }},
    {"Shift Left", true, [](StepRow& row) { row.rotateSelection(-1); }},
    {"Shift Right", true, [](StepRow& row) { row.rotateSelection(1); }},
    {"Select every 2nd", false, [](StepRow& row) { row.selectEvery(2); }},
    {"Select every 3rd", false, [](StepRow& row) { row.selectEvery(3); }},
    {"Select every 4th", false, [](StepRow& row) { row.selectEvery(4); }},
};

// For all step editors of the process.
std::optional<StepRow::Values> stepClipboard;

// Null for a number outside the table.
template <typename Row, int size>
const Row* findCommandRow(const Row (&table)[size], int firstNumber, int number) {
    return number >= firstNumber && number < firstNumber + size ? &table[number - firstNumber]
                                                                : nullptr;
}

// False for a number that is none of the edits which heed the selection.
bool editSelectedSteps(StepRow& row, int number) {
    const StepOperation* operation =
        std::ranges::find(stepOperations, number, &StepOperation::number);
    row.beginEdit();
    if (operation != std::end(stepOperations))
        (row.*operation->run)();
    else if (const auto* shape = findCommandRow(shapeTable, StepCommand::firstShape, number))
        row.applyShape(shape->second);
    else if (number == StepCommand::spectralize)
        row.spectralize();
    else if (number >= StepCommand::firstPhaseRamp && number < StepCommand::firstTool)
        row.applyShape(phaseRamp);
    else
        return false;
    row.finishEdit();
    return true;
}

// False for a number that changes no value.
bool editSteps(StepRow& row, int number) {
    // Grids and pasting work on the row directly, outside the beginEdit() and finishEdit() pair
    // that surrounds the other edits.
    if (const auto* grid = findCommandRow(stepGrids, StepCommand::firstGrid, number))
        row.quantiseSteps(grid->second);
    else if (number == StepCommand::paste && stepClipboard)
        row.values = *stepClipboard;
    else
        return editSelectedSteps(row, number);
    return true;
}

}  // namespace

// ---- Commands ----

bool AM_View_GenericStep::executeMenuCommand(const AM_MenuChoice& choice) {
    // The index of an entry of the control's own kind is the command number that makeAction()
    // would pass.
    if (choice.index == 0 || choice.context != 0 || choice.entry.command() != ControlCommand::own)
        return AM_ViewControl::executeMenuCommand(choice);
    runCommand(static_cast<int>(choice.entry.index()));
    return true;
}

void AM_View_GenericStep::runCommand(int number) {
    using namespace StepCommand;
    // This comes before the edit, so that the undo step holds the old values.
    pushUndoOfAllPorts(*this);

    // editSteps() both tries the edit and tells whether there was one. The row is the editor's own
    // copy, so a change has to be sent to reach the port.
    if (editSteps(row_, number)) {
        sendSteps();
    } else if (number == copy) {
        // The clipboard starts as a fresh row and takes just the steps within the count, so values
        // beyond it are not copied along.
        std::copy_n(row_.values.begin(), row_.getCount(), stepClipboard.emplace().begin());
    } else if (number >= firstTool && number < firstSelection) {
        modifierDrawMode = static_cast<StepRow::Tool>(number - firstTool);
    } else if (const auto* operation =
                   findCommandRow(selectionOperations, firstSelection, number)) {
        operation->run(row_);
    } else if (number >= firstCount) {
        // Command 111 sends the choice 11, which takeStepCount() turns into 16 steps.
        sendParameterValue(numStepsPort, static_cast<float>(number - firstCount));
    }
    // By now the row has been edited and sent. This raises the count to the full row as well: the
    // choice 17 where the table is in use, otherwise the plain maximum.
    if (number == spectralize) {
        constexpr float lastChoice = std::size(stepCountTable) - 1;
        sendParameterValue(numStepsPort, countFromTable_ ? lastChoice : StepRow::maximumSteps);
    }

    invalidate();
    // A command run in the middle of a mouse gesture leaves the undo step open.
    if (!isMouseGestureActive())
        viewMan().history().commitUndoStep();
}

// ---- The menu ----

AM_Menu::Callback AM_View_GenericStep::makeAction(int number) {
    // The action keeps a pointer to this control and may run after the function that built the
    // menu has returned, hence the guard on its lifetime.
    return whileAlive(*this, [this, number] { runCommand(number); });
}

void AM_View_GenericStep::addSubMenus(AM_Menu::Menu& menu) {
    AM_Menu::Menu& shapes = menu.addSubMenu("Shapes");
    // The numbers count along with the table, just as findCommandRow() later subtracts the first
    // number to get the row back.
    for (int number = StepCommand::firstShape; const auto& shape : shapeTable)
        shapes.addAction(shape.first, makeAction(number++));
    if (countFromTable_)
        shapes.addAction("Spectralize", AM_Menu::verbatim, makeAction(StepCommand::spectralize));
    menu.addSeparator();

    AM_Menu::Menu& tools = menu.addSubMenu("Modifier-Draw", AM_Menu::translated);
    // The check mark follows the shared tool, so it also shows a choice made in another step
    // editor.
    for (int tool = 0; tool < std::ssize(stepToolNames); ++tool) {
        tools
            .addAction(stepToolNames[tool], AM_Menu::verbatim,
                       makeAction(StepCommand::firstTool + tool))
            .setChecked(static_cast<StepRow::Tool>(tool) == modifierDrawMode);
    }

    AM_Menu::Menu& selection = menu.addSubMenu("Selection", AM_Menu::translated);
    for (int number = StepCommand::firstSelection; const auto& operation : selectionOperations) {
        if (!operation.needsSelection || row_.isSelectionActive())
            selection.addAction(operation.label, makeAction(number));
        // Hidden entries are counted too. Otherwise, with no selection active, "Select every 2nd"
        // would get number 70 and run Deselect instead of its own 74.
        ++number;
    }
}

void AM_View_GenericStep::showContextMenu(vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    menu.addAction("Copy", makeAction(StepCommand::copy));
    if (stepClipboard)
        menu.addAction("Paste", makeAction(StepCommand::paste));
    menu.addSeparator();

    addSubMenus(menu);
    for (const StepOperation& operation : stepOperations)
        menu.addAction(operation.label, makeAction(operation.number));
    menu.addSeparator();

    for (int number = StepCommand::firstGrid; const auto& grid : stepGrids)
        menu.addAction(grid.first, makeAction(number++));
    menu.addSeparator();

    // The counts are offered just when "NumSteps" is a choice, since the commands send a position
    // in the table and not a count.
    if (countFromTable_) {
        for (int number = StepCommand::firstCount; const int count : stepCountTable)
            menu.addAction(std::to_string(count), AM_Menu::verbatim, makeAction(number++));
        menu.addSeparator();
    }
    buildMidiLearnActions(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
}
