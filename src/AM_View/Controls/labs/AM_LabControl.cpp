// Pictures, lists of graphics and strips of cells for the labs.
#include "AM_View/Controls/labs/AM_LabControl.h"

#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"

// Handles the broadcast that publishEdit sends, so an edit made in one lab control repaints the
// others that receive it. The base class gets the message in either case.
void AM_LabControl::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_GraphicChanged>())
        invalidate();
    else if (message.is<AM_Message_ViewInitialized>())
        dropFormerGraphics();
    AM_ViewControl::receiveMessage(sender, message);
}

AM_Context* AM_LabControl::beginPicture(const AM_Context& model) {
    // When cover returns false, begin isn't run and the caller gets null, so test the result
    // before drawing.
    return picture_.cover(viewMan(), getBounds()) ? &picture_.begin(model, false) : nullptr;
}

void AM_LabControl::publishEdit(AM_Graphic& graphic) {
    graphic.invalidate();
    sendMessage(AM_TYPE_ViewControl | AM_TYPE_ViewGraphic, AM_Message_GraphicChanged{graphic});
    invalidate();
}

std::vector<AM_Graphic*> AM_LabControl::listGraphics(GraphicTest test) const {
    std::vector<AM_Graphic*> graphics;
    for (AM_Graphic& graphic : AM_Siblings<AM_Graphic>(viewMan().resources().getGraphicsRoot())) {
        if (graphic.isFlag20Set() && test(graphic) && viewMan().resources().isFound(graphic))
            graphics.push_back(&graphic);
    }
    // The sort is stable: graphics that compare equal keep their order among the siblings, so
    // stepping through them doesn't jump about.
    std::ranges::stable_sort(graphics, AM_Menu::comesBefore, &AM_Graphic::getName);
    return graphics;
}

AM_Graphic* AM_LabControl::stepGraphic(const AM_Graphic* current, bool forwards,
                                       GraphicTest test) const {
    std::vector<AM_Graphic*> graphics = listGraphics(test);
    if (graphics.empty())
        return nullptr;
    if (!forwards)
        std::ranges::reverse(graphics);
    // A current graphic that is null or not listed gives end, a difference of 0, and so the front.
    // With A, B, C, going forwards from C leaves a difference of 1 and wraps to A; backwards the
    // list is C, B, A, so A wraps to C.
    const auto place = std::ranges::find(graphics, current);
    return graphics.end() - place > 1 ? place[1] : graphics.front();
}

AM_Rect AM_LabControl::getCell(const AM_Rect& strip, int index, int count) {
    // A strip 200 wide with 5 cells gives cells of 40; index 2 starts 80 from the left edge.
    const float width = strip.width / static_cast<float>(count);
    return {strip.x + width * static_cast<float>(index), strip.y, width, strip.height};
}

std::optional<int> AM_LabControl::findCell(const AM_Rect& strip, int count, vec2 point) {
    // A count of 0 skips the loop, so getCell never divides by zero and the caller gets no cell.
    for (int index = 0; index < count; ++index) {
        if (getCell(strip, index, count).contains(point))
            return index;
    }
    return std::nullopt;
}

std::string AM_LabControl::describeValue(const AM_View_Property& row, std::string_view yes,
                                         std::string_view no) {
    return row.kind == AM_View_Property::Kind::yesNo ? std::string(row.getNumber() != 0 ? yes : no)
                                                     : row.toText();
}
