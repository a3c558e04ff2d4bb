#include "AM_View/Controls/knobs/AM_ValuePress.h"

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "Platform/AM_Input.h"

bool AM_ValuePress::begin(AM_PortPosition& value, vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::control) {
        value.sendDefault();
        return false;
    }
    *this = {value.value(), point, point, (modifiers & AM_Modifier::shift) != 0};
    return true;
}

void AM_ValuePress::turnWheel(int steps) {
    constexpr float unitsPerStep = 0.2f;
    start.y += static_cast<float>(steps) * unitsPerStep;
}

float AM_ValuePress::turnedValue(float step) const {
    return startValue + distance() * (isFine ? fineDragStep : step / dragUnitsPerStep);
}
