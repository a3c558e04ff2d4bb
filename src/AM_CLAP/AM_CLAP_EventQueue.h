// The host's events of one block, handed to the engine chunk by chunk.
#pragma once

#include "AM_CLAP/AM_CLAP_Notes.h"
#include "AudioModulesFrame/basics/AM_MidiEvent.h"
#include "PluginABI/clap_abi.h"

#include <cstdint>

class AM_CLAP_Host;
class AM_CLAP_ParameterChanges;
class AM_CLAP_Transport;
class AM_AudioMan;

// Audio thread; while the plug-in is inactive, hosts flush parameters on the main thread.
class AM_CLAP_EventQueue : public iAM_ExternalEventQueue {
public:
    AM_CLAP_EventQueue(AM_AudioMan& engine, AM_CLAP_Host& host, AM_CLAP_ParameterChanges& changes,
                       AM_CLAP_Transport& transport)
        : engine_(engine), host_(host), changes_(changes), transport_(transport) {}

    // The lists of a block and its length; both may be missing.
    void start(const Clap::InputEvents* input, const Clap::OutputEvents* output, uint32_t frames);
    void fetchEvents(uint32_t start, uint32_t end) override;
    // What the engine hasn't asked for, because it left the block out, acts with the next one.
    void finish();

    // The parameter values of a list that comes without a block; nothing else counts there.
    void flush(const Clap::InputEvents& input);

    AM_CLAP_Notes& getNotes() { return notes_; }

private:
    void handle(const Clap::EventHeader& event, uint32_t timestamp);
    void handleNote(const Clap::NoteEvent& event, uint32_t timestamp);
    void handleExpression(const Clap::ExpressionEvent& event, uint32_t timestamp);
    void handleMidi(const Clap::MidiEvent& event, uint32_t timestamp);
    void handleParameterValue(const Clap::ParameterEvent& event);
    void handleModulation(const Clap::ParameterEvent& event);
    void findNext();
    bool isPublished(uint32_t parameter) const;

    AM_AudioMan& engine_;
    AM_CLAP_Host& host_;
    AM_CLAP_ParameterChanges& changes_;
    AM_CLAP_Transport& transport_;
    AM_CLAP_Notes notes_;

    const Clap::InputEvents* input_ = nullptr;
    const Clap::OutputEvents* output_ = nullptr;
    const Clap::EventHeader* event_ = nullptr;  // the next one to handle
    uint32_t numEvents_ = 0;
    uint32_t next_ = 0;  // the place behind it
    uint32_t frames_ = 0;
    uint32_t engineOffset_ = 0;  // samples by which the engine's time runs ahead of the host's
};
