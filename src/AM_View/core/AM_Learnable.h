// Which parameters the editor offers for a MIDI controller.
#pragma once

#include "AM_View/core/AM_Port.h"

inline bool isLearnable(const ParamInfo* parameter) {
    constexpr AM_PortKinds learnableKinds =
        PortKind::integer | PortKind::continuous | PortKind::meta;
    return parameter && (PortKind::of(*parameter) & learnableKinds) &&
           !parameter->hasFlag(ParamFlag::readOnly | ParamFlag::hidden | ParamFlag::noMidiLearn) &&
           parameter->minValue != parameter->maxValue;
}
