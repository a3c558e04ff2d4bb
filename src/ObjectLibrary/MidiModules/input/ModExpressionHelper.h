// Lets the player shape single notes: adds what is said of a note to its voice's modulation.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "AudioModulesFrame/stock/AM_ExpressionHandler.h"

#include <string_view>
#include <vector>

class iProcessableParamVoiceManager;

// Stands in a voice circuit. Events and gates come on the audio thread between the runs of the
// voices; the voices run on several threads.
class ModExpressionHelper : public AM_AudioObject {
public:
    explicit ModExpressionHelper(AM_AudioMan* owner);

    // --- Before engage

    // Events of the type move the lane of a modulation source by `depth` for each unit. Released
    // notes either follow them on or keep the value that they had.
    void addExpression(std::string_view source, int32_t eventType, double depth,
                       bool holdsAtRelease);
    // Says which note a voice plays.
    void setVoiceInfoProvider(iProcessableParamVoiceManager* provider) { provider_ = provider; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void reinitialize(globalData& globals) override { globals_ = &globals; }
    void initialize() override;
    void reset() override;
    bool handleEvent(const AM_MidiEvent& event, uint32_t offset) override;
    bool handleGateEvent(const GateEvent& event, globalData& globals) override;
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;

private:
    static constexpr size_t maxExpressions = 8;
    struct Voice;
    struct ModExpression {
        ModSourceName source;
        int32_t eventType;
        double depth;
        bool holdsAtRelease;
        int32_t lane = 0;
        ExpressionHandler values;
    };

    std::vector<ModExpression> expressions_;
    iProcessableParamVoiceManager* provider_ = nullptr;
    const globalData* globals_ = nullptr;
};
