#include "AM_View/core/AM_RootView.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/drawing/AM_Context.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortKinds rootListenerKinds = PortKind::integer | PortKind::continuous;
constexpr AM_PortDescriptor rootListeners[] = {
    {"Gamma", rootListenerKinds},      {"FontGamma", rootListenerKinds},
    {"FontWeight", rootListenerKinds}, {"FontRenderer", rootListenerKinds},
    {"FontFace", rootListenerKinds},   {"GridSize", rootListenerKinds},
};

// The tabs along the bottom edge stand for the GUI editor's keys: edit mode, grid, colours, shapes,
// inspector, display, transform, tree, cursors, graphics.
constexpr char32_t toolTabKeys[] = {AM_Key::escape, 'g', 'c', 's', 'i', 'd', 'x', 't', 'k', 'p'};
constexpr float toolTabHeight = 24.0f;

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
    {"*i*GridMenu", "Grid px", &AM_RootView::Tools::gridSpacing, 8, 32},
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

std::optional<char32_t> findToolTabKey(const AM_Rect& bounds, vec2 point) {
    const float width = std::floor(bounds.width / std::size(toolTabKeys));
    AM_Rect tab{bounds.x, bounds.bottom() - toolTabHeight, width, toolTabHeight};
    for (const char32_t key : toolTabKeys) {
        if (tab.contains(point))
            return key;
        tab.x += width;
    }
    return std::nullopt;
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
    setupPortsAndResources({.listeners = rootListeners});
    setStateBits(editMode | locked | noResize | canvas, true);
}

bool AM_RootView::snapToGrid(vec2 point, vec2& correction) const {
    if (!hasGrid())
        return false;
    const auto snapAxis = [&](float coordinate, float& offset) {
        const float past = std::fmod(coordinate, static_cast<float>(tools_.gridSpacing));
        const bool snaps = std::abs(past) < gridSnapDistance;
        if (snaps)
            offset = -past;
        return snaps;
    };
    const bool snapsX = snapAxis(point.x, correction.x);
    return snapAxis(point.y, correction.y) || snapsX;
}

void AM_RootView::receiveMessage(AM_Object* sender, uint32_t message, uint32_t value, void* data) {
    if (message == AM_Message_ToggleGrid)
        toggleGrid();
    else if (message == AM_Message_EditorToolsShown && viewMan().isEditorReady())
        bindToolFields();
    AM_ViewControl::receiveMessage(sender, message, value, data);
}

void AM_RootView::bindToolFields() {
    for (const ToolField& row : toolFields) {
        if (auto* field = viewMan().findControl<iIntegerField>(row.controlName))
            field->bindInteger(this, row.label, tools_.*row.value, row.names, row.minimum,
                               row.maximum);
    }
}

void AM_RootView::toggleGrid() {
    tools_.gridVisible = !tools_.gridVisible;
    invalidate();
    AM_ViewInfoLine& line = viewMan().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setSource(getName());
    line.setLabel(tools_.gridVisible ? "Grid ON" : "Grid OFF");
    line.setValueText(AM_STD::toText("pix: %d", tools_.gridSpacing));
    viewMan().setInfoLineShown(AM_ViewInfoLine::parameterLine, false);
}

void AM_RootView::listenerValueChanged(int, const AM_PortValue&) {
    invalidate();
}

bool AM_RootView::mouseDown(vec2 point, unsigned) {
    const std::optional<char32_t> key = findToolTabKey(getBounds(), point);
    if (key && viewMan().isEditorReady()) {
        viewMan().clearEventGuard();
        viewMan().handleKeyEvent(*key, 0);
    } else {
        sendMessage(0, AM_Message_BackgroundClick, 0, nullptr);
    }
    return false;
}

void AM_RootView::drawForeground(AM_Context& context) {
    if (!isEditMode())
        return;
    context.setColourRGBA(canvasColour);
    context.fillRect(getBounds());
    context.setColourRGBA(canvasFrameColour);
    context.frameRect(getBounds().inset(0.5f), 1.0f);
}

void AM_RootView::drawAfterChildren(AM_Context& context) {
    if (!isEditMode() || !hasGrid())
        return;
    const AM_Rect& bounds = getBounds();
    const vec2 corner = bounds.position() + vec2{0.5f, 0.5f};
    const auto spacing = static_cast<float>(tools_.gridSpacing);
    drawGridLines(context, corner, {spacing, 0}, {0, bounds.height}, bounds.width / spacing);
    drawGridLines(context, corner, {0, spacing}, {bounds.width, 0}, bounds.height / spacing);
}
