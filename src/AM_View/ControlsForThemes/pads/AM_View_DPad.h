// Four arrows that move through a table of choices, around the name and the picture of the choice.
#pragma once

#include "AM_View/Controls/common/AM_View_Delegates.h"
#include "AM_View/Controls/knobs/AM_ChoiceControl.h"
#include "AM_View/ControlsForThemes/pads/AM_ValueTable.h"

namespace AM_View_DPad {

// A state button whose user data has an AM_ValueTable::Coord under this key jumps there.
inline constexpr char coordKey[] = "Coord";

// It has the size of its background graphic, and the arrows have their graphics'.
class Control : public AM_ChoiceControl, public AM_View_MouseDelegate {
public:
    static const AM_ControlType type;
    static constexpr int coordPort = 1;
    static constexpr int tablePort = 2;
    enum ColourSlot { textColour };
    enum GraphicSlot {
        backgroundGraphic,
        valueGraphic,
        upGraphic,
        downGraphic,
        leftGraphic,
        rightGraphic
    };

    Control(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // "Env_1_Amp" is "1 Amp" above and "Env" below.
    const std::string& getUpperText() const { return upperText_; }
    const std::string& getLowerText() const { return lowerText_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setGraphic(AM_Graphic* graphic, int slot) override;
    void showParameterValue(int port, const AM_PortValue& value) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseUp(vec2 /*point*/) override { cancelTracking(); }
    void cancelTracking() override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool isMidiLearnable() const override { return true; }

    // As the delegate of state buttons.
    using AM_ChoiceControl::mouseDrag, AM_ChoiceControl::mouseWheel;
    using AM_View_MouseDelegate::mouseDoubleClick, AM_View_MouseDelegate::mouseUp;
    bool mouseDown(AM_ViewControl& sender, vec2 point, unsigned modifiers) override;

    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

protected:
    void choiceChanged() override;

private:
    AM_Properties padProperties();
    void takeSizeOfBackground();
    // Nothing without the graphics that they depend on.
    std::optional<AM_Rect> placeGraphic(int slot) const;
    std::optional<AM_Rect> placeText() const;
    std::optional<int> findArrow(vec2 point) const;
    void choose(const AM_ValueTable& table, AM_ValueTable::Coord position);
    void drawTexts(AM_Context& context, const AM_Rect& zone) const;

    bool wraps_;
    float textMargin_;
    std::string upperText_;
    std::string lowerText_;
    AM_ValueTable::Coord position_;  // while the port is unbound
    std::optional<int> pressedArrow_;
};

}  // namespace AM_View_DPad
