// What a control is for, in the place of the sound's name while the pointer rests on the control.
#pragma once

#include "AM_View/transfer/AM_StringProvider.h"

#include <utility>

class AM_ViewControl;
class AM_ViewMan;

// A part of its control.
class AM_HoverHelp : private AM_StringProvider {
public:
    static constexpr std::size_t longestText = 64;

    explicit AM_HoverHelp(AM_ViewControl& control, std::string text = {})
        : text(std::move(text)), control_(control) {}
    ~AM_HoverHelp() override;
    AM_HoverHelp(const AM_HoverHelp&) = delete;
    AM_HoverHelp& operator=(const AM_HoverHelp&) = delete;

    // For the control's handleMouseMove(). False without a text.
    bool show();
    void hide();
    // For the end of a control that shows its help. The display may be dying with it, as part of
    // the same tree, and hears of it once that tree is whole again.
    static void hideLater(AM_ViewMan& viewMan);

    std::string text;  // a key of the locale

private:
    std::string getString() const override;

    AM_ViewControl& control_;
    bool isShown_ = false;
};
