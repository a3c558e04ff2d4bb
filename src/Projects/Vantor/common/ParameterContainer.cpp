/*
 * Answers for the parameters of two kinds of module: one hands each request for a value's address
 * to its owner, the other turns a choice into a message that carries a preset's text. The
 * selector's list can be replaced until somebody first asks about its parameter or value names.
 * From then on the list, the names and the range belong together and stay as they are.
 */
#include "Projects/Vantor/common/ParameterContainer.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"

#include <cmath>
#include <utility>

ParameterContainerModule::ParameterContainerModule(AM_AudioMan* manager, std::string_view name,
                                                   ParameterContainerOwner* owner,
                                                   std::span<const ParamInfo> table)
    : AM_AudioObject(manager, name), containerOwner_(owner) {
    addTypeFlags(AM_TYPE_AlwaysActive | AM_TYPE_AudioProxy);
    setParameterTable(table);
    setNumChannels(0);
}

// The owner is asked only for indices within the container's own table, so it needs no range check
// against it.
void* ParameterContainerModule::getParameterPointer(uint32_t index) {
    return index < getNumParameters() ? containerOwner_->getContainerParameterPointer(*this, index)
                                      : nullptr;
}

PresetSelectorModule::PresetSelectorModule(AM_AudioMan* manager, std::string_view name)
    : AM_AudioObject(manager, name) {
    setNumParameters(1);
}

void PresetSelectorModule::setPresetList(std::vector<Preset> presets) {
    if (published_)
        AM_STD::trace("ParameterContainer Error: Preset list changed after being published to AM");
    else
        presets_ = std::move(presets);
}

// From here on the parameter manager holds the names, so that the list must stay.
void PresetSelectorModule::publish() {
    // The flag is set before the work, so a second call returns here and can't append the names
    // again.
    if (std::exchange(published_, true))
        return;
    // With no presets, size() - 1 would wrap around to a huge maximum; the dummy makes the range 0
    // to 0.
    if (presets_.empty()) {
        AM_STD::trace("PresetSelectorModule, Preset List is empty");
        presets_.push_back({"Dummy", ""});
    }
    // The names must be complete before the descriptor is built from them. Three presets give
    // three names and the range 0 to 2.
    for (const Preset& preset : presets_)
        names_.emplace_back(preset.name);
    chip_ = ParamInfo("Chip", "Chip", ParamKind::integer, 0,
                      static_cast<float>(presets_.size() - 1), 0, ParamFlag::notifiesModule, names_)
                .withHostFlags(ParamHostFlag::mainThreadOnly);
}

const ParamInfo* PresetSelectorModule::getParameterInfo(uint32_t index) {
    publish();
    return index == 0 ? &chip_ : nullptr;
}

ValueNames PresetSelectorModule::getValueNames(uint32_t index) {
    publish();
    return index == 0 ? ValueNames(names_) : ValueNames();
}

void* PresetSelectorModule::getParameterPointer(uint32_t index) {
    return index == 0 ? getParameterMemory() : nullptr;
}

void PresetSelectorModule::setParameter(uint32_t index, float value) {
    // Rounds to the nearest preset: 1.6 chooses number 2, and -0.4 still counts as 0.
    const long choice = std::lround(value);
    if (index != 0)
        return;
    // The sign is tested first, since a negative number cast to size_t would become a huge one.
    if (choice < 0 || static_cast<size_t>(choice) >= presets_.size()) {
        AM_STD::trace("ParameterContainer Error: setParameter Preset ID (value) out of bounds");
        return;
    }
    sendMessage(0, AM_Message_ApplyModulePreset{
                       .module = 0, .text = presets_[static_cast<size_t>(choice)].text});
}
