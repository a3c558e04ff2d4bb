/*
 * Draws table cells as value names, icons, figures, or a bar with a marker. The trigger and slider
 * columns add named slots to their table when they are constructed and later fetch graphics and
 * colours by the slot numbers they kept. The two number columns read the value and its range from
 * their drag interaction, so painting and dragging work on the same source. The slider hands a row
 * without a value to the figures column it derives from.
 */
#include "AM_View/Controls/tables/AbstractTableColumn.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/tables/AM_View_AbstractTableControl.h"
#include "AM_View/drawing/AM_Context.h"

namespace {

// Half the marker's width, and also the room kept free at both ends of the lane.
constexpr float sliderMarkerReach = 3.5f;
constexpr float sliderLineWidth = 1.2f;

}  // namespace

// The width can be set from 10 to 350. Derived columns add their own properties to this list.
AM_Properties AbstractTableColumn::getPropertyDescriptions() {
    return {{widthProperty_, width_, 10, 350, defaultWidth, 1}};
}

GenericTableColumn_Enum::GenericTableColumn_Enum(AM_View_AbstractTableControl& table, Names names,
                                                 Namer nameValue, Interaction interaction)
    : AbstractTableColumn(table, names, AM_TextAlignment::centre, std::move(interaction)),
      nameValue_(std::move(nameValue)) {}

void GenericTableColumn_Enum::drawCell(AM_Context& context, int row, const AM_Rect& cell,
                                       const TableCellColours& colours) {
    // The temporary name lives until the end of this statement, so its text stays valid during the
    // call. Keeping only the text in a variable would leave it dangling.
    table_.drawTextCell(context, nameValue_(row).text, cell, colours, getHeaderAlignment());
}

GenericTableColumn_Trigger::GenericTableColumn_Trigger(AM_View_AbstractTableControl& table,
                                                       Names names, std::string_view graphicName,
                                                       TriggerColumnInteraction::Action action)
    : AbstractTableColumn(table, names, AM_TextAlignment::centre,
                          std::make_unique<TriggerColumnInteraction>(std::move(action))),
      graphicSlot_(table.addGraphicSlot(graphicName)) {}

// Follows the row height and not `width_`, which keeps the icon's cell square.
float GenericTableColumn_Trigger::getWidth() const {
    return table_.getRowHeight();
}

void GenericTableColumn_Trigger::drawCell(AM_Context& context, int, const AM_Rect& cell,
                                          const TableCellColours& colours) {
    TableCell::drawIcon(context, cell, colours.border, table_.getGraphic(graphicSlot_));
}

GenericTableColumn_FloatValueDisplay::GenericTableColumn_FloatValueDisplay(
    AM_View_AbstractTableControl& table, Names names,
    std::unique_ptr<DragFloatValueInteraction> interaction)
    : AbstractTableColumn(table, names, AM_TextAlignment::centre, std::move(interaction)) {}

DragFloatValueInteraction::Value GenericTableColumn_FloatValueDisplay::getValue(int row) const {
    // The cast relies on the constructor, which accepts no other kind of interaction.
    return static_cast<const DragFloatValueInteraction&>(getInteraction()).getValue(row);
}

void GenericTableColumn_FloatValueDisplay::drawCell(AM_Context& context, int row,
                                                    const AM_Rect& cell,
                                                    const TableCellColours& colours) {
    // The dash remains if the row has no value.
    ValueName figures("-");
    if (const DragFloatValueInteraction::Value shown = getValue(row); !shown.isEmpty)
        AM_STD::sprintf(figures.text, "%f", shown.value);
    table_.drawTextCell(context, figures.text, cell, colours, getHeaderAlignment());
}

// The fields are initialised in the order of their declaration, whatever the order here. Moving
// one in the class changes the order in which slots are added to the table.
GenericTableColumn_FloatValueSlider::GenericTableColumn_FloatValueSlider(
    AM_View_AbstractTableControl& table, Names names,
    std::unique_ptr<DragFloatValueInteraction> interaction)
    : GenericTableColumn_FloatValueDisplay(table, names, std::move(interaction)),
      unipolarGraphic_(table.addGraphicSlot("backGroundImageUni")),
      bipolarGraphic_(table.addGraphicSlot("backGroundImageBi")),
      neutralMarkerColour_(table.addColourSlot("SliderHandleNeutral")),
      markerColour_(table.addColourSlot("SliderHandle")),
      barColour_(table.addColourSlot("ValueMeter")) {}

AM_Properties GenericTableColumn_FloatValueSlider::getPropertyDescriptions() {
    return AbstractTableColumn::getPropertyDescriptions() +
           AM_Properties{{"valueBarHeightShrink", barShrink_, 0, 20, defaultBarShrink, 0.1f},
                         {"valueBarHeightYOffset", barOffset_, -10, 10, 0, 0.1f}};
}

void GenericTableColumn_FloatValueSlider::drawCell(AM_Context& context, int row,
                                                   const AM_Rect& cell,
                                                   const TableCellColours& colours) {
    const DragFloatValueInteraction::Value shown = getValue(row);
    if (shown.isEmpty) {
        GenericTableColumn_FloatValueDisplay::drawCell(context, row, cell, colours);
        return;
    }
    TableCell::drawFace(context, cell, colours, sliderLineWidth);
    // With a marker colour the lane loses 3.5 more at each end, so that the marker stays inside
    // the cell at both limits. A cell of 100 then has a lane of 92, otherwise one of 99.
    const float margin = table_.getColour(markerColour_) ? sliderMarkerReach : 0.0f;
    const AM_Rect lane = cell.inset(0.5f + margin, 0.5f);
    drawGraphicSlot(context,
                    table_.getGraphic(shown.minimum < 0.0f ? bipolarGraphic_ : unipolarGraphic_),
                    lane);
    drawValue(context, lane, shown);
}

void GenericTableColumn_FloatValueSlider::drawValue(
    AM_Context& context, const AM_Rect& lane, const DragFloatValueInteraction::Value& shown) const {
    const bool isBipolar = shown.minimum < 0.0f;
    // A negative minimum puts zero in the middle, and only the maximum sets the scale for both
    // sides. For -3 with a maximum of 12 the share is 0.375. Otherwise the share runs from the
    // minimum, so 45 in a range from 20 to 120 gives 0.25.
    const float share =
        isBipolar ? safeDivide(shown.value, shown.maximum) * 0.5f + 0.5f
                  : safeDivide(shown.value - shown.minimum, shown.maximum - shown.minimum);
    const float start = isBipolar ? lane.centre().x : lane.x;
    // Values outside the range stop at the lane's ends. In a lane from 10 with a width of 80, a
    // share of 0.375 ends at 40.
    const float end = lane.x + std::clamp(share, 0.0f, 1.0f) * lane.width;
    // A value below the middle ends left of the start, so the smaller edge is taken and the width
    // stays positive. From a middle of 50 to an end of 40, the bar starts at 40 and is 10 wide.
    const AM_Rect bar{std::min(start, end), lane.y + barOffset_, std::abs(end - start),
                      lane.height};
    // The shrink applies at the top and the bottom. A lane 20 high with a shrink of 5 leaves a bar
    // of 9.
    fillWithColour(context, table_.getColour(barColour_), bar.inset(0.0f, barShrink_ + 0.5f));

    // The comparison is exact, so a value that is merely close to the default gets the ordinary
    // marker colour.
    const AM_Colour* marker =
        table_.getColour(shown.value == shown.defaultValue ? neutralMarkerColour_ : markerColour_);
    // The ordinary marker colour is needed even for the neutral marker, because the lane was
    // narrowed only if that colour is set.
    if (!marker || !table_.getColour(markerColour_))
        return;
    // A triangle that hangs from the lane's top edge, with its tip at the bar's end halfway down.
    const vec2 corners[] = {{end - sliderMarkerReach, lane.y},
                            {end, lane.centre().y},
                            {end + sliderMarkerReach, lane.y}};
    context.setColourObject(marker);
    context.fillPolygon(corners);
}
