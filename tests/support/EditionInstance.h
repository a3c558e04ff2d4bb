// An engaged instance of an edition that has a data folder of its own.
#pragma once

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_InterCom.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"
#include "Platform/AM_Platform.h"
#include "support/TestFiles.h"
#include "support/TestFolder.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class TestEdition {
public:
    explicit TestEdition(const char* name) {
        description.productName = name;
        description.subProductName = name;
        folder = testFolder() / (std::string(name) + ".data");
        std::filesystem::create_directories(folder / "Data");
        AM_Platform::writeSetting(AM_Platform::SettingScope::user,
                                  "Tolvane/" + std::string(name) + "/DataPath", folder.native());
    }

    std::filesystem::path getSupportFile(std::string_view ending) const {
        return folder / "Support" /
               ("com.Tolvane." + description.subProductName + "." + std::string(ending) + ".txt");
    }

    ProcessDescription description;
    std::filesystem::path folder;
};

// Parameters of all kinds that controllers move.
class Knobs : public AM_AudioObject {
public:
    enum Parameter { level, steps, pitch, narrow, source, numParameters };

    explicit Knobs(AM_AudioMan* owner) : AM_AudioObject(owner, "Knobs: Test Knobs") {
        using enum ParamKind;
        static constexpr ParamInfo table[numParameters] = {
            {"Level", "Level", continuous, 0, 1, 0.5f, ParamFlag::knob},
            {"Steps", "Steps", integer, 0, 4, 0, ParamFlag::automatable},
            {"Pitch", "Pitch", continuous, -60, 60, 0, ParamFlag::knob},
            {"Narrow", "Narrow", continuous, 0, 100, 50, ParamFlag::knob},
            {"Src", "Source", integer, 0, 9, 0, ParamFlag::sourceSelector},
        };
        setParameterTable(table);
    }
};

class EditionInstance : public AM_AudioMan {
public:
    explicit EditionInstance(const TestEdition& edition) {
        getProcessDescription() = edition.description;
        const std::string& name = edition.description.subProductName;
        setPluginId(static_cast<uint32_t>(std::hash<std::string>()(name)));
        engage();
        getGlobalData()->setSampleRate(48000.0);
        mainThread().setHostCallback([this](AM_HostNotification code, int32_t value) {
            notifications.emplace_back(code, value);
        });
    }
    void createModules() override { addModule(new Knobs(this)); }

    AM_ParamIndex find(const char* parameter) const {
        return parameters().getParameterIndex("Knobs", parameter);
    }
    float get(const char* parameter) const {
        return parameters().getParameterValue(find(parameter));
    }
    void set(const char* parameter, float value) {
        parameters().setParameterValue(find(parameter), value);
    }
    // Delivers a message as an editor sends it.
    void receiveFromEditor(std::string_view addressee, std::string_view command,
                           std::string_view value) {
        const std::string text = AM_InterComMessage::format(addressee, command, value);
        parameters().setParameterValueComplex(parameters().getParameterIndex("iCom", "iMSG"),
                                              text.c_str(), static_cast<uint32_t>(text.size() + 1));
    }
    MidiAssignMap& getMap() { return getInstanceRecord()->preferences->getMidiAssignMap(); }

    int countNotifications(AM_HostNotification code) const {
        return static_cast<int>(
            std::count_if(notifications.begin(), notifications.end(),
                          [=](const auto& notification) { return notification.first == code; }));
    }

    std::vector<std::pair<AM_HostNotification, int32_t>> notifications;
};
