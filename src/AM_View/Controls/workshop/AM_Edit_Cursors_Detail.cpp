// One cursor: its graphic, its hotspot and its size.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/workshop/AM_Edit_Cursors.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_ResourceMenus.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/graphics/AM_ViewCursor.h"
#include "AM_View/manager/AM_ViewCursors.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace AM_Edit_Cursors {

namespace {

constexpr std::string_view detailColours[] = {
    "Background",          "Border",        "Text",         "Unset",
    "Graphics Background", "Hotspot Inner", "Hotspot Outer"};
constexpr float detailBoxSide = 96.0f;
constexpr float detailBoxMargin = 4.0f;
constexpr float outerSpotRadius = 5.0f;
constexpr float innerSpotRadius = 2.0f;
constexpr int largestCustomSide = 999;

vec2 naturalSizeOf(const AM_ViewCursor& cursor) {
    return {cursor.getGraphic()->getWidth(), cursor.getGraphic()->getHeight()};
}

vec2 sizeOf(const AM_ViewCursor& cursor) {
    return cursor.getSize().value_or(naturalSizeOf(cursor));
}

// Axis by axis.
vec2 rescaled(vec2 point, vec2 from, vec2 to) {
    return {safeDivide(point.x * to.x, from.x), safeDivide(point.y * to.y, from.y)};
}

std::array<int32_t, 2> toFieldValues(vec2 vector) {
    return {AM_PixelRect::truncate(vector.x), AM_PixelRect::truncate(vector.y)};
}

vec2 fromFieldValues(const std::array<int32_t, 2>& values) {
    return {static_cast<float>(values[0]), static_cast<float>(values[1])};
}

}  // namespace

AM_Rect fitToBox(vec2 size, const AM_Rect& box) {
    const float scale = std::min(safeDivide(box.width, size.x), safeDivide(box.height, size.y));
    const vec2 fitted{std::floor(size.x * scale), std::floor(size.y * scale)};
    return {box.x + std::floor((box.width - fitted.x) * 0.5f),
            box.y + std::floor((box.height - fitted.y) * 0.5f), fitted.x, fitted.y};
}

AM_ViewCursor* findCursor(const AM_ViewMan& viewMan, std::string_view name) {
    const std::vector<AM_ViewCursor*> cursors = viewMan.cursors().getCursors();
    const auto found = std::ranges::find(cursors, name, &AM_ViewCursor::getName);
    return found == cursors.end() ? nullptr : *found;
}

const AM_ControlType DetailView::type =
    AM_ControlType::of<DetailView>("CursorsDetailView", {24, 24});

DetailView::DetailView(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.colours = detailColours});
}

// ---- The cursor ----

AM_ViewCursor* DetailView::getPictured() const {
    AM_ViewCursor* cursor = findCursor(viewMan(), name_);
    return cursor && cursor->getGraphic() ? cursor : nullptr;
}

void DetailView::setCursor(std::string name) {
    name_ = std::move(name);
    if (const AM_ViewCursor* cursor = getPictured())
        relativeHotspot_ = rescaled(cursor->getHotspot(), sizeOf(*cursor), {1.0f, 1.0f});
    updateFields();
}

void DetailView::replaceCursor(AM_Graphic* graphic, vec2 hotspot, std::optional<vec2> size) {
    if (graphic) {
        const vec2 limit = size.value_or(vec2{graphic->getWidth(), graphic->getHeight()});
        hotspot = {std::max(1.0f, std::min(hotspot.x, limit.x)),
                   std::max(1.0f, std::min(hotspot.y, limit.y))};
    }
    viewMan().cursors().replaceCursor(
        std::make_unique<AM_ViewCursor>(name_, graphic, hotspot, size));
    if (AM_ViewControl* list = viewMan().tree().findControl("editCursorListView"))
        list->invalidate();
}

void DetailView::setCursorGraphic(AM_Graphic* graphic) {
    const AM_ViewCursor* cursor = findCursor(viewMan(), name_);
    if (name_.empty() || (cursor && cursor->isSystemCursor()))
        return;
    if (graphic)
        graphic->acquire();
    replaceCursor(graphic, cursor ? cursor->getHotspot() : vec2{},
                  cursor ? cursor->getSize() : std::nullopt);
    setCursor(name_);
}

void DetailView::setHotspot(vec2 hotspot) {
    if (const AM_ViewCursor* cursor = getPictured())
        replaceCursor(cursor->getGraphic(), hotspot, cursor->getSize());
    setCursor(name_);
}

void DetailView::setCustomSize(vec2 size) {
    if (const AM_ViewCursor* cursor = getPictured(); cursor && size != sizeOf(*cursor)) {
        const vec2 natural = naturalSizeOf(*cursor);
        if (scalesProportionally_ && size.x == sizeOf(*cursor).x)
            size.x = safeDivide(size.y * natural.x, natural.y);
        else if (scalesProportionally_)
            size.y = safeDivide(size.x * natural.y, natural.x);
        const vec2 hotspot = rescaled(relativeHotspot_, {1.0f, 1.0f}, size);
        replaceCursor(cursor->getGraphic(), {std::round(hotspot.x), std::round(hotspot.y)},
                      size == natural ? std::nullopt : std::optional(size));
    }
    updateFields();
}

// ---- Labels and fields ----

void DetailView::updateFields() {
    const AM_ViewCursor* cursor = getPictured();
    hotspotField_ = toFieldValues(cursor ? cursor->getHotspot() : vec2{});
    sizeField_ = toFieldValues(cursor ? sizeOf(*cursor) : vec2{});
    const auto bind = [&](std::string_view name, int32_t& value, int minimum, int maximum) {
        if (auto* field = viewMan().tree().findControl<iIntegerField>(name))
            field->bindInteger(this, {}, value, {}, minimum, maximum);
    };
    bind("editCursorHotspotX", hotspotField_[0], 0, std::max(sizeField_[0], 2));
    bind("editCursorHotspotY", hotspotField_[1], 0, std::max(sizeField_[1], 2));
    bind("editCursorCustomWidth", sizeField_[0], 1, largestCustomSide);
    bind("editCursorCustomHeight", sizeField_[1], 1, largestCustomSide);

    const auto label = [&](std::string_view name, std::string_view text) {
        if (AM_ViewControl* control = viewMan().tree().findControl(name))
            control->setLabelText(text);
    };
    const auto [width, height] = toFieldValues(cursor ? naturalSizeOf(*cursor) : vec2{});
    label("editCursorNameContent", name_);
    label(
        "editCursorGfxContent",
        cursor ? AM_STD::toText("%s (%d,%d)", cursor->getGraphic()->getName(), width, height) : "");
    invalidate();
}

void DetailView::receiveMessage(AM_Object* sender, AM_Message message) {
    const auto* field = message.as<AM_Message_EditFieldChanged>();
    const auto isEdited = [field](const std::array<int32_t, 2>& pair) {
        return field && (field->target == &pair[0] || field->target == &pair[1]);
    };
    if (message.is<AM_Message_EditorToolsShown>())
        updateFields();
    else if (isEdited(hotspotField_))
        setHotspot(fromFieldValues(hotspotField_));
    else if (isEdited(sizeField_))
        setCustomSize(fromFieldValues(sizeField_));
    AM_ViewControl::receiveMessage(sender, message);
}

// ---- The mouse ----

AM_Rect DetailView::getBox() const {
    return {getBounds().x + detailBoxMargin, getBounds().y + detailBoxMargin, detailBoxSide,
            detailBoxSide};
}

bool DetailView::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        showContextMenu(point, modifiers);
        return false;
    }
    if (!getBox().contains(point))
        return false;
    mouseDrag(point);
    return true;
}

void DetailView::mouseDrag(vec2 point) {
    if (const AM_ViewCursor* cursor = getPictured()) {
        const AM_Rect image = fitToBox(sizeOf(*cursor), getBox());
        setHotspot(rescaled(point - image.position(), image.size(), sizeOf(*cursor)));
    }
}

void DetailView::addGraphicChooser(AM_Menu::Menu& menu, bool enabled) {
    const AM_ViewCursor* cursor = getPictured();
    const auto choose = [self = AM_ControlRef(this)](AM_Graphic* graphic) {
        if (self)
            self->setCursorGraphic(graphic);
    };
    menu.addSeparator();
    buildGraphicMenu(menu, viewMan(), choose, cursor ? cursor->getGraphic() : nullptr,
                     enabled && !name_.empty());
}

void DetailView::showContextMenu(vec2 point, unsigned modifiers) {
    const bool hasCursor = findCursor(viewMan(), name_) != nullptr;
    AM_Menu::Menu menu;
    for (const auto& [text, member] : {std::pair{"Show Hotspot", &showsHotspot_},
                                       {"Scale Proportional", &scalesProportionally_}}) {
        const auto flip = [this, flag = member] {
            *flag = !*flag;
            invalidate();
        };
        menu.addAction(text, whileAlive(*this, flip)).setChecked(*member).setEnabled(hasCursor);
    }
    const auto resetSize = [this] {
        if (const AM_ViewCursor* cursor = getPictured())
            setCustomSize(naturalSizeOf(*cursor));
    };
    menu.addAction("Reset Size", whileAlive(*this, resetSize)).setEnabled(getPictured() != nullptr);
    addGraphicChooser(menu, true);
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void DetailView::draw(AM_Context& context) {
    const AM_ClipScope clip(context, getBounds());
    drawPlainFace(context, *this);
    const AM_Rect box = getBox();
    const AM_ViewCursor* cursor = getPictured();
    const AM_Rect image = cursor ? fitToBox(sizeOf(*cursor), box) : box;
    fillWithColour(context, getColour(groundColour), image);
    frameWithColour(context, getColour(borderColour), box);
    if (!cursor) {
        if (useColour(context, unsetColour)) {
            context.frameRect(box, 1.0f);
            context.drawLine(box.position(), box.position() + box.size(), 1.0f);
            context.drawLine({box.x, box.bottom()}, {box.right(), box.y}, 1.0f);
        }
        return;
    }
    cursor->getGraphic()->drawScaled(context, image);
    const vec2 spot =
        image.position() + rescaled(cursor->getHotspot(), sizeOf(*cursor), image.size());
    if (showsHotspot_ && useColour(context, outerSpotColour))
        context.fillCircle(spot, outerSpotRadius);
    if (showsHotspot_ && useColour(context, innerSpotColour))
        context.fillCircle(spot, innerSpotRadius);
}

}  // namespace AM_Edit_Cursors
