// A strip of thumbnails in which the waves of a multipoint editor are picked, ordered and blended.
#pragma once

#include "AM_View/ControlsForThemes/envelopes/WaveSet.h"
#include "AM_View/core/AM_ViewControl.h"

class AM_View_Multipoint;

// The client makes all changes; the strip only asks for them, and animates its boxes.
class AM_View_MultiOrder : public AM_ViewControl {
public:
    static const AM_ControlType type;
    static constexpr int numEntries = WaveSet::numWaves;
    enum ColourSlot { backgroundColour, borderColour, selectColour = 5, rangeColour };
    enum GraphicSlot { backgroundGraphic };

    AM_View_MultiOrder(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Null detaches.
    void attachClient(AM_View_Multipoint* client);
    int getSelectedEntry() const { return selectedEntry_; }
    AM_Rect getEntryBox(int entry) const;

    // From the client: its current wave, and those whose thumbnails are to be fetched anew.
    void showEntry(int entry);
    void markStale(int entry) { stale_.set(entry); }
    void markAllStale() { stale_.set(); }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void timer() override;
    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void buildEditMenu() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void cancelTracking() override;

private:
    enum class DragMode { select, move, morph };
    static constexpr int thumbnailSize = 20;

    struct Entry {
        float position = 0.0f;  // 0..1 across the strip
        float target = 0.0f;
        std::array<float, thumbnailSize> thumbnail{};  // the wave's values
    };

    static float slotPosition(int slot) { return static_cast<float>(slot) / numEntries; }
    void gatherEntries();
    bool animateEntries();
    bool stepAnchor();
    bool fetchThumbnail();
    void drawEntry(AM_Context& context, int entry, const AM_Colour* fill,
                   const AM_Colour* line) const;

    std::optional<int> findEntryAt(vec2 point) const;
    void selectEntry(int entry);
    void dragEntry(float distance);
    void dropEntry();
    void showEntryMenu(int entry, vec2 point, unsigned modifiers);
    void morphAction(int entry);
    void duplicateAction(int entry);
    void exchangeAction(int entry);

    AM_ControlRef<AM_View_Multipoint> client_;
    std::array<Entry, numEntries> entries_;
    std::bitset<numEntries> stale_;
    int selectedEntry_ = 0;
    int anchorEntry_ = 0;  // the other end of the highlighted range
    int anchorDelay_ = 0;  // ticks until it takes its next step towards the selected entry

    DragMode dragMode_ = DragMode::select;
    vec2 lastPoint_;
    float movedLeft_ = 0.0f;  // the left edge of the box that is being moved
    int dropSlot_ = 0;
};
