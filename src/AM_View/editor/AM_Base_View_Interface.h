// The view interface on the engine of the same instance: what all plug-in formats share.
#pragma once

#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/editor/AM_HostEdits.h"

#include <map>
#include <string>
#include <vector>

enum class LoadMode : uint8_t;

// Without host calls it is the interface of an editor that has the engine to itself.
class AM_Base_View_Interface : public AM_View_Interface {
public:
    // The engine is engaged and outlives the interface.
    explicit AM_Base_View_Interface(AM_AudioMan& engine, AM_HostCalls host = {});

    // Null also ends the gestures of an editor that was closed in mid-drag.
    void setViewMan(AM_ViewMan* viewMan) override;
    AM_AudioMan* getAudioMan() const override { return &engine_; }
    ProcessDescription getPluginInfo() const override;
    uint32_t getPluginId() const override;
    void createControllerLayout(std::vector<AM_ControllerLayoutPage>& pages) const override;
    bool usesHostThreadPool() const override;

    AM_PortValue getParameterValuePointer(int index) const override;
    void view_setParameter(int index, const AM_PortValue& value) override;
    void notifyHostParameterChange(int index, bool begins) override;

protected:
    ValueString getParameterString(int index, AM_ParamValue value, TextFlags flags) const override;
    ValueString getParameterStringWithUnit(int index, AM_ParamValue value, int conversion,
                                           TextFlags flags) const override;
    std::vector<std::string> takeMessages() override;
    std::vector<int> takeChangedBlocks() override;
    uint32_t countLoads() const override;
    std::string takeReplacedState() override;
    std::string readState(uint32_t moduleId) override;
    bool loadState(std::string_view state, uint32_t moduleId) override;
    bool restoreState(std::string_view state, uint32_t moduleId) override;

private:
    bool setState(std::string_view state, LoadMode mode);
    bool mayRead(const ParamInfo& info) const;
    AM_PortValue copyBlock(const ParamInfo& info) const;
    void writeNumber(const ParamInfo& info, float value);
    void writeBlock(const ParamInfo& info, const AM_PortValue& value);
    void noteEdit(const ParamInfo& info);

    AM_AudioMan& engine_;
    AM_HostEdits edits_;
    mutable std::map<int, std::vector<std::byte>> copies_;  // of texts and blocks
};
