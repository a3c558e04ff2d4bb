/*
 * Makes one integer parameter for each group of the editor, counting its layers from 0: four
 * layers give the range 0 to 3.
 */
#include "Projects/Vantor/editions/AM_LayerMemory.h"

#include <string>

AM_LayerMemory::AM_LayerMemory(AM_AudioMan* owner, std::initializer_list<Slot> slots)
    : AM_AudioObject(owner, "LayMem: Layer Memory") {
    for (const Slot& slot : slots) {
        const std::string number = std::to_string(descriptors_.size() + 1);
        ParamInfo& layer = descriptors_.emplace_back(
            "LayMem" + number, slot.name, ParamKind::integer, 0, slot.numLayers - 1, 0,
            ParamFlag::noMidiLearn | ParamFlag::noWheel | ParamFlag::instanceSetting);
        layer.hostFlags |= ParamHostFlag::remembersView;
    }
    // Comes after the loop, because a growing vector may move its entries.
    setParameterTable(descriptors_);
}
