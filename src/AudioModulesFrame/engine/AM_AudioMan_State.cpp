// The instance's state as a preset text, on its way between host, files and parameter manager.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace {

std::string withoutExtension(std::string_view name) {
    std::string result(name);
    AM_STD::stripExtension(result, AM_STD::presetExtensions);
    return result;
}

}  // namespace

void AM_AudioMan::applyWaitingChanges() {
    const MainThreadScope mainThread(*this);
    if (stateLoading_)
        return;
    applyChosenProgram();
    waitingValues_.deliver(*this);
}

const std::string& AM_AudioMan::getStateInfo(const char* header) {
    applyWaitingChanges();
    if (renderGate_ == RenderGate::rendering)
        AM_STD::trace("ALERT getStateInfo INTERRUPTS RENDER");
    if (!parameters_)
        throw std::runtime_error("ParameterInterface was NULL. Cannot get state info.");
    return parameters_->getStateInfo(header);
}

int32_t AM_AudioMan::prepareStateInfo(const char* header) {
    if (stateCachePrepared_)
        AM_STD::trace("stateInfoCachePhase not 0 during prepare");
    stateCache_ = getStateInfo(header);
    stateCachePrepared_ = true;
    return static_cast<int32_t>(stateCache_.size());
}

std::string_view AM_AudioMan::fetchStateInfo() {
    if (!stateCachePrepared_)
        AM_STD::trace("stateInfoCachePhase not 1 during fetch");
    if (stateCache_.empty())
        AM_STD::trace("stateInfoCache was empty during fetchStateInfo");
    stateCachePrepared_ = false;
    return stateCache_;
}

// Muted and without running modules from the first line to the last, also when a parameter of the
// text loads a text of its own. What keeps playing is neither muted nor reset.
class AM_AudioMan::StateLoadScope {
public:
    explicit StateLoadScope(AM_AudioMan& manager, bool keepsPlaying = false)
        : manager_(manager),
          isOuter_(!manager.stateLoading_.exchange(true)),
          keepsPlaying_(keepsPlaying) {
        if (!isOuter_)
            AM_STD::trace("ALERT: setStateInfo interrupts setStateInfo");
        else if (!keepsPlaying_)
            hasBegun_ = manager_.beginPresetLoad();
    }
    ~StateLoadScope() {
        if (!isOuter_)
            return;
        manager_.stateLoading_ = false;
        if (hasBegun_ && !keepsPlaying_)
            manager_.endPresetLoad();
    }
    bool hasBegun() const { return hasBegun_; }
    StateLoadScope(const StateLoadScope&) = delete;
    StateLoadScope& operator=(const StateLoadScope&) = delete;

private:
    AM_AudioMan& manager_;
    const bool isOuter_;
    const bool keepsPlaying_;
    bool hasBegun_ = true;
};

bool AM_AudioMan::setStateInfo(std::string_view text, LoadMode mode) {
    if (!parameters_)
        return false;
    const MainThreadScope mainThread(*this);
    // The text may be the one that getStateInfo has handed out, which a waiting program overwrites.
    const std::string copy(text);
    applyWaitingChanges();
    if (renderGate_ == RenderGate::rendering)
        AM_STD::trace("ALERT PRESET INTERRUPTS RENDER");
    const StateLoadScope load(*this, parameterManager_->keepsPlaying(mode));
    if (!load.hasBegun())
        return false;
    parameters_->parseSetting(copy, mode);
    return true;
}

void AM_AudioMan::keepReplacedStates(bool keeps) {
    const MainThreadScope mainThread(*this);
    keepsReplacedStates_ = keeps;
    replacedState_.clear();
}

void AM_AudioMan::noteReplacement() {
    const MainThreadScope mainThread(*this);
    if (keepsReplacedStates_ && replacedState_.empty())
        replacedState_ = parameters_->getStateInfo(nullptr);
}

std::string AM_AudioMan::takeReplacedState() {
    const MainThreadScope mainThread(*this);
    return std::exchange(replacedState_, {});
}

void AM_AudioMan::applyMidiProgram(const AM_MidiProgram& program) {
    const MainThreadScope mainThread(*this);
    noteReplacement();
    const StateLoadScope load(*this);
    if (!load.hasBegun())
        return;
    parameterManager_->readBinarySnapshot(program.snapshot);
    sendHostNotification(AM_HostNotification::valuesChanged, 0);
}

void AM_AudioMan::setInitialState() {
    setStateInfo(getStateInfo(), LoadMode::fullState);
}

void AM_AudioMan::getPresetName(char* buffer, size_t size) const {
    const std::string name =
        withoutExtension(parameterManager_->getCoreText(CoreParameter::presetFile));
    const bool isNoName =
        name.empty() || name.starts_with("..") || (name[0] == '.' && name.size() < 3);
    AM_STD::copyText(isNoName ? "initialize" : name, buffer, size);
}

void AM_AudioMan::setPresetName(std::string_view name) {
    parameterManager_->setCoreText(CoreParameter::presetFile, withoutExtension(name));
}

void AM_AudioMan::getPresetFolder(char* buffer, size_t size) const {
    AM_STD::copyText(parameterManager_->getCoreText(CoreParameter::presetFolder), buffer, size);
}

int32_t AM_AudioMan::addPresetAdapter(std::unique_ptr<PresetAdapter> adapter) {
    const auto place = std::find(presetAdapters_.begin(), presetAdapters_.end(), nullptr);
    if (place == presetAdapters_.end())
        return -1;
    *place = std::move(adapter);
    return static_cast<int32_t>(place - presetAdapters_.begin());
}

PresetAdapter* AM_AudioMan::findPresetAdapter(std::string_view productName) const {
    for (const std::unique_ptr<PresetAdapter>& adapter : presetAdapters_) {
        if (adapter && adapter->getProductName() == productName)
            return adapter.get();
    }
    return nullptr;
}
