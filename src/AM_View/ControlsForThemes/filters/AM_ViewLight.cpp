// How much of a light reaches a point past the primitives.
#include "AM_View/ControlsForThemes/filters/AM_ViewPrimitive.h"

namespace {

// Finds the direction and strength with which a point light reaches a spot on a primitive, with
// the scene's other primitives casting shadows. Each way of lighting turns the line from light to
// spot into a ray and passes it to the others' intersect(): castFrom() takes only whether one is
// hit, illuminate() takes the narrowest distance and grades the shadow by it. The primitives must
// have been prepared first, since intersect() reads what prepareAsPrimitive() stores, and shading
// reads the colour and highlight scale from prepareAsLight().
constexpr std::string_view lightColours[] = {"Light"};

// Calls `meet` with each other primitive's answer that lies nearer to the source than the point.
template <typename Meet>
void passPrimitives(const AM_Context& context, const AM_ViewPrimitive& lit, vec3 source, vec3 point,
                    Meet meet) {
    // The ray starts at the light, so a meeting's distance from the source tells whether it lies
    // before the lit point. The lit primitive is left out, or it would shadow itself.
    const AM_ViewPrimitive::Ray ray{source, (point - source).normalized()};
    for (const iView_SceneObject* object : context.getPrimitives()) {
        if (object == &lit)
            continue;
        const auto meeting = static_cast<const AM_ViewPrimitive*>(object)->intersect(ray);
        if ((meeting.point - source).lengthSquared() < (point - source).lengthSquared())
            meet(meeting);
    }
}

}  // namespace

const AM_ControlType AM_ViewLight::type = AM_ControlType::of<AM_ViewLight>("ViewLight", {128, 32});

AM_ViewLight::AM_ViewLight(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_SceneControl(viewMan, bounds, type) {
    setupPortsAndResources({.colours = lightColours, .flags = ControlFlag::primitive});
    getPropertyDescriptions().reset();
}

AM_Properties AM_ViewLight::getPropertyDescriptions() {
    return {
        {"x", offset_.x, -100, 100, 0, 1},        {"y", offset_.y, -100, 100, 0, 1},
        {"z", offset_.z, -100, 100, 0, 1},        {"brightness", brightness_, 0, 100, 1, 0.01f},
        {"fallOff", fallOff_, 0, 1, 1, 0.01f},    {"specularity", specularity_, 0, 1, 1, 0.01f},
        {"softness", softness_, 0, 10, 1, 0.01f}, {"size", size_, 1, 100, 1, 0.01f},
    };
}

void AM_ViewLight::prepareAsLight() {
    paint_ = getPaint(0, {});
    // Multiplies the primitive's exponent in shade(): softness 0 leaves it as it is, 1 halves it,
    // and a lower exponent widens the highlight.
    highlightScale_ = std::exp2(-softness_);
}

// The offsets count squared, for fine steps nearby and a long reach.
vec3 AM_ViewLight::getPosition() const {
    const vec2 centre = getBounds().centre();
    // Multiplying by the magnitude keeps the sign: an offset of -5 becomes -25, one of 100 becomes
    // 10000.
    return vec3{centre.x, centre.y, 0} +
           offset_ * vec3{std::abs(offset_.x), std::abs(offset_.y), std::abs(offset_.z)};
}

AM_ViewLight::Beam AM_ViewLight::castFrom(vec3 source, const AM_Context& context,
                                          const AM_ViewPrimitive& lit, vec3 point) const {
    bool isBlocked = false;
    passPrimitives(context, lit, source, point,
                   [&](const auto& meeting) { isBlocked |= meeting.hits; });
    // A blocked beam keeps its direction and has intensity 0, by which illuminateArea() leaves it
    // out.
    return {(point - source).normalized(), isBlocked ? 0.0f : brightness_};
}

AM_ViewLight::Beam AM_ViewLight::illuminateHard(const AM_Context& context,
                                                const AM_ViewPrimitive& lit, vec3 point) const {
    return castFrom(getPosition(), context, lit, point);
}

// The shadow is the deeper the more narrowly the ray passes a primitive, seen from the light.
AM_ViewLight::Beam AM_ViewLight::illuminate(const AM_Context& context, const AM_ViewPrimitive& lit,
                                            vec3 point) const {
    if (size_ <= 1.0f)
        return illuminateHard(context, lit, point);
    const vec3 source = getPosition();
    // With nothing in between, spread is 1 and this start value gives a share of 1 up to a size of
    // about 31.
    float narrowest = 1000.0f;
    vec3 passed = point;
    passPrimitives(context, lit, source, point, [&](const auto& meeting) {
        if (meeting.distance < narrowest) {
            narrowest = meeting.distance;
            passed = meeting.point;
        }
    });
    const float spread =
        (point - source).lengthSquared() / std::max((passed - source).lengthSquared(), 1e-6f);
    // A grazing ray, at distance 0, gets half the brightness. A gap of 2 at size 4 with spread 4
    // gives 2 / 16 * 4 = 0.5, so three quarters of it.
    const float share = std::clamp(narrowest / (size_ * size_) * spread, -1.0f, 1.0f);
    return {(point - source).normalized(), (share + 1.0f) * brightness_ * 0.5f};
}

AM_ViewLight::Beam AM_ViewLight::illuminateArea(const AM_Context& context,
                                                const AM_ViewPrimitive& lit, vec3 point) const {
    Beam sum;
    for (const vec3 corner : {vec3{-1, -1, 0}, vec3{1, -1, 0}, vec3{1, 1, 0}, vec3{-1, 1, 0}}) {
        const Beam beam = castFrom(getPosition() + corner * (size_ * size_), context, lit, point);
        if (beam.intensity > 0.0f)
            sum = {sum.direction + beam.direction, sum.intensity + beam.intensity};
    }
    // Dividing by all four corners lets the blocked ones count as dark: three open corners give
    // three quarters of the brightness.
    return {sum.direction.normalized(), sum.intensity / 4.0f};
}
