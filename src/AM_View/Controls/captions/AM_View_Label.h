// A caption: a fixed text, its parent's name, a text parameter, or the notes on the preset.
#pragma once

#include "AM_View/Controls/captions/AM_CaptionControl.h"

// Presses and the wheel go on to the parent. So does a double click, unless it edits the text.
class AM_View_Label : public AM_CaptionControl {
public:
    static const AM_ControlType type;
    enum ColourSlot { backgroundColour, textColour };
    enum Port { textPort, menuPort };

    AM_View_Label(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // At most 254 bytes.
    void setLabelText(std::string_view text) override;
    std::optional<std::string_view> getLabelText() const override { return getText(); }
    bool getParentLabel() const { return isParentLabel_; }
    void setParentLabel(bool isParentLabel) { isParentLabel_ = isParentLabel; }
    // For a parent that sets the text itself: the record "labeltext" is ignored.
    void setTextLocked(bool isLocked) { isTextLocked_ = isLocked; }
    void setClickThrough(bool clicksThrough) { clicksThrough_ = clicksThrough; }

    // ---- Several lines, for labels that code builds ----

    void setMultiLine(float lineHeight);
    // Of any length; it takes the place of the text.
    void setLongText(std::string_view text);
    // The lines into which the text breaks at the present width.
    const std::vector<std::string>& layoutTextLines(AM_Context& context);

    // Shows description, usage, author and tags of the preset.
    void updateMetaDisplay();

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    AM_ViewControl* getControlInPoint(vec2 point) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void timer() override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;

protected:
    void outputOwnRecords(std::ostream& script) override;

private:
    bool showsLongText() const;
    void showEditDialog();
    void sendText(const std::string& text);
    void drawLines(AM_Context& context);

    std::string longText_;
    std::size_t capacity_ = 0;  // of the parameter, with its terminating zero
    std::optional<float> lineHeight_;
    std::vector<std::string> lines_;
    std::optional<std::tuple<const AM_Font*, float, float>> linesFit_;  // font, size, width
    std::optional<float> neededHeight_;
    AM_ControlRef<> pressedParent_;

    std::string editDialogName_;
    bool allowsUserEdit_ = true;
    bool isParentLabel_ = false;
    bool isTextLocked_ = false;
    bool isMetaDisplay_ = false;
    bool hasShadow_ = false;  // kept for the skins that name it
    bool clicksThrough_ = false;
    bool fitsTextToRect_ = false;
};
