// An engine on which one sound is set up, statement by statement, and then saved.
#pragma once

#include "AudioModulesFrame/formats/AM_PresetMeta.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"
#include "sounds/SoundTable.h"

#include <filesystem>

// Whatever the engine doesn't have or can't take throws std::runtime_error.
class SoundDesk {
public:
    SoundDesk(Edition edition, const Sound& sound);

    std::string savePreset();
    std::string saveState();  // the same without the texts about the sound
    std::string saveModule(const std::string& module);
    // Where the editor looks for it: in a folder with the module's long name, less its number.
    std::filesystem::path placeOfModule(const std::string& module,
                                        const std::filesystem::path& sound) const;

private:
    void apply(const Statement& statement);
    void addText(MetaText kind, const std::string& text, const char* separator);
    void addTags(const std::string& lists);
    void addModulation(const std::string& route);
    void setEffects(const std::vector<std::string>& effects);
    void setSteps(const std::vector<std::string>& steps);
    AM_ParamIndex findParameter(const std::string& module, const std::string& parameter) const;
    void set(const std::string& module, const std::string& parameter, float value);

    Vantor1_AudioMan engine_;
    std::array<std::string, numMetaTexts> texts_;
    int numSlots_ = 0;  // of the matrix, in use
};
