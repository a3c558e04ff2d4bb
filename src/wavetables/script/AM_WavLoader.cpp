// The run of a script: its lines, their commands, and what is said when one fails.
#include "wavetables/script/AM_WavLoader.h"

#include "AM_Files/AM_ByteOrderMark.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "Platform/AM_Platform.h"
#include "wavetables/script/CommandLineParser.h"
#include "wavetables/script/FrameInterpolation.h"

namespace {

// Runs the text of a script line by line. runScript sets up the deadline, tables, random values
// and parser; runLine then has each line parsed into settings_, brings the frame numbers into
// range and hands the command to runCommand. Settings carry over from line to line, except for the
// point. The first result other than ok ends the run, and report leaves its message in `info`.
constexpr size_t longestScriptLine = 1023;
constexpr size_t longestInfo = 255;
constexpr uint32_t firstSeed = 563784652;
constexpr uint32_t seededCounter = 2052260385;
constexpr std::int64_t longestRun = 3'000'000'000;  // nanoseconds; good scripts take a tenth
constexpr float progressAtStart = 0.2f;
constexpr float progressOfLines = 0.6f;

// The line reader would count a carriage return and its line feed as two lines.
std::string withLineFeeds(std::string_view text) {
    std::string plain;
    // The text ends at its first zero, even if the view goes on.
    for (size_t i = 0; i < text.size() && text[i] != '\0'; ++i) {
        // The carriage return of a pair is dropped and its line feed copied on the next round; a
        // lone one becomes a line feed. So "a\r\nb\rc" turns into "a\nb\nc".
        if (!text.substr(i).starts_with("\r\n"))
            plain += text[i] == '\r' ? '\n' : text[i];
    }
    return plain;
}

}  // namespace

AM_WavLoader::Result AM_WavLoader::runScript(int maxFrames, std::string_view text,
                                             float* progress) {
    // Zero means that no deadline is set. A script that is imported by another already has that
    // one's deadline and must keep it, or each import would gain fresh time.
    if (deadline_ == 0)
        deadline_ = AM_Platform::nowNanoseconds() + longestRun;
    settings_.numFrames = std::clamp(maxFrames, 1, WaveScript::mostFrames);
    for (WaveScript::Table& each : tables_)
        each = WaveScript::Table(settings_.numFrames);
    // The fixed seed makes the random values repeat from run to run, until a Seed command changes
    // them.
    seedRandom(firstSeed);
    tolv_CLP::commandLineParser parser;
    registerCommands(parser);

    const std::string script = withLineFeeds(text.substr(AM_STD::byteOrderMarkLength(text)));
    // A last line without a line feed counts too: "a\nb" has two lines.
    const auto lineCount = static_cast<float>(1 + std::ranges::count(script, '\n'));
    AM_STD::TextCursor cursor{.text = script, .stripComments = true};
    // The spare character is what lets runLine tell a line that is too long from one that just
    // fits.
    char line[longestScriptLine + 2];  // one more than a line may have, and the zero
    while (AM_STD::getNextLine(cursor, line) != 0) {
        // Set before the line runs, since error lines quote it.
        lineNumber_ = cursor.line;
        if (progress) {
            const float done = std::min(static_cast<float>(lineNumber_) / lineCount, 1.0f);
            *progress = progressAtStart + done * progressOfLines;
        }
        if (const Result result = runLine(parser, line); result != Result::ok)
            return result;
    }
    return Result::ok;
}

AM_WavLoader::Result AM_WavLoader::runLine(tolv_CLP::commandLineParser& parser,
                                           std::string_view line) {
    if (line.size() > longestScriptLine)
        return report(Result::badLine, "Line too long");
    if (line == "?")
        parser.printHelp();
    if (line == "?" || line.empty())
        return Result::ok;

    if (isOverdue())
        return report(Result::tookTooLong, "");
    // The texts of a point are optional, so without this a line that leaves one out would inherit
    // it from the point before.
    settings_.point = {};
    uint32_t command = 0;
    std::string error;
    if (parser.parseLine(line, command, error) != tolv_CLP::Result::ok)
        return report(Result::badLine, error);
    // Has to come between parsing and running, because the commands use these numbers as frame
    // indices without checking them again.
    clampFrames();
    // The numbers that registerCommands gives to the commands must match the enumerators of
    // Command.
    return runCommand(static_cast<Command>(command));
}

// Results pass through report, which leaves ok alone, so the messages here appear only on failure.
// Info and Interpolate return nothing: they can write an error line, yet the run goes on.
AM_WavLoader::Result AM_WavLoader::runCommand(Command command) {
    switch (command) {
        case Command::numFrames:
        case Command::envelope:
            break;  // their arguments have done all
        case Command::info:
            setInfo();
            break;
        case Command::seed:
            seedRandom(static_cast<uint32_t>(settings_.seed));
            break;
        case Command::wave:
            return report(renderWave(*settings_.value, RenderMode::wave), "Parse error");
        case Command::spectrum:
            return report(renderWave(*settings_.value, RenderMode::spectrum), "Parse error");
        case Command::phase:
            return report(renderWave(*settings_.value, RenderMode::phase), "Parse error");
        case Command::scriptify:
            scriptify();
            break;
        case Command::exportWave:
            return report(exportWave(), "Export error");
        case Command::importWave:
            return report(importWave(), "Import error");
        case Command::move:
            moveFrames();
            break;
        case Command::interpolate:
            interpolate();
            break;
        case Command::normalize:
            normalize();
            break;
        case Command::curve:
            return report(selectCurve(), "Too many curves");
        case Command::point:
            return report(addPoint(), "Point is not finite");
        case Command::fitCurve:
            return report(fitCurve(), "Too many curves");
    }
    return Result::ok;
}

bool AM_WavLoader::isOverdue() const {
    return AM_Platform::nowNanoseconds() > deadline_;
}

// Hands the result back unchanged, so that callers can report and return in one expression. For a
// timeout the given message is ignored.
AM_WavLoader::Result AM_WavLoader::report(Result result, std::string_view message) {
    if (result != Result::ok)
        writeErrorLine(result == Result::tookTooLong ? "The script takes too long" : message);
    return result;
}

// Replaces whatever Info has put there.
void AM_WavLoader::writeErrorLine(std::string_view message) {
    info = AM_STD::cutAtCharacter(
        AM_STD::toText("Error in Line %d: %s (%s)", lineNumber_, message, scriptName), longestInfo);
}

void AM_WavLoader::clampFrames() {
    // The number of frames comes first because the others are limited by it: with 64 frames, an
    // End of 100 becomes 63 and a negative Start becomes 0.
    settings_.numFrames = std::clamp(settings_.numFrames, 1, getTable().getFrameCount());
    for (int* frame : {&settings_.startFrame, &settings_.endFrame, &settings_.otherFrame})
        *frame = std::clamp(*frame, 0, settings_.numFrames - 1);
}

int AM_WavLoader::getFirstFrame() const {
    return std::min(settings_.startFrame, settings_.endFrame);
}

// A distance, not a count: from 3 to 7 it is 4, though five frames are meant, so callers add one
// or loop up to and including it.
int AM_WavLoader::getFrameSpan() const {
    return std::abs(settings_.endFrame - settings_.startFrame);
}

void AM_WavLoader::seedRandom(uint32_t seed) {
    // Both lists are drawn from the same generator, and `rand` goes on from where they end.
    // Changing the order or the sizes would change what existing scripts produce.
    random_ = {.state = seed, .counter = seededCounter};
    for (float& value : frameRandom_)
        value = random_.next();
    for (float& value : sampleRandom_)
        value = random_.next();
}

void AM_WavLoader::setInfo() {
    // The longest text accepted has 254 characters.
    if (settings_.value->size() < longestInfo)
        info = *settings_.value;
    else
        writeErrorLine("Text too long for info field");
}

// Within one table, every frame is read before it is overwritten.
void AM_WavLoader::moveFrames() {
    const int from = settings_.startFrame;
    const int to = settings_.otherFrame;
    // Shortened so that neither range runs past the last frame: with 64 frames, a span of 20 from
    // 10 to 60 shrinks to 3.
    const int span = std::min(getFrameSpan(), settings_.numFrames - 1 - std::max(from, to));
    // Moving upwards starts at the top. From 0 to 2 with a span of 3, frame 3 goes to 5 first, and
    // only later does frame 1 overwrite frame 3.
    const auto offsetAt = [&](int step) { return to > from ? span - step : step; };
    AM_STD::trace("------------------------\nMOVE\nframeSpan %d\ncurrentFrom %d\ncurrentTo %d",
                  span, from + offsetAt(0), to + offsetAt(0));
    for (int step = 0; step <= span; ++step) {
        blendFrames(table(settings_.target).frame(to + offsetAt(step)),
                    table(settings_.source).frame(from + offsetAt(step)), settings_.blend);
    }
}

void AM_WavLoader::interpolate() {
    // Neighbouring frames have none between them to fill. The script still goes on after this
    // message.
    if (getFrameSpan() < 2) {
        writeErrorLine("Start and End are less than two frames apart");
        return;
    }
    interpolateFrames(table(settings_.target), settings_.startFrame, settings_.endFrame,
                      settings_.interpolation);
}
