// A control that shows a part of its range, and follows a range slider.
#pragma once

class AM_View_RangeSlider;

// When its own view changes, it calls rangeSlider->SetMinMax(min, max, this).
class iRangeSliderClient {
public:
    // Leaves its slider.
    virtual ~iRangeSliderClient();

    virtual float getRangeMin() const = 0;
    virtual float getRangeMax() const = 0;
    // The smallest part that it can show.
    virtual float getMinimumSpan() const = 0;
    virtual void setVisibleRange(float min, float max) = 0;

    // Set by the slider; null without one.
    AM_View_RangeSlider* rangeSlider = nullptr;
};
