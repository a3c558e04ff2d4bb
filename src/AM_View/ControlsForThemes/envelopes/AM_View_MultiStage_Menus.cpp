// The multistage editor's menus: that of the envelope and that of a point.
#include "AM_STD/AM_Text.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiStage.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"

namespace {

// For all editors of the process.
std::optional<MultiStageEnvelope> copiedEnvelope;

}  // namespace

// The envelope is fetched when the entry is chosen, not when the menu is built, so the edit meets
// whatever the editor holds by then. It is sent afterwards even if the edit left it as it was.
void AM_View_MultiStage::addEditItem(std::string_view text,
                                     std::function<void(MultiStageEnvelope&)> edit) {
    addMenuAction(*this, text, [this, edit = std::move(edit)] {
        edit(envelope());
        sendEnvelope();
    });
}

// The snap is held by reference until an entry is chosen, so it has to outlive the menu; the
// members of settings_ that showEnvelopeMenu passes do. The choice is copied, since it ends with
// each turn of the loop.
void AM_View_MultiStage::addSnapItems(std::string_view name, std::initializer_list<int> choices,
                                      int& snap) {
    for (const int choice : choices) {
        const auto choose = [this, &snap, choice] {
            snap = choice;
            sendSettings();
        };
        addMenuAction(*this, AM_STD::toText(choice == 0 ? "%s off" : "%s %d", name, choice), choose,
                      AM_Menu::checkMark(choice == snap));
    }
    viewMan().menus().addMenuSeparator();
}

// The pointer mode concerns this view alone: choosing one repaints but sends neither settings nor
// envelope.
void AM_View_MultiStage::addPointerItems() {
    static constexpr std::pair<std::string_view, PointerMode> items[] = {
        {"Pointer off", PointerMode::off},
        {"Pointer coarse", PointerMode::coarse},
        {"Pointer fine", PointerMode::fine},
    };
    for (const auto& item : items) {
        const auto choose = [this, mode = item.second] {
            pointerMode_ = mode;
            invalidate();
        };
        addMenuAction(*this, item.first, choose, AM_Menu::checkMark(item.second == pointerMode_));
    }
    viewMan().menus().addMenuSeparator();
}

void AM_View_MultiStage::showEnvelopeMenu(vec2 point) {
    using Envelope = MultiStageEnvelope;
    viewMan().menus().beginMenu(this, point);
    addMenuAction(*this, "Copy", [this] { copiedEnvelope = envelope(); });
    // Once something has been copied, copiedEnvelope is only ever overwritten, so the entry may
    // read it later without another test.
    if (copiedEnvelope)
        addEditItem("Paste", [](Envelope& edited) { edited = *copiedEnvelope; });
    viewMan().menus().addMenuSeparator();

    addEditItem("Half Size", [](Envelope& edited) { edited.stretch(0.5f); });
    // Doubling must not pass maximumUnits, so the entry is missing as soon as the envelope takes
    // more than half of them.
    if (envelope().length() <= Envelope::maximumUnits / 2)
        addEditItem("Double Size", [](Envelope& edited) { edited.stretch(2.0f); });
    addEditItem("Upside Down", &Envelope::turnUpsideDown);
    viewMan().menus().addMenuSeparator();

    addSnapItems("Unit snap", {0, 3, 4, 6, 8}, settings_.unitSnap);
    addSnapItems("Value snap", {0, 12, 24, 36, 48, 15}, settings_.valueSnap);

    // With both snaps off there is no grid to move the points to. The settings are read when the
    // entry is chosen.
    if (settings_.unitSnap != 0 || settings_.valueSnap != 0)
        addEditItem("Quantise to Snap", [this](Envelope& edited) { edited.quantise(settings_); });
    addEditItem("Unit Spacing", [](Envelope& edited) { edited.spaceBy(1.0f); });
    // The length is shared out equally: 6 units in 4 segments give a spacing of 1.5. A single
    // segment is left alone.
    addEditItem("Even Spacing", [](Envelope& edited) {
        if (edited.numSegments > 1)
            edited.spaceBy(edited.length() / static_cast<float>(edited.numSegments));
    });
    viewMan().menus().addMenuSeparator();

    addPointerItems();
    buildMidiLearnMenu();
    viewMan().menus().popupMenu();
}

// The host may load another envelope while the menu stands open, so the entries check again.
void AM_View_MultiStage::showPointMenu(int index, vec2 point) {
    using Envelope = MultiStageEnvelope;
    // The point is noted in drag_ while the menu stands open; cancelTracking clears it below.
    drag_.point = index;
    viewMan().menus().beginMenu(this, point);
    if (envelope().canRemovePoint(index))
        addEditItem("remove point", [index](Envelope& edited) { edited.removePoint(index); });
    if (index < envelope().loopEnd) {
        addEditItem("loop start", [index](Envelope& edited) {
            edited.loopStart = std::min(index, edited.loopEnd);
        });
    }
    if (index > envelope().loopStart) {
        // If point 6 was pressed and the envelope now has only 4 segments, the loop ends at 4.
        addEditItem("loop end", [index](Envelope& edited) {
            edited.loopEnd = std::clamp(index, edited.loopStart, edited.numSegments);
        });
    }
    // The control may be gone when popupMenu returns. This reference then tests false, and no
    // member is touched.
    const AM_ControlRef<> self(this);
    viewMan().menus().popupMenu();
    if (self)
        cancelTracking();
}
