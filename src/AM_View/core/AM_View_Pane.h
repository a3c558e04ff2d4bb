// The container that shows its children on one of up to 32 layers: the editor's pages and panels.
#pragma once

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Blending.h"

#include <array>

class AM_PaneCompositor;

// Every change of the layer passes the port "LayerMem", so a parameter can keep and switch it.
class AM_View_Pane : public AM_ViewControl {
public:
    static const AM_ControlType type;             // "Pane"
    static const AM_ControlType collapsibleType;  // "CollPane"
    static const AM_ControlType roundedType;      // "RoundedPane"
    static constexpr int maximumLayers = 32;
    enum ColourSlot { backgroundColour, borderColour, highlightColour, tintColour };

    // What scripts and the GUI editor set.
    struct Options {
        bool movable = false;
        bool hideOnInit = false;  // appears only when it is asked directly
        bool rackMember = false;
        bool collapsible = false;      // a layer called "-" takes its height from the parent
        bool isAboveOverlays = false;  // no overlay is drawn while the pane is visible
        bool clickThrough = false;     // a click on the bare pane reaches what lies below
        bool disableStandardMenu = false;
        bool useOffscreen = false;
        bool keepOffscreenCached = true;
        bool filtersOnBackground = true;  // the background is part of the off-screen picture
        float radius = 12.0f;             // of the highlight's frame; 0: the highlight fills
        float inset = 0.0f;
        AM_BlendMode blendMode = AM_BlendMode::normal;
    };

    AM_View_Pane(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& ownType = type);
    ~AM_View_Pane() override;

    const AM_ControlType& getType() const override;
    Options& options() { return options_; }
    const Options& options() const { return options_; }
    virtual void makeCollapsible();
    bool isCollapsed() const { return isCollapsed_; }
    // Such a pane stays although it hides on start-up.
    void setOpenedByButton(bool opened) { isOpenedByButton_ = opened; }

    // ---- Layers ----

    void setCurrentLayer(int layer) override;
    std::string_view getLayerName(int layer) const override;
    virtual void setLayerName(int layer, std::string_view name);
    void addLayer() override;
    // The current layer's graphic, else the first layer's.
    AM_Graphic* getBackground() const;
    // The slot is ignored: it becomes the current layer's.
    void setGraphic(AM_Graphic* graphic, int slot) override;

    // A child for all layers lands on the current one alone.
    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void revealChild(AM_ViewControl& child) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    AM_ViewControl* getControlInPoint(vec2 point) override;

    // ---- The mouse: the menu of skins and sizes, moving, and else the parent's ----

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;

    // ---- Painting ----

    void draw(AM_Context& context) override;
    void drawForeground(AM_Context& context) override;
    void drawRecursive(AM_Context& context, const AM_Rect& clip,
                       AM_DrawPasses passes = {}) override;
    void drawOverlay(AM_Context& context, const AM_Rect& clip) override;
    AM_Rect copyBounds() const override;
    bool coversRect(const AM_Rect& rect) const override;
    void setLevel(int level) override;
    void invalidate() override;
    void boundsChanged() override;

    AM_Context* getOffScreenContext() const override;
    virtual void addOffscreenContext();
    // The children are drawn into the off-screen picture anew.
    void markCacheStale();

    // ---- Scripts and the GUI editor ----

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void propertyChanged(std::string_view name) override;
    void copySettingsTo(AM_ViewControl& clone) override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

protected:
    // Shows the layer, or the first one for a number that the pane lacks.
    virtual void selectLayer(int layer);
    void childInvalidated(AM_ViewControl& child) override;
    void outputOwnRecords(std::ostream& script) override;

private:
    bool isLayer(int layer) const { return layer >= 0 && layer < maximumLayers; }
    uint32_t currentLayerBit() const { return 1u << getCurrentLayer(); }
    AM_Graphic* getLayerGraphic(int layer) const;
    void setLayerGraphic(AM_Graphic* graphic, int layer);
    void storeLayerName(int layer, std::string_view name);
    void readLayerRecord(int layer, std::string_view name);
    void showCurrentLayer();
    void updateCollapse(int layer);
    void updateOverlays();

    void embed(AM_ViewControl& control, uint32_t layers);
    void showLayerByName(std::string_view name, bool isActive);
    void revealLayerOf(const AM_ViewControl& child);

    // True for a press on the upper or lower edge, which moves a rack member past its neighbour.
    bool reorderByEdge(vec2 point);
    void addToolItems();
    void reassignRackMember(int moduleId);

    void drawPane(AM_Context& context, const AM_Rect& clip, AM_DrawPasses passes);
    bool preparePicture();
    void drawHighlightFrame(AM_Context& context, const AM_Rect& rect) const;

    Options options_;
    std::array<std::string, maximumLayers> layerNames_;
    std::array<AM_Graphic*, maximumLayers> layerGraphics_{};  // the first is the base's slot
    int overlayLevel_ = 0;                                    // at which the manager has it
    bool isCollapsed_ = false;
    bool isOpenedByButton_ = false;
    bool isHighlighted_ = false;
    bool suspendsOverlays_ = false;
    bool isForwarding_ = false;  // the parent has taken the press
    struct {
        vec2 pointer;
        vec2 position;
    } grip_;  // of a movable pane, at the press
    std::optional<int> polledLayer_;
    std::unique_ptr<AM_PaneCompositor> compositor_;  // from the first use off screen
};
