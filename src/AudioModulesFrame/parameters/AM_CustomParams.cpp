// The public parameter table: which automatable parameter hosts see in which place.
#include "AudioModulesFrame/parameters/AM_CustomParams.h"

#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"

#include <system_error>

namespace {

constexpr size_t maxNameLength = 23;

struct TableLine {
    int32_t slot = -1;
    std::string module;
    std::string parameter;
    std::string name;
};

// `12:VCF:Cutoff"Filter Cutoff"`; anything else is a comment.
std::optional<TableLine> readTableLine(std::string_view text) {
    constexpr size_t lastSeparator = 7;
    constexpr int numValues = 3;
    TableLine line;
    std::string path;
    if (AM_STD::SScanf(text, "%d:%s\"%s\" ", &line.slot, &path, &line.name) != numValues)
        return std::nullopt;
    const size_t separator = path.find(':');
    if (separator > lastSeparator)
        return std::nullopt;
    line.module = path.substr(0, separator);
    line.parameter = path.substr(separator + 1);
    line.parameter.resize(std::min(line.parameter.find_first_of(" :"), line.parameter.size()));
    return line;
}

}  // namespace

void CustomParamTable::fillFromProvider(const AM_IParameterProvider& provider) {
    const int count = provider.getNumPublishedParameters();
    items_.assign(count, {});
    for (int i = 0; i < count; ++i) {
        const AM_HostIndex index(i);
        items_[i].publishedIndex = index;
        items_[i].name = std::string_view(provider.getParamInfo(index)->getDisplayName())
                             .substr(0, maxNameLength);
    }
    slotToPublished_.assign(count, {});
    slotToParameter_.assign(count, {});
}

void CustomParamTable::createCrossReference(AM_AudioMan& manager) {
    const ProcessDescription& description = manager.getProcessDescription();
    const auto folder = getDataFolderPath(FolderKind::support, FolderDomain::common, &description,
                                          CreationMode::mustExist);
    if (folder)
        readFile(*folder / AM_STD::toText("com.%s.%s.publicparams.txt", description.makerName,
                                          description.subProductName),
                 manager);
    else
        AM_STD::trace(
            "Error(CustomParamTable::createCrossReference): Could not get App Support Dir.");
    fillFreeSlots(manager);

    int32_t numMoved = 0;
    for (int32_t slot = 0; slot < getCount(); ++slot)
        numMoved += slotToPublished_[slot].exists() && slotToPublished_[slot].number() != slot;
    AM_STD::trace("CustomParamTable::createCrossReference sorted %d automatable parameters",
                  numMoved);
}

void CustomParamTable::createCrossReference(std::string_view list, const AM_AudioMan& manager) {
    readList(list, manager);
    fillFreeSlots(manager);
}

void CustomParamTable::readFile(const std::filesystem::path& file, const AM_AudioMan& manager) {
    AM_STD::trace("publicparams path: %s file: %s", file.parent_path(), file.filename());
    std::error_code error;
    if (!std::filesystem::is_regular_file(file, error))
        return;
    const AM_FileView::Buffer content = AM_FileView::FileMap::open(file);
    if (content.size() == 0) {
        AM_STD::trace("Error(CustomParamTable::createCrossReference): Can't load Published");
        return;
    }
    AM_STD::trace("LOADING CUSTOM PARAMS");
    readList(content.text(), manager);
}

void CustomParamTable::readList(std::string_view list, const AM_AudioMan& manager) {
    AM_STD::TextCursor cursor{.text = list};
    char text[64];
    int32_t previousSlot = -1;
    while (AM_STD::getNextLine(cursor, text) != 0) {
        const std::optional<TableLine> line = readTableLine(text);
        if (!line)
            continue;
        if (line->slot != previousSlot + 1)
            AM_STD::trace(
                "WARNING(CustomParamTable::createCrossReference): Out Of order: Param %d after %d",
                line->slot, previousSlot);
        previousSlot = line->slot;
        if (line->slot < 0 || line->slot >= getCount())
            continue;
        if (slotToParameter_[line->slot] >= 0) {
            AM_STD::trace(
                "WARNING(CustomParamTable::createCrossReference): double assignemnt to Param %d - "
                "ignored",
                line->slot);
            continue;
        }
        const ParamInfo* info =
            manager.parameters().findParameter(line->module.c_str(), line->parameter.c_str());
        if (!info)
            continue;
        if (!info->hasFlag(ParamFlag::automatable) || !info->publishedIndex.exists()) {
            AM_STD::trace(
                "WARNING(CustomParamTable::createCrossReference): non-automatable parameter %s %s "
                "can not be assigned automation slot",
                line->module, line->parameter);
            continue;
        }
        items_[info->publishedIndex.number()].name = line->name.substr(0, maxNameLength);
        place(line->slot, *info);
    }
}

void CustomParamTable::place(int32_t slot, const ParamInfo& info) {
    items_[info.publishedIndex.number()].slot = slot;
    slotToPublished_[slot] = info.publishedIndex;
    slotToParameter_[slot] = info.ParamID;
}

// What the file doesn't name follows in its own order.
void CustomParamTable::fillFreeSlots(const AM_AudioMan& manager) {
    int32_t next = 0;
    for (int32_t slot = 0; slot < getCount(); ++slot) {
        if (slotToParameter_[slot] >= 0)
            continue;
        while (next < getCount() && items_[next].slot >= 0)
            ++next;
        if (next == getCount())
            return;
        place(slot, *manager.parameters().getParamInfo(AM_HostIndex(next)));
    }
}

AM_ParamIndex CustomParamTable::getInternalIDFromPublished(AM_HostIndex slot) const {
    if (slot.isWithin(getCount()))
        return slotToParameter_[slot.number()];
    AM_STD::trace("CustomParamTable::getInternalIDFromPublished out of bounds!");
    return {};
}

AM_HostIndex CustomParamTable::getPublishedIndex(AM_HostIndex slot) const {
    return slot.isWithin(getCount()) ? slotToPublished_[slot.number()] : AM_HostIndex();
}
