// The view interface of an AAX editor, which reaches its instance through the host alone.
#pragma once

#include "AM_AAX/AM_AAX_Protocol.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/editor/AM_HostEdits.h"

#include <functional>
#include <map>

// Keeps copies of the instance's records. When the instance doesn't answer, the editor has no
// parameters.
class AM_AAX_ViewInterface final : public AM_View_Interface {
public:
    using Resize = std::function<void(int width, int height)>;

    // `resize` is for the editor's own window; the container is asked afterwards.
    AM_AAX_ViewInterface(AAX_IEffectAccess& effect, AAX_IViewContainer& container, Resize resize);

    void setViewMan(AM_ViewMan* viewMan) override;
    // Null unless the instance runs in this process.
    AM_AudioMan* getAudioMan() const override { return engine_; }
    ProcessDescription getPluginInfo() const override;
    uint32_t getPluginId() const override { return plugin_.pluginCode; }
    void requestResize(float width, float height) override;
    bool handleHostCommand(int index, unsigned modifiers) override;

    const ParamInfo* getParamInfo(int index) const override;
    const ParamInfo* getParamInfo(AM_HostIndex index) const override;
    int getNumParameters() const override { return static_cast<int>(parameters_.size()); }
    int getNumPublishedParameters() const override { return static_cast<int>(published_.size()); }
    int getNumModules() const override { return static_cast<int>(modules_.size()); }
    const ModuleInfo* getModuleInfo(int moduleId) const override;

    AM_PortValue getParameterValuePointer(int index) const override;
    void view_setParameter(int index, const AM_PortValue& value) override;
    void notifyHostParameterChange(int index, bool begins) override;

    const char* getPresetExtension() const override { return "tfx"; }
    std::string makeProgramFileImage() override;
    void nativePresetChanged(std::string_view) override { presentPresetChanged(); }

private:
    ValueString getParameterString(int index, AM_ParamValue value, TextFlags flags) const override;
    ValueString getParameterStringWithUnit(int index, AM_ParamValue value, int conversion,
                                           TextFlags flags) const override;
    std::vector<std::string> takeMessages() override;
    std::vector<int> takeChangedBlocks() override;
    uint32_t countLoads() const override;
    std::string readState(uint32_t moduleId) override;
    bool loadState(std::string_view state, uint32_t moduleId) override;
    bool restoreState(std::string_view state, uint32_t moduleId) override;

    // The channel; a failure gives nothing.
    template <class Record>
    std::optional<Record> ask(AAX_CTypeID id, Record request = {}) const;
    std::string fetch(AAX_CTypeID id) const;
    template <class Record>
    std::vector<Record> fetchList(AAX_CTypeID id) const;
    bool send(AAX_CTypeID id, std::string_view bytes);

    std::vector<ParamInfo> fetchParameters() const;
    void refreshParameters() const;
    ValueString askValueText(AAX_CTypeID id, int index, AM_ParamValue value, int conversion,
                             TextFlags flags) const;
    bool selectModule(uint32_t moduleId);
    bool sendState(AAX_CTypeID id, std::string_view state, uint32_t moduleId);

    AAX_IEffectAccess& effect_;
    AAX_IViewContainer& container_;
    const Resize resize_;
    AM_AudioMan* engine_ = nullptr;
    AM_AAX_Data::PluginRecord plugin_{};
    std::vector<ModuleInfo> modules_;
    mutable std::vector<ParamInfo> parameters_;  // stay where they are; locks and ranges change
    mutable uint32_t loadsOfParameters_ = 0;
    std::vector<AM_ParamIndex> published_;       // by host index
    mutable std::map<int, std::string> copies_;  // of texts and blocks
    AM_HostEdits edits_;
};
