/*
 * Writes an instance's state as preset text and reads it back from text, preset files and MIDI
 * programs. Changes left by other threads are applied before a state is written or read, so they
 * neither go missing nor land on top of a newly loaded state. Loading runs inside a LoadScope,
 * which marks the instance as loading and, unless playing goes on, brackets the work with
 * beginPresetLoad and endPresetLoad. The state about to be replaced can be kept for an editor's
 * undo history until takeReplacedState collects it.
 */
#include "AudioModulesFrame/engine/AM_EngineStates.h"

#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/engine/AM_MidiPrograms.h"
#include "AudioModulesFrame/formats/AM_PresetFileReader.h"
#include "AudioModulesFrame/formats/AM_PresetLines.h"
#include "AudioModulesFrame/formats/Vst2File.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace {

// Reports failure by exception, with separate texts for a foreign format and a truncated file;
// loadPreset catches both and traces the text.
std::string_view readProgramFile(std::string_view file) {
    const std::optional<Vst2File> content = readVst2File(file);
    if (!content)
        throw std::runtime_error("Not a program file");
    if (!content->isComplete)
        throw std::runtime_error("The program file is incomplete");
    return content->state;
}

std::string withoutExtension(std::string_view name) {
    std::string result(name);
    AM_STD::stripExtension(result, AM_STD::presetExtensions);
    return result;
}

}  // namespace

AM_EngineStates::AM_EngineStates(AM_AudioMan& manager) : manager_(manager) {}

AM_EngineStates::~AM_EngineStates() = default;

bool AM_EngineStates::isProgramPreset(const std::filesystem::path& file) {
    // The comparison includes the dot and is case-sensitive, so "a.QPF" is not accepted.
    return file.extension() == ".qpf" || file.extension() == ".fxp";
}

void AM_EngineStates::applyWaitingChanges() {
    const AM_AudioMan::MainThreadScope scope(manager_);
    // Amid a load, waiting changes would mix with a half-read state. They are left for a later
    // call.
    if (isLoading_)
        return;
    // The program comes first, so that waiting single values end up on top of it and aren't
    // overwritten.
    manager_.programs().applyChosenProgram();
    manager_.parameters().deliverWaitingValues();
}

const std::string& AM_EngineStates::getStateInfo(const char* header) {
    applyWaitingChanges();
    if (manager_.gate().isRendering())
        AM_STD::trace("ALERT getStateInfo INTERRUPTS RENDER");
    if (!manager_.parameters().getParameterInterface())
        throw std::runtime_error("ParameterInterface was NULL. Cannot get state info.");
    return manager_.parameters().getParameterInterface()->getStateInfo(header);
}

int32_t AM_EngineStates::prepareStateInfo(const char* header) {
    if (isCachePrepared_)
        AM_STD::trace("stateInfoCachePhase not 0 during prepare");
    // A copy, because the text behind the reference lasts only until the next getStateInfo. The
    // size returned here therefore matches the text fetched later.
    cache_ = getStateInfo(header);
    isCachePrepared_ = true;
    return static_cast<int32_t>(cache_.size());
}

std::string_view AM_EngineStates::fetchStateInfo() {
    if (!isCachePrepared_)
        AM_STD::trace("stateInfoCachePhase not 1 during fetch");
    if (cache_.empty())
        AM_STD::trace("stateInfoCache was empty during fetchStateInfo");
    // Only the flag is reset. The text stays in cache_, so the view returned holds until the next
    // prepareStateInfo.
    isCachePrepared_ = false;
    return cache_;
}

// Muted and without running modules from the first line to the last, also when a parameter of the
// text loads a text of its own. What keeps playing is neither muted nor reset.
class AM_EngineStates::LoadScope {
public:
    // The exchange tells the outermost load from a nested one: the first finds false and becomes
    // the outer scope, while a load started within it finds true and leaves both muting and
    // cleanup to the outer one.
    explicit LoadScope(AM_EngineStates& states, bool keepsPlaying = false)
        : states_(states),
          isOuter_(!states.isLoading_.exchange(true)),
          keepsPlaying_(keepsPlaying) {
        states_.manager_.programs().dropUndecided();
        if (!isOuter_)
            AM_STD::trace("ALERT: setStateInfo interrupts setStateInfo");
        else if (!keepsPlaying_)
            hasBegun_ = states_.manager_.output().beginPresetLoad();
    }
    ~LoadScope() {
        if (!isOuter_)
            return;
        states_.isLoading_ = false;
        // If beginPresetLoad has refused, there is nothing to end.
        if (hasBegun_ && !keepsPlaying_)
            states_.manager_.output().endPresetLoad();
    }
    bool hasBegun() const { return hasBegun_; }
    LoadScope(const LoadScope&) = delete;
    LoadScope& operator=(const LoadScope&) = delete;

private:
    AM_EngineStates& states_;
    const bool isOuter_;
    const bool keepsPlaying_;
    // Stays true for nested loads and for those that keep playing, as neither calls
    // beginPresetLoad; both may go ahead.
    bool hasBegun_ = true;
};

bool AM_EngineStates::setStateInfo(std::string_view text, LoadMode mode) {
    if (!manager_.parameters().getParameterInterface())
        return false;
    const AM_AudioMan::MainThreadScope scope(manager_);
    // The text may be the one that getStateInfo has handed out, which a waiting program overwrites.
    const std::string copy(text);
    // Must come before the LoadScope, which sets isLoading_ and would turn this call into a no-op.
    applyWaitingChanges();
    if (manager_.gate().isRendering())
        AM_STD::trace("ALERT PRESET INTERRUPTS RENDER");
    // Lives until the return, so that endPresetLoad runs after the whole text has been parsed, and
    // also if parsing throws.
    const LoadScope load(*this, manager_.getParaMan()->keepsPlaying(mode));
    if (!load.hasBegun())
        return false;
    manager_.parameters().getParameterInterface()->parseSetting(copy, mode);
    return true;
}

bool AM_EngineStates::loadPreset(const std::filesystem::path& file) {
    AM_STD::traceFormat("void AM_AudioMan::loadPreset({})", file);
    const std::filesystem::path extension = file.extension();
    try {
        std::string text;
        if (extension == ".nksf" || extension == ".nksfx") {
            text = AM_readForeignPreset(file, manager_.getPluginId());
        } else if (isProgramPreset(file)) {
            const AM_FileView::Buffer content = AM_FileView::FileMap::open(file);
            if (!content)
                return false;
            // Copied into `text` while the file is still mapped; `content` goes away at the end of
            // this block.
            text = extension == ".fxp" ? readProgramFile(content.text()) : content.text();
        }
        if (!AM_isPresetFile(text))
            throw std::runtime_error("it holds no preset");
        // Noted after the file has passed its checks, so that an unreadable preset leaves no entry
        // for undo.
        noteReplacement();
        return setStateInfo(text, LoadMode::preset);
    } catch (const std::exception& error) {
        AM_STD::traceFormat("ERROR: Could not load preset at '{}' - {}", file, error.what());
        return false;
    }
}

void AM_EngineStates::keepReplacedStates(bool keeps) {
    const AM_AudioMan::MainThreadScope scope(manager_);
    keepsReplacedStates_ = keeps;
    // Cleared when switched on as well as off, so that a newly opened editor doesn't receive a
    // state from before.
    replacedState_.clear();
}

void AM_EngineStates::noteReplacement() {
    const AM_AudioMan::MainThreadScope scope(manager_);
    // The first state wins: if A is replaced by B and B by C before anyone takes it, A is kept,
    // and one undo leads back to before both.
    if (keepsReplacedStates_ && replacedState_.empty())
        replacedState_ = manager_.parameters().getParameterInterface()->getStateInfo(nullptr);
}

std::string AM_EngineStates::takeReplacedState() {
    const AM_AudioMan::MainThreadScope scope(manager_);
    // Leaves an empty string behind, which lets noteReplacement store the next state.
    return std::exchange(replacedState_, {});
}

void AM_EngineStates::applyMidiProgram(const AM_MidiProgram& program) {
    const AM_AudioMan::MainThreadScope scope(manager_);
    noteReplacement();
    const LoadScope load(*this);
    if (!load.hasBegun())
        return;
    // The snapshot goes to the parameter manager directly, without preset text. The host hears of
    // the new values afterwards, and not at all if the load couldn't begin.
    manager_.getParaMan()->readBinarySnapshot(program.snapshot);
    manager_.mainThread().sendHostNotification(AM_HostNotification::valuesChanged, 0);
}

void AM_EngineStates::getPresetName(char* buffer, size_t size) const {
    const std::string name =
        withoutExtension(manager_.getParaMan()->getCoreText(CoreParameter::presetFile));
    // Besides an empty name, this catches remains of paths: "..", "../x", "." and ".a" all show as
    // "initialize", while ".ab" is long enough to stay.
    const bool isNoName =
        name.empty() || name.starts_with("..") || (name[0] == '.' && name.size() < 3);
    AM_STD::copyText(isNoName ? "initialize" : name, buffer, size);
}

void AM_EngineStates::setPresetName(std::string_view name) {
    manager_.getParaMan()->setCoreText(CoreParameter::presetFile, withoutExtension(name));
}

void AM_EngineStates::getPresetFolder(char* buffer, size_t size) const {
    AM_STD::copyText(manager_.getParaMan()->getCoreText(CoreParameter::presetFolder), buffer, size);
}

int32_t AM_EngineStates::addPresetAdapter(std::unique_ptr<PresetAdapter> adapter) {
    // Looks for the first empty place. If there is none, the adapter is destroyed with the
    // parameter on return.
    const auto place = std::find(presetAdapters_.begin(), presetAdapters_.end(), nullptr);
    if (place == presetAdapters_.end())
        return -1;
    *place = std::move(adapter);
    return static_cast<int32_t>(place - presetAdapters_.begin());
}

PresetAdapter* AM_EngineStates::findPresetAdapter(std::string_view productName) const {
    // The array remains the owner of what is returned. If two adapters name the same product, the
    // one in the lower place is found.
    for (const std::unique_ptr<PresetAdapter>& adapter : presetAdapters_) {
        if (adapter && adapter->getProductName() == productName)
            return adapter.get();
    }
    return nullptr;
}
