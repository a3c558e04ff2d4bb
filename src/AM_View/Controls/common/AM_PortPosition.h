// Where a control stands for one of its ports.
#pragma once

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_Port.h"

// The value lies in the parameter's range, but before its curve: it moves evenly with the pointer.
// An unbound port has a range and a value too. A member of its control.
class AM_PortPosition {
public:
    // Starts at the default of the range.
    AM_PortPosition(AM_ViewControl& control, int port, const AM_ValueRange& unboundRange);

    // Null while the port is unbound.
    const ParamInfo* parameter() const;
    AM_ValueRange range() const;
    void setUnboundRange(const AM_ValueRange& range) { unboundRange_ = range; }
    float value() const { return value_; }
    float share() const { return range().shareOf(value_); }
    // The position at which the parameter has that value.
    float positionOf(float parameterValue) const;

    // From the control's setParameterValue; ignores the other ports.
    void follow(int port, const AM_PortValue& value);

    // Edits; all stay within the range.
    void send(float position);
    void sendIfChanged(float position);
    // The parameter gets just this value, whatever its curve.
    void sendExactly(float parameterValue);
    void sendDefault() { sendExactly(range().defaultValue); }
    // Writes what the parameter holds already, so that host and info line learn of the touch.
    void touch();
    // In the info line. False for a parameter that is hidden.
    bool show() const;

private:
    AM_ViewControl& control_;
    int port_;
    AM_ValueRange unboundRange_;
    float value_;
};
