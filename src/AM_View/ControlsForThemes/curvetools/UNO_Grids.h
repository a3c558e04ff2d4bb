// The grids behind a curve. Places are those of the curve.
#pragma once

#include "Platform/AM_Geometry.h"

#include <string>
#include <vector>

class Abstract_UNO_Grid {
public:
    // As the info line tells a point's place.
    struct Coordinates {
        vec2 position;
        int cycle = 0;  // from 1; 0: none is shown
    };

    virtual ~Abstract_UNO_Grid() = default;

    // Before use; lines shouldn't lie closer together than that.
    virtual void prepare(float /*minimumSpacing*/) {}
    // Up to that place.
    virtual int numVerticalLines(float x) const = 0;
    virtual float verticalLinePos(int line) const = 0;
    virtual std::string verticalLineLabel(int line) const = 0;
    virtual bool isMajorVerticalLine(int line) const = 0;
    virtual Coordinates toGridCoordinates(vec2 point) const = 0;

    int numHorizontalLines() const { return rows + 1; }
    float horizontalLinePos(int line) const {
        return static_cast<float>(line) / static_cast<float>(rows);
    }
    // They count from the top.
    std::string horizontalLineLabel(int line) const;
    // The nearest crossing.
    vec2 snap(vec2 point) const;

    int rows = 4;  // at least 1

protected:
    virtual float snapX(float x) const = 0;
};

// So many columns in each cycle.
class UNO_Grid_NormalizedAdjustable : public Abstract_UNO_Grid {
public:
    int numVerticalLines(float x) const override;
    float verticalLinePos(int line) const override;
    std::string verticalLineLabel(int line) const override;
    bool isMajorVerticalLine(int line) const override { return line % columns == 0; }
    Coordinates toGridCoordinates(vec2 point) const override;

    int columns = 4;              // at least 1
    bool plainNumbering = false;  // a waveform has only one cycle

protected:
    float snapX(float x) const override;
};

// The harmonics 1 to 1024 over one cycle, an octave to each tenth.
class UNO_Grid_LogarithmicX : public Abstract_UNO_Grid {
public:
    void prepare(float minimumSpacing) override;
    int numVerticalLines(float /*x*/) const override { return static_cast<int>(lines_.size()); }
    float verticalLinePos(int line) const override;
    std::string verticalLineLabel(int line) const override;
    bool isMajorVerticalLine(int line) const override;
    Coordinates toGridCoordinates(vec2 point) const override;

protected:
    float snapX(float x) const override;

private:
    bool hasLine(int line) const { return line >= 0 && line < std::ssize(lines_); }

    std::vector<float> lines_{0.0f, 1.0f};
};
