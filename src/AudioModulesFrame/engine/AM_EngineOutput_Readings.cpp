// What a block shows of itself: levels, load, and whether blocks come and end at all.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/dsp/AM_Math.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/modules/AM_Stopwatch.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace {

constexpr int32_t ticksInSecond = 20;
constexpr int64_t hangNanoseconds = 2'000'000'000;

// A hanging render is reported once per process.
std::atomic<bool> watchesForHangs{true};

// Further outputs carry raw oscillators and voltages, which run while nothing is heard.
float findMainPeakDb(const AM_LevelMeters::Side& outputs) {
    return AM_math::ampToDbFast(std::max(outputs.peak[0].load(std::memory_order_relaxed),
                                         outputs.peak[1].load(std::memory_order_relaxed)));
}

}  // namespace

void AM_EngineOutput::measureInputs() {
    if (manager_.getProcessDescription().inputBusses == 0)
        meters_.clearInputs();
    else
        meters_.measureInputs(globals_->inputs, getNumHostChannels(), globals_->hostBlockSamples);
}

void AM_EngineOutput::showReadings() {
    AM_CoreReadings& readings = manager_.getCoreReadings();
    readings.midiActivity =
        manager_.events().takeMidiActivity() ? 1.0f : readings.midiActivity * 0.97f;
    readings.channelLayout = channels_.layoutCode;
    readings.inputLevelDb = meters_.getInputs().levelDb;
    readings.inputPeakDb = meters_.getInputs().peakDb;
    readings.outputLevelDb = meters_.getOutputs().levelDb;
    readings.outputPeakDb = findMainPeakDb(meters_.getOutputs());
}

// While the host asks for no block, or bypasses the engine, nobody measures, and the last readings
// would stay.
void AM_EngineOutput::watchBlocks() {
    const uint32_t blocks = manager_.gate().getNumBlocksEnded();
    const bool isPlaying = std::exchange(blocksAtTick_, blocks) != blocks && !hardBypass_;
    ticksWithoutBlock_ = isPlaying ? 0 : std::min(ticksWithoutBlock_ + 1, ticksInSecond);
    if (isStopped())
        parameters_->darkenMeters();

    const bool hangs =
        stopwatch_->isRunning() && stopwatch_->getElapsedNanoseconds() > hangNanoseconds;
    if (hangs && watchesForHangs.exchange(false))
        AM_STD::trace("ALERT: Render longer than 2 sec. Crash?");
}

bool AM_EngineOutput::isStopped() const {
    return ticksWithoutBlock_ == ticksInSecond;
}
