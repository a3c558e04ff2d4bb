// A primitive's settings, and how it is lit and drawn.
#include "AM_View/ControlsForThemes/filters/AM_ViewPrimitive.h"

#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_PixelMath.h"

namespace {

// Draws a solid by sending one parallel ray straight down per pixel and shading the spots that are
// hit. draw() first refreshes the stored colours, centre, box corners and exponent, then goes from
// intersect() to shade(), which asks each light for its beam and adds up ambient, diffuse and
// specular parts. drawShadedSphere() is a separate path that computes its own light without
// shadows, and relies on an earlier prepareAsPrimitive() for the diffuse colour and the exponent.
constexpr AM_PortDescriptor primitivePorts[] = {{"Value", PortKind::continuous}};
constexpr std::string_view primitiveColours[] = {"Diffuse", "Specular", "Ambient", "Reflection"};
constexpr std::string_view primitiveGraphics[] = {"Shape", "ReflectionMap"};
// Must stay exactly this vector: intersectCylinder() and intersectBox() compare with it to
// recognise a ray that needs a normal with its cap or bevel.
constexpr vec3 intoScreen{0, 0, -1};

AM_Pixel toLitPixel(vec3 colour, float cover) {
    const auto channel = [=](float value) {
        // The limit comes before the cover, so that no colour exceeds the alpha, which is the
        // cover alone: a value of 2 at cover 0.25 gives 64, the same as alpha.
        return AM_PixelMath::toByte(std::min(value, 1.0f) * cover * 255.0f + 0.5f);
    };
    return AM_PixelMath::pack(channel(colour.z), channel(colour.y), channel(colour.x),
                              channel(1.0f));
}

}  // namespace

AM_Rect AM_SceneControl::getPaintBounds() const {
    // The shapes can reach past their own rectangle, as a radius may be ten times its width, so
    // the outermost parent's bounds count as painted.
    return getParentControl() ? getParentControl()->getPaintBounds() : getBounds();
}

AM_SceneControl::Paint AM_SceneControl::getPaint(int slot, const Paint& whenEmpty) const {
    // An empty slot is no error: the caller chooses what stands in for it, white or another paint.
    if (!getColour(slot))
        return whenEmpty;
    const auto [red, green, blue, alpha] = getColour(slot)->getRGBA();
    return {{red, green, blue}, alpha};
}

const AM_ControlType AM_ViewPrimitive::type =
    AM_ControlType::of<AM_ViewPrimitive>("ViewPrimitive", {128, 32}, LabelPlacement::below);

AM_ViewPrimitive::AM_ViewPrimitive(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_SceneControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = primitivePorts,
                            .colours = primitiveColours,
                            .graphics = primitiveGraphics,
                            .flags = ControlFlag::primitive});
    getPropertyDescriptions().reset();
}

AM_Properties AM_ViewPrimitive::getPropertyDescriptions() {
    // Radius and extents are shares of the rectangle's size, while extrusion is a height in its
    // units. The numbers of baseShape and capStyle follow the order of the enums Shape and Cap,
    // and shape 3 is met as a sphere, like 0.
    return {
        {"specular", sharpness_, 0, 100, 5, 1},
        {"specDepth", highlightDepth_, 0, 1, 0.3f, 0.01f},
        {"ambient", ambientWeight_, 0, 1, 0.1f, 0.01f},
        {"diffuse", diffuseWeight_, 0, 1, 0.6f, 0.01f},
        {"reflection", reflection_, 0, 1, 0.1f, 0.01f},
        {"baseShape", shape_, 0, 3, 1},
        {"capStyle", cap_, 0, 2, 2},
        {"radius", radius_, 0.2f, 10, 0.5f, 0.1f},
        {"bevel", bevel_, 0, 1, 0, 0.01f},
        {"extrusion", extrusion_, 0, 100, 10, 1},
        {"extent1", extents_.x, 0.1f, 1, 0.5f, 0.01f},
        {"extent2", extents_.y, 0.1f, 1, 0.4f, 0.01f},
        {"parent bounds", claimsParentBounds_, false},
        {"anisotropy_density", rippleDensity_, 0.01f, 4, 0.01f, 0.01f},
        {"anisotropy_height", rippleFlatness_, 0, 2, 2, 0.01f},
    };
}

void AM_ViewPrimitive::prepareAsPrimitive() {
    // The diffuse paint has to come first, because the specular and ambient ones fall back on it
    // when their slots are empty.
    diffuse_ = getPaint(0, {});
    specular_ = getPaint(1, diffuse_);
    ambient_ = getPaint(2, diffuse_);
    const AM_Rect& bounds = getBounds();
    centre_ = {bounds.centre().x, bounds.centre().y, extrusion_};
    // Grows with the square of the setting: 5 gives an exponent of 4, 100 gives 1600.
    exponent_ = 0.16f * sharpness_ * sharpness_;
    const vec3 half{bounds.width * extents_.x, bounds.height * extents_.y, 0.0f};
    // The centre lies at the height of the top face, so the box goes down from there by the whole
    // extrusion and stands on level 0. The extents are half sizes: 0.5 fills the rectangle's
    // width.
    boxLow_ = centre_ - half - vec3{0, 0, extrusion_};
    boxHigh_ = centre_ + half;
}

void AM_ViewPrimitive::draw(AM_Context& context) {
    constexpr float eyeHeight = 1000.0f;
    prepareAsPrimitive();
    const AM_PixelView pixels = context.getPixels();
    // Cutting the area to the pixel bounds keeps every access in the loops inside the picture.
    const AM_PixelRect area = AM_PixelRect::enclosing(context.toDevice(context.getClipRect()))
                                  .intersected(pixels.bounds());
    const vec2 origin = context.toDevice(vec2{});
    for (int y = area.y; y < area.bottom(); ++y) {
        for (int x = area.x; x < area.right(); ++x) {
            // Goes back from device pixels to the control's units: with the origin at 10 and a
            // scale of 2, pixel 14 is at 2.
            const vec2 point =
                (vec2{static_cast<float>(x), static_cast<float>(y)} - origin) / context.getScale();
            const Meeting meeting = intersect({{point.x, point.y, eyeHeight}, intoScreen});
            if (meeting.hits)
                pixels.at(x, y) =
                    toLitPixel(shade(context, intoScreen, meeting.point, meeting.normal), 1.0f);
        }
    }
}

vec3 AM_ViewPrimitive::shade(const AM_Context& context, vec3 view, vec3 point, vec3 normal) const {
    vec3 colour = ambient_.colour * ambientWeight_;
    for (const iView_SceneObject* object : context.getLights()) {
        const auto& light = static_cast<const AM_ViewLight&>(*object);
        const AM_ViewLight::Beam beam = light.illuminate(context, *this, point);
        const vec3 arriving =
            light.getLightColour().colour * (beam.intensity * light.getLightColour().alpha);
        // Beams run from the light to the surface, hence the minus: facing is positive where the
        // normal turns towards the light. Other places get no diffuse light.
        if (const float facing = -normal.dot(beam.direction) * diffuse_.alpha * diffuseWeight_;
            facing > 0.0f)
            colour += arriving * diffuse_.colour * (facing * diffuseWeight_);
        // Both vectors run towards the surface, so their negated sum points halfway between light
        // and eye. The test also keeps negative bases out of the power below.
        if (const float mirrored = -(beam.direction + view).normalized().dot(normal);
            mirrored > 0.0f) {
            const float gloss = std::pow(mirrored, light.getHighlightScale() * exponent_);
            colour +=
                arriving * specular_.colour * (light.getSpecularity() * gloss * specular_.alpha);
        }
    }
    return colour;
}

void AM_ViewPrimitive::drawShadedSphere(AM_Context& context, vec2 centre, float radius) const {
    const auto lightAt = [&](vec3 normal) {
        // An empty slot counts as white here, whereas shade() takes the diffuse paint in its
        // place.
        vec3 colour = getPaint(2, {}).colour * ambientWeight_;
        for (const iView_SceneObject* object : context.getLights()) {
            const auto& light = static_cast<const AM_ViewLight&>(*object);
            const vec3 offset = light.getOffset();
            const vec3 direction =
                (offset * offset * offset - vec3{centre.x, centre.y, 0}).normalized();
            const float weight = light.getBrightness() * light.getLightColour().alpha;
            const float mirrored =
                std::clamp((direction + intoScreen).normalized().dot(normal), 0.0f, 1.0f);
            colour += diffuse_.colour * light.getLightColour().colour *
                      (diffuseWeight_ * weight * std::max(normal.dot(direction), 0.0f));
            colour +=
                getPaint(1, {}).colour * (highlightDepth_ * weight * std::pow(mirrored, exponent_));
        }
        return colour;
    };
    // Four samples per pixel, half a pixel apart, smooth the rim.
    constexpr vec2 samples[] = {{0, 0}, {0.5f, 0}, {0, 0.5f}, {0.5f, 0.5f}};
    const AM_PixelView pixels = context.getPixels();
    // An empty rectangle at the centre grows by the radius and one more pixel, which leaves room
    // for the partly covered rim.
    const AM_PixelRect area =
        AM_PixelRect::enclosing(AM_Rect{centre.x, centre.y, 0, 0}.inset(-radius - 1))
            .intersected(pixels.bounds());
    for (int y = area.y; y < area.bottom(); ++y) {
        for (int x = area.x; x < area.right(); ++x) {
            vec3 sum;
            float count = 0.0f;
            for (const vec2 sample : samples) {
                const vec2 inwards =
                    centre - vec2{static_cast<float>(x), static_cast<float>(y)} - sample;
                // Only samples within the circle have a depth whose root can be taken; the others
                // count as uncovered.
                if (const float depth = radius * radius - inwards.lengthSquared(); depth >= 0.0f) {
                    sum += lightAt(vec3{inwards.x, inwards.y, -std::sqrt(depth)}.normalized());
                    ++count;
                }
            }
            // The colour is the mean of the samples that hit, and the missing ones lower the cover
            // alone. Two of four hits give the full colour at half cover, so the rim does not
            // darken. Without a hit there is nothing to divide by, and the pixel stays.
            if (count > 0.0f)
                pixels.at(x, y) = AM_PixelMath::over(
                    pixels.at(x, y), toLitPixel(sum * (1.0f / count), count / 4.0f));
        }
    }
}
