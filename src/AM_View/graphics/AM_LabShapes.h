// Shapes for trying things out in the shape lab.
#pragma once

#include "AM_View/graphics/AM_Shape.h"

// A pattern of cells that excite their near neighbours and inhibit the far ones. It evolves while
// it is painted, and starts anew whenever "restart" is changed.
class AM_CellShape : public AM_Shape {
public:
    static constexpr std::string_view typeName = "Cell Shape";
    AM_CellShape(iView_Owner* owner, int themeIndex);

    std::string_view getTypeName() const override { return typeName; }
    int getNumColours() const override { return 1; }
    AM_Properties getPropertyDescriptions() override;
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;

private:
    void evolve();

    std::vector<float> cells_;  // empty until the first paint
    int paintsUntilStep_ = 0;
    float nearRadius_{}, farRadius_{};
    float nearWeight_{}, farWeight_{};
    float offset_{};
    float restart_{};
};

// Five points, in percent of the rectangle, and a line width.
class AM_FivePointShape : public AM_Shape {
public:
    int getNumColours() const override { return 2; }

protected:
    using AM_Shape::AM_Shape;
    AM_Properties pointProperties();
    AM_Path placePoints(const AM_Rect& rect) const;

    float lineWidth_{};

private:
    std::array<vec2, 5> points_;
};

// A wide line with round caps through the points, and a thin closed one over it.
class AM_MiterTest : public AM_FivePointShape {
public:
    static constexpr std::string_view typeName = "miter test";
    AM_MiterTest(iView_Owner* owner, int themeIndex);

    std::string_view getTypeName() const override { return typeName; }
    AM_Properties getPropertyDescriptions() override;
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;
};

// A circle around the middle point.
class AM_RingTest : public AM_FivePointShape {
public:
    static constexpr std::string_view typeName = "ring test";
    AM_RingTest(iView_Owner* owner, int themeIndex);

    std::string_view getTypeName() const override { return typeName; }
    AM_Properties getPropertyDescriptions() override;
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;

private:
    float radius_{};
};
