// A ring of snapshots around a dial that turns through them.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

// Each snapshot owns one parameter of every link. The controls that are bound to the parameter of
// snapshot 0 show that of the selected one.
class AM_View_SnapshotDial : public AM_ViewControl {
public:
    static const AM_ControlType type;
    static constexpr std::size_t maximumLinks = 64;
    enum Port { valuePort, meterPort, editPort };
    enum ColourSlot { backgroundColour, borderColour };
    enum GraphicSlot {
        backgroundGraphic,
        placeGraphic = 2,
        valueGraphic,
        unselectedGraphic,
        selectedGraphic,
        meterGraphic,
    };

    AM_View_SnapshotDial(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Clockwise from the top; nothing in the inner disc.
    std::optional<int> snapshotAt(vec2 point) const;
    void selectSnapshot(int snapshot);
    // Those that lie between the two, clockwise, get values in between.
    void interpolateSnapshots(int start, int end);

    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override { mouseDrag(point); }
    void mouseWheel(int step, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void draw(AM_Context& context) override;

    void setProperty(std::string_view name, int id, std::string_view value) override;
    void copySettingsTo(AM_ViewControl& clone) override;
    void buildEditMenu() override;

private:
    struct Link {
        int first = -1;   // the parameter of snapshot 0
        int second = -1;  // and of snapshot 1
        std::optional<float> copied = {};

        int stride() const { return second - first; }
    };

    int countSnapshots() const;
    void turnTo(float value);
    void editSnapshot(int snapshot);
    void showDialMenu(vec2 point, unsigned modifiers);
    void showRingMenu(int snapshot, vec2 point, unsigned modifiers);

    // Null unless it is a number that can be copied.
    const ParamInfo* findParameter(const Link& link, int snapshot) const;
    float read(const ParamInfo& parameter) const;
    void copySnapshot(int snapshot);
    void pasteSnapshot(int snapshot);

    void outputOwnRecords(std::ostream& script) override;
    void writeLinkRecord(std::ostream& script, std::string_view name, int id, int index) const;
    void addParameterMenu();
    void addLink(int first);
    void addAliasEntries(int menu, const Link& link);
    void setAlias(int first, int second);

    std::vector<Link> links_;
    float value_ = 0.0f;  // from 0 to the number of snapshots
    float meter_ = 0.0f;
    int selected_ = 0;
    std::optional<int> pendingSelection_;  // until the next tick: it binds other controls anew
    bool selectsByTurning_ = true;
    bool hasCopy_ = false;

    float lastDragY_ = 0.0f;
    float draggedValue_ = 0.0f;  // with the fraction that the parameter loses
};
