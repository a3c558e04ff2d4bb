// The columns of the table of MIDI assignments: their texts, drags and menus.
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/tables/AM_View_MidiAssignMenu.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

// Gives the MIDI assignment table its columns: the text of each cell, the numbers that are dragged
// or typed, and the menus. Row numbers below getNumRows() stand for assignments in the map; the
// number equal to it stands for the extra row, where a new one is put together. An edit of an
// existing row ends in changeAssign() with the record before and after. The extra row is edited in
// place until a choice of what it moves hands it to addAssign(). Drags and typing share
// pressedNumber_ and isDraggingNumber_ with the table.
constexpr float distancePerMidiNumber = 8.5f;
constexpr int lastMidiChannel = 16;
constexpr int lastMidiController = 127;
// MIDI pairs controllers 0 to 31 with 32 to 63 for the lower seven bits, so controller 7 has 39 as
// its partner.
constexpr int lowerHalfDistance = 32;

ValueName nameMidiNumber(int number) {
    ValueName name;
    AM_STD::sprintf(name.text, "%d", number);
    return name;
}

// The names are those of the file, which the locale words for musicians.
template <typename Enum>
ValueName nameMidiChoice(AM_ViewMan& viewMan, std::span<const char* const> names, Enum value) {
    // A value beyond the list shows as its number, so an unknown one read from the map can't index
    // outside the names.
    const auto index = static_cast<std::size_t>(value);
    return index < names.size() ? ValueName(viewMan.prompts().getLocale().getString(names[index]))
                                : nameMidiNumber(static_cast<int>(index));
}

// Asks nameLastClicked(), so that the modes without a parameter are listed in one place only.
bool movesLastClicked(const MidiAssign& assign) {
    return !nameLastClicked(assign.mode).empty();
}

}  // namespace

ValueName nameController(const MidiAssign& assign) {
    ValueName name = nameMidiNumber(assign.controller);
    // Only controllers below 32 have a partner; from 32 on the plain number stays. Tens and units
    // are printed apart to get a leading zero: 7 gives 0 and 7, then 39, hence "07+39".
    if (assign.type == MidiAssignType::continuous14bit && assign.controller < lowerHalfDistance)
        AM_STD::sprintf(name.text, "%d%d+%d", assign.controller / 10, assign.controller % 10,
                        assign.controller + lowerHalfDistance);
    return name;
}

std::string_view nameLastClicked(MidiAssignMode mode) {
    if (mode == MidiAssignMode::selected)
        return "Last Clicked Control";
    return mode == MidiAssignMode::fineSelected ? "Last Clicked Control Fine" : "";
}

class AM_View_MidiAssignMenu::ParameterColumn : public AbstractTableColumn {
public:
    ParameterColumn(AM_View_AbstractTableControl& table, Names names, Interaction interaction)
        : AbstractTableColumn(table, names, AM_TextAlignment::left, std::move(interaction)) {}

    void drawCell(AM_Context& context, int row, const AM_Rect& cell,
                  const TableCellColours& colours) override {
        // The cast holds because only this table's addColumns() creates the column.
        const auto& page = static_cast<const AM_View_MidiAssignMenu&>(table_);
        if (row < page.getNumRows()) {
            page.drawTextCell(context, page.getParameterText(row), cell, colours,
                              getHeaderAlignment());
            return;
        }
        // The extra row keeps its background but takes the highlight for the other two colours,
        // and follows the font's alignment instead of the header's, so it stands out from real
        // assignments.
        const AM_Colour* highlight = TableCell::colourOr(page, highlightedTextColour, "red");
        page.drawTextCell(context, page.getParameterText(row), cell,
                          {highlight, highlight, colours.background}, page.getFontAlignment());
    }
};

// The drag changes only what is shown; the engine hears of it at the release.
class AM_View_MidiAssignMenu::NumberInteraction : public DragIntValueInteraction {
public:
    // The pointer to member lets one class serve both the channel and the controller column. Both
    // maxima, 16 and 127, fit the uint8_t that setValue() casts to.
    NumberInteraction(AM_View_MidiAssignMenu& page, uint8_t MidiAssign::*field, int maximum)
        : DragIntValueInteraction(distancePerMidiNumber, 1, maximum),
          page_(page),
          field_(field),
          maximum_(maximum) {}

    bool mouseDown(vec2 point, unsigned modifiers, int row) override {
        // Copied before the drag starts, because setValue() overwrites the row itself and the
        // release needs the old record to say what changed.
        before_ = page_.getAssign(row);
        page_.isDraggingNumber_ = true;
        page_.pressedNumber_ = this;
        typed_ = 0;
        return DragIntValueInteraction::mouseDown(point, modifiers, row);
    }

    void mouseUp() override {
        page_.isDraggingNumber_ = false;
        // The extra row isn't in the map yet, so its number just stays in the row until the
        // assignment is complete.
        if (const int row = getPressedRow(); row < page_.getNumRows())
            page_.changeAssign(row, before_, page_.getAssign(row));
    }

    // Each digit counts at once; one that makes the number too large begins another.
    void type(int digit) {
        // With a maximum of 16, typing 1 and 2 gives 12; a further 3 would make 123, so it starts
        // again at 3.
        typed_ = typed_ * 10 + digit <= maximum_ ? typed_ * 10 + digit : digit;
        const int row = getPressedRow();
        // A lone zero is not applied, yet typing goes on: 0 and then 7 gives 7. The row may have
        // gone since the press; the extra row, equal to getNumRows(), is still allowed.
        if (typed_ == 0 || row > page_.getNumRows())
            return;
        // Taken anew for each digit, since the digit before was already sent as an edit of its
        // own. Typing 12 over 5 changes 5 to 1, then 1 to 12.
        before_ = page_.getAssign(row);
        setValue(row, typed_);
        // Sends the digit the way the end of a drag does.
        mouseUp();
    }

private:
    int getValue(int row) const override { return page_.getAssign(row).*field_; }
    void setValue(int row, int value) override {
        page_.getRow(row).assign.*field_ = static_cast<uint8_t>(value);
        page_.invalidate();
    }

    AM_View_MidiAssignMenu& page_;
    uint8_t MidiAssign::*field_;
    const int maximum_;
    MidiAssign before_;
    int typed_ = 0;
};

bool AM_View_MidiAssignMenu::mouseDown(vec2 point, unsigned modifiers) {
    // A press anywhere else ends the typing. This must come before the base call, in which a
    // pressed number registers itself again.
    pressedNumber_ = nullptr;
    return AM_View_AbstractTableControl::mouseDown(point, modifiers);
}

bool AM_View_MidiAssignMenu::handleListKey(char32_t key, unsigned modifiers) {
    // Returning false leaves the key to others. Digits are taken only after a press on a number,
    // and not with a modifier held.
    if (!pressedNumber_ || modifiers != 0 || !(AM_STD::isDigit(key) || key == AM_Key::enter))
        return false;
    // Enter ends the typing; later digits pass by until a number is pressed again.
    if (key == AM_Key::enter)
        pressedNumber_ = nullptr;
    else
        pressedNumber_->type(static_cast<int>(key - U'0'));
    return true;
}

void AM_View_MidiAssignMenu::addColumns() {
    // Binds a build method to this table, so that only the menu and the row remain as arguments.
    const auto menuOf = [this](void (AM_View_MidiAssignMenu::*build)(AM_Menu::Menu&, int)) {
        return std::make_unique<ValueChooserMenuInteraction>(viewMan(),
                                                             std::bind_front(build, this));
    };
    // The calls follow the order of the Column enum, so a column that is added or moved here has
    // to move there as well.
    addColumn<ParameterColumn>({"Parameter", "ParamName"},
                               menuOf(&AM_View_MidiAssignMenu::buildParameterMenu));
    addColumn<GenericTableColumn_Enum>(
        {"Channel"}, [this](int row) { return nameMidiNumber(getAssign(row).channel); },
        std::make_unique<NumberInteraction>(*this, &MidiAssign::channel, lastMidiChannel));
    addColumn<GenericTableColumn_Enum>(
        {"Controller", "ControllerNr"}, [this](int row) { return nameController(getAssign(row)); },
        std::make_unique<NumberInteraction>(*this, &MidiAssign::controller, lastMidiController));
    addColumn<GenericTableColumn_Enum>(
        {"Mode"},
        [this](int row) {
            return nameMidiChoice(viewMan(), midiAssignModeNames, getAssign(row).mode);
        },
        menuOf(&AM_View_MidiAssignMenu::buildModeMenu));
    addColumn<GenericTableColumn_Enum>(
        {"Type", "Resolution"},
        [this](int row) {
            return nameMidiChoice(viewMan(), midiAssignTypeNames, getAssign(row).type);
        },
        menuOf(&AM_View_MidiAssignMenu::buildTypeMenu));
    addColumn<GenericTableColumn_Trigger>({"", "Delete"}, "Delete",
                                          [this](int row) { deleteRow(row); });
}

// ---- Menus ----

// The rows may change while the menu stands open, so the entry keeps the record itself.
void AM_View_MidiAssignMenu::addEdit(AM_Menu::Menu& menu, int row, std::string_view text,
                                     bool isCurrent, Completes completes, const Edit& edit) {
    // The edit runs now, on a copy, and the action captures both records by value. Whether the row
    // is an assignment or the extra row is also settled now, not at the click.
    const MidiAssign before = getAssign(row);
    MidiAssign after = before;
    edit(after);
    AM_Menu::Callback action;
    if (row < getNumRows())
        action = [=, this] { changeAssign(row, before, after); };
    else if (completes == Completes::yes)
        action = [=, this] { addAssign(after); };
    else
        action = [=, this] {
            extraRow_.assign = after;
            invalidate();
        };
    addChoice(menu, text, std::move(action)).setChecked(isCurrent);
}

void AM_View_MidiAssignMenu::buildParameterMenu(AM_Menu::Menu& menu, int row) {
    const MidiAssign& current = getAssign(row);
    // The extra row has no parameter yet, and in a last-clicked mode the stored number has no
    // meaning, so neither gets a check mark on a parameter.
    const bool hasParameter = row < getNumRows() && !movesLastClicked(current);
    for (const AssignableParameters::Module& module : parameters_.getModules()) {
        // With a single module the parameters go straight into the menu, without a submenu.
        AM_Menu::Menu& list = parameters_.hasSingleModule() ? menu : menu.addSubMenu(module.name);
        for (const ParamInfo* parameter : module.parameters) {
            const int32_t index = parameter->ParamID;
            addEdit(list, row, parameter->getDisplayName(),
                    hasParameter && current.parameter == index, Completes::yes,
                    [index](MidiAssign& assign) {
                        assign.parameter = index;
                        // The record would go on following the last clicked control if it kept
                        // that mode. Other modes, such as fine, survive the choice of a new
                        // parameter.
                        if (movesLastClicked(assign))
                            assign.mode = MidiAssignMode::normal;
                    });
        }
    }
    // These modes take the place of a parameter, so they are offered here and, like one, complete
    // the extra row.
    for (const MidiAssignMode mode : {MidiAssignMode::selected, MidiAssignMode::fineSelected}) {
        addEdit(menu, row, nameLastClicked(mode), current.mode == mode, Completes::yes,
                [mode](MidiAssign& assign) { assign.mode = mode; });
    }
}

void AM_View_MidiAssignMenu::buildModeMenu(AM_Menu::Menu& menu, int row) {
    using enum MidiAssignMode;
    const MidiAssignMode current = getAssign(row).mode;
    std::vector modes{normal, integer, fine};
    // Such a row offers only the mode it has; the parameter menu is the way out, as any other mode
    // needs a parameter.
    if (movesLastClicked(getAssign(row)))
        modes = {current};
    else if (viewMan().getProcessDescription().isInstrument)
        modes.insert(modes.end(), {octaves, semitone});
    for (const MidiAssignMode mode : modes) {
        // A mode alone doesn't say what to move, so the extra row stays open after this choice.
        addEdit(menu, row, nameMidiChoice(viewMan(), midiAssignModeNames, mode).text,
                mode == current, Completes::no, [mode](MidiAssign& assign) { assign.mode = mode; });
    }
}

void AM_View_MidiAssignMenu::buildTypeMenu(AM_Menu::Menu& menu, int row) {
    // The position in the list becomes the enum value, so the names must keep the order of
    // MidiAssignType.
    for (std::size_t index = 0; index < midiAssignTypeNames.size(); ++index) {
        const auto kind = static_cast<MidiAssignType>(index);
        addEdit(menu, row, nameMidiChoice(viewMan(), midiAssignTypeNames, kind).text,
                kind == getAssign(row).type, Completes::no,
                [kind](MidiAssign& assign) { assign.type = kind; });
    }
}
