// Construction, engage and destruction of an instance's engine.
#include "AudioModulesFrame/engine/AM_AudioManager.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/basics/HostGuard.h"
#include "AudioModulesFrame/engine/AM_InterCom.h"
#include "AudioModulesFrame/modules/AM_MainCircuit.h"
#include "AudioModulesFrame/modules/AM_Stopwatch.h"
#include "AudioModulesFrame/parameters/AM_CustomParams.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"
#include "Platform/AM_EventLoop.h"
#include "Platform/AM_Platform.h"

namespace {

constexpr int32_t hostCapacity = 256;  // objects
constexpr int tickMilliseconds = 50;
constexpr uint32_t reportEveryTick = 1;

}  // namespace

AM_AudioMan::AM_AudioMan(AM_ObjectHost* host, uint32_t engineChannels)
    : engineChannels_(engineChannels),
      eventLoop_(std::make_unique<AM_EventLoop>()),
      latencyReports_(reportEveryTick) {
    addTypeFlags(AM_TYPE_AudioMan);
    // Until preferences say otherwise, a block may have any length.
    overrides_[AM_Override_BaseLatency] = 1;
    overrides_[AM_Override_LaneSmoothing] = 2;
    if (!host) {
        AM_STD::trace("Linux x64");
        ownHost_ = std::make_unique<AM_ObjectHost>(hostCapacity);
        ownHost_->setName("AudioHost");
        host = ownHost_.get();
    }
    setHost(host);
}

AM_AudioMan::~AM_AudioMan() {
    detachFromHost();
    stopwatch_.reset();
    delete root_;
    releaseInstanceRecord(instanceRecord_);
    setHost(nullptr);
}

void AM_AudioMan::detachFromHost() {
    if (engageState_ == EngageState::stopped)
        return;
    stopOwnDispatcher();
    eventLoop_->remove(tickTimer_);
    eventLoop_->remove(bell_);
    const MainThreadScope scope(*this);
    if (isEngaged() && getInstanceCount() == 1)
        AM_guardHostCall([this] { saveMidiBankCache(); });
    engageState_ = EngageState::stopped;
    setHostCallback({});
}

void AM_AudioMan::setPluginId(uint32_t code) {
    pluginCode_ = code;
    releaseInstanceRecord(instanceRecord_);
    instanceRecord_ = acquireInstanceRecord(code);

    const PluginDefinition* definition = findPluginDefinition(code);
    if (!definition) {
        AM_STD::trace("ALERT! No plug-in definition for Plug-In ID %X", code);
        return;
    }
    description_.inputBusses = definition->inputBusses;
    description_.outputBusses = definition->outputBusses;
    description_.channelsPerBus = definition->channelsPerBus;
    description_.secondChannelCount = definition->secondChannelCount;
}

uint32_t AM_AudioMan::getInstanceCount() const {
    return instanceRecord_ ? instanceRecord_->instanceCount.load() : 0;
}

void AM_AudioMan::setXYPadLayout(uint32_t axes, uint32_t targetsPerAxis) {
    numXYAxes_ = axes;
    numXYTargets_ = targetsPerAxis;
}

void AM_AudioMan::addModule(AM_AudioObject* module) {
    if (!root_) {
        root_ = new AM_MainLoopCircuit(this, engineChannels_);
        root_->setHost(getHost());
    }
    root_->add(module);
}

void AM_AudioMan::createModules() {
    AM_STD::trace("void AM_AudioMan::createModules()");
}

void AM_AudioMan::engage() {
    engageState_ = EngageState::engaging;
    const PluginDefinition* definition = findPluginDefinition(description_.subProductName);
    if (definition && !definition->isEffect) {
        description_.isInstrument = true;
        description_.hasModSources = true;
    }

    createCoreModules();
    createModules();
    numberModules();
    allocateSharedMemory();
    collectModules();
    if (instanceRecord_)
        attachPreferences();

    parameterManager_->setupParameterTable(*globals_);
    waitingValues_.makePlaces(parameterManager_->getTable());
    root_->initializeAll();
    root_->resetAll();
    rootRecord_ = AM_CircuitObject::makeRecord(*root_, *globals_);
    renderer_.setOwner(root_);
    renderer_.setRenderCallback(
        [this](uint32_t subBlocks, globalData&) { renderForRenderer(subBlocks); });
    onModulesReady();
    if (instanceRecord_)
        loadPreferences();
    setValueNameUnits();
    parameterManager_->resetPresetName();

    stopwatch_ = std::make_unique<AM_StopWatch>(this);
    lastTickTime_ = AM_Platform::nowNanoseconds();
    tickTimer_ = eventLoop_->addTimer(tickMilliseconds, [this] { renderWatchdog(); });
    bell_ = eventLoop_->setBell([this] { renderWatchdog(); });
    engageState_ = EngageState::engaged;
    serveRequestsIfIdle();
    checkModuleTree();
}

void AM_AudioMan::createCoreModules() {
    parameterManager_ = new AM_ParaMan(this, numXYAxes_, numXYTargets_, numMatrixSlots_);
    parameters_ = parameterManager_;
    addModule(parameterManager_);
    interCom_ = new AM_InterComObject(this);
    parameterManager_->add(interCom_);
    if (standAloneHost_) {
        auto* standAlone = new AM_StandAloneParams(this);
        standAlone->setStandAloneHost(standAloneHost_);
        parameterManager_->add(standAlone);
    }
}

void AM_AudioMan::numberModules() {
    uint32_t numModules = 0;
    sendMessage(AM_TYPE_AudioObject, AM_Message_NumberModSources{numSources_});
    sendMessage(AM_TYPE_AudioObject, AM_Message_NumberCircuits{numCircuits_});
    sendMessage(AM_TYPE_AudioObject, AM_Message_NumberModules{numModules});
    moduleTable_.resize(numModules);
    moduleInfos_.resize(numModules);
}

void AM_AudioMan::collectModules() {
    sendMessage(AM_TYPE_AudioObject, AM_Message_CollectModules{moduleTable_.data()});
    sendMessage(AM_TYPE_AudioObject, AM_Message_CollectModuleInfo{moduleInfos_.data()});
    sendMessage(AM_TYPE_AudioObject, AM_Message_CollectCircuits{globals_->circuitModules});
    globals_->modules = moduleTable_.data();
    globals_->numModules = static_cast<uint32_t>(moduleTable_.size());

    root_->collectMidiChain(this);
    root_->collectGateChain(this);
    globals_->midiChain = getNextMidiLink();
    globals_->gateChain = getNextGateLink();
}

void AM_AudioMan::attachPreferences() {
    {
        const std::lock_guard guard(instanceRecord_->lock);
        if (!instanceRecord_->preferences)
            instanceRecord_->preferences = findAudioPreferences(description_);
    }
    if (instanceRecord_->preferences)
        instanceRecord_->preferences->followPreferences(description_);
    else
        AM_STD::trace("AudioMan::engage: No preferences yet?!?");
}

// Stepped parameters whose values have names are shown by name.
void AM_AudioMan::setValueNameUnits() {
    int32_t index = 0;
    for (ParamInfo& parameter : parameterManager_->getTable()) {
        if (parameter.isStoredAsInteger() && !parameterManager_->getTableValueNames(index).empty())
            parameter.unitType = UnitType::custom;
        ++index;
    }
}

uint32_t AM_AudioMan::nextRandom() {
    uint32_t& z = random_[0];
    uint32_t& w = random_[1];
    z = 36969 * (z & 0xFFFF) + (z >> 16);
    w = 18000 * (w & 0xFFFF) + (w >> 16);
    return ((z << 16) + w) & 0x7FFFFF;
}
