// The grid's boxes, pins and patch lines.
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/grid/AM_View_Grid.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_MultiFrameGraphic.h"

namespace {

// Paints the grid in layers: background, outer pins, boxes, the frame of the target cell, patch
// lines and finally the module being dragged, which therefore lies on top. The look of a box comes
// from fixed tables of slots, chosen by whether the cell is vacant, on, off or selected, and a
// graphic goes before a fill with a frame. Lines are traced backwards, from an input to the output
// that findSource reports for it. The helpers are const and work from structure_, press_ and the
// selection, so a change to these shows with the next drawing.
constexpr int noGridSlot = -1;
constexpr float gridBorderWidth = 0.8f;
constexpr float liftedGrowth = 2.0f;  // on every side
constexpr float nameInset = 2.0f;
constexpr int sideChainPins = 3;  // of which the side chain takes the left or the right one

// A strip holds one picture for each module, called like it.
AM_Graphic* findVariant(AM_Graphic* graphic, std::string_view module) {
    // A graphic that is no strip serves every module. An empty slot ends here too, as the cast of
    // a null pointer gives null, and null is returned.
    if (!dynamic_cast<AM_MultiFrameGraphic*>(graphic))
        return graphic;
    for (AM_Graphic& variant : graphic->children<AM_Graphic>()) {
        const std::string_view name = variant.getName();
        // Cuts at the last dot, so a picture called "Delay1.png" fits the module "Delay1". Without
        // a dot rfind gives npos, and substr keeps the whole name.
        if (name.substr(0, name.rfind('.')) == module)
            return &variant;
    }
    // Null makes drawBox try the next slot, and after that the colours.
    return nullptr;
}

// For a module in column 1, a source in column 3 gives pin 2, on the right; a source in column 0
// or 1 gives pin 0. The middle pin is never returned.
int sideChainPin(AM_Grid::Position module, AM_Grid::Source source) {
    return module.column < source.cell.column ? sideChainPins - 1 : 0;
}

}  // namespace

// Slots: the first graphic that there is, else the first fill that there is, and a frame.
struct AM_View_Grid::BoxLook {
    int graphics[2];
    int fills[2];
    int frame;
};

void AM_View_Grid::draw(AM_Context& context) {
    const AM_ClipScope clip(context, getBounds());
    fillWithColour(context, getColour(backgroundColour), getBounds());
    frameWithColour(context, getColour(borderColour), getBounds().inset(0.5f), gridBorderWidth);
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());

    const AM_Grid::Geometry geometry = getGeometry();
    for (int lane = 0; lane < geometry.columns; ++lane) {
        // Row -1 lies above the first row, so the bottom side of its cells is where the signal
        // enters the grid.
        if (isEffect_)
            drawGraphicSlot(context, getGraphic(outputPinGraphic),
                            geometry.getPinRect({-1, lane}, Side::bottom));
        // The row after the last stands for the grid's output, of which only the top side is
        // shown.
        drawGraphicSlot(context, getGraphic(inputPinGraphic),
                        geometry.getPinRect({geometry.rows, lane}, Side::top));
    }
    // Without a structure parameter the control shows its background and the outer pins, but no
    // modules.
    if (!getParamInfo(structurePort))
        return;
    useFont(context);
    // Counts through the cells row by row: with 4 columns, cell 6 is row 1, column 2.
    for (int cell = 0; cell < geometry.rows * geometry.columns; ++cell)
        drawCell(context, {cell / geometry.columns, cell % geometry.columns});
    if (const std::optional<Position> target = press_ ? press_->hover : installTarget_)
        frameWithColour(context, getColour(shadeColour), geometry.getBox(*target),
                        targetFrameSize_);
    // Goes one row further than the boxes, so that lines can also reach the output pins below the
    // last row. It runs after all boxes, or later boxes would cover the lines.
    for (int cell = 0; cell < (geometry.rows + 1) * geometry.columns; ++cell)
        drawLinesInto(context, {cell / geometry.columns, cell % geometry.columns});
    if (press_)
        drawLiftedModule(context, *press_);
}

// ---- Boxes ----

// In a single lane the boxes stand as they will once the dragged one is let go.
AM_View_Grid::Position AM_View_Grid::getShownPlace(Position position) const {
    // With several lanes nothing moves up during a drag; the target cell is just framed.
    if (!press_ || !press_->hover || AM_Grid::countColumns(structure_) > 1)
        return position;
    const int from = press_->cell.row;
    const int to = press_->hover->row;
    // Dragging row 1 to row 3 shows row 1 at 3 and rows 2 and 3 at 1 and 2; dragging 3 to 1 shows
    // rows 1 and 2 at 2 and 3. Rows outside that range stay.
    if (position.row == from)
        position.row = to;
    else if (position.row >= std::min(from, to) && position.row <= std::max(from, to))
        position.row += from < to ? -1 : 1;
    return position;
}

void AM_View_Grid::drawCell(AM_Context& context, Position position) const {
    const AM_Rect box = getGeometry().getBox(getShownPlace(position));
    // The structure can have more cells than the control has room for; a box that would begin
    // beyond the right or lower edge is left out, along with its pins.
    if (box.x >= getBounds().right() || box.y >= getBounds().bottom())
        return;
    const GridCell cell = AM_Grid::getCell(structure_, position);
    // The dragged module is painted by drawLiftedModule, so its cell shows only an empty box
    // without pins.
    const bool isLifted = press_ && press_->cell == position;
    drawBox(context, cell, box, isLifted ? BoxMode::vacant : BoxMode::normal);
    if (!isLifted && AM_Grid::isActive(cell))
        drawPins(context, position);
}

void AM_View_Grid::drawLiftedModule(AM_Context& context, const Press& press) const {
    // Keeps the grabbed spot under the pointer: with the pointer at (100, 80) and an offset of
    // (12, 5), the corner is at (88, 75).
    const vec2 corner = press.pointer - press.grabOffset;
    const vec2 size = getGeometry().measures.box;
    const AM_Rect& bounds = getBounds();
    // A negative inset enlarges: a box of 60 by 20 becomes 64 by 24 around the same centre.
    AM_Rect box = AM_Rect{corner.x, corner.y, size.x, size.y}.inset(-liftedGrowth);
    // The left limit is applied last, so a box wider than the control starts at its left edge
    // rather than outside it. The next line does the same for the top.
    box.x = std::max(std::min(box.x, bounds.right() - box.width), bounds.x);
    box.y = std::max(std::min(box.y, bounds.bottom() - box.height), bounds.y);
    drawBox(context, AM_Grid::getCell(structure_, press.cell), box, BoxMode::lifted);
}

// The returned reference points into static tables and so outlives the call.
const AM_View_Grid::BoxLook& AM_View_Grid::getBoxLook(const GridCell& cell, BoxMode mode) const {
    constexpr int none = noGridSlot;
    struct Looks {
        BoxLook plain;
        BoxLook selected;
    };
    // A selected module without a graphic or colour of its own for that state falls back to the
    // plain one.
    static constexpr Looks on{
        {{moduleGraphic, none}, {moduleColour, none}, moduleBorderColour},
        {{selectedGraphic, moduleGraphic}, {selectedColour, moduleColour}, none}};
    // Selected or not, the fill is the same here, so without graphics only the frame tells the two
    // apart.
    static constexpr Looks off{
        {{offGraphic, none}, {offModuleColour, none}, moduleColour},
        {{offSelectedGraphic, offGraphic}, {offModuleColour, none}, shadeColour}};
    static constexpr Looks vacant{
        {{emptyGraphic, none}, {backgroundColour, none}, moduleBorderColour},
        {{emptySelectedGraphic, none}, {backgroundColour, none}, none}};

    // A dragged module gets the box of a selected active one, even if it is off or bypassed.
    if (mode == BoxMode::lifted)
        return on.selected;
    // A hidden module still occupies its cell, but the cell must look empty, and unselected even
    // if its name is in the selection.
    if (mode == BoxMode::vacant || cell.has(AM_Grid_Hidden))
        return vacant.plain;
    const bool isHeard = AM_Grid::isActive(cell) && !isBypassed();
    // A free cell is sorted out first, as it is neither on nor off. The selection is then looked
    // up by name.
    const Looks& looks = cell.isFree() ? vacant : isHeard ? on : off;
    return isSelected(cell.getName()) ? looks.selected : looks.plain;
}

void AM_View_Grid::drawBox(AM_Context& context, const GridCell& cell, const AM_Rect& box,
                           BoxMode mode) const {
    const BoxLook& look = getBoxLook(cell, mode);
    const std::string_view name = cell.getName();
    AM_Graphic* graphic = findVariant(getGraphic(look.graphics[0]), name);
    // The second slot is tried when the first is empty or its strip has no picture for this
    // module, so a skin may supply selected pictures for some modules only.
    if (!graphic)
        graphic = findVariant(getGraphic(look.graphics[1]), name);
    drawGraphicSlot(context, graphic, box);
    // Fill and frame replace the graphic; they are not added to it.
    if (!graphic) {
        fillWithColour(context, firstColourOf(*this, {look.fills[0], look.fills[1]}), box);
        frameWithColour(context, getColour(look.frame), box);
    }
    // The cell of a dragged module still holds its name, so the mode has to stop it here, or the
    // name would appear in the hole as well as in the lifted box.
    if (mode == BoxMode::vacant || !AM_Grid::isPlaced(cell))
        return;
    drawName(context, cell, box.translated({0.0f, -1.0f}));
    drawGroupMark(context, name, box);
}

void AM_View_Grid::drawName(AM_Context& context, const GridCell& cell, const AM_Rect& box) const {
    std::string_view name = cell.getName();
    const bool isOn = AM_Grid::isActive(cell) && !isBypassed();
    const bool selected = isSelected(name);
    // Off goes before selected: a selected module that is off or bypassed keeps the off colour.
    const int stateColour = !isOn ? offTextColour : selected ? selectedTextColour : textColour;
    // textColour stands in for a state colour that the skin leaves out; without either, neither
    // name nor number is drawn.
    const AM_Colour* colour = firstColourOf(*this, {stateColour, textColour});
    if (!colour)
        return;

    const bool showsNumber = numberFontSize_ > 1.0f;
    std::string_view number = "1";
    // Splits "Delay2" into "Delay" and "2", while "Delay" is shown with the number 1. Only a final
    // 1 to 4 is split off. A cell marked AM_Grid_NumberedName loses the digit from its name even
    // when numbers are not drawn.
    if ((showsNumber || cell.has(AM_Grid_NumberedName)) && name.back() >= '1' &&
        name.back() <= '4') {
        number = name.substr(name.size() - 1);
        name.remove_suffix(1);
    }
    AM_Rect area = box.inset(nameInset);
    // Leaves the right end to the number: a box 60 wide is 56 after the inset, and with a number
    // width of 10 the name gets 46.
    area.width -= numberWidth_;
    context.setColourObject(colour);
    context.setFontSize(textFontSize_ > 1.0f ? textFontSize_ : getFontSize());
    context.drawText(name, area, textAlignment_, true);
    if (!showsNumber)
        return;
    if (isOn)
        useColour(context, selected ? selectedNumberColour : numberColour);
    context.setFontSize(numberFontSize_);
    context.drawText(number, {box.right() - numberWidth_, box.y, numberWidth_, box.height},
                     AM_TextAlignment::centre, true);
}

void AM_View_Grid::drawGroupMark(AM_Context& context, std::string_view name,
                                 const AM_Rect& box) const {
    if (!highlightedGroup_ || !groups_)
        return;
    const int id = *highlightedGroup_;
    // The id is used as an index without a check, so it must belong to a group that is still in
    // the list.
    if (std::ranges::count(groups_->getGroups()[static_cast<std::size_t>(id)].elements, name) == 0)
        return;
    // Groups share their fallback colours with the lanes: group 2 without a graphic is framed in
    // the colour of column 2.
    if (AM_Graphic* mark = getGraphic(groupGraphics + id))
        drawGraphicSlot(context, mark, box);
    else
        frameWithColour(context, getColour(laneColours + id), box, targetFrameSize_);
}

// ---- Pins and lines ----

std::optional<AM_Grid::Source> AM_View_Grid::findSource(Position target, int input) const {
    const int lane = AM_Grid::getInputSource(AM_Grid::getCell(structure_, target), input);
    // An input may name a lane that the structure does not have at its present width; it then has
    // no source, and no line is drawn.
    if (lane >= AM_Grid::countColumns(structure_))
        return std::nullopt;
    return AM_Grid::findSource(structure_, target, lane, isEffect_);
}

void AM_View_Grid::drawPins(AM_Context& context, Position position) const {
    const GridCell cell = AM_Grid::getCell(structure_, position);
    const auto drawPin = [&](Side side, int pin, int numPins) {
        drawGraphicSlot(context, getGraphic(side == Side::top ? inputPinGraphic : outputPinGraphic),
                        getGeometry().getPinRect(position, side, pin, numPins));
    };
    for (int input = 0; input < AM_Grid::getNumInputs(cell); ++input)
        drawPin(Side::top, input, AM_Grid::getNumInputs(cell));
    // The side of this pin depends on where the source lies, so without a source there is no pin
    // either.
    if (const auto source = findSource(position, AM_Grid::secondInput);
        source && cell.has(AM_Grid_SideChain))
        drawPin(Side::top, sideChainPin(position, *source), sideChainPins);
    for (int output = 0; output < AM_Grid::getNumOutputs(cell); ++output)
        drawPin(Side::bottom, output, AM_Grid::getNumOutputs(cell));
}

void AM_View_Grid::drawLinesInto(AM_Context& context, Position target) const {
    constexpr float nearSwing = 2.0f;  // in heights of a box
    constexpr float farSwing = 5.0f;
    const GridCell cell = AM_Grid::getCell(structure_, target);
    // Nothing is drawn into an inactive cell; lines that pass it are drawn with the cell they end
    // in.
    if (!AM_Grid::isActive(cell))
        return;
    const AM_Grid::Geometry geometry = getGeometry();
    const int numInputs = AM_Grid::getNumInputs(cell);
    for (int input = 0; input < numInputs; ++input) {
        const std::optional<AM_Grid::Source> source = findSource(target, input);
        if (!source)
            continue;
        const vec2 pin = geometry.pinPosition(target, Side::top, input, numInputs);
        const int lanesApart = std::abs(target.column - source->cell.column);
        const int numOutputs = AM_Grid::getNumOutputs(AM_Grid::getCell(structure_, source->cell));
        // A straight line is kept for one input and one output in the same column. Several pins on
        // either side, or different columns, need a curve.
        if (lanesApart > 0 || numInputs > 1 || numOutputs > 1) {
            // Directly below its source, a module needs only a slight bend; one that is further
            // down gets a wider one.
            const bool isNear = lanesApart == 0 && target.row - source->cell.row == 1;
            // The swing grows with the distance: 2 box heights for a neighbour in the same lane, 5
            // for a more distant one there, and 5 + 2 * 2 = 9 for two lanes apart.
            drawCurve(context, pin, *source,
                      isNear ? nearSwing : farSwing + nearSwing * static_cast<float>(lanesApart));
        } else if (useColour(context, laneColours + target.column) ||
                   useColour(context, lineColour)) {
            context.drawLine(pin, geometry.pinPosition(source->cell, Side::bottom), 1.0f);
        }
    }
    // The side chain is not among the inputs counted above, so it needs its own line, with the
    // same pin choice as in drawPins so that both meet.
    if (const auto source = findSource(target, AM_Grid::secondInput);
        source && cell.has(AM_Grid_SideChain)) {
        const int pin = sideChainPin(target, *source);
        drawCurve(context, geometry.pinPosition(target, Side::top, pin, sideChainPins), *source,
                  farSwing);
    }
}

// Leaves its input upwards and reaches the output from below: a Catmull-Rom curve in y.
void AM_View_Grid::drawCurve(AM_Context& context, vec2 from, AM_Grid::Source source,
                             float swing) const {
    constexpr int mostSegments = 512;
    const int numOutputs = AM_Grid::getNumOutputs(AM_Grid::getCell(structure_, source.cell));
    // A module with several outputs is coloured by the output used, any other by the column it
    // stands in.
    const int lane = numOutputs > 1 ? source.output : source.cell.column;
    const AM_Colour* colour =
        firstColourOf(*this, {sideChainColour, laneColours + lane, lineColour});
    const AM_Grid::Geometry geometry = getGeometry();
    const vec2 span =
        geometry.pinPosition(source.cell, Side::bottom, source.output, numOutputs) - from;
    // One segment for every two units: a distance of 90 gives 45, and from 1024 on the limit
    // holds.
    const int segments = std::min(AM_PixelRect::truncate(span.length() * 0.5f), mostSegments);
    // Ends closer than 2 units give no segment; leaving here also avoids a division by zero below.
    if (!colour || segments < 1)
        return;
    const float k = swing * geometry.measures.box.y;
    AM_Path& path = context.getPointBuffer();
    for (int point = 0; point <= segments; ++point) {
        const float t = static_cast<float>(point) / static_cast<float>(segments);
        // Both coordinates start at 0 and reach the span at t = 1, and x eases in and out. The
        // slope of y is (span.y - k) / 2 at both ends: with a span of 40 and k = 100 it is -30, so
        // the curve sets out upwards although the output lies lower. A larger k makes the bulge
        // larger.
        path.push_back(from + vec2{span.x * t * t * (3.0f - 2.0f * t),
                                   t * (0.5f * (span.y - k) + (span.y + k) * t * (1.5f - t))});
    }
    context.drawPolylineWithColour(path, 1.0f, false, colour);
}
