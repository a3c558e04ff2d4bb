// The list of cursors.
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/workshop/AM_Edit_Cursors.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/graphics/AM_ViewCursor.h"
#include "AM_View/manager/AM_CursorProtocol.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewCursors.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTree.h"

#include <fmt/format.h>

namespace AM_Edit_Cursors {

namespace {

constexpr std::string_view cursorListColours[] = {
    "Background normal", "Background selected", "Border normal",        "Border selected",
    "Text normal",       "Text selected",       "Unset normal",         "Unset selected",
    "Gfx Bkg normal",    "Gfx Bkg selected",    "Scrollbar Background", "Scrollbar Knob"};
constexpr float cursorRowTextSize = 11.0f;
constexpr float hotspotColumnWidth = 76.0f;

DetailView* findDetailView(const AM_ViewMan& viewMan) {
    return viewMan.tree().findControl<DetailView>("editCursorDetailView");
}

}  // namespace

const AM_ControlType ListView::type = AM_ControlType::of<ListView>("CursorsListView", {24, 24});

ListView::ListView(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.colours = cursorListColours});
    bar_.layOut(bounds);
}

void ListView::rebuildNames() {
    std::set<std::string> names;
    if (showsDefined_) {
        for (const AM_ViewCursor* cursor : viewMan().cursors().getCursors())
            names.insert(cursor->getName());
    } else {
        names = collectCursorNames(viewMan().tree().getRootControl());
    }
    if (!names.contains(selectedName_))
        selectedName_.clear();
    names_.assign(names.begin(), names.end());
    bar_.setContentLength(static_cast<float>(names_.size()) * getRowHeight());
    invalidate();
}

void ListView::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_ControlCreated>())
        rebuildNames();
    AM_ViewControl::receiveMessage(sender, message);
}

void ListView::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    const bool wasVisible = isVisible();
    AM_ViewControl::setVisibleForLayer(visible, layers, asked);
    if (isVisible() && !wasVisible)
        rebuildNames();
}

// ---- The mouse ----

bool ListView::mouseDown(vec2 point, unsigned modifiers) {
    invalidate();
    if (bar_.getStrip().contains(point)) {
        bar_.mouseDown(point);
        return bar_.isDragging();
    }
    const int row =
        AM_PixelRect::truncate((point.y - getBounds().y + bar_.getPosition()) / getRowHeight());
    const bool isOnRow = row >= 0 && row < std::ssize(names_);
    if (isOnRow) {
        selectedName_ = names_[static_cast<std::size_t>(row)];
        if (DetailView* detail = findDetailView(viewMan()))
            detail->setCursor(selectedName_);
    }
    if (modifiers & AM_Modifier::secondary)
        showContextMenu(point, modifiers, isOnRow);
    return false;
}

void ListView::mouseDrag(vec2 point) {
    if (bar_.mouseDrag(point))
        invalidate();
}

void ListView::mouseWheel(int step, unsigned) {
    if (bar_.mouseWheel(static_cast<float>(step) * getRowHeight(), viewMan().clock().getTime()))
        invalidate();
}

void ListView::showContextMenu(vec2 point, unsigned modifiers, bool isOnRow) {
    AM_Menu::Menu menu;
    for (const auto& [text, member] :
         {std::pair{"Large Icons", &hasLargeIcons_}, {"Show Defined", &showsDefined_}}) {
        const auto flip = [this, flag = member] {
            *flag = !*flag;
            rebuildNames();
        };
        menu.addAction(text, whileAlive(*this, flip)).setChecked(*member);
    }
    if (DetailView* detail = findDetailView(viewMan()))
        detail->addGraphicChooser(menu, isOnRow);
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

// ---- Painting ----

void ListView::draw(AM_Context& context) {
    const AM_Rect& area = bar_.getViewRect();
    fillWithColour(context, getColour(barColour), bar_.getStrip());
    bar_.draw(context, nullptr, nullptr, getColour(knobColour));

    const AM_ClipScope clip(context, area);
    fillWithColour(context, getColour(backgroundColour), area);
    AM_Rect row{area.x, area.y - bar_.getPosition(), area.width, getRowHeight()};
    for (const std::string& name : names_) {
        if (row.overlaps(context.getClipRect()))
            drawRow(context, name, row);
        row.y += row.height;
    }
    frameWithColour(context, getColour(borderColour), area.inset(0.5f));
}

void ListView::drawRow(AM_Context& context, const std::string& name, const AM_Rect& row) const {
    const int selected = name == selectedName_ ? 1 : 0;
    if (selected) {
        fillWithColour(context, getColour(backgroundColour + selected), row);
        frameWithColour(context, getColour(borderColour + selected), row.inset(0.5f));
    }
    const AM_ViewCursor* cursor = findCursor(viewMan(), name);
    AM_Graphic* graphic = cursor ? cursor->getGraphic() : nullptr;
    const AM_Rect icon = AM_Rect{row.x, row.y, row.height, row.height}.inset(2.0f);
    fillWithColour(context, getColour((graphic ? groundColour : unsetColour) + selected), icon);
    if (graphic)
        graphic->drawScaled(context, fitToBox({graphic->getWidth(), graphic->getHeight()}, icon));

    if (!useColour(context, textColour + selected))
        return;
    const AM_Rect spot{row.right() - hotspotColumnWidth, row.y - 1.0f, hotspotColumnWidth,
                       row.height};
    context.setFont(nullptr);
    context.setFontSize(cursorRowTextSize);
    context.drawText(name, AM_Rect::fromEdges(icon.right() + 4.0f, spot.y, spot.x, spot.bottom()),
                     AM_TextAlignment::left, true);
    if (cursor) {
        char text[32];
        const auto written = fmt::format_to_n(text, sizeof text, "x:{:03} y:{:03}",
                                              roundToInt(cursor->getHotspot().x),
                                              roundToInt(cursor->getHotspot().y));
        context.drawText({text, written.out}, spot, AM_TextAlignment::left, true);
    }
}

}  // namespace AM_Edit_Cursors
