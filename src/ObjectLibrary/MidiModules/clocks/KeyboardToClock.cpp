#include "ObjectLibrary/MidiModules/clocks/KeyboardToClock.h"

#include <cmath>
#include <utility>

namespace {

// Nothing reads it, but presets carry it.
constexpr ParamInfo parameters[] = {
    {"keyThsd", "Keys Gate Threshold", ParamKind::integer, 1, 5, 1},
};

}  // namespace

AM_KeyboardToClock::AM_KeyboardToClock(AM_AudioMan* owner)
    : AM_AudioObject(owner, "KCLK: Keyboard Gate Clock") {
    addTypeFlags(AM_TYPE_MidiEvents);
    setParameterTable(parameters);
}

void AM_KeyboardToClock::handleValues(int32_t type, int32_t, float field1, float field2,
                                      uint32_t offset) {
    if (type == AMET_AllNotesOff)
        releaseAll(offset);
    else if (type == AMET_Note)
        handleNote(field1 < 1.0f ? 0 : static_cast<int>(std::lround(field1)),
                   static_cast<int>(std::ceil(field2)), offset);
}

void AM_KeyboardToClock::handleNote(int note, int velocity, uint32_t offset) {
    if (note == 0) {
        releaseAll(offset);
    } else if (velocity > 0) {
        keys_.onKeyDown(note, velocity);
        addEdge(AMET_ClockRisingEdge, offset);
    } else if (keys_.getNumKeysDown() != 0) {
        keys_.onKeyRelease(note);
        if (keys_.getNumKeysDown() == 0)
            addEdge(AMET_ClockFallingEdge, offset);
    }
}

void AM_KeyboardToClock::releaseAll(uint32_t offset) {
    keys_.clear();
    addEdge(AMET_ClockFallingEdge, offset);
}

void AM_KeyboardToClock::reset() {
    keys_.clear();
    numEdges_ = 0;
}

void AM_KeyboardToClock::addEdge(int32_t type, uint32_t offset) {
    const Edge edge{type, offset};
    if (numEdges_ < edges_.size())
        edges_[numEdges_++] = edge;
    else
        send(edge);
}

void AM_KeyboardToClock::send(const Edge& edge) {
    passValues(edge.type, static_cast<int32_t>(getModuleID()), 0.0f, 0.0f, edge.offset);
}

void AM_KeyboardToClock::process(uint32_t, uint32_t, circuitModule&, globalData&) {
    const size_t numEdges = std::exchange(numEdges_, 0);
    for (size_t i = 0; i < numEdges; ++i)
        send(edges_[i]);
}
