// One instance as an AAX host holds it: its engine, its parameters and its state.
#pragma once

#include "AM_AAX/AM_AAX_CustomData.h"
#include "AM_AAX/AM_AAX_Object.h"
#include "AM_AAX/AM_AAX_ParameterManager.h"
#include "AudioModulesFrame/basics/HostGuard.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <atomic>
#include <memory>
#include <optional>
#include <string>

// Hosts call from any of their threads and run no event loop, so the engine's own thread serves its
// ticks. Before `Initialize` and after `Uninitialize` there is no engine, and the host is told so.
class AM_AAX_Parameters final : public AAX_IEffectParameters, private AM_AAX_Object {
public:
    explicit AM_AAX_Parameters(const PluginDefinition& definition);

    // ---- Life (AM_AAX_Parameters.cpp) ----

    AAX_Result Initialize(AAX_IController* controller) override;
    AAX_Result Uninitialize() override;
    void Release() override;
    AAX_Result NotificationReceived(AAX_CTypeID type, const void* data, uint32_t size) override;
    AAX_Result ResetFieldData(AAX_CFieldIndex field, void* data, uint32_t size) override;
    AAX_Result GenerateCoefficients() override;

    // ---- Parameters (AM_AAX_Parameters_Values.cpp) ----

    int32_t GetNumberOfParameters() const override;
    AAX_Result GetParameterInfo(int32_t index, AAX_SParameterInfo& info) const override;
    AAX_Result GetParameterNormalizedValue(AAX_CParamID id, double& normalized) const override;
    AAX_Result UpdateParameterNormalizedValue(AAX_CParamID id, double normalized) override;
    AAX_Result GetParameterStringFromValue(AAX_CParamID id, double normalized, char* text,
                                           uint32_t maximumLength) const override;
    AAX_Result GetParameterValueString(AAX_CParamID id, char* text,
                                       uint32_t maximumLength) const override;
    AAX_Result GetParameterValueFromString(AAX_CParamID id, const char* text,
                                           double& normalized) const override;
    int32_t GetNumberOfChanges() const override { return numChanges_; }
    AAX_Result SetParameterNormalizedValue(AAX_CParamID id, double normalized) override;
    AAX_Result TouchParameter(AAX_CParamID id) override;
    AAX_Result ReleaseParameter(AAX_CParamID id) override;

    // ---- The state, and the editor's channel (AM_AAX_Parameters_Chunks.cpp) ----

    int32_t GetNumberOfChunks() const override { return 1; }
    AAX_Result GetChunkIDFromIndex(int32_t index, AAX_CTypeID& id) const override;
    AAX_Result GetChunkSize(AAX_CTypeID id, uint32_t& dataSize) override;
    AAX_Result GetChunk(AAX_CTypeID id, void* chunk, uint32_t size) override;
    AAX_Result SetChunk(AAX_CTypeID id, const void* chunk, uint32_t size) override;
    AAX_Result CompareActiveChunk(const AAX_SPlugInChunkHeader& chunk,
                                  bool& isEqual) const override;
    AAX_Result GetCustomData(AAX_CTypeID id, uint32_t size, void* data, uint32_t& written) override;
    AAX_Result SetCustomData(AAX_CTypeID id, uint32_t size, const void* data) override;

private:
    using Parameter = AM_AAX_ParameterManager::Parameter;

    struct Instance {
        Instance(uint32_t pluginCode, AAX_IController& host);

        AAX_IController& controller;
        Vantor1_AudioMan engine;
        AM_AAX_ParameterManager parameters;
        AM_AAX_CustomData customData{engine};
        std::optional<std::string> chunk;  // between the size query and the read; under the lock
    };

    ~AM_AAX_Parameters() = default;

    void EffectInit(AAX_IController& controller);
    void handleNotification(AM_HostNotification code, int32_t value);
    void reportLatency() const;
    void UpdateParametersInHost() const;

    // Answer a call of the host that needs the engine, and one about a parameter.
    template <class Function>
    AAX_Result serve(Function function) const {
        if (!instance_)
            return AAX_ERROR_NOT_INITIALIZED;
        return AM_guardHostCall(AAX_Result{AAX_ERROR_FAILED},
                                [&]() -> AAX_Result { return function(*instance_); });
    }
    template <class Function>
    AAX_Result serve(AAX_CParamID id, Function function) const {
        return serve([&](Instance& instance) -> AAX_Result {
            Parameter* const parameter = instance.parameters.find(id);
            if (!parameter)
                return AAX_ERROR_INVALID_PARAMETER_ID;
            return function(*parameter);
        });
    }

    const uint32_t pluginCode_;
    std::unique_ptr<Instance> instance_;
    std::atomic<bool> bypassChanged_{false};
    std::atomic<bool> isOpeningSession_{false};
    std::atomic<bool> changedSinceChunk_{false};
    std::atomic<int32_t> numChanges_{0};
};
