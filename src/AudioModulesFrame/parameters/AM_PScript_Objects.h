// Resolves the dotted paths in scripts: an instance's parameters, modules and counts.
#pragma once

#include "AudioModulesFrame/parameters/AM_PScript_Parameters.h"
#include "AudioModulesFrame/scripts/AM_PScript.h"

// Paths and what they name; '@' stands for an index that the script gives:
//
//   VCF.Cutoff          a parameter, by the long names of its module and its own
//   VCF.Cutoff.max      one of its properties, see ParamPropertyCode
//   Seq.Step@.Pitch     the parameters "Step 1 Pitch", "Step 2 Pitch", ...
//   Osc@.Tune           the same parameter of the modules "Osc1", "Osc2", ..., up to 8
//   VCF.Parameter@      any parameter of a module, counted from 0
//   Osc1.active         also "id" and "numParameters"
//   Module@.active      any module, counted from 0; also "Module@.Parameter@"
//   Global.numModules   also "numParameters"
//   Global.Parameter@   any parameter of the instance, counted from 0
//
// Belongs to the thread that reads the preset.
class ParamKeyWords : public KeyWordMan {
public:
    explicit ParamKeyWords(AM_ParaMan& paraMan) : parameters_(paraMan) {}

    AMM_ObjectProperty* findObject(std::string_view path) override;
    AMM_ObjectMethod* findObjectFunction(std::string_view path) override;

    // Access by path without a script (AM_PScript_Access.cpp). An unknown module reads 1, and a
    // write to something that doesn't exist succeeds too.
    bool readObject(std::string_view path, float& value);
    bool writeObject(std::string_view path, float value);

    // At most 8 names of 31 characters; a ninth and all that follow replace the eighth.
    static std::vector<std::string> splitObjectPath(std::string_view path);

private:
    const ParamInfo* findParameter(int32_t module, std::string_view name);
    bool readModule(int32_t module, const std::vector<std::string>& names, float& value);

    ScriptParameters parameters_;
};
