// The curve in which a cable hangs, and the styles in which it is painted. Any thread.
#pragma once

#include "AM_View/drawing/AM_Context.h"
#include "AudioModulesFrame/basics/AM_Types.h"

struct AM_WireStyle {
    enum class Weight { thick, slim, line, hair, natural };
    enum class Transparency { solid, seeThru, xRay, ghosted };
    static constexpr ValueName weightNames[] = {"thick", "slim", "line", "hair", "natural"};
    static constexpr ValueName transparencyNames[] = {"solid", "see thru", "x-ray", "ghosted"};

    Weight weight = Weight::slim;
    Transparency transparency = Transparency::seeThru;

    bool operator==(const AM_WireStyle&) const = default;
    float getWidth() const;
    float getOpacity() const;
};

// How a natural cable is lit; each 0..1.
struct AM_WireLighting {
    float ambient = 0.05f;
    float roundness = 0.35f;
    float lightAndShadow = 0.35f;
    float highlight = 0.18f;

    bool operator==(const AM_WireLighting&) const = default;
};

// From the upper end to the lower one; replaces the points.
void computeWireCurve(vec2 start, vec2 end, AM_Path& points);
// With room for the thickest cable; in whole units.
AM_Rect wirePointsBounds(AM_PathView points);
// Whether any of the cable may show in the rectangle.
bool isWireNear(AM_PathView points, const AM_Rect& rect);

// A natural cable gets three flat layers here, which stand in for the shaded one.
void paintWire(AM_Context& context, AM_PathView points, AM_RGBA colour, const AM_WireStyle& style);
// Lit pixel by pixel like a round tube: too slow for the editor's own thread.
void paintShadedWire(AM_Context& context, AM_PathView points, AM_RGBA colour,
                     const AM_WireStyle& style, const AM_WireLighting& lighting);
