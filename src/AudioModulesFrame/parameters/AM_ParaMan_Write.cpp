// Writes presets: the readable text, and behind it the binary section.
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/formats/AM_PresetMeta.h"
#include "AudioModulesFrame/formats/AM_StateCodec.h"
#include "AudioModulesFrame/parameters/AM_ModulePreset.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "Platform/AM_Platform.h"

#include <bit>
#include <cmath>
#include <cstring>

// Writes the readable text once.
class PresetWriter {
public:
    PresetWriter(AM_ParaMan& manager, const AM_ParaMan::SettingSink& sink)
        : manager_(manager),
          sink_(sink),
          selected_(manager.getCoreValue(CoreParameter::selectedModule)),
          isExtended_(manager.getCoreValue(CoreParameter::presetFormat) == extendedFormat),
          leavesOutInactive_(selected_ == 0 &&
                             manager.getCoreValue(CoreParameter::presetCompression) == 1),
          leftOut_(ParamFlag::readOnly |
                   (manager.getCoreValue(CoreParameter::leavesOutInstance) != 0
                        ? ParamFlag::instanceSetting
                        : 0)) {}

    void write() {
        if (selected_ == 0)
            writeMeta();
        else
            AM_STD::trace("ParaMan selectedModule: %d", selected_);
        writeHeader();
        writeModules();
    }

private:
    static constexpr int32_t extendedFormat = 2;

    template <typename... Args>
    void put(std::string_view format, const Args&... args) {
        sink_(AM_STD::toText(format, args...));
    }
    // Every reader skips these.
    void putComment(std::string_view text) {
        if (isExtended_)
            put("\n/*\n\n\t%s\n\n*/\n\n", text);
    }

    void writeMeta() {
        std::array<std::string_view, numMetaTexts> texts;
        for (size_t i = 0; i < numMetaTexts; ++i)
            texts[i] = manager_.getMetaText(static_cast<MetaText>(i)).get();
        const std::string block = writePresetMeta(texts);
        if (block.empty())
            return;
        rememberOrigin(texts[static_cast<size_t>(MetaText::author)]);
        sink_(block);
    }

    // Who first saved the preset and, once somebody else saves it, under which name.
    void rememberOrigin(std::string_view author) {
        const auto isEmpty = [this](CoreParameter text) {
            return *manager_.getCoreText(text) == '\0';
        };
        if (isEmpty(CoreParameter::authorCopy))
            manager_.setCoreText(CoreParameter::authorCopy, author);
        if (author != manager_.getCoreText(CoreParameter::authorCopy) &&
            isEmpty(CoreParameter::presetFileCopy))
            manager_.setCoreText(CoreParameter::presetFileCopy,
                                 manager_.getCoreText(CoreParameter::presetFile));
    }

    void writeHeader() {
        put("#AM=%s\n", manager_.getOwner()->getProcessDescription().subProductName);
        put("#Vers=%X\n", manager_.getPresetVersion());
        put("#Endian=%s\n", std::endian::native == std::endian::little ? "little" : "big");
        putComment("Modulator Reference Table");
        writeSources("#nm=%d\n", "#ms=%s\n", manager_.getSources());
        writeSources("#nv=%d\n", "#mv=%s\n", manager_.getRestrictedSources());
    }
    void writeSources(std::string_view countLine, std::string_view nameLine,
                      std::span<const ModSourceName> sources) {
        put(countLine, sources.size());
        for (const ModSourceName& source : sources)
            put(nameLine, source.name);
    }

    void writeModules() {
        const AM_AudioObject* current = nullptr;
        bool isIncluded = true;
        for (const ParamInfo& info : manager_.getTable()) {
            AM_AudioObject& module = *manager_.getModuleOf(info);
            if (info.kind == ParamKind::meter || info.hasFlag(leftOut_) || !info.isInPresets() ||
                (selected_ != 0 && !isWithinModule(module, selected_)) || isMissingFile(info))
                continue;
            if (&module != current) {
                current = &module;
                manager_.currentModule_ = info.moduleID;
                isIncluded = !leavesOutInactive_ || manager_.isActiveModule(module);
                if (isIncluded)
                    writeSection(module);
            }
            if (isIncluded)
                writeParameter(info, module);
        }
    }

    // Preset files, and projects whose sound has none, go without this line.
    bool isMissingFile(const ParamInfo& info) const {
        return info.ParamID == manager_.getCoreIndex(CoreParameter::ownFile) &&
               *manager_.getCoreText(CoreParameter::ownFile) == '\0';
    }

    void writeSection(const AM_AudioObject& module) {
        putComment(module.getLongName());
        const std::string_view name = module.getShortName();
        put("#cm=%s\n", selected_ == 0 ? name : getModuleFamily(name));
    }

    void writeParameter(const ParamInfo& info, const AM_AudioObject& module) {
        switch (info.kind) {
            case ParamKind::integer:
                writeInteger(info);
                break;
            case ParamKind::continuous:
            case ParamKind::meta:
                writeFloat(info);
                break;
            case ParamKind::complex:
                putLine(info, std::to_string(manager_.writtenComplex_.size()),
                        "\t\t\t\t// binary data for ", info.longName);
                manager_.writtenComplex_.push_back(info.ParamID);
                break;
            case ParamKind::target:
                putLine(info, describeTarget(getValue(info)), "\t// ", info.longName);
                break;
            case ParamKind::meter:
                break;
        }
        if (info.hasFlag(ParamFlag::locked))
            put("#lock=%s:%s\n", module.getShortName(), info.shortName);
    }

    float getValue(const ParamInfo& info) const { return manager_.getParameterValue(info.ParamID); }
    void putLine(const ParamInfo& info, std::string_view value, std::string_view gap,
                 std::string_view comment) {
        if (isExtended_)
            put("%s=%s%s%s\n", info.shortName, value, gap, comment);
        else
            put("%s=%s\n", info.shortName, value);
    }

    void writeInteger(const ParamInfo& info) {
        const long number = std::lround(getValue(info));
        const ValueNames names = manager_.getTableValueNames(info.ParamID);
        const long place = std::lround(getValue(info) - info.minValue);
        const bool hasName = place >= 0 && static_cast<size_t>(place) < names.size();
        const std::string name = hasName ? names[place].text : "";
        putLine(info,
                hasName && info.hasFlag(ParamFlag::savedByName) ? "'" + name + "'"
                                                                : std::to_string(number),
                "\t\t\t\t// ", hasName ? info.longName + ("=" + name) : info.longName);
    }

    void writeFloat(const ParamInfo& info) {
        const std::string value = AM_STD::toText("%.2f", getValue(info));
        putLine(info, value == "-0.00" ? "0.00" : value, "\t\t\t// ", info.longName);
    }

    std::string describeTarget(float value) const {
        if (value < 0.0f)
            return "none:assigned";
        const ParamInfo& target = manager_.getTable()[static_cast<size_t>(value)];
        return AM_STD::toText("%s:%s", manager_.getModuleOf(target)->getShortName(),
                              target.shortName);
    }

    AM_ParaMan& manager_;
    const AM_ParaMan::SettingSink& sink_;
    const int32_t selected_;  // the module to write, with everything inside it; 0 for all
    const bool isExtended_;
    const bool leavesOutInactive_;
    const uint32_t leftOut_;  // ParamFlag
};

namespace {

// For developers: the state as an array that a source can include.
void printBinaryState(const std::string& state, const ProcessDescription& description) {
    constexpr size_t bytesPerLine = 32;
    AM_STD::trace("kAM_Override_PrintBinaryState");
    AM_STD::trace("\n\nBINARY STATE\n");
    const size_t size = state.size() + 1;
    std::string source = AM_STD::toText("int initStateSize = %d;\n\nchar init_state[] = {\n", size);
    for (size_t i = 0; i < size; ++i) {
        if (i % bytesPerLine == 0)
            source += '\n';
        source += std::to_string(static_cast<signed char>(state.c_str()[i])) + ",";
    }
    source += "\n};\n\n";
    const auto folder = getDataFolderPath(FolderKind::support, FolderDomain::common, &description);
    const std::string name =
        AM_STD::toText("%s.%X.state.h", description.subProductName, description.presetVersion);
    if (!folder || !AM_Platform::writeFileSafely(*folder / name, source))
        AM_STD::trace("can't do that file thing");
}

}  // namespace

void AM_ParaMan::createSetting(const SettingSink& sink) {
    if (!sink) {
        AM_STD::trace("AM_ParaMan::createSetting: inParamReportProc is NULL!");
        return;
    }
    writtenComplex_.clear();
    PresetWriter(*this, sink).write();
}

const std::string& AM_ParaMan::getStateInfo(const char* header) {
    sendMessage(0, AM_Message_PresetWriting{.isWritten = false});
    stateText_ = header ? std::string(header) + '\n' : "";
    createSetting([this](std::string_view piece) { stateText_ += piece; });
    if (!writtenComplex_.empty()) {
        const std::vector<std::byte> records = collectComplexData();
        stateText_ += AM_STD::toText(
            "\n\n// Section for ugly compressed binary Data\n// DON'T TOUCH THIS\n\n$$$$%d\n",
            records.size());
        stateText_ += encodeBinaryChunk(records) + '\n';
    }
    if (getOwner()->preferences().getOverride(AM_Override_PrintBinaryState))
        printBinaryState(stateText_, getOwner()->getProcessDescription());
    sendMessage(0, AM_Message_PresetWriting{.isWritten = true});
    return stateText_;
}

std::vector<std::byte> AM_ParaMan::collectComplexData() {
    std::vector<std::byte> records;
    for (const int32_t index : writtenComplex_) {
        const ParamInfo& info = table_[index];
        std::span<const std::byte> value = getParameterValueComplex(index);
        if (value.empty())
            AM_STD::trace("dataPtr == NULL");
        // What an older, longer text has left behind the zero belongs to nobody.
        if (info.complexType == ComplexType::text && !value.empty())
            value = value.first(strnlen(reinterpret_cast<const char*>(value.data()), value.size()));
        appendBinaryRecord(records, info, value);
    }
    return records;
}
