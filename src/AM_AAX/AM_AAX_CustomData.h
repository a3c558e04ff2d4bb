// The instance's end of the channel to its AAX editor, which may run in another process.
#pragma once

#include "AM_AAX/AM_AAX_Protocol.h"
#include "AM_View/editor/AM_Base_View_Interface.h"

#include <map>

// Stands in for the editor at the engine, as a view interface without controls. Any thread but the
// audio thread. What is too short, too long or no value of its kind is refused and changes nothing.
class AM_AAX_CustomData : private AM_Base_View_Interface {
public:
    explicit AM_AAX_CustomData(AM_AudioMan& engine) : AM_Base_View_Interface(engine) {}

    // Without a buffer, `written` is the size that a value text needs.
    AAX_Result get(AAX_CTypeID id, std::span<char> buffer, uint32_t& written);
    AAX_Result set(AAX_CTypeID id, std::string_view data);

    // Before the engine goes; with no lock held.
    void disconnectEditor();

private:
    using Answer = std::optional<std::string>;

    Answer answer(AAX_CTypeID id, std::string_view request);
    Answer measure(AAX_CTypeID id);
    Answer answerValueText(std::string_view request, bool isConverted) const;
    Answer answerValue(AAX_CTypeID index) const;
    std::string listParameters() const;
    std::string listModules() const;
    std::string describePlugin() const;
    std::string takeMessageTexts();

    bool takeState(AAX_CTypeID id, std::string_view state);
    bool takeRegistration(std::string_view data);
    bool takeValue(AAX_CTypeID index, std::string_view data);

    std::map<AAX_CTypeID, std::string> measured_;  // what the last size queries have produced
    uint32_t selectedModule_ = 0;
    AM_AAX_Data::Editor* editor_ = nullptr;
};
