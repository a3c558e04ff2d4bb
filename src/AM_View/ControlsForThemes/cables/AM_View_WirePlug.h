// What the two kinds of patch plug share: a face, a colour, and one cable that they show.
#pragma once

#include "AM_View/ControlsForThemes/cables/AM_WirePainting.h"
#include "AM_View/core/AM_ViewControl.h"

// A plug is among the manager's overlays for as long as it shows a cable.
class AM_View_WirePlug : public AM_ViewControl {
public:
    static constexpr int numWireColours = 6;  // "WireC1" to "WireC6"
    static constexpr std::string_view sourcePrefix = "Wire@";
    static constexpr PreferenceDescriptor weightPreference{"Wire In", "WireWeight", "slim",
                                                           AM_WireStyle::weightNames};
    static constexpr PreferenceDescriptor transparencyPreference{
        "Wire In", "WireTransparency", "see thru", AM_WireStyle::transparencyNames};

    // What the plug of the source with that name is called.
    static std::string nameOfSourcePlug(std::string_view source);
    // The colours take turns, in all editors of the process.
    static int takeNextColourIndex();

    int getColourIndex() const { return colourIndex_; }
    // Any number stands for one of the colours. No edit.
    void setColourIndex(int index);
    // Empty while no cable is shown.
    AM_PathView getWirePoints() const { return points_; }

    void draw(AM_Context& context) override;
    void drawOverlay(AM_Context& context, const AM_Rect& clip) override;
    AM_Rect copyBounds() const override;

protected:
    // All that the picture of a cable depends on.
    struct Cable {
        vec2 start;
        vec2 end;
        AM_RGBA colour;
        AM_WireStyle style;
        bool isBundle = false;  // stands for all cables of a source, and is straight

        bool operator==(const Cable&) const = default;
    };

    static constexpr std::string_view plugGraphics[] = {"WirePlug"};
    static constexpr vec2 plugSize{24.0f, 24.0f};

    using AM_ViewControl::AM_ViewControl;

    vec2 getCentre() const { return getBounds().centre(); }
    const AM_WireStyle& getStyle() const { return style_; }
    void readStylePreferences();
    // In the plug's colour and style.
    Cable makeCable(vec2 start, vec2 end) const;
    const std::optional<Cable>& getCable() const { return cable_; }
    // True when that is another one than before.
    bool showCable(const std::optional<Cable>& cable);
    void invalidateWire();
    // It is the last one.
    int wireColourSlot() const { return getNumColours() - 1; }

private:
    int colourIndex_ = 0;
    AM_WireStyle style_;
    std::optional<Cable> cable_;
    AM_Path points_;
    AM_Rect wireBounds_;
};
