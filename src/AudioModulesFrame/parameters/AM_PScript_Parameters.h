// What preset scripts may ask of a parameter, and which ones they may set.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <cstddef>
#include <cstdint>
#include <set>
#include <string_view>

class AM_ParaMan;

// The last name of a path to a parameter.
enum class ParamPropertyCode : uint8_t {
    none,  // no such property
    value,
    type,
    id,
    min,
    max,
    moduleID,
    modSource,  // 1 for a plain selector of modulation sources
};

ParamPropertyCode getPropertyCode(std::string_view text);

// How a script has found a parameter. By its place within its module it reaches more: what only
// presets hold, and what carries `ParamHostFlag::noScripts`.
enum class ScriptAccess : uint8_t { byName, byPlace };

// Belongs to the thread that reads the preset.
class ScriptParameters {
public:
    explicit ScriptParameters(AM_ParaMan& paraMan) : paraMan_(paraMan) {}
    // Tells the host what was set: once for each parameter, however long a script has played with
    // it.
    ~ScriptParameters();
    ScriptParameters(const ScriptParameters&) = delete;
    ScriptParameters& operator=(const ScriptParameters&) = delete;

    AM_ParaMan& getParaMan() const { return paraMan_; }
    // Null for an index outside the table.
    const ParamInfo* getInfo(size_t index) const;
    float read(const ParamInfo& info, ParamPropertyCode code) const;
    // Does nothing to a parameter that isn't a preset's to set.
    void write(const ParamInfo& info, float value, ScriptAccess access = ScriptAccess::byName);

private:
    bool isWritable(const ParamInfo& info, float value, ScriptAccess access) const;

    AM_ParaMan& paraMan_;
    std::set<int32_t> written_;  // table indices
};
