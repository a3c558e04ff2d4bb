// The base of the mouse tools that edit a curve.
#pragma once

#include "AM_View/ControlsForThemes/curvetools/UNO_ViewMapping.h"

// What the editor shows while the mouse is over something that a tool can work on.
struct UNO_Hint {
    bool operator==(const UNO_Hint&) const = default;

    std::string_view cursor = {};
    std::string_view text = {};  // empty: there is no hint
};

// A controller calls beginGesture and MouseDown, then MouseDrag and MouseDragDelta for each step,
// then MouseUp; without a step it offers Click first. After each it brings the curve into order.
// Positions are those of the curve. A tool knows one gesture and keeps no history.
class Abstract_UNO_Edit {
public:
    enum class Snap { never, onDrag, always };

    struct Traits {
        UNO_Part hintedPart = UNO_Part::none;  // none is the empty area
        UNO_Hint hint = {};
        bool allowsAxisLock = false;
        Snap snap = Snap::never;
        // Each step starts from the curve of the press, and works with the whole way since then.
        bool restoresBeforeDrag = true;
    };

    explicit Abstract_UNO_Edit(const Traits& traits) : traits_(traits) {}
    virtual ~Abstract_UNO_Edit() = default;

    bool allowsAxisLock() const { return traits_.allowsAxisLock; }
    bool restoresBeforeDrag() const { return traits_.restoresBeforeDrag; }
    bool snapsOnPress() const { return traits_.snap == Snap::always; }
    bool snapsOnDrag() const { return traits_.snap != Snap::never; }
    virtual UNO_Hint getCursor(UNO_Part part) const {
        return part == traits_.hintedPart ? traits_.hint : UNO_Hint{};
    }

    // The curve is editable, and the target is one of its parts.
    void beginGesture(UnoSpline::Array& curve, const UNO_Target& target, bool option) {
        workSpline_ = &curve;
        target_ = target;
        option_ = option;
    }
    virtual void MouseDown(vec2 /*position*/) {}
    virtual void MouseDrag(vec2 /*position*/) {}
    // The way since the press as a share of the editor's "Mouse Travel"; up is positive.
    virtual void MouseDragDelta(vec2 /*delta*/) {}
    virtual void MouseUp() {}
    // True: no MouseUp follows.
    virtual bool Click() { return false; }
    // What is shaded during the gesture.
    virtual AM_Rect getRectangle() const { return {}; }

protected:
    UnoSpline::Array& workSpline() const { return *workSpline_; }
    const UNO_Target& target() const { return target_; }
    bool isOptionHeld() const { return option_; }
    const Traits& traits() const { return traits_; }

    vec2 positionOf(int index) const { return workSpline_->Points[index].position; }
    vec2 limitedToCurve(vec2 position) const {
        return {UnoSpline::limited(position.x, firstX(*workSpline_), lastX(*workSpline_)),
                UnoSpline::limited(position.y, 0.0f, 1.0f)};
    }

private:
    Traits traits_;
    UnoSpline::Array* workSpline_ = nullptr;
    UNO_Target target_;
    bool option_ = false;
};
