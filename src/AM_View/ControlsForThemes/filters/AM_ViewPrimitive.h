// Solid shapes that are drawn by casting a ray through each pixel, and the lights that they stand
// in.
#pragma once

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/vec3.h"

// An off-screen pane hands those among its children to its picture, where they meet.
class AM_SceneControl : public AM_ViewControl, public iView_SceneObject {
public:
    AM_Rect getPaintBounds() const override;
    void mouseWheel(int /*step*/, unsigned /*modifiers*/) override {}
    void propertyChanged(std::string_view /*name*/) override { invalidate(); }

protected:
    using AM_ViewControl::AM_ViewControl;

    struct Paint {
        vec3 colour{1, 1, 1};
        float alpha = 1.0f;
    };
    Paint getPaint(int slot, const Paint& whenEmpty) const;
};

// A sphere, an upright cylinder or a box with bevelled edges.
class AM_ViewPrimitive : public AM_SceneControl {
public:
    static const AM_ControlType type;

    struct Ray {
        vec3 origin;
        vec3 direction;  // of length 1
    };
    struct Meeting {
        bool hits = false;
        vec3 point;             // of a miss, where a round shape comes nearest
        float distance = 0.0f;  // by which the ray passes; negative inside
        vec3 normal{0, 0, 1};
    };

    AM_ViewPrimitive(AM_ViewMan& viewMan, const AM_Rect& bounds);
    AM_Properties getPropertyDescriptions() override;
    void draw(AM_Context& context) override;

    // Takes over bounds, colours and properties for the operations below.
    void prepareAsPrimitive() override;
    Meeting intersect(const Ray& ray) const;
    // Red, green and blue, not limited to 1.
    vec3 shade(const AM_Context& context, vec3 view, vec3 point, vec3 normal) const;
    // A lit ball with smooth edges and without shadows, in pixels.
    void drawShadedSphere(AM_Context& context, vec2 centre, float radius) const;

private:
    enum class Shape { sphere, cylinder, box, ball };
    enum class Cap { spherical, rippled, flat };

    vec3 surfaceNormal(vec3 point) const;
    Meeting intersectSphere(const Ray& ray) const;
    Meeting intersectCylinder(const Ray& ray) const;
    Meeting passCylinder(const Ray& ray, float radius) const;
    Meeting intersectBox(const Ray& ray) const;
    vec3 bevelNormal(vec3 point) const;

    float sharpness_, highlightDepth_, ambientWeight_, diffuseWeight_, radius_, bevel_, extrusion_;
    float rippleDensity_, rippleFlatness_;
    vec2 extents_;
    Shape shape_;
    Cap cap_;
    float reflection_;         // only kept
    bool claimsParentBounds_;  // only kept

    Paint diffuse_, specular_, ambient_;
    vec3 centre_, boxLow_, boxHigh_;
    float exponent_ = 0.0f;
};

// A point light, placed relative to its own rectangle. It draws nothing.
class AM_ViewLight : public AM_SceneControl {
public:
    static const AM_ControlType type;

    struct Beam {
        vec3 direction;  // from the light
        float intensity = 0.0f;
    };

    AM_ViewLight(AM_ViewMan& viewMan, const AM_Rect& bounds);
    AM_Properties getPropertyDescriptions() override;

    void prepareAsLight() override;
    // What reaches a point of a primitive past the context's other ones: with shadows as soft as
    // the light is large, with hard ones, or from the four corners of its area.
    Beam illuminate(const AM_Context& context, const AM_ViewPrimitive& lit, vec3 point) const;
    Beam illuminateHard(const AM_Context& context, const AM_ViewPrimitive& lit, vec3 point) const;
    Beam illuminateArea(const AM_Context& context, const AM_ViewPrimitive& lit, vec3 point) const;

    float getHighlightScale() const { return highlightScale_; }
    float getSpecularity() const { return specularity_; }
    const Paint& getLightColour() const { return paint_; }
    float getBrightness() const { return brightness_; }
    // As the properties give it.
    vec3 getOffset() const { return offset_; }

private:
    vec3 getPosition() const;
    Beam castFrom(vec3 source, const AM_Context& context, const AM_ViewPrimitive& lit,
                  vec3 point) const;

    vec3 offset_;
    float brightness_, specularity_, softness_, size_;
    float fallOff_;  // only kept
    Paint paint_;
    float highlightScale_ = 1.0f;
};
