// The view interface on the engine of the same instance: what all plug-in formats share.
#pragma once

#include "AM_View/core/AM_View_Interface.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

// What a format tells its host about the editor. The edits are those of published parameters. The
// calls come without any lock held, perhaps when the editor has been closed already, so what they
// use lives as long as the plug-in.
struct AM_HostCalls {
    std::function<void(const ParamInfo& info)> beginEdit;
    std::function<void(const ParamInfo& info, float value)> performEdit;
    std::function<void(const ParamInfo& info)> endEdit;
    // Something that the host saves, but doesn't see as a parameter.
    std::function<void()> stateChanged;
};

// Every value that the host hears of lies between a begin and an end. Without host calls it is the
// interface of an editor that has the engine to itself, as in tests.
class AM_Base_View_Interface : public AM_View_Interface {
public:
    // The engine is engaged and outlives the interface.
    explicit AM_Base_View_Interface(AM_AudioMan& engine, AM_HostCalls host = {});
    ~AM_Base_View_Interface() override;

    // Null also ends the gestures of an editor that was closed in mid-drag.
    void setViewMan(AM_ViewMan* viewMan) override;
    AM_AudioMan* getAudioMan() const override { return &engine_; }
    ProcessDescription getPluginInfo() const override;
    uint32_t getPluginId() const override;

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
    std::string readState(uint32_t moduleId) override;
    void loadState(std::string_view state, uint32_t moduleId) override;

private:
    bool mayRead(const ParamInfo& info) const;
    AM_PortValue copyBlock(const ParamInfo& info) const;
    void writeNumber(const ParamInfo& info, float value);
    void writeBlock(const ParamInfo& info, const AM_PortValue& value);
    void noteUnpublishedEdit(const ParamInfo& info) const;
    void endAllGestures();

    AM_AudioMan& engine_;
    const AM_HostCalls host_;
    std::set<int> held_;                                    // by the user, as the host knows
    mutable std::map<int, std::vector<std::byte>> copies_;  // of texts and blocks
};
