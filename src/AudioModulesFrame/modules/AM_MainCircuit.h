// The root circuit of every instance: the controller lanes and the output level.
#pragma once

#include "AudioModulesFrame/modules/AM_Circuit.h"
#include "AudioModulesFrame/modules/AM_ParameterWatch.h"

class AM_ParameterProcessor;
struct AM_PolyModulationSlots;

// "main: Main Output". Besides running the instance's modules it moves four modulation lanes, the
// mod wheel, the pitch wheel and the controls A and B, toward what the event chain last said.
class AM_MainLoopCircuit : public AM_CircuitObject {
public:
    // Parameters that stand before the circuit's own.
    static constexpr uint32_t numOwnParameters = 3;

    AM_MainLoopCircuit(AM_AudioMan* owner, uint32_t numChannels);
    ~AM_MainLoopCircuit() override;

    // Percent, 0 to 200: the render's master gain.
    float getOutputLevel() const;
    // Before engage: the level is 100 whatever "Output" says.
    void setOutputOverride(bool on) { overridesOutput_ = on; }
    // Before engage: the mod wheels of the other MIDI channels move nothing.
    void setFirstChannelModWheel(bool on) { hearsFirstModWheelOnly_ = on; }
    // The modulators that carry the host's own modulation; the product fills the list.
    AM_PolyModulationSlots& getParaModList() { return *paraMods_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void handleValues(int32_t type, int32_t id, float field1, float field2,
                      uint32_t offset) override;

    const ParamInfo* getParameterInfo(uint32_t index) override;
    void* getParameterPointer(uint32_t index) override;
    void setParameter(uint32_t index, float value) override;
    uint32_t getParameterMemorySize() const override;
    void getModSourceName(uint32_t index, ModSourceName& out) override;

    // Before engage: the module that has to hear the sound for a while to find its level.
    void setSettlingModule(const AM_AudioObject* module) { settlingModule_ = module; }
    // After a reset: lets it find that level unheard, and leaves all others as they were. What
    // follows the player or the song doesn't run. Takes milliseconds.
    void settle(globalData& globals);
    // Whether nothing has run since then, and nobody has moved a knob.
    bool isSettled(const globalData& globals);

    ProcessFunction getProcessFunction(globalData& globals) override;
    void prepareRunList(globalData& globals) override;

private:
    // Where a controller is and where it goes; `step` is what it gains per lane value.
    struct ControllerLane {
        float target = 0.0f;
        float value = 0.0f;
        float step = 0.0f;
    };
    enum Controller : uint32_t { modWheel, pitchWheel, controlA, controlB, numControllers };

    static void runMainCircuit(uint32_t first, uint32_t count, circuitModule& record,
                               globalData& globals);
    static float getLaneStep(const ControllerLane& lane, uint32_t numValues,
                             const globalData& globals);
    float* getOwnParameters() const;
    void setControllerTarget(Controller controller, float target);
    void moveLane(Controller controller, uint32_t first, uint32_t count, globalData& globals);

    void runUnheard(globalData& globals);
    template <typename Function>
    void forEachOtherState(const globalData& globals, Function function) const;

    ControllerLane lanes_[numControllers];
    const AM_AudioObject* settlingModule_ = nullptr;
    std::vector<std::byte> statesBefore_;
    struct {
        float sampleRate = 0.0f;
        uint64_t subBlockCounter = 0;
    } settled_;
    AM_ParameterWatch knobs_;  // of all modules, since then
    std::unique_ptr<AM_PolyModulationSlots> paraMods_;
    AM_ParameterProcessor* firstProcessor_ = nullptr;
    bool overridesOutput_ = false;
    bool hearsFirstModWheelOnly_ = false;
};
