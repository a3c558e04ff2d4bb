// Looks at a graphic, samples its colours and adjusts them.
#include "AM_View/Controls/labs/AM_CompositeView.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/knobs/AM_View_Slider.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/graphics/AM_View_SVG.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "Platform/AM_Input.h"

#include <fmt/format.h>

namespace {

constexpr AM_PortKinds anyNumber = PortKind::integer | PortKind::continuous;
// The six adjustments have to come last and in the order of AM_Graphic::Adjustment, because a
// listener's distance from firstAdjustment is used as the adjustment.
constexpr AM_PortDescriptor compositeListeners[] = {
    {"Prev Graphic", anyNumber}, {"Next Graphic", anyNumber}, {"Background", anyNumber},
    {"Value", anyNumber},        {"Exposure", anyNumber},     {"Offset", anyNumber},
    {"Gamma", anyNumber},        {"Hue", anyNumber},          {"Saturation", anyNumber},
    {"Brightness", anyNumber}};
constexpr std::string_view compositeColours[] = {"CompositeViewBackground", "Text", "Highlight"};
constexpr std::string_view compositeGraphics[] = {"Alpha", "Shape"};

// In the order of AM_Graphic::Adjustment.
constexpr struct {
    // Pairs each adjustment with its field, so that loops over the index can read any of them from
    // an AM_Adjustments.
    float AM_Adjustments::*field;
    float minimum, maximum;
} adjustmentSliders[] = {
    {&AM_Adjustments::exposure, -12, 12},     {&AM_Adjustments::offset, -50, 50},
    {&AM_Adjustments::gamma, -2, 2},          {&AM_Adjustments::hue, 0, 360},
    {&AM_Adjustments::saturation, -100, 100}, {&AM_Adjustments::brightness, -100, 100}};
constexpr int numAdjustments = std::size(adjustmentSliders);

constexpr uint32_t showGraphicCommand = 4;
// These are items under ControlCommand::own, whereas showGraphicCommand is a command of its own. A
// sample size is added to the last number, so 1005 means 5 pixels; other items have to stay below
// 1000.
enum CompositeItem : uint32_t {
    copySample,
    copyAdjustments = 2,
    pasteAdjustments,
    resetAdjustments,
    firstSampleSize = 1000
};

// Of all editors, which take turns.
std::optional<AM_Adjustments> copiedAdjustments;

bool isAnyGraphic(AM_Graphic&) {
    return true;
}

}  // namespace

const AM_ControlType AM_CompositeView::type =
    AM_ControlType::of<AM_CompositeView>("CompositeView", {256, 256}, LabelPlacement::below);

AM_CompositeView::AM_CompositeView(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_LabControl(viewMan, bounds, type) {
    setupPortsAndResources({.listeners = compositeListeners,
                            .colours = compositeColours,
                            .graphics = compositeGraphics});
}

// Null is allowed and leaves the view empty, with the label keeping the last name. Each change
// starts again at full size in the middle, and also tells the editing which graphic is current.
void AM_CompositeView::setEditGraphic(AM_Graphic* graphic) {
    graphic_ = graphic;
    updateAdjustmentControls();
    if (graphic)
        setLabelText(graphic->getName());
    zoom_ = 0.0f;
    pan_ = {};
    viewMan().editing().setCurrentGraphic(graphic);
    invalidate();
}

// Lets go of a graphic that no longer has a host, so that later drawing and menu commands don't
// use it.
void AM_CompositeView::dropFormerGraphics() {
    if (graphic_ && !graphic_->getHost())
        setEditGraphic(nullptr);
}

void AM_CompositeView::selectNextGraphic() {
    setEditGraphic(stepGraphic(graphic_, true, isAnyGraphic));
}

void AM_CompositeView::selectPreviousGraphic() {
    setEditGraphic(stepGraphic(graphic_, false, isAnyGraphic));
}

// ---- Adjustments ----

void AM_CompositeView::listenerValueChanged(int listener, const AM_PortValue& value) {
    const float number = value.number();
    // Only a number other than zero steps on, so a button that goes to 1 and back to 0 moves by
    // one graphic, not two.
    if (listener == previousGraphic && number != 0.0f) {
        selectPreviousGraphic();
    } else if (listener == nextGraphic && number != 0.0f) {
        selectNextGraphic();
    } else if (listener == background) {
        background_ = number;
    } else if (listener == position) {
        value_ = number;
    } else if (listener >= firstAdjustment && graphic_ && !isUpdatingControls_) {
        // The flag keeps out the values that updateAdjustmentControls itself sends to the sliders.
        graphic_->ownAdjustment(static_cast<AM_Graphic::Adjustment>(listener - firstAdjustment)) =
            number;
        publishEdit(*graphic_);
    }
    invalidate();
}

// The sliders show what the graphic inherits too, which must not come back as its own.
void AM_CompositeView::updateAdjustmentControls() {
    // Without a graphic the controls show the values of a fresh AM_Adjustments.
    const AM_Adjustments shown = graphic_ ? graphic_->getAdjustments() : AM_Adjustments{};
    isUpdatingControls_ = true;
    for (int i = 0; i < numAdjustments; ++i) {
        const AM_Port* port = getListenedPort(firstAdjustment + i);
        if (!port)
            continue;
        // The range comes first, so that the value which follows is shown on the right scale.
        // Controls other than sliders keep their own range and just get the value.
        if (auto* slider = dynamic_cast<AM_View_Slider*>(port->owner))
            slider->setRange(adjustmentSliders[i].minimum, adjustmentSliders[i].maximum, 0.0f);
        port->owner->setParameterValue(port->number, shown.*adjustmentSliders[i].field);
    }
    isUpdatingControls_ = false;
}

// Needs a graphic, which its callers check. All six values are written before the edit is
// published once, and the controls are then read back from the graphic.
void AM_CompositeView::setAdjustments(const AM_Adjustments& adjustments) {
    for (int i = 0; i < numAdjustments; ++i)
        graphic_->ownAdjustment(static_cast<AM_Graphic::Adjustment>(i)) =
            adjustments.*adjustmentSliders[i].field;
    publishEdit(*graphic_);
    updateAdjustmentControls();
}

// ---- Mouse and keys ----

bool AM_CompositeView::mouseDown(vec2 point, unsigned modifiers) {
    // Kept for the first drag, which moves the picture by its distance from here.
    lastPoint_ = point;
    return !(modifiers & AM_Modifier::secondary) || showMenu(point, modifiers);
}

void AM_CompositeView::mouseDrag(vec2 point) {
    if (getMouseModifiers() & AM_Modifier::secondary)
        return;
    // The exchange stores the new point and yields the old one, so each drag adds just the latest
    // movement: from 10 to 14 the picture moves by 4.
    pan_ += point - std::exchange(lastPoint_, point);
    invalidate();
}

void AM_CompositeView::mouseDoubleClick(vec2, unsigned) {
    // Back to all paths, full size and the middle.
    onlyPath_ = -1;
    zoom_ = 0.0f;
    pan_ = {};
    invalidate();
}

void AM_CompositeView::mouseWheel(int step, unsigned modifiers) {
    constexpr float closest = 10.0f;
    // The finest key wins when several are held. Four plain steps double the size, and the limit
    // of 10 is about 566 percent; there is no limit to how small the picture gets.
    const float size = modifiers & AM_Modifier::alt       ? 0.001f
                       : modifiers & AM_Modifier::control ? 0.01f
                       : modifiers & AM_Modifier::shift   ? 0.1f
                                                          : 1.0f;
    zoom_ = std::min(zoom_ + static_cast<float>(step) * size, closest);
    invalidate();
}

bool AM_CompositeView::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_CompositeView::mouseMove(vec2, vec2 point) {
    // The sample is read from the picture that was painted last, so before the first painting
    // there is nothing to read.
    if (graphic_ && getPicture().getContext())
        sampleText_ = sampleColour(point);
    invalidate();
}

void AM_CompositeView::mouseLeave(vec2, vec2) {
    if (viewMan().menus().isMenuOpen())
        return;  // it may be asked for the sample
    sampleText_.clear();
    invalidate();
}

// Plus and minus walk through the single paths of an SVG from 0 on, and -1 stands for all of them.
// Keys not used here are returned as unhandled.
bool AM_CompositeView::handleKeyEvent(char32_t key, unsigned) {
    if (key == AM_Key::left)
        selectPreviousGraphic();
    else if (key == AM_Key::right)
        selectNextGraphic();
    else if (key == '+' || key == '-')
        onlyPath_ = std::max(onlyPath_ + (key == '+' ? 1 : -1), -1);
    else
        return false;
    invalidate();
    return true;
}

// Blue, green, red and alpha of a disc of pixels.
std::string AM_CompositeView::sampleColour(vec2 point) const {
    // The picture must have a context, which mouseMove makes sure of.
    AM_Context& picture = *getPicture().getContext();
    const AM_PixelRect centre = picture.toWholePixels({point.x, point.y, 0, 0});
    // A size of 1 gives the radius 0 and so the one pixel under the pointer; 5 gives the radius 2.
    const int radius = sampleSize_ / 2;
    AM_RGBA mean{0, 0, 0, 0};
    float count = 0.0f;
    for (int down = -radius; down <= radius; ++down) {
        for (int right = -radius; right <= radius; ++right) {
            const AM_PixelRect pixel{centre.x + right, centre.y + down, 1, 1};
            // With the radius 2 the pixel at (2, 0) counts, as 4 is not above 4, but (2, 1) with 5
            // does not, which leaves 13 of the 25. Pixels beyond the picture are left out of the
            // count too. The mean is kept as it goes: the first colour has the weight 1, the
            // second 1/2, the third 1/3.
            if (right * right + down * down <= radius * radius &&
                !pixel.intersected(picture.getPixels().bounds()).isEmpty())
                mean = mean.towards(AM_RGBA::fromPixel(picture.getPixel(pixel.x, pixel.y)),
                                    1.0f / ++count);
        }
    }
    // Blue and red change places here to give the order of the text. Four zero bytes count as no
    // sample, which is also the result when the whole disc lies outside the picture.
    const uint32_t bytes = AM_RGBA{mean.blue, mean.green, mean.red, mean.alpha}.toPacked();
    return bytes == 0 ? "" : fmt::format("{:08X}", bytes);
}

// ---- The menu ----

bool AM_CompositeView::showMenu(vec2 point, unsigned modifiers) {
    // The menu has to be begun before entries are added. Without a graphic it offers just the list
    // of graphics to choose from.
    viewMan().menus().beginMenu(this, point);
    if (graphic_)
        addGraphicItems();
    viewMan().menus().addGraphicsMenu(AM_Menu::rootMenu, AM_Menu::makeId(showGraphicCommand, 1));
    return viewMan().menus().popupMenu(modifiers);
}

// Needs a graphic, since the entries for copying and resetting ask it for its adjustments.
void AM_CompositeView::addGraphicItems() {
    AM_ViewMan& manager = viewMan();
    const auto add = [&](uint32_t item, std::string_view text, bool isEnabled) {
        manager.menus().addMenuItem(AM_Menu::rootMenu, AM_Menu::makeId(ControlCommand::own, item),
                                    text, isEnabled ? 0 : AM_Menu::Flag::disabled);
    };
    add(copySample, "Sample Hex", true);
    const int sizes = manager.menus().addSubMenu(AM_Menu::rootMenu, "Sample Size");
    // Odd sizes, so that the disc has a pixel in its middle.
    for (const int size : {1, 3, 5, 7, 9})
        manager.menus().addMenuItem(
            sizes, AM_Menu::makeId(ControlCommand::own, firstSampleSize + size),
            AM_STD::toText("%d Pixels", size), AM_Menu::checkMark(size == sampleSize_));
    manager.menus().addMenuSeparator();
    // The graphic itself travels with the entry, and executeMenuCommand takes it from there.
    if (AM_Graphic* last = manager.editing().getCurrentGraphic(); last && last->isShown())
        manager.menus().addMenuItem(AM_Menu::rootMenu, showGraphicCommand, last->getName(), 0,
                                    last);
    manager.menus().addMenuSeparator();
    add(copyAdjustments, "Copy Adjustments", graphic_->hasAdjustments());
    add(pasteAdjustments, "Paste Adjustments", copiedAdjustments.has_value());
    add(resetAdjustments, "Reset Adjustments", graphic_->hasAdjustments());
    manager.menus().addMenuSeparator();
}

bool AM_CompositeView::executeMenuCommand(const AM_MenuChoice& choice) {
    const uint32_t command = choice.entry.command(), item = choice.entry.index();
    // Choices from another context and commands of other kinds belong to the base class.
    if (choice.context != 0 || (command != showGraphicCommand && command != ControlCommand::own))
        return AM_LabControl::executeMenuCommand(choice);
    // The items check the graphic and the sample again, as Sample Hex is enabled even when there
    // is no sample; such a choice does nothing but still counts as handled.
    if (command == showGraphicCommand)
        setEditGraphic(choice.entry.pointer<AM_Graphic>());
    else if (item > firstSampleSize)
        sampleSize_ = static_cast<int>(item - firstSampleSize);
    else if (item == copySample && !sampleText_.empty())
        AM_Clipboard::copyTextToClipboard(viewMan().transfers().startCopySession()->content(),
                                          sampleText_);
    else if (item == copyAdjustments && graphic_)
        copiedAdjustments = graphic_->getAdjustments();
    else if (item == pasteAdjustments && graphic_ && copiedAdjustments)
        setAdjustments(*copiedAdjustments);
    else if (item == resetAdjustments && graphic_)
        setAdjustments({});
    return true;
}

// ---- Painting ----

float AM_CompositeView::getZoomFactor() const {
    // Zoom counts in quarters of a doubling: 0 is full size, 4 is twice and -4 half of it.
    return std::exp2(zoom_ / 4.0f);
}

void AM_CompositeView::drawGraphic(AM_Context& picture) {
    auto* svg = dynamic_cast<AM_View_SVG*>(graphic_);
    // The choice of a path is kept in the graphic itself, so it is set just for this painting and
    // put back to all paths afterwards.
    if (svg)
        svg->setDrawOnePath(onlyPath_);
    const vec2 centre = getBounds().centre() + pan_;
    const vec2 half = vec2{graphic_->getWidth(), graphic_->getHeight()} * (getZoomFactor() / 2.0f);
    // A negative inset makes the point at the centre grow to the full size: a graphic of 100 by 60
    // at twice its size grows by 100 and 60 to each side, to 200 by 120.
    graphic_->drawScaled(picture, AM_Rect{centre.x, centre.y}.inset(-half.x, -half.y), value_);
    if (svg)
        svg->setDrawOnePath(-1);
}

void AM_CompositeView::draw(AM_Context& context) {
    constexpr float lineHeight = 16.0f, lineDistance = 20.0f, fontSize = 9.0f;
    const AM_Rect& bounds = getBounds();
    context.setColour(background_, background_, background_, 1.0f);
    context.fillRect(bounds);
    // The graphic is painted into a picture of its own, which is then copied to the screen and
    // stays there for sampleColour to read.
    AM_Context* picture = graphic_ ? beginPicture(context) : nullptr;
    if (!picture)
        return;
    drawGraphic(*picture);
    getPicture().drawInto(context);

    // The text takes the opposite grey of the background, so 0.2 gives 0.8.
    const float ink = 1.0f - background_;
    const AM_Rect line{bounds.x, bounds.bottom() - lineHeight, bounds.width, lineHeight};
    context.setColour(ink, ink, ink, 1.0f);
    context.setFont(nullptr);
    context.setFontSize(fontSize);
    context.drawText(AM_STD::toText("%d %%", std::lround(getZoomFactor() * 100.0f)), line,
                     AM_TextAlignment::left);
    // The sample stands one line above the zoom, and an empty one leaves that line blank.
    context.drawText(sampleText_, line.translated({0, -lineDistance}), AM_TextAlignment::left);
}
