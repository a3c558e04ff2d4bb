// The text button that views build in code: it has looks and delegates, but no parameter.
#pragma once

#include "AM_Files/AM_UserData.h"
#include "AM_View/Controls/common/AM_View_Delegates.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/core/AM_Layout.h"
#include "AM_View/transfer/AM_StringProvider.h"

namespace AM_StateButton {

// One look of the button; any part may be missing.
struct State {
    const AM_Colour* background = nullptr;
    const AM_Colour* frame = nullptr;
    const AM_Colour* text = nullptr;
    const AM_Colour* progress = nullptr;
    AM_Graphic* graphic = nullptr;
};

enum class LayoutMode { graphicCovers, iconLeft };

// While the pointer is on the button, the info display shows the std::string under this key of
// its user data.
inline constexpr char infoDisplayKey[] = "InfoDisplay";

// The owner sets the fields as it likes, and then calls invalidate().
class Control : public AM_FontControl,
                public AM_UserDataMixIn,
                public AM_Layout::ResizeSetable,
                public AM_StringProvider {
public:
    static const AM_ControlType type;

    Control(AM_ViewMan& viewMan, const AM_Rect& bounds);
    ~Control() override;

    std::vector<State> states{1};
    std::string label;
    vec2 textInset;
    LayoutMode layoutMode = LayoutMode::graphicCovers;
    // When set, it draws in the button's place.
    std::function<void(Control&, AM_Context&)> drawFunction;

    // Once the skin stands, the parent takes the first three places that it can fill.
    AM_DelegateRef<AM_View_MenuDelegate> menuDelegate;
    AM_DelegateRef<AM_View_MouseDelegate> mouseDelegate;
    AM_DelegateRef<AM_View_ProgressDelegate> progressDelegate;
    AM_DelegateRef<AM_View_KeyDelegate> keyDelegate;

    // A change redraws. In a state that it lacks, the button draws nothing.
    void setCurrentState(int state);
    int getCurrentState() const { return currentState_; }
    // The width that label, insets and icon need at the present height.
    float measureWidth(AM_Context& context) const;

    std::string getString() const override { return getUserDataString(infoDisplayKey); }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override { showInfo(false); }
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool isValueEditableByText() const override { return keyDelegate != nullptr; }
    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

private:
    void showInfo(bool shown);
    void drawFill(AM_Context& context, const State& state);
    void drawLabel(AM_Context& context, const State& state, const AM_Rect& area) const;

    int currentState_ = 0;
    bool isInfoShown_ = false;
};

}  // namespace AM_StateButton
