// The commands of a script, with their arguments and the words that these take.
#include "wavetables/script/AM_WavLoader.h"
#include "wavetables/script/CommandLineParser.h"

namespace WaveScript {
namespace {

using tolv_CLP::argumentParser;
using tolv_CLP::Word;
constexpr auto required = tolv_CLP::Presence::required;

// The order of rows does not choose the default; that is the value which the setting holds at
// registration. The same goes for the other word tables.
constexpr Word<Blend> blendWords[] = {
    {"Replace", Blend::replace},
    {"Add", Blend::add},
    {"Sub", Blend::sub},
    {"Multiply", Blend::multiply},
    {"MultiplyAbs", Blend::multiplyAbs},
    {"Divide", Blend::divide},
    {"DivideAbs", Blend::divideAbs},
    {"Min", Blend::min},
    {"Max", Blend::max},
};
// Several words may share a value. The help then marks each spelling of the default direction as
// the default.
constexpr Word<Direction> directionWords[] = {
    {"Forward", Direction::forward},   {"Fwd", Direction::forward},  {"fw", Direction::forward},
    {"Backward", Direction::backward}, {"Bwd", Direction::backward}, {"bw", Direction::backward},
};
constexpr Word<TableName> tableWords[] = {
    {"Main", TableName::main}, {"Aux1", TableName::aux1}, {"Aux2", TableName::aux2}};
constexpr Word<Interpolation::Type> typeWords[] = {
    {"Switch", Interpolation::Type::switchOver}, {"Crossfade", Interpolation::Type::crossfade},
    {"Spectrum", Interpolation::Type::spectrum}, {"ZeroPhase", Interpolation::Type::zeroPhase},
    {"Morph1", Interpolation::Type::morph1},     {"Morph2", Interpolation::Type::morph2},
};
constexpr Word<Interpolation::Weighting> weightingWords[] = {
    {"None", Interpolation::Weighting::none},
    {"Level", Interpolation::Weighting::level},
    {"Distance", Interpolation::Weighting::distance},
    {"Both", Interpolation::Weighting::both},
};
constexpr Word<Envelope::Curve> curveWords[] = {
    {"linear", Envelope::Curve::linear},
    {"exponential", Envelope::Curve::exponential},
    {"quadric", Envelope::Curve::quadric},
    {"logarithmic", Envelope::Curve::logarithmic},
};
constexpr Word<Normalization::Metric> metricWords[] = {
    {"rms", Normalization::Metric::rms},
    {"peak", Normalization::Metric::peak},
    {"average", Normalization::Metric::average},
    {"ptp", Normalization::Metric::peakToPeak},
};
constexpr Word<Normalization::Base> baseWords[] = {{"Each", Normalization::Base::each},
                                                   {"All", Normalization::Base::all}};
// Words with blanks need quotes in a script, as in MorphType="point by point". Without them the
// value ends at the first blank, and "point" matches no word.
constexpr Word<UnoSpline::MorphMode> morphWords[] = {
    {"crossfade", UnoSpline::MorphMode::crossfade},
    {"point by point", UnoSpline::MorphMode::pointByPoint},
    {"closest X", UnoSpline::MorphMode::closestX},
    {"clostest XY", UnoSpline::MorphMode::closestXAndY},  // as scripts spell it
    {"peaks and valleys", UnoSpline::MorphMode::peaksAndValleys},
};
constexpr std::string_view levelNames[] = {"L0", "L1", "L2", "L3", "L4", "L5", "L6", "L7", "L8"};
constexpr std::string_view timeNames[] = {"T1", "T2", "T3", "T4", "T5", "T6", "T7", "T8"};

// End takes its default from numFrames when a line is parsed, not at registration. After
// NumFrames="16", a Wave line without End gets 16. Start falls back to the value that it had at
// registration.
void addFrameRange(argumentParser& command, Settings& settings) {
    command.addIntArgument("Start", settings.startFrame);
    command.addIntArgument("End", settings.endFrame, tolv_CLP::Presence::optional,
                           &settings.numFrames);
}

// As the only argument, it takes its text under any name or, in quotes, under none.
void describeInfo(argumentParser& command, Settings& settings) {
    command.addStringArgument("value", settings.value, required);
}

// The number is also the default End of later lines. Being required, it is not reset before a
// line, and a number that can't be read leaves the earlier one in place.
void describeNumFrames(argumentParser& command, Settings& settings) {
    command.addIntArgument("value", settings.numFrames, required);
}

void describeSeed(argumentParser& command, Settings& settings) {
    command.addIntArgument("value", settings.seed, required);
}

// The formula usually stands in quotes without a name. The splitter calls such text "value", which
// finds this argument because case does not count, so renaming it would break those lines.
void describeWave(argumentParser& command, Settings& settings) {
    addFrameRange(command, settings);
    command.addStringArgument("Value", settings.value, required);
    command.addListArgument("Blend", blendWords, settings.blend);
    command.addListArgument("Direction", directionWords, settings.direction);
    command.addListArgument("Target", tableWords, settings.target);
}

// Spectrum and Phase both use this, and it builds on Wave: an argument added to describeWave
// appears in all three commands.
void describeSpectrum(argumentParser& command, Settings& settings) {
    describeWave(command, settings);
    command.addIntArgument("Lowest", settings.lowestBin);
    command.addIntArgument("Highest", settings.highestBin);
}

// Frame writes to startFrame, the variable that other commands fill through Start.
// AM_WavLoader::scriptify reads it from there.
void describeScriptify(argumentParser& command, Settings& settings) {
    command.addIntArgument("MaxHarmonics", settings.maxHarmonics);
    command.addIntArgument("Frame", settings.startFrame);
    command.addListArgument("Source", tableWords, settings.source);
    command.addFloatArgument("Threshold", settings.scriptifyThreshold);
}

// The text goes to the same variable as that of Wave, Import and Info, and parsing does not clear
// it. Because it is required, a line without it does not pass as ok with the text of an earlier
// command.
void describeExport(argumentParser& command, Settings& settings) {
    command.addStringArgument("Value", settings.value, required);
    command.addListArgument("Source", tableWords, settings.source);
}

// From shares otherFrame with the To of Move.
void describeImport(argumentParser& command, Settings& settings) {
    addFrameRange(command, settings);
    command.addIntArgument("From", settings.otherFrame);
    command.addStringArgument("Value", settings.value, required);
    command.addListArgument("Blend", blendWords, settings.blend);
    command.addListArgument("Target", tableWords, settings.target);
}

// All three frames are required, so End does not fall back to numFrames here as it does in
// addFrameRange. A line with Start and End but no To gives missingArgument.
void describeMove(argumentParser& command, Settings& settings) {
    command.addIntArgument("Start", settings.startFrame, required);
    command.addIntArgument("End", settings.endFrame, required);
    command.addIntArgument("To", settings.otherFrame, required);
    command.addListArgument("Blend", blendWords, settings.blend);
    command.addListArgument("Source", tableWords, settings.source);
    command.addListArgument("Target", tableWords, settings.target);
}

void describeInterpolate(argumentParser& command, Settings& settings) {
    addFrameRange(command, settings);
    command.addListArgument("Type", typeWords, settings.interpolation.type);
    command.addListArgument("Weighting", weightingWords, settings.interpolation.weighting);
    command.addListArgument("Target", tableWords, settings.target);
    command.addFloatArgument("Threshold", settings.interpolation.threshold);
    command.addIntArgument("Snippets", settings.interpolation.snippets);
}

// With Curve, nine levels and eight times, this command has 18 arguments. A line can set them all
// only while the parser's limit of pairs, 20, is no lower. The times count from T1, so T1 goes to
// times[0].
void describeEnvelope(argumentParser& command, Settings& settings) {
    command.addListArgument("Curve", curveWords, settings.envelope.curve);
    for (size_t i = 0; i < std::size(levelNames); ++i)
        command.addFloatArgument(levelNames[i], settings.envelope.levels[i]);
    for (size_t i = 0; i < std::size(timeNames); ++i)
        command.addFloatArgument(timeNames[i], settings.envelope.times[i]);
}

// AM_WavLoader::normalize reads these: Base decides whether the frames share one gain, Metric what
// is measured, and dB the level that it is brought to.
void describeNormalize(argumentParser& command, Settings& settings) {
    addFrameRange(command, settings);
    command.addListArgument("Metric", metricWords, settings.normalization.metric);
    command.addListArgument("Base", baseWords, settings.normalization.base);
    command.addFloatArgument("dB", settings.normalization.level);
    command.addListArgument("Target", tableWords, settings.target);
}

// Nothing is required, yet a line with the bare command gives noArguments rather than ok. The
// defaults are in place by then all the same.
void describeCurve(argumentParser& command, Settings& settings) {
    command.addIntArgument("ID", settings.curve.id);
    command.addFloatArgument("MorphPosition", settings.curve.morphPosition);
    command.addListArgument("MorphType", morphWords, settings.curve.morphMode);
}

// Only XY is required. The other three are optional texts without a default: when a line leaves
// one out, parsing does not touch its variable.
void describePoint(argumentParser& command, Settings& settings) {
    command.addStringArgument("XY", settings.point.position, required);
    command.addStringArgument("IV", settings.point.inHandle);
    command.addStringArgument("OV", settings.point.outHandle);
    command.addStringArgument("MV", settings.point.morphTarget);
}

// Frame and ID write to startFrame and curve.id, as Start and the ID of Curve do in other
// commands.
void describeFitCurve(argumentParser& command, Settings& settings) {
    command.addIntArgument("Frame", settings.startFrame);
    command.addListArgument("Source", tableWords, settings.source);
    command.addIntArgument("ID", settings.curve.id);
    command.addIntArgument("MaxPoints", settings.curve.maxPoints);
    command.addIntArgument("SimplifyTo", settings.curve.simplifyTo);
    command.addIntArgument("MaxRounds", settings.curve.maxRounds);
    command.addFloatArgument("MaxError", settings.curve.maxError);
}

}  // namespace
}  // namespace WaveScript

// Call this before the first line is parsed, since the defaults are copied from settings_ here.
// The parser keeps references into settings_, so the loader must outlive its use. Commands share
// one Settings, and a line resets only the optional arguments of its own command: a setting that
// the command does not declare keeps what an earlier line gave it.
void AM_WavLoader::registerCommands(tolv_CLP::commandLineParser& parser) {
    using namespace WaveScript;
    struct Row {
        std::string_view name;
        Command command;
        void (*describe)(tolv_CLP::argumentParser&, Settings&);
    };
    // parseLine takes the first row whose name begins the line. No name here begins another; a new
    // one that extends an existing name, such as "WaveX", would have to stand before "Wave".
    static constexpr Row rows[] = {
        {"Info", Command::info, describeInfo},
        {"NumFrames", Command::numFrames, describeNumFrames},
        {"Seed", Command::seed, describeSeed},
        {"Wave", Command::wave, describeWave},
        {"Spectrum", Command::spectrum, describeSpectrum},
        {"Phase", Command::phase, describeSpectrum},
        {"Scriptify", Command::scriptify, describeScriptify},
        {"Export", Command::exportWave, describeExport},
        {"Import", Command::importWave, describeImport},
        {"Move", Command::move, describeMove},
        {"Interpolate", Command::interpolate, describeInterpolate},
        {"Envelope", Command::envelope, describeEnvelope},
        {"Normalize", Command::normalize, describeNormalize},
        {"Curve", Command::curve, describeCurve},
        {"PX", Command::point, describePoint},
        {"FitCurve", Command::fitCurve, describeFitCurve},
    };
    for (const Row& row : rows)
        row.describe(parser.addParser(row.name, static_cast<uint32_t>(row.command)), settings_);
}
