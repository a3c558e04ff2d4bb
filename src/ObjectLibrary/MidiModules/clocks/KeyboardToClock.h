// Turns the keys that are played into clock edges for the arpeggiator and the sequencer.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "ObjectLibrary/MidiModules/keys/AM_Keyboard.h"

#include <array>

// Each key pressed is a rising edge, the release of the last one a falling edge. Audio thread only.
class AM_KeyboardToClock : public AM_AudioObject {
public:
    explicit AM_KeyboardToClock(AM_AudioMan* owner);

    void handleValues(int32_t type, int32_t id, float field1, float field2,
                      uint32_t offset) override;
    void reset() override;
    // Sends the edges of the chunk, behind all of its keys: those of a chord stay together.
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;

private:
    struct Edge {
        int32_t type;
        uint32_t offset;
    };

    void handleNote(int note, int velocity, uint32_t offset);
    void releaseAll(uint32_t offset);
    void addEdge(int32_t type, uint32_t offset);
    void send(const Edge& edge);

    AM_Keyboard keys_;
    std::array<Edge, 512> edges_;
    size_t numEdges_ = 0;
};
