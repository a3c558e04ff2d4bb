// The linear fader, which also serves as a switch over named values.
#pragma once

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/Controls/knobs/AM_SnapList.h"
#include "AM_View/Controls/knobs/AM_ValueNameTable.h"
#include "AM_View/Controls/knobs/AM_ValuePress.h"
#include "AM_View/Controls/modulation/AM_View_ModClient.h"
#include "AM_View/core/LayerSelectionExtension.h"

// Its edits can switch the layers of up to eight panes.
class AM_View_Slider : public AM_View_ModClient {
public:
    static const AM_ControlType type;
    enum Port { valuePort, feedbackPort, snappingPort };
    enum ColourSlot { backgroundColour, borderColour, valueColour };
    enum GraphicSlot { backgroundGraphic, valueGraphic, handleGraphic };

    AM_View_Slider(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // For as long as the port is unbound.
    void setRange(float minimum, float maximum, float defaultValue);

    // The handle's way, 0 at the left or at the bottom.
    virtual float getNormalizedValue() const;
    // The whole track without a handle graphic.
    virtual AM_Rect layoutHandle() const;
    virtual bool hitsHandle(vec2 point) const;
    virtual float valueFromPoint(vec2 point) const;
    // Of a relative drag: a round number near the one at which the handle follows the pointer.
    virtual float getValuePerPixel() const;
    // Whether a click steps on to the next value.
    bool isIterativeClick() const;

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void sendParameterValue(int port, const AM_PortValue& value) override;
    void showParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 /*point*/) override { cancelTracking(); }
    void cancelTracking() override;
    void mouseWheel(int step, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;

    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

    void collectPreferences(std::vector<const PreferenceDescriptor*>& list) override;
    bool wantsPreference(std::string_view key) const override;
    void preferenceChanged(std::string_view key, std::string_view value) override;

protected:
    void MC_drawModulation(AM_Context& context, float depth,
                           const AM_ModulationColours& colours) override;

private:
    enum class IterativeMode { off, onlyButtons, all };
    enum class Drag {
        none,
        straight,  // to the whole number under the pointer
        fine,
        direct,  // to the hundredth under the pointer, for a slider that is long for its range
        relative,
        absolute,
    };

    AM_Properties sliderProperties();
    bool hasValueNames() const { return !valueNames_.isEmpty(); }
    float getShownValue() const { return feedbackIsValue_ ? feedback_ : value_.value(); }
    AM_Rect getTrack() const;
    float alongAxis(vec2 size) const { return isVertical_ ? size.y : size.x; }
    float getHandleLength() const;
    // From a share of the way from the left or the top to a share of the range.
    float orient(float share) const { return isVertical_ != isUpsideDown_ ? 1.0f - share : share; }
    void drawValueBar(AM_Context& context) const;

    void takeFeedback();
    void iterate();
    bool dragsRelatively(vec2 point, unsigned modifiers) const;
    Drag chooseDrag(vec2 point, unsigned modifiers) const;
    float getDraggedValue(vec2 point) const;
    float getAbsoluteValue(vec2 point) const;
    float snapValue(float value) const;
    void showContextMenu(vec2 point, unsigned modifiers);

    AM_PortPosition value_{*this, valuePort, unitRange};
    AM_ValueNameTable valueNames_;
    AM_SnapList snapList_;
    LayerSelectionExtension layers_;
    float feedback_ = 0.0f;

    AM_Growth insets_;
    bool feedbackIsValue_;
    bool returnsToDefault_;
    bool enablesRelative_;
    bool isVertical_;
    bool isUpsideDown_;
    IterativeMode iterativeMode_ = IterativeMode::off;

    Drag drag_ = Drag::none;
    bool isSnapping_ = false;
    AM_ValuePress press_;
};
