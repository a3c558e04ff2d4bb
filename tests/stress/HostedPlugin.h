// An instance of the built library behind one face, whichever format holds it.
#pragma once

#include "hosts/EditorNews.h"

#include <filesystem>
#include <memory>
#include <string>

class HostedPlugin {
public:
    enum class Format { clap, clapWithThreadPool, vst3, vst2, aax };
    enum MidiStatus : uint8_t {
        noteOff = 0x80,
        noteOn = 0x90,
        keyPressure = 0xA0,
        controlChange = 0xB0,
        programChange = 0xC0,
        pressureChange = 0xD0,
        bendChange = 0xE0
    };
    using Channels = std::vector<std::vector<float>>;

    // Loads a copy of the library that it puts into the folder.
    static std::unique_ptr<HostedPlugin> create(Format format, const std::string& edition,
                                                const std::filesystem::path& folder);
    virtual ~HostedPlugin() = default;

    // ---- The main thread ----

    // For playing in real time. No block is being processed meanwhile.
    virtual void reactivate(double sampleRate, int maximumFrames) = 0;
    virtual bool openEditor(uintptr_t window) = 0;
    virtual void closeEditor() = 0;
    virtual void idle() = 0;
    virtual EditorNews& editorNews() = 0;
    // As a host's own list of parameters does. Any number names one of them.
    virtual void readParameter(size_t number) = 0;

    // ---- The main thread; hosts of some formats take any ----

    virtual bool takesStatesOnAnyThread() const { return true; }
    virtual std::string saveState() = 0;
    virtual bool loadState(const std::string& state) = 0;

    // ---- The audio thread; events are for the next block ----

    virtual void midi(int time, uint8_t status, uint8_t first, uint8_t second) = 0;
    // The share goes from 0 to 1.
    virtual void automate(int time, size_t number, double share) = 0;
    virtual void setTransport(bool isPlaying, double tempo) = 0;
    virtual const Channels& process(int frames) = 0;
};
