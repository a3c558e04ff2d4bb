// The binding to one component of a colour, which is shown as a strip and dragged sideways.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/workshop/AM_ColourEdits.h"
#include "AM_View/Controls/workshop/AM_View_EditMenus.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AM_View/panes/AM_OffscreenPicture.h"
#include "Platform/AM_Input.h"

namespace {

// A colour with both of its descriptions, each component counted in the field's steps.
struct ColourSteps {
    static constexpr float perChannel = 255.0f;
    static constexpr float perTurn = 360.0f;

    // Steps in the full range of a component, which both the bar's length and the clamping in
    // step() are measured against.
    static float count(AM_ColourComponent component) {
        return component == AM_ColourComponent::hue ? perTurn : perChannel;
    }

    // The table must keep the order of AM_ColourComponent, because the enumerator's value is the
    // index. set() leans on the same order: what comes before alpha is RGB, and hue with what
    // follows it is HSV.
    float& member(AM_ColourComponent component) {
        float* const members[] = {&rgba.red, &rgba.green, &rgba.blue,      &rgba.alpha,
                                  &location, &hsv.hue,    &hsv.saturation, &hsv.value};
        return *members[static_cast<int>(component)];
    }
    // Gives whole steps: a hue of 59.8 becomes 59, while a red of 0.5 is 127.5 and rounds to 128.
    float get(AM_ColourComponent component) {
        const float number = member(component);
        return component == AM_ColourComponent::hue ? std::trunc(number)
                                                    : std::round(number * perChannel);
    }
    // Keeps the two descriptions in agreement. An HSV edit rebuilds the RGB and retains the alpha,
    // an RGB edit rebuilds the HSV, and alpha or location leave both alone.
    void set(AM_ColourComponent component, float steps) {
        member(component) = component == AM_ColourComponent::hue ? steps : steps / perChannel;
        if (component >= AM_ColourComponent::hue)
            rgba = AM_RGBA::fromHsv(hsv, rgba.alpha);
        else if (component < AM_ColourComponent::alpha)
            hsv = rgba.toHsv();
    }

    // The location is left out because no strip depends on it, so moving a stop doesn't cause a
    // repaint.
    bool looksLike(const ColourSteps& other) const {
        return rgba == other.rgba && hsv.hue == other.hsv.hue &&
               hsv.saturation == other.hsv.saturation && hsv.value == other.hsv.value;
    }

    AM_RGBA rgba;
    AM_HSV hsv;
    float location;
};

// Reads the colour afresh for text and painting, and sends drag and wheel alike through step(),
// which clamps, writes and announces the change. It holds a reference, so the colour must outlive
// the binding.
class ComponentBinding : public AM_FieldBinding {
public:
    ComponentBinding(AM_View_EditMenus& field, AM_ViewControl* owner, AM_Colour& colour,
                     AM_ColourComponent component)
        : AM_FieldBinding(field, owner), colour_(colour), component_(component) {}

    std::string_view getText(Buffer& buffer) const override {
        return {buffer, AM_STD::sprintf(buffer, "%X %.0f", colour_.getRGBA().toPacked(),
                                        read().get(component_))};
    }

    bool draw(AM_Context& context) const override {
        const AM_Rect inner = field_.getBounds().inset(1.0f);
        // A red of 128 steps in an inner width of 102 gives 102 * 128 / 255 = 51.2.
        const float filled = inner.width * read().get(component_) / ColourSteps::count(component_);
        const AM_ClipScope clip(context, inner);
        // These two have no strip and show a plain bar in whatever colour the context has set
        // already.
        if (component_ == AM_ColourComponent::alpha || component_ == AM_ColourComponent::location) {
            context.fillRect({inner.x, inner.y, filled, inner.height});
            return true;
        }
        drawStrip(context, inner);
        // A white line with a black edge on both sides stands out on light and dark colours alike.
        context.setColour(0.0f, 0.0f, 0.0f, 1.0f);
        context.fillRect({inner.x + filled - 2.0f, inner.y, 3.0f, inner.height});
        context.setColour(1.0f, 1.0f, 1.0f, 1.0f);
        context.fillRect({inner.x + filled - 1.0f, inner.y, 1.0f, inner.height});
        return true;
    }

    bool press(vec2 point, unsigned modifiers) override {
        gripX_ = point.x;
        if (!(modifiers & AM_Modifier::secondary))
            return true;
        AM_ViewMan& viewMan = field_.viewMan();
        AM_Menu::Menu menu;
        // Copy takes the RGBA as it is when the menu opens, while paste works on the colour itself
        // when it is chosen.
        menu.addAction("copy",
                       [&viewMan, rgba = colour_.getRGBA()] { copyColourText(viewMan, rgba); });
        menu.addAction("paste", [colour = &colour_] { pasteColourText(*colour); });
        viewMan.menus().showMenuAt(point, modifiers, std::move(menu));
        return false;
    }

    // One unit of sideways travel is one step, so a move from 40 to 43 adds 3. The grip follows at
    // each call, and the next one counts only the new travel.
    void drag(vec2 point) override {
        step(AM_PixelRect::truncate(point.x - std::exchange(gripX_, point.x)));
    }

    bool takesWheel() const override { return true; }
    void step(int steps) override {
        // The former colour has to be recorded before it changes, and not again while a step is
        // pending, so that a whole drag is undone together.
        if (!field_.viewMan().history().getUndoHistory().hasPendingStep())
            pushColourUndo(colour_, "Change Colour Component");
        ColourSteps changed = read();
        // get() returns whole steps, so the result stays whole: 250 plus 10 stops at 255, and 3
        // minus 10 at 0.
        changed.set(component_, std::clamp(changed.get(component_) + static_cast<float>(steps),
                                           0.0f, ColourSteps::count(component_)));
        colour_.setRGBA(changed.rgba);
        // RGB alone can't hold the hue of a grey. With the HSV written back too, a saturation
        // dragged to 0 and up again finds its hue unchanged.
        colour_.hsv() = changed.hsv;
        colour_.setLocation(changed.location);
        announceColourChange(colour_);
        announceEdit();
    }

private:
    ColourSteps read() const { return {colour_.getRGBA(), colour_.hsv(), colour_.getLocation()}; }

    // Painted anew only when the colour or the field's size has changed.
    void drawStrip(AM_Context& context, const AM_Rect& inner) const {
        if (!strip_.cover(field_.viewMan(), inner))
            return;
        // The exchange stores the present colour and hands back the one painted last for
        // comparison. It stands first in the condition so that the record is renewed even when the
        // picture is out of date for another reason.
        if (!std::exchange(stripColour_, read()).looksLike(read()) || !strip_.isCurrent())
            paintColumns(strip_.begin(context, true), inner);
        strip_.drawInto(context);
    }

    // Each column shows the colour that the component would give there.
    void paintColumns(AM_Context& context, const AM_Rect& inner) const {
        // The last whole column stands for the full range: at a width of 101, column 50 shows 50 /
        // 100, or half of it. The lower limit of 1 avoids dividing by zero in a very narrow field.
        const float last = std::max(std::trunc(inner.width) - 1.0f, 1.0f);
        for (float x = 0.0f; x < inner.width; ++x) {
            ColourSteps shown = read();
            // The cap is for fractional widths: 100.5 makes last 99, yet x still reaches 100.
            shown.set(component_, std::min(x / last, 1.0f) * ColourSteps::count(component_));
            // Alpha is fixed at 1 so that a transparent colour still has a visible strip.
            context.setColour(shown.rgba.red, shown.rgba.green, shown.rgba.blue, 1.0f);
            context.fillRect({inner.x + x, inner.y, 2.0f, inner.height});  // leaves no seam
        }
    }

    AM_Colour& colour_;
    const AM_ColourComponent component_;
    float gripX_ = 0.0f;
    mutable AM_OffscreenPicture strip_;
    mutable ColourSteps stripColour_{};
};

}  // namespace

AM_FieldBindingPtr makeComponentBinding(AM_View_EditMenus& field, AM_ViewControl* owner,
                                        AM_Colour& colour, AM_ColourComponent component) {
    return std::make_shared<ComponentBinding>(field, owner, colour, component);
}
