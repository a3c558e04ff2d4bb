// The responses of an equaliser's two shelves and two bells, and their sum, with a handle for each.
#pragma once

#include "AM_View/ControlsForThemes/pads/AM_SplineResampler.h"
#include "AM_View/core/AM_FontControl.h"

struct SplineEQBand {
    enum class Type { bell, lowShelf, highShelf };

    Type type;
    float frequency;    // Hz
    float gain = 0.0f;  // dB
    float q = 1.0f;
};

// A drag sets frequency and gain, the wheel the Q. The ports are laid out for eight bands.
class AM_View_SplineEQ : public AM_FontControl {
public:
    static const AM_ControlType type;
    static constexpr int numBands = 4;
    static constexpr int numBandSlots = 8;
    enum Port {
        firstPitchPort,  // semitones from 55 Hz
        firstGainPort = numBandSlots,
        firstQPort = 2 * numBandSlots,  // percent
        globalGainPort = 3 * numBandSlots,
        morphPort,
    };

    AM_View_SplineEQ(AM_ViewMan& viewMan, const AM_Rect& bounds);

    static float qFromPercent(float percent);
    // From the left edge of the graph.
    float freqToX(float frequency) const;
    float xToFreq(float x) const;
    const SplineEQBand& getBand(int band) const { return bands_[static_cast<std::size_t>(band)]; }
    vec2 getHandle(int band) const;
    // Within the graph, before the global gain: the first point, one for each column, the last.
    virtual void computeBandCurve(std::vector<vec2>& curve, const SplineEQBand& band);

    void setParameterValue(int port, const AM_PortValue& value) override;
    AM_PortValue getPortValuePointer(int /*port*/) const override { return {}; }

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void draw(AM_Context& context) override;

private:
    enum ColourSlot { zeroLineColour = 1, sumColour, firstBandColour };
    enum class Part { handle, curve, fill };

    AM_Rect getGraph() const;
    float gainToY(float gain) const;
    // Of the graph's coordinates, which the global gain moves.
    vec2 getOrigin() const;
    bool hitsHandle(int band, vec2 point) const;
    std::optional<int> findBand(vec2 point) const;
    void send(int port, float value);

    bool useBandColour(AM_Context& context, int band, Part part) const;
    void drawBand(AM_Context& context, int band);
    void drawBandHandle(AM_Context& context, int band) const;
    void drawFrequency(AM_Context& context, int band) const;
    void drawSumCurve(AM_Context& context) const;

    std::array<SplineEQBand, numBands> bands_;
    float globalGain_ = 0.0f;
    int dragged_ = 0;
    std::optional<int> hovered_;

    // An empty curve is made anew.
    std::array<std::vector<vec2>, numBands> curves_;
    vec2 sizeOfCurves_;
    std::vector<SplineSegment> segments_;
};
