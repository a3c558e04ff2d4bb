// Applies one preset text to a running instance.
#pragma once

#include "AudioModulesFrame/formats/AM_PresetLines.h"
#include "AudioModulesFrame/formats/AM_StateCodec.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

// A text may be a whole preset or, while a module is selected, a preset of that module. Unknown
// lines, modules and parameters are passed over. A reader may run inside another one: a parameter
// of a preset can apply a small preset of its own. Main thread.
class PresetReader {
public:
    PresetReader(AM_ParaMan& manager, LoadMode mode);
    ~PresetReader();

    void read(std::string_view text);

private:
    // What happens to parameters that the text doesn't name.
    enum class Defaults { undecided, reset, keep };

    // From a preset's numbers of modulation sources to the instance's own.
    struct SourceMap {
        int32_t count = 0;             // as the preset tells
        std::vector<int32_t> numbers;  // of those that it has named so far

        void start(std::string_view countText);
        void add(std::optional<int32_t> number);
        std::optional<int32_t> find(int32_t number) const;
    };

    struct HeaderLine;
    struct Script;

    // The number at the start of a text, 0 without one.
    static int32_t toInteger(std::string_view text);

    // The text's course (AM_PresetReader.cpp)
    std::string_view takeMeta(std::string_view text);
    void readBinarySection(std::string_view body);
    void readLines(std::string_view body);
    void readLine(std::string_view name, std::string_view value);
    void runScript(PresetLines& lines);
    void tagFeatures();
    void markUnnamed();
    void forgetUnnamed();
    void resetUnnamed();
    void resetParameter(const ParamInfo& info);

    // Lines that begin with "#" or "!" (AM_PresetReader_Header.cpp)
    static const HeaderLine* findHeaderLine(std::string_view name);
    void findAdapter(std::string_view body);
    void useAdapter(std::string_view productName);
    void readProduct(std::string_view value);
    void readSourceCount(std::string_view value);
    void readRestrictedCount(std::string_view value);
    void readSource(std::string_view value);
    void readRestrictedSource(std::string_view value);
    void readDefaults(std::string_view value);
    void decideDefaults();
    void readVersion(std::string_view value);
    void readPatchNamed(std::string_view value);
    void readLock(std::string_view value);
    void readSection(std::string_view value);
    AM_AudioObject* findSection(std::string_view name);
    AM_AudioObject* findSelectedSection(std::string_view name);
    void readDeveloperCommand(std::string_view name, std::string_view value);

    // Parameters and their values (AM_PresetReader_Values.cpp)
    const ParamInfo* findParameter(std::string_view name);
    bool isApplicable(const ParamInfo& info) const;
    void applyText(const ParamInfo& info, std::string_view text);
    void applyInteger(const ParamInfo& info, std::string_view text);
    int32_t translateSource(const ParamInfo& info, int32_t number) const;
    void applyTarget(const ParamInfo& info, std::string_view text);
    void applyComplex(const ParamInfo& info, std::string_view text);
    void applyCharacters(const ParamInfo& info, std::string_view text);
    void applyBytes(const ParamInfo& info, std::span<const std::byte> data);
    bool wouldRecord(const ParamInfo& info, float value, float present) const;
    void applyNumber(const ParamInfo& info, float value);

    AM_ParaMan& manager_;
    AM_AudioMan& owner_;
    const LoadMode mode_;
    const int32_t selected_;  // the module that the preset is for; 0 for a whole preset
    const bool isWhole_;
    const bool keepsPlaying_;  // then nothing is set that is the same already

    Defaults defaults_;
    SourceMap sources_;
    SourceMap restrictedSources_;
    PresetAdapter* adapter_ = nullptr;
    bool translatesNames_ = false;
    BinaryRecords records_;
    bool hasSections_ = false;
    AM_AudioObject* module_ = nullptr;  // of the current section; null for an unknown one
    std::vector<const AM_AudioObject*> finishedSections_;  // within the selected module
    size_t lastNamed_ = 0;  // table index, where the search for the next name goes on
    bool hasFeatures_ = false;
    uint32_t version_ = 0;
    int32_t revision_ = AM_buildRevision;
    std::unique_ptr<Script> script_;
    bool hasEnded_ = false;
};
