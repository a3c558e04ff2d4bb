// The editor of a set of sixteen waves: their points are moved, or their samples painted.
#pragma once

#include "AM_View/Controls/common/AM_CurveStyle.h"
#include "AM_View/ControlsForThemes/envelopes/WaveSet.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/geometry/AM_Path.h"

class AM_View_MultiOrder;

// It edits its own copies of the two records and sends them whole. A strip may attach itself; that
// hears which waves have changed, and asks for the operations on whole waves.
class AM_View_Multipoint : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { curvePort, valuesPort, selectPort, modePort };
    enum ColourSlot {
        backgroundColour,
        borderColour,
        dotColour,
        lineColour,
        textColour,
        selectDotColour,
        morphColour,
        fillColour,
    };
    enum GraphicSlot { backgroundGraphic };

    // The numbers of its menu entries. Those below followSelect fix the current wave.
    enum Command : uint32_t {
        followSelect = WaveSet::numWaves,
        copyWaveSet = 32,
        pasteWaveSet,
        insertPoint = 35,
        removePoint,
        makeSmooth = 40,
        makeLinear,
        makePeaks,
        distribute = 45,
        lineUpOrClear,
        blur = 50,
        sharpen,
        maximize,
    };

    AM_View_Multipoint(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Waves count from 0 to 15. The edits act on the record that the mode shows.
    virtual int getCurrentWave() const { return currentWave_; }
    virtual void setCurrentWave(int wave);
    // The waves between move up by one place.
    virtual void moveWave(int source, int target);
    virtual void copyWave(int source, int target);
    // Replaces those between the two.
    virtual void interpolateWaves(int first, int second);
    virtual void attachMultiOrder(AM_View_MultiOrder* strip);
    AM_View_MultiOrder* getMultiOrder() const { return strip_; }
    // Both answer a buffer that the next call overwrites: 256 samples, and of each of so many
    // stretches of them the largest.
    virtual std::span<const float> renderWave(int wave);
    virtual std::span<const float> getWaveThumbnail(int wave, int numBins);

    // From a point's x and y to editor units.
    vec2 toScreen(vec2 position) const;

    void setParameterValue(int port, const AM_PortValue& value) override;
    AM_Properties getPropertyDescriptions() override { return style_.properties(); }
    void draw(AM_Context& context) override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void cancelTracking() override;
    void mouseWheel(int, unsigned) override {}
    // One position of the pointer, for the gesture that is under way.
    virtual void dragTo(vec2 point, bool sends);

private:
    enum class Mode { periodic, endsAtBottom, samples };
    enum class Gesture { none, rubberBand, move, shape, paint };
    enum class Changed { currentWave, allWaves };

    struct Drag {
        Gesture gesture = Gesture::none;
        vec2 anchor = {};   // starts as the press; follows the pointer unless a band is open
        vec2 last = {};     // where the pointer was last
        AM_Rect area = {};  // the rubber band, or where the pointer may go with the selection
        std::optional<int> sample = {};  // from which the next stroke is drawn
    };

    WaveSet::Ending getEnding() const;
    WaveSet::Curve getCurve() const { return curves_.getWave(currentWave_); }
    AM_Rect getGraphRect() const;
    vec2 fromScreen(vec2 point) const;

    void takeRecord(int port, const AM_PortValue& value);
    void takeMode(float value);
    void showWave(int wave);
    int getNearestWave() const;
    void tellStrip(Changed changed);
    void sendRecord(Port port, Changed changed);
    template <typename Edit>
    void editWaves(const Edit& edit);

    void drawCurves(AM_Context& context) const;
    void drawMorphedCurve(AM_Context& context) const;
    void drawDots(AM_Context& context, const WaveSet::Curve& curve) const;
    void drawSamples(AM_Context& context) const;
    void appendSegment(AM_Path& path, const WaveSet::Segment& segment, int numLines) const;

    std::optional<int> findPointAt(vec2 point) const;
    bool pressPoints(vec2 point, unsigned modifiers);
    void pressPointsSecondary(vec2 point, unsigned modifiers);
    bool pressSamples(vec2 point, unsigned modifiers);
    void moveSelection(vec2 point);
    void shapeSelection(vec2 point);
    void paintSamples(vec2 point);
    void selectInBand();
    void addPoint(vec2 position);
    void dropPoint(int point);

    void addCommandItem(Command command, std::string_view text);
    void addClipboardItems();
    void showCurveMenu(vec2 point, std::optional<int> index);
    void showSampleMenu(vec2 point);
    void runCommand(uint32_t command);
    void editCurve(Command command);
    void editSamples(void (*edit)(WaveSet::Samples&));

    WaveSet::CurveRecord curves_;
    WaveSet::ValueRecord values_;
    std::array<float, 256> rendered_{};
    Mode mode_ = Mode::periodic;
    float morphPosition_ = 0.0f;  // in waves
    bool followsSelect_ = true;
    int currentWave_ = 0;
    WaveSet::Selection selection_;
    Drag drag_;
    vec2 menuPosition_;  // for insertPoint
    int menuPoint_ = 0;  // for removePoint
    AM_ControlRef<AM_View_MultiOrder> strip_;
    AM_CurveStyle style_;
};
