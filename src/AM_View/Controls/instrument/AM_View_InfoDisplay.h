// The status panel: the preset's name, the touched parameter, help texts and the progress of tasks.
#pragma once

#include "AM_View/Controls/common/View_ButtonAction.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/transfer/AM_DragDrop.h"

class ModulePresetList;
namespace AM_DisplayInfo {
class Progress;
}

// It shows the first of these that there is: a task, a help text, a recent info line, the preset.
// A click offers to cancel the task, and the presets of the browser's folder; a preset that is
// dropped on it is loaded.
class AM_View_InfoDisplay : public AM_FontControl,
                            public View_AbstractButtonActionProvider,
                            public AM_DragDrop::Receiver {
public:
    static const AM_ControlType type;
    enum PortSlot { versionPort, learnModePort, learnTypePort, pagesPort };
    enum ColourSlot { backgroundColour, borderColour, textColour, progressColour, trackColour };

    AM_View_InfoDisplay(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Every parameter to its default, as one undo step.
    void initPluginState();

    View_AbstractButtonActionProvider* getButtonActionProvider() override { return this; }
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void timer() override;
    void draw(AM_Context& context) override;

    AM_ViewControl* getControlInPoint(vec2 point) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session) override;
    bool performDrop(AM_DragDrop::Session& session) override;

    AM_Properties getPropertyDescriptions() override;
    void addContextMenuItems(AM_Menu::Menu& menu) override;
    void buildEditMenu() override;

private:
    static constexpr int settlingTicks = 10;  // after a load, which sets many parameters

    struct Task {
        std::shared_ptr<AM_DisplayInfo::Progress> progress;
        std::string caption = {};
        int percent = 0;
        std::optional<int64_t> endTime = {};  // when it was first seen finished
    };

    bool showsLine(int line) const { return (infoMask_ >> line & 1) != 0; }
    void toggleLine(int line) { infoMask_ ^= 1u << line; }
    void showInfoLine(int line);
    void showPresetName(std::string_view name);
    void followTask();

    AM_Rect getLineRect(float offset) const;
    float bigFontSize() const { return bigFontScale_ * getFontSize(); }
    void useTextColour(AM_Context& context, float opacity = 1.0f) const;
    void drawTask(AM_Context& context, const Task& task) const;
    void drawTaskMeter(AM_Context& context, const Task& task) const;
    void drawMode(AM_Context& context) const;
    void drawPreset(AM_Context& context) const;
    void drawLearningHint(AM_Context& context, uint32_t parameterId) const;
    void drawInfoLine(AM_Context& context, const AM_ViewInfoLine& line) const;

    const ParamInfo* findCoreParameter(std::string_view name) const;
    std::optional<int> getCoreValue(std::string_view name) const;
    void addMidiLearnMenu(AM_Menu::Menu& menu) const;
    void addPresetEntries(AM_Menu::Menu& menu) const;
    void addChannelEntries(AM_Menu::Menu& menu) const;
    void confirmInit();
    bool loadInitState();
    void storePresetPlace(ModulePresetList* list);

    std::string presetName_;
    std::string helpText_;
    std::optional<Task> task_;
    std::vector<std::string> modeNames_;  // one for each value of the version
    int shownLine_ = AM_ViewInfoLine::editLine;
    int infoTicks_ = 0;  // for which that line stays
    int holdOffTicks_ = settlingTicks;
    std::optional<uint32_t> learningParameter_;  // waits for a MIDI controller

    uint32_t infoMask_ = 0;  // bit n allows line n
    bool offersChannels_ = false;
    float bigFontScale_ = 0.0f;
    // As shares of the height.
    float topOffset_ = 0.0f;
    float bottomOffset_ = 0.0f;
    float bigOffset_ = 0.0f;
};
