// Runs a ".zrm" script, which computes the frames of a wavetable and builds curves.
//
//   AM_WavLoader loader;
//   if (loader.runScript(1, text) == AM_WavLoader::Result::ok)
//       take(loader.curves);
//   else
//       show(loader.info);
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "wavetables/script/ScriptSettings.h"

#include <filesystem>
#include <string_view>

namespace tolv_CLP {
class commandLineParser;
}

// One loader runs one script, on the caller's thread, and shares nothing with others.
class AM_WavLoader {
public:
    enum class Result {
        ok = 0,
        tooFewFrames = 6,  // in an imported file
        badLine = 8,
        badFormula = 9,  // or no bin between "Lowest" and "Highest"
        notANumber = 10,
        infinite = 11,
        importFailed = 12,
        nestedTooDeeply = 13,
        exportFailed = 14,
        tookTooLong = 15,
    };

    struct Curve {
        int id = 0;
        UnoSpline::Array spline;
    };

    // Every table gets `maxFrames` frames, at most 256, of 2,048 samples. The text ends at its
    // first zero. A failing line ends the run, and so do some seconds, since the host may wait; the
    // progress goes from 0.2 to 0.8.
    Result runScript(int maxFrames, std::string_view text, float* progress = nullptr);
    // The same for a file, with 256 frames.
    bool loadScriptFile(const std::filesystem::path& file, float* progress = nullptr);

    int getNumFrames() const { return settings_.numFrames; }
    const WaveScript::Table& getTable(
        WaveScript::TableName name = WaveScript::TableName::main) const {
        return tables_[static_cast<std::size_t>(name)];
    }

    // ---- Before the run ----

    // "Import" and "Export" name their files from its folder.
    std::filesystem::path scriptPath;
    // Takes that folder's place for a script that has no file; without either, "Export" fails.
    std::filesystem::path fallbackFolder;
    std::string scriptName;  // for error lines

    // ---- After the run ----

    std::string info;           // the text of "Info", or "Error in Line 3: Parse error (name)"
    std::vector<Curve> curves;  // in the order of their making
    std::array<float, 100> morphPositions{};  // by the curves' ids

private:
    enum class Command : uint32_t {
        info,
        numFrames,
        seed,
        wave,
        spectrum,
        phase,
        scriptify,
        exportWave,
        importWave,
        move,
        interpolate,
        envelope,
        normalize,
        curve,
        point,
        fitCurve
    };
    enum class RenderMode { wave, spectrum, phase };
    class Renderer;
    struct WaveSource;

    WaveScript::Table& table(WaveScript::TableName name) {
        return tables_[static_cast<std::size_t>(name)];
    }
    // From the lower to the higher of "Start" and "End".
    int getFirstFrame() const;
    int getFrameSpan() const;

    void registerCommands(tolv_CLP::commandLineParser& parser);
    Result runLine(tolv_CLP::commandLineParser& parser, std::string_view line);
    Result runCommand(Command command);
    bool isOverdue() const;
    Result report(Result result, std::string_view message);
    void writeErrorLine(std::string_view message);
    void clampFrames();

    void seedRandom(uint32_t seed);
    void setInfo();
    void moveFrames();
    void interpolate();
    Result renderWave(std::string_view formula, RenderMode mode);
    void normalize();
    void scriptify() const;

    std::filesystem::path getFolder() const;
    Result importWave();
    Result exportWave() const;

    // Null when there are too many.
    Curve* findOrAddCurve(int id);
    Result selectCurve();
    Result addPoint();
    Result fitCurve();

    WaveScript::Settings settings_;
    std::array<WaveScript::Table, 3> tables_;
    int nestingLevel_ = 0;
    int lineNumber_ = 0;
    std::int64_t deadline_ = 0;  // in nanoseconds; one for a script and all that it imports
    std::int64_t fittingEffort_ = 20'000'000;  // of all lines: about a second
    NoiseGenerator random_;
    std::array<float, WaveScript::mostFrames> frameRandom_{};
    WaveScript::FrameBuffer sampleRandom_{};
};
