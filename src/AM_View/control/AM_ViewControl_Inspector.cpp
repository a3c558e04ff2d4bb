// Fills the GUI editor's inspector with the colours, graphics, ports and properties of a control.
#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/iInspectorField.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

constexpr float inspectorRowHeight = 20.0f;
constexpr uint32_t shownRowLayers = 1;
constexpr uint32_t hiddenRowLayers = 4;
// Bounds the loop in showRows(), so slots and properties beyond the first 100 get no row.
constexpr int mostInspectorRows = 100;

// A list that folds: the rider has the title, and the container below it the rows.
struct InspectorList {
    const char* rider;
    const char* container;
    // Takes the row number: "*i*CtrlColour%d" with 3 names the row "*i*CtrlColour3".
    const char* rowPattern;
    // Stays null for propertyRows, which fillPropertyRows() binds through bindProperty() instead.
    void (iInspectorField::*bind)(AM_ViewControl*, int) = nullptr;
};
constexpr InspectorList colourRows{"*i*ColoursRider", "*i*CtrlColours", "*i*CtrlColour%d",
                                   &iInspectorField::bindColour};
constexpr InspectorList graphicRows{"*i*GraphicsRider", "*i*CtrlGraphics", "*i*CtrlGraphic%d",
                                    &iInspectorField::bindGraphic};
constexpr InspectorList portRows{"*i*ParamsRider", "*i*CtrlParams", "*i*CtrlParam%d",
                                 &iInspectorField::bindPort};
constexpr InspectorList propertyRows{"*i*CtrlRider", "*i*CtrlProps", "*i*CtrlProperty%d"};

// Looks at direct children only and returns null if none has the name.
AM_ViewControl* findRow(AM_ViewControl& container, const std::string& name) {
    for (AM_ViewControl& row : container.subControls()) {
        if (name == row.getName())
            return &row;
    }
    return nullptr;
}

// Shows so many of the numbered rows and hides the others; one that is missing is cloned from the
// row above. Calls fill(row, index) for those that it shows.
template <typename Fill>
void showRows(AM_ViewControl& container, const char* pattern, int firstNumber, int count,
              AM_ViewControl* above, Fill fill) {
    for (int index = 0; index < mostInspectorRows; ++index) {
        const std::string name = AM_STD::toText(pattern, firstNumber + index);
        AM_ViewControl* row = findRow(container, name);
        // A missing row is cloned only while it is needed and a row above exists to copy. The
        // clone lands 20 lower and is named at once, so that the next call finds it.
        if (!row && above && index < count &&
            (row = above->clone(nullptr, {0, inspectorRowHeight})))
            row->setName(name);
        // The first missing number ends the loop, so existing rows must be numbered without gaps.
        // With 5 rows and a count of 7, two are cloned and the loop ends at the eighth.
        if (!row)
            return;
        // Surplus rows aren't deleted but put on another layer, ready for a control with more
        // slots.
        row->setLayerMask(index < count ? shownRowLayers : hiddenRowLayers);
        if (index < count)
            fill(*row, index);
        above = row;
    }
}

void layOutRider(const InspectorList& list, AM_ViewControl& container, int numRows) {
    const float height = static_cast<float>(numRows) * inspectorRowHeight;
    container.invalidate();
    // The container gets its height even if no rider is found; the rest of the layout needs the
    // rider.
    container.setSize({container.getBounds().width, height});
    AM_ViewControl* rider = container.viewMan().tree().findControl(list.rider);
    if (!rider)
        return;
    // The list counts as folded if the rider is on layer 1 or if the container's current layer is
    // named "-".
    const bool isFolded =
        rider->getCurrentLayer() == 1 || container.getLayerName(container.getCurrentLayer()) == "-";
    rider->invalidate();
    // Three rows make the container 60 high, and the rider 80 when open or 20 when folded.
    rider->setSize({rider->getBounds().width, inspectorRowHeight + (isFolded ? 0.0f : height)});
    // Placed right below the title, wherever the rider is now.
    container.moveTo({container.getBounds().x, rider->getBounds().y + inspectorRowHeight});
    container.setVisibleForLayer(rider->isVisible() && rider->getCurrentLayer() != 1);
    rider->invalidate();
}

// The first row always shows, if need be unbound.
void fillSlotRows(const InspectorList& list, AM_ViewControl& control, int numSlots) {
    AM_ViewControl* container = control.viewMan().tree().findControl(list.container);
    if (!container)
        return;
    // Without slots there is still one row. The lambda below binds it to null because slot 0 isn't
    // less than 0.
    const int numRows = std::clamp(numSlots, 1, mostInspectorRows);
    showRows(*container, list.rowPattern, 0, numRows, nullptr, [&](AM_ViewControl& row, int slot) {
        if (auto* field = dynamic_cast<iInspectorField*>(&row))
            (field->*list.bind)(slot < numSlots ? &control : nullptr, slot);
    });
    // Compares addresses, so this works only because the list is passed by reference. Colours also
    // have swatches in the same container; these count from 1, so slot 0 belongs to "*i*Ctrl_Co1".
    if (&list == &colourRows)
        showRows(*container, "*i*Ctrl_Co%d", 1, numSlots, nullptr,
                 [&](AM_ViewControl& swatch, int slot) {
                     swatch.receiveMessage(&control,
                                           AM_Message_SelectColour{slot, control.getColour(slot)});
                 });
    layOutRider(list, *container, numRows);
}

void fillPropertyRows(AM_ViewControl& control) {
    AM_ViewControl* container = control.viewMan().tree().findControl(propertyRows.container);
    AM_ViewControl* nameRow = container ? findRow(*container, "*i*CtrlName") : nullptr;
    auto* nameField = dynamic_cast<iInspectorField*>(nameRow);
    // Covers a missing container and a missing row too, since the cast of a null pointer is null.
    if (!nameField)
        return;
    nameField->bindName(control);
    const AM_Properties properties = control.getPropertyDescriptions().inspected();
    const int count = std::min(properties.size(), mostInspectorRows);
    // The name row serves as the row above, so even the first property row can be cloned if it is
    // missing.
    showRows(*container, propertyRows.rowPattern, 0, count, nameRow,
             [&](AM_ViewControl& row, int index) {
                 if (auto* field = dynamic_cast<iInspectorField*>(&row))
                     field->bindProperty(control, properties[index]);
             });
    // One more than the properties, for the row with the name.
    layOutRider(propertyRows, *container, count + 1);
}

}  // namespace

void AM_ViewControl::addInspectorRiders() {
    AM_ViewSelection& selection = viewMan_.selection();
    // While some control has the focus, only selected ones may fill the inspector; with no focus
    // any shown control may. The canvas is never inspected.
    if (!viewMan_.editing().isEditorReady() || !isShown() || hasState(ControlState::canvas) ||
        (selection.getFocusedControl() && !isSelected()))
        return;
    selection.setInspectedControl(*this);
    fillSlotRows(colourRows, *this, getNumColours());
    fillSlotRows(graphicRows, *this, getNumGraphics());
    fillSlotRows(portRows, *this, getNumPorts());
    fillPropertyRows(*this);
}
