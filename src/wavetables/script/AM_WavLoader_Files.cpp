// Script files, and the commands Import and Export.
#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "wavetables/WavFile.h"
#include "wavetables/WavetablePath.h"
#include "wavetables/script/AM_WavLoader.h"

#include <cmath>
#include <memory>

namespace {

// Reads scripts from files and moves frames between tables and files. loadScriptFile reads a text
// and hands it to runScript. For Import, a WaveSource loads a recording or runs another script in
// a loader of its own, and offers either as one row of samples cut into cycles, which importWave
// blends into the target table. Export checks where the file would lie before it writes the frames
// of a table.
constexpr size_t longestScriptFile = 16 * 1024 * 1024 - 1;
constexpr int deepestImport = 5;
constexpr size_t shortestCycle = 32;

// "Bells-WT256.wav" has cycles of 256 samples.
size_t cycleLengthFromName(std::string name) {
    // Makes the search ignore case, so "-wt256" counts as well.
    name = AM_STD::inUpperCase(name);
    // Tries 64, 128 and so on up to 1,024; a name with none of these means full frames of 2,048.
    for (size_t length = 64; length < WaveScript::frameSize; length *= 2) {
        if (name.find("-WT" + std::to_string(length)) != name.npos)
            return length;
    }
    return WaveScript::frameSize;
}

// With links followed.
bool liesWithin(const std::filesystem::path& file, const std::filesystem::path& folder) {
    std::error_code error;
    // relative() resolves links on both sides first, so a link inside the folder that leads out of
    // it gives a path starting with "..". An empty path means that there is no way from one to the
    // other.
    const std::filesystem::path way = std::filesystem::relative(file, folder, error);
    // A link whose target doesn't exist can't be followed to its end, yet writing to it could
    // create a file elsewhere, so it is refused.
    return !error && !way.empty() && *way.begin() != ".." &&
           (!is_symlink(file, error) || exists(file, error));
}

}  // namespace

// The frames of an imported file.
struct AM_WavLoader::WaveSource {
    // The numbers show up in the trace of a failed import.
    enum class Status { loaded = 0, missing = 1, unreadable = 2, tooShort = 5, scriptFailed = 9 };

    Status loadWaveSource(const std::filesystem::path& file, const AM_WavLoader& importer) {
        AM_STD::trace("Wave path: '%s'", file);
        std::error_code error;
        if (!exists(file, error))
            return Status::missing;
        const WavetableFileKind kind = kindOfWavetableFile(file);
        if (kind == WavetableFileKind::script)
            return loadScript(file, importer);
        return kind == WavetableFileKind::wave ? loadRecording(file) : Status::unreadable;
    }

    Status loadScript(const std::filesystem::path& file, const AM_WavLoader& importer) {
        AM_STD::trace("Loading zrm file %s", file);
        // Kept as a member because `samples` points into this loader's table and must not outlive
        // it.
        script = std::make_unique<AM_WavLoader>();
        // Counts the depth for importWave, which stops scripts that import each other without end.
        script->nestingLevel_ = importer.nestingLevel_ + 1;
        // The imported script runs on the time that its importer has left.
        script->deadline_ = importer.deadline_;
        script->scriptName = file.filename().string();
        // The inner message goes to the trace only; the importing script reports an import error
        // of its own.
        if (!script->loadScriptFile(file)) {
            AM_STD::trace("zrm_parseError message: %s", script->info);
            return Status::scriptFailed;
        }
        // Only as many frames as the script has settled on, not all that its table holds.
        samples = script->getTable().frames(0, script->getNumFrames());
        return Status::loaded;
    }

    Status loadRecording(const std::filesystem::path& file) {
        if (!loadWav(recording, file))
            return Status::unreadable;
        if (recording.buffer.getFrames() < shortestCycle)
            return Status::tooShort;
        // Only the first channel is used.
        samples = {recording.buffer.channel(0), recording.buffer.getFrames()};
        if (!std::ranges::all_of(samples, [](float sample) { return std::isfinite(sample); })) {
            AM_STD::trace("File contains samples that aren't finite");
            return Status::unreadable;
        }
        // A file shorter than its cycle still makes one frame: 500 samples with no length in the
        // name are one cycle of 500.
        samplesPerCycle = std::min(samples.size(), cycleLengthFromName(file.string()));
        return Status::loaded;
    }

    // A rest that doesn't fill a cycle is dropped: 600 samples in cycles of 256 make two frames.
    int getFrameCount() const { return static_cast<int>(samples.size() / samplesPerCycle); }

    // A shorter cycle is stretched by repeating its samples.
    WaveScript::FrameBuffer getFrame(int index) const {
        const auto cycle = samples.subspan(static_cast<size_t>(index) * samplesPerCycle);
        WaveScript::FrameBuffer frame;
        // With 256 samples per cycle, each one fills eight places: 0 to 7 read sample 0, and 2,047
        // reads sample 255.
        for (size_t i = 0; i < frame.size(); ++i)
            frame[i] = cycle[i * samplesPerCycle / frame.size()];
        return frame;
    }

    std::span<const float> samples;  // of one of the two below
    size_t samplesPerCycle = WaveScript::frameSize;
    std::unique_ptr<AM_WavLoader> script;
    WaveRecord recording;
};

bool AM_WavLoader::loadScriptFile(const std::filesystem::path& file, float* progress) {
    // Needed before the run, since Import and Export look for their files beside it.
    scriptPath = file;
    std::string text;
    const bool isRead = AM_FileView::readBlocks(file, [&](std::string_view block) {
        text += block;
        // Refusing a block ends the reading early, so a huge file is never held whole; the size
        // then tells the two errors apart.
        return text.size() <= longestScriptFile;
    });
    if (!isRead) {
        writeErrorLine(text.size() > longestScriptFile ? "File too large" : "Can't read the file");
        return false;
    }
    if (runScript(WaveScript::mostFrames, text, progress) == Result::ok)
        return true;
    AM_STD::trace("ZRM loader aborted with error");
    return false;
}

std::filesystem::path AM_WavLoader::getFolder() const {
    if (scriptPath.empty())
        return fallbackFolder;
    // A bare file name has no parent path; "." stands for the current folder, as an empty path
    // would make exportWave refuse.
    return scriptPath.has_parent_path() ? scriptPath.parent_path() : ".";
}

AM_WavLoader::Result AM_WavLoader::importWave() {
    AM_STD::trace("\tfile = %s", *settings_.value);
    // Level 0 is the script that was started. Scripts down to level 5 may import, and one at level
    // 6 may not.
    if (nestingLevel_ > deepestImport)
        return Result::nestedTooDeeply;
    const int from = settings_.otherFrame;
    int count = getFrameSpan() + 1;
    // A range that passes the script's own number of frames is refused, while one that only passes
    // the end of the file is shortened below.
    if (from + count > settings_.numFrames) {
        AM_STD::trace("trying to import past number of frames");
        return Result::importFailed;
    }

    WaveSource source;
    const auto status = source.loadWaveSource(
        getFolder() / AM_FilesystemSupport::withForwardSlashes(*settings_.value), *this);
    if (status != WaveSource::Status::loaded) {
        AM_STD::trace("Wave Import error: %d", status);
        return Result::importFailed;
    }
    AM_STD::trace("Loaded %s", *settings_.value);
    if (source.getFrameCount() < from) {
        AM_STD::trace("Wave has fewer frames than From");
        return Result::tooFewFrames;
    }
    if (source.getFrameCount() < from + count) {
        AM_STD::trace("Wave has fewer frames than End, adjusting accordingly");
        // With 40 frames in the file, 20 wanted from 30 on become 10.
        count = source.getFrameCount() - from;
    }
    for (int k = 0; k < count; ++k) {
        // The frames are laid upwards from the lower of Start and End, whichever way round these
        // were given.
        blendFrames(table(settings_.target).frame(getFirstFrame() + k), source.getFrame(from + k),
                    settings_.blend);
    }
    return Result::ok;
}

// A script may come from anywhere, so it writes nothing but WAV files within its own folder.
AM_WavLoader::Result AM_WavLoader::exportWave() const {
    AM_STD::trace("\tfile = %s", *settings_.value);
    const std::filesystem::path folder = getFolder();
    const auto name = toContainedPath(*settings_.value);
    // The order counts: the name is read only once it is known to exist, and the fallback folder
    // is created only for a name that has passed the first checks. The test with links followed
    // comes last, when the folder is there to be resolved.
    if (!name || kindOfWavetableFile(*name) != WavetableFileKind::wave || folder.empty() ||
        (scriptPath.empty() && !AM_FilesystemSupport::ensureDirectory(folder)) ||
        !liesWithin(folder / *name, folder)) {
        AM_STD::trace("Error: Export takes the name of a .wav file within the script's folder");
        return Result::exportFailed;
    }

    AM_STD::trace("Wave path: '%s'", folder / *name);
    FileReference description;
    description.samplesPerFrame = WaveScript::frameSize;
    description.frameCount = static_cast<uint32_t>(settings_.numFrames);
    // Export takes all frames in use; Start and End play no part.
    const auto samples = getTable(settings_.source).frames(0, settings_.numFrames);
    // The text of `info` as it stands at this line goes along to the writer.
    return saveWavetable(description, folder / *name, info, samples) ? Result::ok
                                                                     : Result::exportFailed;
}
