// The base of the graphs that paint an engine's data into a picture that keeps a trail.
#pragma once

#include "AM_View/ControlsForThemes/graphs/AM_GraphRecords.h"
#include "AM_View/ControlsForThemes/graphs/AM_GraphTrails.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/panes/AM_OffscreenPicture.h"

// A subclass decides when a frame is due. None is painted while the data stand still and the trail
// has settled. The mode is the preference "Graph Mode" of the control's type.
class AM_GraphControl : public AM_FontControl {
public:
    enum GraphicSlot { backgroundGraphic, maskGraphic };
    static constexpr std::string_view graphGraphics[] = {"DataGraphBackground",
                                                         "DataGraphAlphaMask"};

    AM_GraphMode getMode() const { return mode_; }
    // Paints the present data over the trail. False when there is nothing to paint on or with.
    bool renderGraph();

    void setParameterValue(int port, const AM_PortValue& value) override;
    void invalidate() override;
    void boundsChanged() override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void collectPreferences(std::vector<const PreferenceDescriptor*>& descriptors) override;
    bool wantsPreference(std::string_view) const override { return true; }
    void preferenceChanged(std::string_view key, std::string_view value) override;

protected:
    // A port's record as it was read last.
    class WatchedRecord {
    public:
        // True when it has changed.
        bool follow(const AM_ViewControl& control, int port);
        AM_GraphBytes bytes() const { return bytes_; }

    private:
        std::vector<std::byte> bytes_;
    };

    // The preferences of one type: with three modes to choose from, and with all five.
    using ModePreferences = std::array<PreferenceDescriptor, 2>;
    static constexpr ModePreferences makeModePreferences(std::string_view typeName,
                                                         std::string_view defaultMode) {
        return {{{typeName, "Graph Mode", defaultMode, ValueNames(graphModeNames).first(3)},
                 {typeName, "Graph Mode", defaultMode, graphModeNames}}};
    }

    using AM_FontControl::AM_FontControl;

    virtual const PreferenceDescriptor& getModePreference() const = 0;
    // True when the records have changed.
    virtual bool followRecords() = 0;
    // Whether there is something to paint. With `isNew`, records or settings have changed.
    virtual bool prepareFrame(bool isNew) = 0;
    // Both in the control's own coordinates.
    virtual void fadeTrail(AM_Context& picture) = 0;
    virtual void paintFrame(AM_Context& picture) = 0;

    // A frame, unless it would look like the last one.
    void renderIfChanged();
    bool isStale() const { return isStale_; }
    // Repaints the control from the picture as it is.
    void redraw() { AM_FontControl::invalidate(); }
    // Of the control's size; null while that is none.
    AM_Context* coverWith(AM_OffscreenPicture& layer);
    void drawPicture(AM_Context& context);
    void addModeItems(AM_Menu::Menu& menu);

private:
    void applyAlphaMask(AM_Context& picture);
    void noteFrame(AM_Context& picture);

    AM_GraphMode mode_ = AM_GraphMode::glow;
    AM_OffscreenPicture picture_;
    AM_OffscreenPicture mask_;
    const AM_Graphic* maskSource_ = nullptr;
    bool isStale_ = true;
    int framesToSettle_ = 0;
    uint64_t checksum_ = 0;
};
