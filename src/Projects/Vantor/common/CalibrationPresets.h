// The sets of component values among which a sound module's modelled circuit can be switched.
#pragma once

#include "Projects/Vantor/common/ParameterContainer.h"
#include "Projects/Vantor/common/ProductRecords.h"

enum class CalibratedModule { oscillatorA, oscillatorB, filterEnvelope, ampEnvelope, filter };

// In the order that the selector's parameter "Chip" counts. Both monophonic editions share theirs.
std::vector<PresetSelectorModule::Preset> getCalibrationPresets(Edition edition,
                                                                CalibratedModule module);

// The value of "Chip" that chooses a preset; -1 if the module has none of that name.
int32_t findCalibrationPreset(Edition edition, CalibratedModule module, std::string_view name);
