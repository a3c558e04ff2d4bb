// The undo record of an edit of one colour, or of one stop of a gradient.
#pragma once

#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_UndoObject.h"

// Colours live as long as their editor; a deleted one is only marked.
class AM_Colour_ChangeUndo : public AM_UndoObject {
public:
    AM_Colour_ChangeUndo(std::string_view name, AM_Colour& colour);

    bool captureAfter() override;
    void undo() override { restore(before_); }
    void redo() override { restore(after_); }

private:
    struct State {
        explicit State(const AM_Colour& colour);

        std::string name;
        AM_RGBA rgba;
        float location;
        bool isOffered;
        bool isMutable;
        AM_HSV hsv;
    };

    void restore(const State& state);

    AM_Colour& colour_;
    State before_;
    State after_;
};
