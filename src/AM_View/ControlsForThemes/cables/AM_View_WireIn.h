// The plug at which a cable ends. Its parameter's value is the source that the cable comes from.
#pragma once

#include "AM_View/ControlsForThemes/cables/AM_View_WireOut.h"

class WireCacheUpdater;
struct WirePaintJob;

// The cable may be chained: it then hangs from another destination plug of the same source, the
// proxy. One plug, the boss, binds the two texts in which chains and colours are stored.
class AM_View_WireIn : public AM_View_WirePlug {
public:
    static const AM_ControlType type;
    enum Port { wirePort, sequencePort, colourPort };

    AM_View_WireIn(AM_ViewMan& viewMan, const AM_Rect& bounds);
    ~AM_View_WireIn() override;

    // Those of the control's editor, in the order in which they were made.
    static std::vector<AM_View_WireIn*> collectPlugs(AM_ViewControl& asker);

    // ---- The connection; AM_WireEdit changes it ----

    // Null while unplugged, and while the skin has no plug for the source.
    AM_View_WireOut* getSource() const { return source_; }
    // Where the cable starts in place of the source. Null unless both plugs have the same source.
    AM_View_WireIn* getProxy() const;
    // Refuses to close a circle.
    void setProxy(AM_View_WireIn* proxy);
    // The parameter's value for the source plug of that name.
    std::optional<float> findValueOfSource(std::string_view plugName) const;
    bool isBoss() const { return getParamInfo(sequencePort) || getParamInfo(colourPort); }

    // Brings the picture of the cable up to date.
    void updateWire();
    bool isShowingShadedWire() const { return isImageShown_; }

    // For the GUI editor, which names source plugs after the sources of this plug.
    static AM_View_WireIn* getLastSourceMenuPlug() { return lastSourceMenuPlug_; }
    std::vector<std::string> listSourcesWithoutPlug() const;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    const ValueNameList* getValueNameList(int port) const override;
    AM_Properties getPropertyDescriptions() override;
    void outputControl(std::ostream& script) override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void applyColour(AM_Colour* colour, int slot) override;
    void collectPreferences(std::vector<const PreferenceDescriptor*>& descriptors) override;
    bool wantsPreference(std::string_view) const override { return true; }
    void preferenceChanged(std::string_view key, std::string_view value) override;
    void timer() override;
    void boundsChanged() override { updateWire(); }
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;

    void drawOverlay(AM_Context& context, const AM_Rect& clip) override;
    void wiresChanged(std::vector<AM_ViewControl*>& overlays, std::vector<AM_ControlRef<>>& raised,
                      bool added, bool passOn) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void cancelTracking() override;
    void buildEditMenu() override;

private:
    enum class Drag {
        none,
        looseEnd,    // a new cable, towards its source
        pluggedEnd,  // the cable, away from this plug
        clone,       // a new cable from the same source, which shows it
    };

    void findSource();
    void viewInitialized();
    void bindWireTexts();
    std::optional<Cable> describeCable() const;
    void startCacheUpdater();
    void stopCacheUpdater();
    bool passesNear(vec2 point) const;

    void dropLooseEnd(AM_ViewControl* target);
    void dropPluggedEnd(AM_ViewControl* target);
    void takeAnotherColour();
    void showMenu(vec2 point, unsigned modifiers);
    void buildSourceMenu(AM_Menu::Menu& menu);
    void addStyleItems(AM_Menu::Menu& menu, const PreferenceDescriptor& preference, int current);
    void cloneSourcePlugs();

    static inline AM_WireLighting lighting_;  // of all cables in the process
    static inline AM_ControlRef<AM_View_WireIn> lastSourceMenuPlug_;

    std::vector<ValueName> sourceNames_;  // from the parameter's minimum on
    AM_ControlRef<AM_View_WireOut> source_;
    AM_ControlRef<AM_View_WireIn> proxy_;
    AM_ControlRef<AM_View_WireIn> boss_;
    bool isResequencePending_ = false;  // of the boss

    Drag drag_ = Drag::none;
    AM_ControlRef<AM_View_WireOut> cloneSource_;
    vec2 pointer_;
    int64_t pressTime_ = 0;

    std::shared_ptr<WireCacheUpdater> cacheUpdater_;
    std::shared_ptr<WirePaintJob> job_;
    bool isImageShown_ = false;
};
