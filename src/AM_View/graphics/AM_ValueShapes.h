// Shapes that show a control's position. Angles are in degrees, 0 up and growing clockwise.
#pragma once

#include "AM_View/graphics/AM_Shape.h"

// A pointer that turns with the value. Radii are in percent of half the width.
class AM_ShapeRotateTri : public AM_Shape {
public:
    static constexpr std::string_view typeName = "rotate tri";
    AM_ShapeRotateTri(iView_Owner* owner, int themeIndex);

    std::string_view getTypeName() const override { return typeName; }
    int getNumColours() const override { return 1; }
    AM_Properties getPropertyDescriptions() override;
    void buildGeometry(AM_Path& points, const AM_Rect& rect, float value) const override;

private:
    float minAngle_{}, maxAngle_{};
    float innerRadius_{}, outerRadius_{};
    float arrowAngle_{};
};

// A scale of bars or dots, with finer ticks between the main ones. A gradient runs along the ring.
class AM_ShapeTickRing : public AM_Shape {
public:
    static constexpr std::string_view typeName = "tick ring";
    AM_ShapeTickRing(iView_Owner* owner, int themeIndex);

    std::string_view getTypeName() const override { return typeName; }
    int getNumColours() const override { return 1; }
    AM_Properties getPropertyDescriptions() override;
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;

private:
    void buildTick(AM_Path& points, const AM_Rect& rect, float degrees, bool isMain) const;

    float minAngle_{}, maxAngle_{};
    float numTicks_{}, numDivs_{};
    float innerRadius_{}, outerRadius_{};
    float tickWidth_{}, divWidth_{}, divLen_{};
    float shape_{};  // 0 bars, 1 dots
};

// A ring segment that moves and grows with the value, or an arc with round ends.
class AM_ShapeCirc : public AM_Shape {
public:
    static constexpr std::string_view typeName = "circ";
    AM_ShapeCirc(iView_Owner* owner, int themeIndex);

    std::string_view getTypeName() const override { return typeName; }
    int getNumColours() const override { return 4; }
    std::string colourName(int index) const override;
    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void writeRecord(std::ostream& script) override;
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;

private:
    // Radii are fractions of the rectangle's smaller side.
    struct Sector {
        float rotation{}, angle{};
        float inner{}, outer{};
    };

    // The fields that the records "angles" and "radius" address by their ids; none for other names.
    std::vector<float*> getNumberedFields(std::string_view name);
    AM_RGBA mixColours(const AM_PaintOptions& options) const;
    void paintRingSegment(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options);
    void paintArc(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options);

    Sector atMinimum_;
    Sector atMaximum_;
    float optionSize_{};
    int shapeOption_{};
};

// A polygon with round corners that turns with the value; bowed edges make it a star. Here 0
// degrees points right.
class AM_ShapeStar : public AM_Shape {
public:
    static constexpr std::string_view typeName = "star shape";
    AM_ShapeStar(iView_Owner* owner, int themeIndex);

    std::string_view getTypeName() const override { return typeName; }
    int getNumColours() const override { return 2; }
    std::string_view getParameterName(int index) override;
    void buildGeometry(AM_Path& points, const AM_Rect& rect, float value) const override;
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;

protected:
    AM_Properties getOwnParameters() override;

private:
    float minAngle_{}, maxAngle_{};
    float numEdges_{};
    float cornerRadius_{}, edgeBow_{};
    float outlineWidth_{};
};

// A rectangle with pointed sides.
class AM_ShapeHexaRect : public AM_Shape {
public:
    static constexpr std::string_view typeName = "hexarect";
    AM_ShapeHexaRect(iView_Owner* owner, int themeIndex) : AM_Shape(owner, themeIndex) {}

    // Appends the figure one unit inside the rectangle, anticlockwise on the screen, and answers
    // the count of its points: 6 or 8, and none unless the percentage is above 0.
    static int buildOutline(AM_Path& points, float cornerPercent, const AM_Rect& rect);

    std::string_view getTypeName() const override { return typeName; }
    int getNumColours() const override { return 1; }
    AM_Properties getPropertyDescriptions() override;
    void buildGeometry(AM_Path& points, const AM_Rect& rect, float value) const override;

private:
    float cornerPercent_{};
};
