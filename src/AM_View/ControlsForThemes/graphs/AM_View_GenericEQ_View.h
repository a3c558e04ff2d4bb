// An equaliser of up to eight bands, whose layout follows the names of a mode parameter's values.
#pragma once

#include "AM_View/ControlsForThemes/graphs/AM_GenericEQ_Curves.h"
#include "AM_View/core/AM_FontControl.h"

// The ports are the frequencies of all bands, their gains, their Qs and the output gain (the
// "settings"); then the engine's live value of each, the mode and the actions.
class AM_View_GenericEQ_View : public AM_FontControl {
public:
    static const AM_ControlType type;
    static constexpr int maximumBands = 8;
    enum Port {
        frequencyPorts = 0,
        gainPorts = maximumBands,
        qPorts = 2 * maximumBands,
        outputPort = 3 * maximumBands,
        numSettings,
        livePorts = numSettings,
        modePort = 2 * numSettings,
        actionPort,
    };
    enum ColourSlot {
        backgroundColour,
        borderColour,
        valueColour,
        meterColour,
        handleColours,
        handleOutlineColour = handleColours + maximumBands,
        handleTextColour,
        fillColours,
        outlineColours = fillColours + maximumBands,
        neutralLineColour = outlineColours + maximumBands,
        outputHandleColour,
    };

    // The bands that one mode has.
    struct FilterConfiguration {
        std::string_view name;
        int numBands;
        std::array<AM_GenericEQ::FilterType, maximumBands> filterTypes;
        bool isPassStyle = false;  // its bands are filters side by side, and have no sum
        bool hasFormants = false;
    };

    AM_View_GenericEQ_View(AM_ViewMan& viewMan, const AM_Rect& bounds);

    const FilterConfiguration& getConfiguration() const { return *configuration_; }
    // By the band's settings, or by its live values.
    const AM_GenericEQ::Curve& getBandCurve(int band, bool isLive);

    AM_Properties getPropertyDescriptions() override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;
    void draw(AM_Context& context) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void cancelTracking() override { selectHandle(std::nullopt); }
    void mouseWheel(int, unsigned) override {}

private:
    using Settings = std::array<float, numSettings>;

    static constexpr int outputHandle = maximumBands;  // the others are the bands' numbers
    static constexpr float gainLimit = 24.0f;
    static constexpr float outputHandleSize = 20.0f;

    struct Style {
        float meterLineWidth;
        float neutralLineWidth;
        float handleSize;
        float bandOutlineWidth;
        float handleInactiveAlpha;
        float bandOutlineAlpha;
        float handleHighlightAlpha;
        bool outlinesWholeBand;
    };

    // All that a curve depends on.
    struct CurveKey {
        AM_GenericEQ::FilterType type;
        AM_GenericEQ::Band band;
        AM_GenericEQ::Band liveBand;
        AM_GenericEQ::Plot plot;
        float pixelScale;

        bool operator==(const CurveKey&) const = default;
    };
    struct CachedCurve {
        std::optional<CurveKey> key;
        AM_GenericEQ::Curve curve;
    };

    AM_Properties styleProperties();
    void initFilterConfigurations();
    void setEQMode(int mode);
    AM_GenericEQ::Plot getPlot() const { return {getBounds()}; }
    AM_GenericEQ::Band getBand(int band, bool isLive) const;

    // ---- Drawing ----

    void followShapeGraphics();
    vec2 getHandleCentre(int band) const;
    AM_Rect getHandleBox(int handle) const;
    void drawBand(AM_Context& context, int band);
    void drawBandOutline(AM_Context& context, int band, const AM_Path& polygon);
    void drawSumCurve(AM_Context& context, bool isLive);
    void drawValueLayer(AM_Context& context);
    void drawMeterLayer(AM_Context& context);
    void drawBandHandle(AM_Context& context, int band) const;
    void drawOutputGainHandle(AM_Context& context) const;

    // ---- Editing ----

    std::optional<int> findHandle(vec2 point) const;
    void selectHandle(std::optional<int> handle);
    void writeSetting(int port, float value);
    void dragBand(int band, vec2 distance);
    void showBandInfo(int band);
    void showMenu(vec2 point, unsigned modifiers);
    void addFormantItems(AM_Menu::Menu& menu);
    void addModeItems(AM_Menu::Menu& menu);
    void addActionItems(AM_Menu::Menu& menu);
    void copyBandValues() const;
    void pasteBandValues();
    void clearBandValues();

    static inline std::optional<Settings> clipboard_;  // of all views in the process

    Style style_{};
    std::array<float, modePort> values_{};
    std::vector<std::pair<int, const FilterConfiguration*>> configurations_;  // with their modes
    const FilterConfiguration* configuration_;
    std::optional<int> mode_;

    AM_GenericEQ::Shapes shapes_;
    std::array<const AM_Graphic*, AM_GenericEQ::Shapes::numFamilies> shapeGraphics_{};
    std::array<std::array<CachedCurve, maximumBands>, 2> curves_;  // of settings, of live values

    std::optional<int> selectedHandle_;
    Settings valuesAtPress_{};
    vec2 lastDragPoint_;
};
