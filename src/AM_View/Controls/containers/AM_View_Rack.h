// A scrolling column of units that glide into place as others come and go.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

#include <array>

// Each child is a unit and lies on a layer of its own, by whose name it is shown or hidden.
class AM_View_Rack : public AM_ViewControl {
public:
    static const AM_ControlType type;
    static constexpr int maximumUnits = 32;
    static constexpr std::string_view colourNames[] = {"Background", "Border", "ScrollBorder",
                                                       "ScrollBar"};
    static constexpr std::string_view graphicNames[] = {"RackBackground"};
    static constexpr float lineWidth = 0.8f;
    enum ColourSlot { backgroundColour, borderColour, stripColour, handleColour };
    enum class UnitRequest { hide, show, select };

    AM_View_Rack(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // A selected unit is announced to the editor's panes, and brought into view.
    void showUnitByName(std::string_view name, UnitRequest request);
    // One step of the units towards their places.
    void arrangeMembers();

    void setCurrentLayer(int layer) override;
    std::string_view getLayerName(int layer) const override;
    void addLayer() override;
    // A child for all layers becomes a new unit.
    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void timer() override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void copySettingsTo(AM_ViewControl& clone) override;
    void buildEditMenu() override;

protected:
    void outputOwnRecords(std::ostream& script) override;

private:
    // What happens to a unit that is selected.
    enum class Mode { none, autoScroll, selectedOnTop };

    void nameUnit(int unit, std::string_view name);
    // The unit's bit; 0 when none has the name.
    uint32_t findUnit(std::string_view name) const;
    bool takesPart(const AM_ViewControl& child) const;
    void announceUnit(std::string name, bool isShown);
    void bringIntoView(uint32_t unit);
    bool overflows() const { return contentHeight_ > getBounds().height; }
    void scrollTo(float offset);
    void showModeMenu(vec2 point);

    std::array<std::string, maximumUnits> unitNames_;
    uint32_t shownUnits_ = allLayers;
    std::string selectedName_;
    Mode mode_ = Mode::autoScroll;
    bool hidesOnInit_ = false;
    bool isMovable_ = false;  // these two are kept for the skins that name them
    bool allowsSwapping_ = true;

    float contentHeight_ = 0.0f;
    float scrollOffset_ = 0.0f;  // 0 or less
    float glide_;                // the share of the remaining way that a tick covers
    float gripOffset_ = 0.0f;    // at the press on the strip
    float gripY_ = 0.0f;
};
