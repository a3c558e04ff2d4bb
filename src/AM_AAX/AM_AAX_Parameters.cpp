// The life of an AAX instance, and what engine and host tell each other about it.
#include "AM_AAX/AM_AAX_Parameters.h"

#include "AM_AAX/AM_AAX_Render.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"

#include <cmath>
#include <cstring>

namespace {

// Called within the initialiser of the parameters, which need an engaged engine to count the
// published ones and read their defaults. It returns its argument so that it can stand there.
AM_AudioMan& engageForAax(AM_AudioMan& engine) {
    engine.host().setPluginApi("AAX");
    engine.engage();
    engine.host().setHostName("Pro Tools");
    engine.output().createSampleDelays();
    return engine;
}

float askSampleRate(const AAX_IController& controller) {
    constexpr float usual = 44100.0f;
    // The result of the query is ignored: if it leaves the zero in place, or gives a negative or
    // non-finite rate, the usual one is taken.
    float rate = 0.0f;
    controller.GetSampleRate(rate);
    return std::isfinite(rate) && rate > 0.0f ? rate : usual;
}

}  // namespace

// The members are built in the order of their declaration, so the engine exists before it is
// engaged for the parameters. They are destroyed in reverse, so the parameters and the custom data
// go before the engine they refer to.
AM_AAX_Parameters::Instance::Instance(uint32_t pluginCode, AAX_IController& host)
    : controller(host), engine(pluginCode), parameters(engageForAax(engine), host) {}

AM_AAX_Parameters::AM_AAX_Parameters(const PluginDefinition& definition)
    : pluginCode_(definition.pluginCode) {
    AM_STD::trace("inPlugDef name %s sub %s", definition.name, definition.name);
}

AAX_Result AM_AAX_Parameters::Initialize(AAX_IController* controller) {
    // A second call is refused until Uninitialize() has removed the instance.
    if (!controller || instance_)
        return AAX_ERROR_INVALID_ARGUMENT;
    return AM_guardHostCall(AAX_Result{AAX_ERROR_FAILED}, [&]() -> AAX_Result {
        EffectInit(*controller);
        return AAX_SUCCESS;
    });
}

void AM_AAX_Parameters::EffectInit(AAX_IController& controller) {
    AM_STD::trace("EffectInit");
    instance_ = std::make_unique<Instance>(pluginCode_, controller);
    // The callback uses the instance without a check, so it is set only once the instance is
    // stored. Latency is then reported explicitly, since nothing that happened during construction
    // could reach the callback. The dispatcher starts last, when its ticks find everything in
    // place.
    instance_->engine.mainThread().setHostCallback(
        [this](AM_HostNotification code, int32_t value) { handleNotification(code, value); });
    reportLatency();
    instance_->engine.mainThread().startOwnDispatcher();
    AM_STD::trace("done EffectInit");
}

AAX_Result AM_AAX_Parameters::Uninitialize() {
    AM_STD::trace("AM_AAX_Parameters::Uninitialize");
    // The editor is disconnected while the engine it uses still exists, then the engine leaves the
    // host. The instance is destroyed only after serve() has returned, as the function works on a
    // reference to it. A second call finds no instance and merely returns an error, so Release()
    // can call this at any time.
    const AAX_Result result = serve([](Instance& instance) {
        instance.customData.disconnectEditor();
        instance.engine.detachFromHost();
        return AAX_SUCCESS;
    });
    instance_.reset();
    return result;
}

void AM_AAX_Parameters::Release() {
    Uninitialize();
    delete this;
}

// ---- what the host says ------------------------------------------------------------------------

AAX_Result AM_AAX_Parameters::NotificationReceived(AAX_CTypeID type, const void*, uint32_t size) {
    AM_STD::trace("AM_AAX_Parameters::NotificationReceived(%c%c%c%c, size:%u)", char(type >> 24),
                  char(type >> 16), char(type >> 8), char(type), size);
    const auto setRenderMode = [this](AM_RenderMode mode) {
        return serve([mode](Instance& instance) {
            instance.engine.host().setRenderMode(mode);
            return AAX_SUCCESS;
        });
    };
    switch (type) {
        case AAX_eNotificationEvent_EnteringOfflineMode:
            return setRenderMode(AM_RenderMode::offline);
        case AAX_eNotificationEvent_ExitingOfflineMode:
            return setRenderMode(AM_RenderMode::realTime);
        case AAX_eNotificationEvent_PresetOpened:
        case AAX_eNotificationEvent_SessionBeingOpened:
            // Opening a session sets the flag and opening a preset clears it. This works without
            // an engine, unlike the render modes, which are refused then.
            isOpeningSession_ = type == AAX_eNotificationEvent_SessionBeingOpened;
            return AAX_SUCCESS;
        default:
            return AAX_SUCCESS;
    }
}

AAX_Result AM_AAX_Parameters::ResetFieldData(AAX_CFieldIndex field, void* data, uint32_t size) {
    if (field != AM_AAX::engineField)
        return AAX_ERROR_NOT_INITIALIZED;
    if (!data)
        return AAX_ERROR_NULL_OBJECT;
    return serve([=](Instance& instance) {
        const float rate = askSampleRate(instance.controller);
        AM_AudioMan* const engine = &instance.engine;
        // Held while the sample rate changes and the output is reset, so that both happen under
        // one scope.
        const AM_AudioMan::MainThreadScope scope(*engine);
        engine->getGlobalData()->setSampleRate(rate);
        engine->output().resetForHost();
        // The field is filled with pointers to the engine: 16 bytes take two pointers of 8 bytes,
        // and a remainder too small for one is left untouched. The pointers hold only until
        // Uninitialize() destroys the engine.
        for (size_t slot = 0; slot < size / sizeof engine; ++slot)
            std::memcpy(static_cast<char*>(data) + slot * sizeof engine, &engine, sizeof engine);
        return AAX_SUCCESS;
    });
}

AAX_Result AM_AAX_Parameters::GenerateCoefficients() {
    return serve([this](Instance& instance) {
        // The flag is cleared before the state is read, so a change that comes in between sets it
        // again and goes out with the next call. With no change there is no packet.
        if (!bypassChanged_.exchange(false))
            return AAX_SUCCESS;
        const int32_t packet = instance.parameters.isBypassed();
        if (instance.controller.PostPacket(AM_AAX::bypassField, &packet, sizeof packet) ==
            AAX_SUCCESS)
            return AAX_SUCCESS;
        // The packet was not accepted, so the flag is set again and the next call retries.
        bypassChanged_ = true;
        return AAX_ERROR_NULL_OBJECT;
    });
}

// ---- what the engine says ----------------------------------------------------------------------

// Changes may come on the audio thread, so the host hears of them at the end of the next tick.
void AM_AAX_Parameters::handleNotification(AM_HostNotification code, int32_t value) {
    switch (code) {
        case AM_HostNotification::parameterChanged:
            // For this code the value is the engine's own parameter index, not the published one.
            // It is only marked here; the host hears of it at the flush.
            instance_->parameters.changedByEngine(AM_ParamIndex(value));
            break;
        case AM_HostNotification::valuesChanged:
            instance_->parameters.allChangedByEngine();
            break;
        case AM_HostNotification::stateChanged:
            // The flag and the counter are separate: a flush that sends new values sets the flag
            // but does not raise the number that GetNumberOfChanges() returns.
            changedSinceChunk_ = true;
            ++numChanges_;
            break;
        case AM_HostNotification::latencyChanged:
            reportLatency();
            break;
        case AM_HostNotification::flush:
            if (instance_->parameters.postChanges())
                changedSinceChunk_ = true;
            break;
        default:
            break;
    }
}

// Needs an instance, as it does not check for one. The latency is read afresh from the engine each
// time, so the value that comes with the notification is not used.
void AM_AAX_Parameters::reportLatency() const {
    const ProcessDescription& description = instance_->engine.getProcessDescription();
    AM_STD::trace("%s AAX telling %s about %d samples latency", description.productName,
                  instance_->engine.host().getHostName(), description.latency);
    instance_->controller.SetSignalLatency(static_cast<int32_t>(description.latency));
}

void AM_AAX_Parameters::UpdateParametersInHost() const {
    // Marking everything does not flood the host, because only values that differ from those it
    // knows are sent. It is told directly from here, so this must not run on the audio thread or
    // under a lock.
    instance_->parameters.allChangedByEngine();
    instance_->parameters.postChanges();
}
