/*
 * Runs the root view, the canvas on which the GUI editor works. Messages switch the grid or
 * connect the editor's fields to tools_, and the same values then steer snapping and the grid
 * lines. The tabs at the bottom are no controls: drawing and hit testing both compute their places
 * with rectOfToolTab(), and a click is turned into the key that the tab stands for. Canvas and
 * tabs are painted before the children and the grid after them, both in edit mode alone.
 */
#include "AM_View/core/AM_RootView.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewKeys.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortKinds rootListenerKinds = PortKind::integer | PortKind::continuous;
constexpr AM_PortDescriptor rootListeners[] = {
    {"Gamma", rootListenerKinds},      {"FontGamma", rootListenerKinds},
    {"FontWeight", rootListenerKinds}, {"FontRenderer", rootListenerKinds},
    {"FontFace", rootListenerKinds},   {"GridSize", rootListenerKinds},
};

// The tabs along the bottom edge stand for the GUI editor's keys.
struct ToolTab {
    std::string_view name;
    char32_t key;
};
constexpr ToolTab toolTabs[] = {{"Toggle EditMode", AM_Key::escape},
                                {"Grid", 'g'},
                                {"ColourLab", 'c'},
                                {"ShapeLab", 's'},
                                {"Inspector", 'i'},
                                {"Display", 'd'},
                                {"XForm", 'x'},
                                {"TreeView", 't'},
                                {"Cursors", 'k'},
                                {"GraphicsLab", 'p'}};
// Colours here are written as RGBA, with the opacity in the lowest byte.
constexpr uint32_t toolTabColour = 0x29303CFF;
constexpr uint32_t toolTabTextColour = 0xF0F3F8FF;
constexpr float toolTabTextSize = 12.0f;
constexpr float toolTabHeight = 24.0f;

// Ties a control of the editor, found by its name, to one integer of Tools through a pointer to
// member. A new field needs a row in the table below and no further code.
struct ToolField {
    std::string_view controlName;
    std::string_view label;
    int AM_RootView::Tools::*value;
    int minimum;
    int maximum;
    ValueNames names = {};
};
constexpr ValueName gridSwitchNames[] = {"off", "on"};
constexpr ToolField toolFields[] = {
    {"*i*GridMenu", "Grid px", &AM_RootView::Tools::gridSpacing, AM_RootView::finestGrid,
     AM_RootView::widestGrid},
    {"*i*GridSwitch", "show Grid", &AM_RootView::Tools::gridVisible, 0, 1, gridSwitchNames},
    {"*i*TF_x", "", &AM_RootView::Tools::transformX, -100, 100},
    {"*i*TF_y", "", &AM_RootView::Tools::transformY, -100, 100},
    {"*i*TF_w", "", &AM_RootView::Tools::transformWidth, 25, 400},
    {"*i*TF_h", "", &AM_RootView::Tools::transformHeight, 25, 400},
    {"*i*CloneArray", "", &AM_RootView::Tools::cloneArrayCount, 2, 16},
};

constexpr uint32_t canvasColour = 0xE0E0E0FF;
constexpr uint32_t canvasFrameColour = 0x0000FF60;
constexpr uint32_t gridLineColour = 0xA080FF30;
constexpr uint32_t strongGridLineColour = 0xA080FF80;
constexpr int strongGridLineEvery = 4;
constexpr float gridSnapDistance = 8.0f;

AM_Rect rectOfToolTab(const AM_Rect& bounds, const ToolTab& tab) {
    // Ten tabs share the width, rounded down to whole pixels: a width of 1005 gives 100 each, and
    // the last 5 pixels belong to no tab.
    const float width = std::floor(bounds.width / std::size(toolTabs));
    // The index comes from the tab's address, so tab must be a reference into toolTabs and not a
    // copy. The third tab has index 2 and, at 100 pixels each, starts 200 to the right of the left
    // edge.
    return {bounds.x + width * static_cast<float>(&tab - toolTabs), bounds.bottom() - toolTabHeight,
            width, toolTabHeight};
}

std::optional<char32_t> findToolTabKey(const AM_Rect& bounds, vec2 point) {
    for (const ToolTab& tab : toolTabs) {
        if (rectOfToolTab(bounds, tab).contains(point))
            return tab.key;
    }
    return std::nullopt;
}

void drawToolTabs(AM_Context& context, const AM_Rect& bounds) {
    context.setFont(nullptr);
    context.setFontSize(toolTabTextSize);
    for (const ToolTab& tab : toolTabs) {
        // The inset leaves a gap between the painted tabs. Hit testing uses the full rectangle, so
        // a click in the gap still counts.
        const AM_Rect rect = rectOfToolTab(bounds, tab).inset(1.0f);
        context.setColourRGBA(toolTabColour);
        context.fillRect(rect);
        context.setColourRGBA(toolTabTextColour);
        context.drawText(tab.name, rect.translated({0.0f, -1.0f}), AM_TextAlignment::centre, true);
    }
}

void drawGridLines(AM_Context& context, vec2 corner, vec2 step, vec2 length, float count) {
    for (int line = 1; line < AM_PixelRect::truncate(count); ++line) {
        const vec2 start = corner + step * static_cast<float>(line);
        context.setColourRGBA(line % strongGridLineEvery == 0 ? strongGridLineColour
                                                              : gridLineColour);
        context.drawLine(start, start + length, 1.0f);
    }
}

}  // namespace

AM_RootView::AM_RootView(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds) {
    using namespace ControlState;
    setName("root");
    // The ports for the listeners are set up here; a change of any of them ends in
    // listenerValueChanged(), which repaints the whole root.
    setupPortsAndResources({.listeners = rootListeners});
    setStateBits(editMode | locked | noResize | canvas | clickThrough, true);
}

bool AM_RootView::snapToGrid(vec2 point, vec2& correction) const {
    if (!hasGrid())
        return false;
    const auto snapAxis = [&](float coordinate, float& offset) {
        // The remainder tells how far the point lies past a grid line. With a spacing of 20, 43
        // leaves 3 and gets the offset -3, which leads to 40; 50 leaves 10 and stays. A spacing of
        // 8 or less makes each coordinate snap.
        const float past = std::fmod(coordinate, static_cast<float>(tools_.gridSpacing));
        const bool snaps = std::abs(past) < gridSnapDistance;
        if (snaps)
            offset = -past;
        return snaps;
    };
    // Evaluated by itself so that both axes are handled even if one snaps. An axis that doesn't
    // snap leaves its part of correction untouched, so the caller must have set it beforehand.
    const bool snapsX = snapAxis(point.x, correction.x);
    return snapAxis(point.y, correction.y) || snapsX;
}

// Both messages are passed on to the base class as well, whether or not they were used here.
void AM_RootView::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_ToggleGrid>())
        toggleGrid();
    else if (message.is<AM_Message_EditorToolsShown>() && viewMan().editing().isEditorReady())
        bindToolFields();
    AM_ViewControl::receiveMessage(sender, message);
}

void AM_RootView::bindToolFields() {
    for (const ToolField& row : toolFields) {
        // A field that isn't in the tree is skipped, so a skin may leave out any of these
        // controls.
        if (auto* field = viewMan().tree().findControl<iIntegerField>(row.controlName))
            field->bindInteger(this, row.label, tools_.*row.value, row.names, row.minimum,
                               row.maximum);
    }
}

void AM_RootView::toggleGrid() {
    tools_.gridVisible = !tools_.gridVisible;
    // The repaint shows or removes the lines; the rest reports the new state and the spacing in
    // the parameter info line.
    invalidate();
    AM_ViewInfoLine& line = viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setSource(getName());
    line.setLabel(tools_.gridVisible ? "Grid ON" : "Grid OFF");
    line.setValueText(AM_STD::toText("pix: %d", tools_.gridSpacing));
    viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, false);
}

void AM_RootView::listenerValueChanged(int, const AM_PortValue&) {
    invalidate();
}

bool AM_RootView::mouseDown(vec2 point, unsigned) {
    // Tabs are tested without asking for edit mode, but they act only once the editor is ready.
    // Otherwise a click on their strip counts as a click on the background, like one anywhere
    // else.
    const std::optional<char32_t> key = findToolTabKey(getBounds(), point);
    if (key && viewMan().editing().isEditorReady()) {
        viewMan().pointer().clearEventGuard();
        viewMan().keys().handleKeyEvent(*key, 0);
    } else {
        sendMessage(0, AM_Message_BackgroundClick{});
    }
    return false;
}

void AM_RootView::drawForeground(AM_Context& context) {
    // Outside edit mode nothing is painted here, neither canvas nor tabs.
    if (!isEditMode())
        return;
    context.setColourRGBA(canvasColour);
    // The fill covers the whole bounds, so it has to come before the frame and the tabs.
    context.fillRect(getBounds());
    context.setColourRGBA(canvasFrameColour);
    context.frameRect(getBounds().inset(0.5f), 1.0f);
    drawToolTabs(context, getBounds());
}

void AM_RootView::drawAfterChildren(AM_Context& context) {
    if (!isEditMode() || !hasGrid())
        return;
    const AM_Rect& bounds = getBounds();
    // Half a pixel moves lines of width 1 onto pixel centres, so they fill one row or column
    // instead of blurring over two.
    const vec2 corner = bounds.position() + vec2{0.5f, 0.5f};
    const auto spacing = static_cast<float>(tools_.gridSpacing);
    // The first call steps to the right and draws lines of full height; the second steps downwards
    // with lines of full width.
    drawGridLines(context, corner, {spacing, 0}, {0, bounds.height}, bounds.width / spacing);
    drawGridLines(context, corner, {0, spacing}, {bounds.width, 0}, bounds.height / spacing);
}
