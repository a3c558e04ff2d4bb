/*
 * Derives the places of boxes and pins from the measures, the bounds and the number of rows and
 * columns. getBox() is the base: pin positions and rectangles follow from it, and cellAt() goes
 * the other way from a point to a cell. fitted() and withAllRows() give adjusted copies and leave
 * the geometry itself unchanged.
 */
#include "AM_View/Controls/grid/AM_GridGeometry.h"

namespace AM_Grid {

vec2 Geometry::pitch() const {
    return measures.box + measures.gap + vec2{0.0f, 2.0f * measures.pin.y};
}

AM_Rect Geometry::getBox(Position cell) const {
    AM_Rect box{
        bounds.x + measures.margin.x + pitch().x * static_cast<float>(cell.column),
        bounds.y + measures.margin.y + measures.pin.y + pitch().y * static_cast<float>(cell.row),
        measures.box.x, measures.box.y};
    if (cell.row < 0)
        box.y = bounds.y - box.height;
    else if (cell.row >= rows)
        box.y = bounds.bottom();
    return box;
}

vec2 Geometry::pinPosition(Position cell, Side side, int pin, int numPins) const {
    const AM_Rect box = getBox(cell);
    // Centres the pins on the box: four of them lie at -1.5, -0.5, 0.5 and 1.5 pin distances.
    const float fromMiddle = static_cast<float>(pin) - 0.5f * static_cast<float>(numPins - 1);
    return {box.centre().x + fromMiddle * measures.pinDistance,
            side == Side::top ? box.y - measures.pin.y : box.bottom() + measures.pin.y};
}

AM_Rect Geometry::getPinRect(Position cell, Side side, int pin, int numPins) const {
    const vec2 end = pinPosition(cell, side, pin, numPins);
    return {end.x - measures.pin.x * 0.5f, side == Side::top ? end.y : end.y - measures.pin.y,
            measures.pin.x, measures.pin.y};
}

Position Geometry::cellAt(vec2 point) const {
    // Half a gap is added so that the space between two boxes is shared evenly by both.
    const vec2 local = point - bounds.position() - measures.margin + measures.gap * 0.5f;
    return {std::clamp(AM_PixelRect::truncate(local.y / pitch().y), 0, rows - 1),
            std::clamp(AM_PixelRect::truncate(local.x / pitch().x), 0, columns - 1)};
}

Measures Geometry::fitted() const {
    constexpr float pinsPerBox = 4.0f;
    constexpr vec2 fittedMargin{4.0f, 4.0f};
    const vec2 room = bounds.size() - measures.margin * 2.0f;
    Measures result = measures;
    result.box = vec2{room.x / static_cast<float>(columns), room.y / static_cast<float>(rows)} -
                 measures.gap;
    result.pinDistance = result.box.x / pinsPerBox;
    result.margin = fittedMargin;
    return result;
}

Geometry Geometry::withAllRows() const {
    Geometry result = *this;
    if (getBox({rows - 1, 0}).y < bounds.bottom())
        return result;
    // The full height of all rows, without a gap behind the last. All vertical measures shrink by
    // the same factor, so a height of 400 in bounds of 200 halves them.
    const float height =
        2.0f * measures.margin.y + pitch().y * static_cast<float>(rows) - measures.gap.y;
    for (vec2* measure : {&result.measures.box, &result.measures.pin, &result.measures.gap,
                          &result.measures.margin})
        measure->y *= bounds.height / height;
    return result;
}

}  // namespace AM_Grid
