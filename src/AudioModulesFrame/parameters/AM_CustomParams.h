// The order and names under which hosts see the automatable parameters, and the parameters of a
// stand-alone application.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

class AM_AudioMan;
class AM_IParameterProvider;

struct ParamTableItem {
    int32_t slot = -1;            // the automation slot that the parameter was placed in
    AM_HostIndex publishedIndex;  // its position in the default order
    std::string name;             // for the host, at most 23 characters
};

// Made once per plug-in code and process from the product's own list, and then from the user's file
// "com.<maker>.<edition>.publicparams.txt" in the folder "Support", so that a host's automation
// keeps its meaning when the parameters change. Main thread only.
class CustomParamTable : public AM_Object {
public:
    const char* getName() const override { return "CustomParamTable"; }

    void fillFromProvider(const AM_IParameterProvider& provider);
    void createCrossReference(AM_AudioMan& manager);
    // The same from a text instead of the file.
    void createCrossReference(std::string_view list, const AM_AudioMan& manager);

    // The parameter placed in a slot; none for a free slot and outside the table.
    AM_ParamIndex getInternalIDFromPublished(AM_HostIndex slot) const;

    int32_t getCount() const { return int32_t(items_.size()); }
    const std::vector<ParamTableItem>& getItems() const { return items_; }
    // Its position in the default order; none for a free slot.
    AM_HostIndex getPublishedIndex(AM_HostIndex slot) const;

private:
    void readFile(const std::filesystem::path& file, const AM_AudioMan& manager);
    void readList(std::string_view list, const AM_AudioMan& manager);
    void fillFreeSlots(const AM_AudioMan& manager);
    void place(int32_t slot, const ParamInfo& info);

    std::vector<ParamTableItem> items_;  // one per published parameter, in published order
    std::vector<AM_HostIndex> slotToPublished_;
    std::vector<AM_ParamIndex> slotToParameter_;
};

// The module "StdAlne": the choice of an audio interface as a parameter, for an application that
// runs the engine without a host. It exists only when the application gave its host object.
class AM_StandAloneParams : public AM_AudioObject {
public:
    explicit AM_StandAloneParams(AM_AudioMan* owner);

    // Kept for the application; the module doesn't use it.
    void setStandAloneHost(void* host) { host_ = host; }
    void* getStandAloneHost() const { return host_; }

    uint32_t getParameterMemorySize() const override;
    void* getParameterPointer(uint32_t index) override;
    std::span<const std::byte> getParameterData(uint32_t index) override;

private:
    void* host_ = nullptr;
};
