// Shows what an engine publishes: up to four curves, an oscilloscope, a spectrum or a point cloud.
#pragma once

#include "AM_View/ControlsForThemes/graphs/AM_GraphAnalysis.h"
#include "AM_View/ControlsForThemes/graphs/AM_GraphControl.h"
#include "AM_View/ControlsForThemes/graphs/AM_GraphSpectrum.h"
#include "AM_View/transfer/AM_DragDrop.h"

// Of the four ports that carry something to show, the one that was connected last is shown.
class AM_View_DataGraph : public AM_GraphControl, public AM_DragDrop::Receiver {
public:
    static const AM_ControlType type;
    // The values are the places in the table of port descriptors, so the two must change together.
    enum Port {
        curvesPort,
        scopePort,
        updatePort,
        spectrumPort,
        blurPort,
        meterOnPort,
        pointsPort,
        meterOffPort,
        // The first of four ports in a row, 8 to 11; wheelPort skips past them to 12.
        scopeSourcePorts,
        wheelPort = scopeSourcePorts + 4,
        gridLevelPort,
        samplePathPort,
    };
    // The values are the places in the table of colour names. The third and fourth curve colours
    // come after marks and grid, so a curve's slot has to be looked up in curveColours, not
    // counted on from valueColour.
    enum ColourSlot {
        backgroundColour,
        borderColour,
        valueColour,
        value2Colour,
        marksColour,
        gridColour,
        value3Colour,
        value4Colour,
    };

    AM_View_DataGraph(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Empty while none of the four ports is connected.
    std::optional<Port> getShownPort() const { return shownPort_; }
    const AM_GraphPaths& getPaths() const { return paths_; }
    const AM_GraphAnalysis& getAnalysis() const { return analysis_; }

    AM_Properties getPropertyDescriptions() override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void timer() override;
    void draw(AM_Context& context) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;

    bool acceptsModule(const AM_ModuleRequest& request) override;
    void selectModule(const AM_ModuleRequest& request) override;
    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session) override;
    bool performDrop(AM_DragDrop::Session& session) override;

private:
    static constexpr int numCurves = AM_GraphPaths::maximumCurves;
    // Indexed by curve, and must have an entry for each of numCurves.
    static constexpr int curveColours[] = {valueColour, value2Colour, value3Colour, value4Colour};

    // The property table refers to these members directly, so a change made through a property
    // reaches the next frame that reads them.
    struct Style {
        AM_GraphPathStyle path;
        float lowestLevel;     // only kept for the skin
        float thickLineWidth;  // the same
        float levelRange;      // dB
        int redrawsBeforeStandby;
        AM_TextAlignment labelPosition;
        float hexagonClip;
        int glowFunction;
        int screens;
        float pointRadius;
    };

    // The heights between which a curve has its grid.
    struct GridBand {
        // Shares of the height, counted from the bottom, whereas drawing counts from the top. Zero
        // levels at 0.25 and 0.75 give the bands 0 to 0.5 and 0.5 to 1.
        float lower = 0.0f;
        float upper = 1.0f;
    };

    AM_Properties styleProperties();
    bool isProductOneOf(std::initializer_list<std::string_view> names) const;

    // ---- Frames ----

    const PreferenceDescriptor& getModePreference() const override;
    bool followRecords() override;
    // Has to run before paintFrame, which draws the paths that this one fills; false means there
    // is nothing to draw.
    bool prepareFrame(bool isNew) override;
    void fadeTrail(AM_Context& picture) override;
    void paintFrame(AM_Context& picture) override;

    // Updates position in place and returns whether it moved.
    bool followMeter(int port, float& position);
    // Changes the countdowns with each call, so it may be called only once a tick.
    bool isFrameDue();
    void calculatePath();
    void strokePolylines(AM_Context& picture) const;
    void strokeMeterHighlight(AM_Context& picture) const;
    void fillPolygons(AM_Context& picture);
    void fillCurve(AM_Context& picture, int curve) const;
    void plotPixels(AM_Context& picture) const;

    // ---- Grids and overlays ----

    bool hasCurve(int curve) const { return paths_.paths[curve].size() > 1; }
    // Empty if the curve gets no grid of its own.
    std::optional<GridBand> findGridBand(int curve) const;
    void drawBackgroundGrid(AM_Context& context);
    void drawCurveGrid(AM_Context& context, int curve, GridBand band) const;
    void drawGridLine(AM_Context& context, GridBand band, float y, float width, float label) const;
    void drawTimeGrid(AM_Context& context) const;
    void drawFrequencyGrid(AM_Context& context) const;
    void drawCurveNames(AM_Context& context) const;
    void drawOverlays(AM_Context& context) const;

    // ---- Input ----

    bool canHover() const;
    void showMenu(vec2 point, unsigned modifiers);
    int findScopeSource(const AM_ModuleRequest& request) const;
    std::optional<int> chooseScopeSourcePort();

    Style style_{};
    // Decides which reader gets the bytes of record_, and which grid is drawn.
    std::optional<Port> shownPort_;
    WatchedRecord record_;
    AM_GraphCurves curves_;
    AM_GraphSpectrum spectrum_;
    AM_GraphPaths paths_;
    // Must stay below curves_ and paths_: members are constructed in the order of their
    // declaration, and this one is handed both.
    AM_GraphAnalysis analysis_{curves_, paths_, getBounds()};
    // Working space for fillPolygons when curves are screened over one another; it holds one curve
    // at a time.
    AM_OffscreenPicture screenLayer_;
    // Kept between draws and rebuilt when the bounds or the clip differ from the two values below.
    // Level lines are cut to it.
    AM_Path gridOutline_;
    AM_Rect gridOutlineBounds_;
    float gridOutlineClip_ = 0.0f;

    float meterOn_ = 0.0f;  // 0..1
    float meterOff_ = 0.0f;
    // Empty until the first reading, which therefore counts as a change.
    std::optional<float> lastUpdateValue_;
    // Ticks on which "DoUpdate" still asks for a frame; each change of its value fills it up
    // again.
    int framesToStandby_ = 0;
    int ticksToFrame_ = 0;
    int ticksToKeepAlive_ = 0;
    // A frame has been asked for and not yet let through.
    bool isArmed_ = false;

    bool removesPins_ = false;  // the present drag does
    int nextScopeSource_ = 0;
};
