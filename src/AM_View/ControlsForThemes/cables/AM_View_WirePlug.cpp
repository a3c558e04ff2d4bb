/*
 * Holds the one cable that a plug shows, together with the points and bounds derived from it. A
 * cable is built by makeCable() and handed to showCable(), the one place where these three change,
 * so that they fit each other. showCable() also enters the plug among the painter's overlays or
 * takes it out, and drawOverlay() then paints from the stored points without computing the curve
 * again.
 */
#include "AM_View/ControlsForThemes/cables/AM_View_WirePlug.h"

#include "AM_Files/AM_String.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewResources.h"

namespace {

// Used when the plug has no colour in its wire slot.
constexpr AM_RGBA colourlessWire = AM_RGBA::fromPacked(0x808080FF);
constexpr float wireBundleWidth = 5.0f;

// A text that names no choice changes nothing.
template <typename Choice>
void readWirePreference(AM_ViewMan& viewMan, const PreferenceDescriptor& preference,
                        Choice& choice) {
    const char* text =
        viewMan.preferences().getPreference(preference.section, preference.key, preference.id);
    for (const ValueName& name : preference.choices) {
        // The position in the list becomes the enumerator, so names and enumerators must have the
        // same order: "line" at 2 gives Weight::line. The loop needs a reference, as the position
        // comes from the address.
        if (text && std::string_view(text) == name.text)
            choice = static_cast<Choice>(&name - preference.choices.data());
    }
}

}  // namespace

std::string AM_View_WirePlug::nameOfSourcePlug(std::string_view source) {
    // The prefix counts towards the maximum length, so a long source name loses its end.
    const std::string name = std::string(sourcePrefix).append(source);
    return std::string(AM_STD::cutAtCharacter(name, maximumNameLength));
}

int AM_View_WirePlug::takeNextColourIndex() {
    static int last = 0;
    // The first call gives 1, then come 2, 3, 4, 5, 0 and 1 again.
    return last = (last + 1) % numWireColours;
}

void AM_View_WirePlug::setColourIndex(int index) {
    // In C++ the remainder of a negative number is negative, hence the second step: -1 becomes 5,
    // and 7 becomes 1.
    colourIndex_ = (index % numWireColours + numWireColours) % numWireColours;
    storeColour(viewMan().resources().findColour("WireC" + std::to_string(colourIndex_ + 1)),
                wireColourSlot());
}

void AM_View_WirePlug::readStylePreferences() {
    readWirePreference(viewMan(), weightPreference, style_.weight);
    readWirePreference(viewMan(), transparencyPreference, style_.transparency);
}

AM_View_WirePlug::Cable AM_View_WirePlug::makeCable(vec2 start, vec2 end) const {
    const AM_Colour* colour = getColour(wireColourSlot());
    return {start, end, colour ? colour->getRGBA() : colourlessWire, style_};
}

bool AM_View_WirePlug::showCable(const std::optional<Cable>& cable) {
    // An equal cable costs neither a new curve nor a repaint.
    if (cable == cable_)
        return false;
    // This marks the old cable's area and must run before cable and bounds are replaced; the
    // second call below marks the new area, or nothing if there is no cable now.
    invalidateWire();
    cable_ = cable;
    points_.clear();
    if (cable && cable->isBundle)
        points_ = {cable->start, cable->end};
    else if (cable)
        computeWireCurve(cable->start, cable->end, points_);
    wireBounds_ = wirePointsBounds(points_);
    viewMan().painter().setOverlay(*this, cable.has_value(), false);
    invalidateWire();
    return true;
}

void AM_View_WirePlug::invalidateWire() {
    if (cable_)
        viewMan().painter().invalidateRect(wireBounds_);
}

AM_Rect AM_View_WirePlug::copyBounds() const {
    return cable_ ? wireBounds_ : getBounds();
}

void AM_View_WirePlug::draw(AM_Context& context) {
    drawPlainFace(context, *this);
}

void AM_View_WirePlug::drawOverlay(AM_Context& context, const AM_Rect& clip) {
    if (!cable_ || !isWireNear(points_, clip))
        return;
    if (cable_->isBundle) {
        context.setColour(cable_->colour);
        context.drawLine(cable_->start, cable_->end, wireBundleWidth);
    } else {
        paintWire(context, points_, cable_->colour, cable_->style);
    }
}
