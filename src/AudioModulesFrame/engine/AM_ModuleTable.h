// The modules of an instance: their numbers and names, their modulation sources and their memory.
#pragma once

#include "AM_STD/AM_Memory.h"
#include "AudioModulesFrame/values/AM_IParameterProvider.h"

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

class AM_AudioMan;
class AM_AudioObject;
struct globalData;

// One for each instance. Filled by `AM_AudioMan::engage`; then any thread may look something up.
class AM_ModuleTable {
public:
    explicit AM_ModuleTable(AM_AudioMan& manager) : manager_(manager) {}

    int getNumModules() const { return static_cast<int>(infos_.size()); }
    const ModuleInfo* getModuleInfo(int index) const;         // null outside the table
    AM_AudioObject* getModuleByIndex(int moduleIndex) const;  // the same
    const char* getModuleName(int moduleID) const;

    // Lookups by short name or alias; null or -1 when nothing matches.
    const ModuleInfo* findModuleIndex(const char* name) const;
    int getModuleIndex(const char* name) const;
    AM_AudioObject* findModule(const char* name) const;  // by long name too
    const ModuleInfo* findModuleInfoByName(std::string_view longName) const;

    int findModSource(const char* name) const;     // 0 is "none"
    int requireModSource(const char* name) const;  // the same; an unknown one is traced
    int getNumModSources() const { return static_cast<int>(numSources_); }  // "none" included

    // What people read instead of the module's own names. While the engine is set up.
    void setDisplayName(int moduleIndex, std::string_view name, std::string_view shortName);

    // The steps of `engage`. The second allocates the one block of memory that the instance renders
    // in, and puts `globals` at its start.
    void numberModules();
    void allocateSharedMemory(globalData*& globals, size_t numChannels, uint32_t numMatrixSlots);
    void collectModules(globalData& globals);
    // Traces what is wrong with the modules' parameters.
    void checkModuleTree() const;

private:
    AM_AudioMan& manager_;
    uint32_t numSources_ = 1;  // and lanes; number 0 is "none"
    uint32_t numCircuits_ = 0;
    std::vector<ModuleInfo> infos_;         // by module ID
    std::vector<AM_AudioObject*> modules_;  // the same order
    AM_STD::RecordedArray<std::byte> sharedMemory_;
};
