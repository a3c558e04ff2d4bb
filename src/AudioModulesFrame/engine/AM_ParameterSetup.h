// With these the product changes what its modules say about their parameters.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

class AM_AudioMan;
class AM_AudioObject;

// One for each instance, for `AM_AudioMan::setupParameters` only. An unknown parameter is traced.
class AM_ParameterSetup {
public:
    explicit AM_ParameterSetup(AM_AudioMan& manager) : manager_(manager) {}

    void makeParameterPresetOnly(const char* module, const char* parameter);
    void hideParameter(const char* module, const char* parameter);
    void hideParameterFromHostModulation(const char* module, const char* parameter);
    void hideParameterFromMIDILearn(const char* module, const char* parameter);
    void makeParameterInternal(const char* module, const char* parameter, bool keepLearnable);
    void makeParameterInternal(const char* module, const char* parameter);  // hosts still see it
    void makeModuleParametersInternal(const char* module);
    void setParameterHostOrder(const char* module, const char* parameter, uint32_t order);
    void increaseMaxValue(const char* module, const char* parameter, float amount);
    void setParameterRange(const char* module, const char* parameter, float minimum, float maximum,
                           std::optional<float> defaultValue = {});
    void makeAutomatable(const char* module, const char* parameter, int32_t order = -1);
    void setDefaultModulation(const char* module, const char* parameter, const char* source);
    void setParameterDefault(const char* module, const char* parameter, float value);
    void setParameterDefault(const AM_AudioObject* module, const char* parameter, float value);
    // What people read instead of the own names. Editions share a list of such names, so one for
    // something that this edition lacks is passed over.
    void setDisplayName(const char* module, std::string_view name, std::string_view shortName);
    void setDisplayName(const char* module, std::string_view parameter, std::string_view name,
                        std::span<const ValueName> valueNames);
    // Once the table is built: which parameters a host may modulate, and whether per voice.
    void setupParameterFlags(bool perVoice);

private:
    // `complaint` is traced, with both names, when there is no such parameter.
    template <typename Edit>
    void edit(const char* module, const char* parameter, const char* complaint, Edit change);

    AM_AudioMan& manager_;
};
