// The small window beside the pointer that says what is dragged and what a drop would do.
#pragma once

#include "AM_View/prompts/AM_PromptPainter.h"
#include "AM_View/transfer/AM_Clipboard.h"
#include "Platform/AM_Window.h"

// It shows from the first moveTo() on, while it has a label or a message.
class AM_DragTip : AM_WindowClient {
public:
    explicit AM_DragTip(AM_Display& display) : display_(display) {}

    // First in every drag; the tip has no message then. The icon is drawn here and not kept.
    void setImage(const AM_Clipboard::DragImageStyle& style,
                  const AM_Prompt::Surroundings& surroundings);
    void setMessage(std::string message);
    // The pointer, on the screen.
    void moveTo(vec2 pointer);
    void hide() { window_.reset(); }

private:
    void paint();
    float lineHeight() const;

    void exposed() override;
    bool pressed(vec2, unsigned) override { return false; }
    bool moved(vec2, bool) override { return false; }
    void released(vec2) override {}
    void wheel(vec2, unsigned, int) override {}
    bool key(char32_t, unsigned) override { return false; }
    void focusChanged(bool) override {}

    AM_Display& display_;
    AM_Clipboard::DragImageStyle style_;
    std::string message_;
    std::unique_ptr<AM_AGG_Context> icon_;
    std::optional<AM_Prompt::Painter> painter_;
    bool isPictureStale_ = true;
    std::unique_ptr<AM_Window> window_;
};
