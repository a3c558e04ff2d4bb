// A VST 2 plug-in as its host holds it: turns the host's numbered calls into operations.
#pragma once

#include "PluginABI/vst2_abi.h"

#include <cstdint>
#include <string>
#include <string_view>

// Plug-ins derive from it. Operations belong to the host's main thread, except where another one is
// named. What they throw stays within the plug-in: the host then gets 0.
class AudioEffect {
public:
    AudioEffect(const AudioEffect&) = delete;
    AudioEffect& operator=(const AudioEffect&) = delete;

    // For the host, whose call of `Close` deletes the plug-in.
    Vst2::Effect* getEffect() { return &effect_; }

protected:
    explicit AudioEffect(Vst2::HostCallback host);
    virtual ~AudioEffect() = default;

    intptr_t callHost(Vst2::HostOpcode opcode, int32_t index = 0, intptr_t value = 0,
                      void* data = nullptr, float option = 0.0f) {
        return host_(&effect_, opcode, index, value, data, option);
    }

    // Every numbered call but `Close` comes through here.
    virtual intptr_t dispatcher(int32_t opcode, int32_t index, intptr_t value, void* data,
                                float option);
    // Before the plug-in is deleted. False when a thread of its own does that later.
    virtual bool close() { return true; }

    // Any thread
    virtual void setParameter(int32_t index, float value) = 0;
    virtual float getParameter(int32_t index) const = 0;

    virtual std::string getParameterName(int32_t index) const = 0;
    virtual std::string getParameterDisplay(int32_t index) const = 0;
    virtual std::string getParameterLabel(int32_t index) const = 0;

    // The plug-in has one program.
    virtual void setProgramName(std::string_view name) = 0;
    virtual std::string getProgramName() const = 0;

    // The whole state; it stays until the next call. A host that keeps single programs keeps their
    // names beside them.
    virtual std::string_view getChunk(bool isProgram) = 0;
    virtual bool setChunk(std::string_view chunk) = 0;  // false: refused

    virtual void setSampleRate(float rate) = 0;
    virtual void suspend() = 0;
    virtual void resume() = 0;

    virtual bool getInputProperties(int32_t index, Vst2::PinProperties& pin) const = 0;
    virtual bool getOutputProperties(int32_t index, Vst2::PinProperties& pin) const = 0;
    virtual bool setSpeakerArrangement(const Vst2::SpeakerArrangement& input,
                                       const Vst2::SpeakerArrangement& output) = 0;
    // Null for a side without channels.
    virtual bool getSpeakerArrangement(Vst2::SpeakerArrangement*& input,
                                       Vst2::SpeakerArrangement*& output) = 0;

    virtual std::string getEffectName() const = 0;
    virtual std::string getVendorString() const = 0;
    virtual std::string getProductString() const = 0;
    virtual int32_t getVendorVersion() const = 0;
    virtual Vst2::Category getPlugCategory() const = 0;
    virtual bool canDo(std::string_view ability) const = 0;
    virtual intptr_t vendorSpecific(int32_t index, intptr_t value, void* data, float option) = 0;

    // Audio thread
    virtual void startProcess() = 0;
    virtual void stopProcess() = 0;
    virtual void processEvents(const Vst2::EventList& events) = 0;
    virtual void processReplacing(float** inputs, float** outputs, int32_t frames) = 0;
    // What hosts before VST 2.4 called; they would add the result to what they have.
    virtual void process(float** inputs, float** outputs, int32_t frames) = 0;

    Vst2::Effect effect_{};

private:
    intptr_t dispatchWithData(int32_t opcode, int32_t index, intptr_t value, void* data);

    static AudioEffect& from(Vst2::Effect* effect) {
        return *static_cast<AudioEffect*>(effect->object);
    }
    static intptr_t dispatch(Vst2::Effect* effect, int32_t opcode, int32_t index, intptr_t value,
                             void* data, float option);

    const Vst2::HostCallback host_;
};
