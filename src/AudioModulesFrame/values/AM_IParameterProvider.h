// The parameter interface through which formats, editors and modules reach an instance's values.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

#include <array>

// A parameter by the short names of its module and its own; both are empty for none.
struct ParameterName {
    char module[8];
    char parameter[8];
};
using UndoneTogether = std::array<ParameterName, 2>;

// What the audio manager tells others about a module, an editor in another process included.
struct ModuleInfo {
    AM_NameList shortName = {};  // with its aliases
    char longName[24] = {};      // the display name behind its colon
    uint32_t moduleID = 0;
    int32_t group = -1;
    bool hasParameters = false;
    char displayName[24] = {};
    char shortDisplayName[12] = {};
    UndoneTogether undoneTogether = {};

    bool hasName(std::string_view name) const { return AM_nameListContains(shortName, name); }
    // What people read, and the same where there is little room. The names above are those that
    // presets, scripts and skins go by.
    const char* getDisplayName() const { return displayName[0] != '\0' ? displayName : longName; }
    const char* getShortDisplayName() const {
        return shortDisplayName[0] != '\0' ? shortDisplayName : shortName;
    }
};

// Parameters are addressed by their place in the engine's table. Reading is possible on any thread.
class AM_IParameterProvider {
public:
    virtual ~AM_IParameterProvider() = default;

    // Null for an index outside the table.
    virtual const ParamInfo* getParamInfo(AM_ParamIndex index) const = 0;
    virtual int getNumParameters() const = 0;
    int getNumInternalParameters() const { return getNumParameters(); }

    // The automatable ones, as hosts number them.
    virtual const ParamInfo* getParamInfo(AM_HostIndex index) const = 0;
    virtual int getNumPublishedParameters() const = 0;

    virtual int getNumModules() const = 0;
    // By short name or one of its aliases; null when no module has that name.
    virtual const ModuleInfo* findModuleIndex(const char* name) const = 0;
    virtual const ModuleInfo* getModuleInfo(int index) const = 0;

    virtual bool hasBypassParameter() const = 0;

    virtual float getParameterValue(AM_ParamIndex index) const = 0;
    // From any thread: clamps, rounds and hands the value over without a lock.
    virtual void setParameterValue(AM_ParamIndex index, float value) = 0;

    // The text of a given value, and of the current one.
    virtual AM_ValueToString::ValueString getValueString(AM_ParamIndex index, AM_ParamValue value,
                                                         AM_ValueToString::Flags flags) const = 0;
    virtual AM_ValueToString::ValueString getValueStringWithUnit(
        AM_ParamIndex index, AM_ValueToString::Flags flags) const = 0;

    // The same in another unit, one of the descriptor's list of unit conversions.
    virtual AM_ValueToString::ValueString getValueStringShortForValue(
        AM_ParamIndex index, AM_ParamValue value, int conversion,
        AM_ValueToString::Flags flags) const = 0;
    virtual AM_ValueToString::ValueString getValueStringShort(
        AM_ParamIndex index, int conversion, AM_ValueToString::Flags flags) const = 0;
};
