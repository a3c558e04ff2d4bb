/*
 * Decides whether a frame has to be painted, paints it into an offscreen picture and copies that
 * picture to the screen. Subclasses supply the steps: renderGraph follows the records, prepares
 * the frame, fades or clears the picture, then paints and masks it, in that order. isStale_ notes
 * that data or settings have changed, and framesToSettle_ keeps frames coming while a trail still
 * fades. invalidate marks the picture stale, whereas redraw only repaints from it.
 */
#include "AM_View/ControlsForThemes/graphs/AM_GraphControl.h"

#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"

namespace {

// The slowest trail loses one level a frame.
constexpr int longestTrail = 256;

uint64_t checksumOfPixels(const AM_PixelView& pixels) {
    const AM_Pixel* end = pixels.row(pixels.height);
    return std::hash<std::string_view>{}(
        {reinterpret_cast<const char*>(pixels.pixels), reinterpret_cast<const char*>(end)});
}

}  // namespace

bool AM_GraphControl::WatchedRecord::follow(const AM_ViewControl& control, int port) {
    const AM_GraphBytes now = control.getParameterValuePointer(port).bytes();
    if (now.size() == bytes_.size() &&
        (now.empty() || std::memcmp(now.data(), bytes_.data(), now.size()) == 0))
        return false;
    bytes_.assign(now.begin(), now.end());
    return true;
}

// ---- Frames ----

// Records are compared when a frame is due, however often the engine announces them.
void AM_GraphControl::setParameterValue(int port, const AM_PortValue& value) {
    // Worked out before the base class runs and put back after it, so an invalidate called in
    // between does not count as a change. A number still marks the picture stale.
    const bool isStale = isStale_ || value.isNumber();
    AM_FontControl::setParameterValue(port, value);
    isStale_ = isStale;
}

// Whoever asks from outside has changed a colour, a property or a port.
void AM_GraphControl::invalidate() {
    isStale_ = true;
    redraw();
}

void AM_GraphControl::boundsChanged() {
    invalidate();
    if (picture_.getContext())
        renderGraph();
}

void AM_GraphControl::receiveMessage(AM_Object* sender, AM_Message message) {
    // A changed graphic can keep its address, which the comparison of pointers in applyAlphaMask
    // would not notice.
    if (message.is<AM_Message_GraphicChanged>())
        mask_.markStale();
    AM_FontControl::receiveMessage(sender, message);
}

AM_Context* AM_GraphControl::coverWith(AM_OffscreenPicture& layer) {
    const AM_Rect area{0.0f, 0.0f, getBounds().width, getBounds().height};
    return layer.cover(viewMan(), area) ? layer.getContext() : nullptr;
}

void AM_GraphControl::renderIfChanged() {
    isStale_ |= followRecords();
    if (isStale_ || framesToSettle_ > 0)
        renderGraph();
}

bool AM_GraphControl::renderGraph() {
    // When renderIfChanged has already followed the records, this second look finds no change, but
    // the flag keeps the first answer.
    isStale_ |= followRecords();
    const bool isNew = std::exchange(isStale_, false);
    AM_Context* picture = coverWith(picture_);
    if (!picture) {
        framesToSettle_ = 0;
        return false;
    }
    picture->beginDraw();
    const bool hasContent = prepareFrame(isNew);
    const bool hasTrail = hasContent && AM_GraphTrails::leavesTrail(mode_);
    if (hasTrail)
        fadeTrail(*picture);
    else
        picture->clearPixels();
    if (hasContent) {
        paintFrame(*picture);
        applyAlphaMask(*picture);
    }

    // With a trail, new data start the count again at 256 frames. Only frames painted from
    // unchanged data are compared by their checksums.
    if (isNew || !hasTrail)
        framesToSettle_ = hasTrail ? longestTrail : 0;
    else
        noteFrame(*picture);
    redraw();
    return hasContent;
}

void AM_GraphControl::noteFrame(AM_Context& picture) {
    const uint64_t checksum = checksumOfPixels(picture.getPixels());
    // Two equal checksums in a row mean that fading no longer alters the picture. Otherwise the
    // count falls by one, so painting ends after 256 further frames even if the picture keeps
    // changing.
    const bool hasSettled = std::exchange(checksum_, checksum) == checksum;
    framesToSettle_ = hasSettled ? 0 : std::max(framesToSettle_ - 1, 0);
}

void AM_GraphControl::applyAlphaMask(AM_Context& picture) {
    AM_Graphic* graphic = getGraphic(maskGraphic);
    if (!graphic || !coverWith(mask_))
        return;
    if (std::exchange(maskSource_, graphic) != graphic || !mask_.isCurrent())
        graphic->drawScaled(mask_.begin(picture, true),
                            {0.0f, 0.0f, getBounds().width, getBounds().height});
    picture.maskWithAlpha(*mask_.getContext(), 1.0f, false);
}

void AM_GraphControl::drawPicture(AM_Context& context) {
    const AM_Context* picture = picture_.getContext();
    if (!picture)
        return;
    // The picture is measured in pixels: 400 of them at a scale of 2 cover 200 units of the
    // control.
    const AM_Rect pixels = AM_PixelRect{0, 0, picture->getWidth(), picture->getHeight()}.toRect();
    picture->drawInto(context,
                      pixels.scaled(1.0f / picture->getScale()).translated(getBounds().position()),
                      AM_BlendMode::normal);
}

// ---- The mode ----

void AM_GraphControl::collectPreferences(std::vector<const PreferenceDescriptor*>& descriptors) {
    descriptors.push_back(&getModePreference());
}

void AM_GraphControl::preferenceChanged(std::string_view, std::string_view value) {
    const auto found =
        std::ranges::find(graphModeNames, value, [](const ValueName& name) { return name.text; });
    if (found == std::end(graphModeNames))
        return;
    // The position in graphModeNames is the mode's number, so names and enumerators must keep the
    // same order.
    mode_ = static_cast<AM_GraphMode>(found - graphModeNames);
    invalidate();
}

void AM_GraphControl::addModeItems(AM_Menu::Menu& menu) {
    const PreferenceDescriptor& preference = getModePreference();
    for (const ValueName& name : preference.choices) {
        // The action holds references to the preference and to the name, so both must outlive the
        // menu.
        const auto choose = [this, &preference, &name] {
            preferenceChanged(preference.key, name.text);
            viewMan().preferences().setPreference(preference.section, preference.key, name.text,
                                                  preference.id, preference.type);
        };
        menu.addAction(name.text, whileAlive(*this, choose))
            .setChecked(&name - preference.choices.data() == static_cast<int>(mode_));
    }
}
