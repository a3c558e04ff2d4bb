#include "AM_AAX/AM_AAX_ViewInterface.h"

#include "AM_AAX/AM_AAX_Identifiers.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/interface/AM_EditorScope.h"
#include "AudioModulesFrame/formats/Vst2File.h"
#include "AudioModulesFrame/hosts/HostParameters.h"
#include "Platform/AM_Input.h"
#include "Platform/AM_Platform.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

std::string idOf(const ParamInfo& info) {
    return AM_AAX::makeParameterId(info.publishedIndex);
}

AM_HostCalls makeAaxCalls(AAX_IEffectAccess& effect) {
    return {[&effect](const ParamInfo& info) { effect.TouchParameter(idOf(info).c_str()); },
            [&effect](const ParamInfo& info, float value) {
                effect.SetParameterNormalizedValue(idOf(info).c_str(),
                                                   HostParameters::toNormalized(info, value));
            },
            [&effect](const ParamInfo& info) { effect.ReleaseParameter(idOf(info).c_str()); }};
}

template <size_t size>
std::string readTextField(const char (&field)[size]) {
    return {field, strnlen(field, size)};
}

}  // namespace

// ---- the channel -------------------------------------------------------------------------------

template <class Record>
std::optional<Record> AM_AAX_ViewInterface::ask(AAX_CTypeID id, Record request) const {
    uint32_t written = 0;
    const AAX_Result result = effect_.GetCustomData(id, sizeof request, &request, written);
    return result == AAX_SUCCESS && written == sizeof request ? std::optional(request)
                                                              : std::nullopt;
}

std::string AM_AAX_ViewInterface::fetch(AAX_CTypeID id) const {
    const uint32_t size = ask<uint32_t>(AM_AAX_Data::sizeQuery, id).value_or(0);
    std::string bytes(size, '\0');
    uint32_t written = 0;
    if (size == 0 || effect_.GetCustomData(id, size, bytes.data(), written) != AAX_SUCCESS)
        return {};
    bytes.resize(std::min(written, size));
    return bytes;
}

template <class Record>
std::vector<Record> AM_AAX_ViewInterface::fetchList(AAX_CTypeID id) const {
    const std::string bytes = fetch(id);
    std::vector<Record> records;
    for (std::string_view rest = bytes; const auto record = AM_AAX_Data::fromBytes<Record>(rest);
         rest.remove_prefix(sizeof(Record)))
        records.push_back(*record);
    return records;
}

bool AM_AAX_ViewInterface::send(AAX_CTypeID id, std::string_view bytes) {
    return effect_.SetCustomData(id, static_cast<uint32_t>(bytes.size()), bytes.data()) ==
           AAX_SUCCESS;
}

// ---- binding -----------------------------------------------------------------------------------

AM_AAX_ViewInterface::AM_AAX_ViewInterface(AAX_IEffectAccess& effect, AAX_IViewContainer& container,
                                           Resize resize)
    : effect_(effect),
      container_(container),
      resize_(std::move(resize)),
      edits_(makeAaxCalls(effect)) {
    if (ask<int64_t>(AM_AAX_Data::processId) == AM_Platform::processId())
        engine_ = ask<AM_AudioMan*>(AM_AAX_Data::engineAddress).value_or(nullptr);
    if (!engine_)
        AM_STD::trace("Failed to fetch AM_AudioMan");
    if (const auto plugin = ask<AM_AAX_Data::PluginRecord>(AM_AAX_Data::pluginInfo))
        plugin_ = *plugin;
    else
        AM_STD::trace("unable to retrieve plugin info...\n");

    modules_ = fetchList<ModuleInfo>(AM_AAX_Data::moduleList);
    parameters_ = fetchParameters();
    published_.assign(
        std::ranges::count_if(parameters_,
                              [](const ParamInfo& info) { return info.publishedIndex.exists(); }),
        {});
    for (const ParamInfo& info : parameters_) {
        if (info.publishedIndex.isWithin(std::ssize(published_)))
            published_[info.publishedIndex.number()] = info.ParamID;
    }
    AM_STD::trace("numAutomatable %d - numParams %d", published_.size(), parameters_.size());
}

// None when the records don't fit together.
std::vector<ParamInfo> AM_AAX_ViewInterface::fetchParameters() const {
    std::vector<ParamInfo> records = fetchList<ParamInfo>(AM_AAX_Data::parameterList);
    for (int index = 0; ParamInfo & info : records) {
        if (info.ParamID != index++ || !getModuleInfo(info.moduleID))
            return {};
        if (!engine_) {  // they point into another process
            info.valueNames = {};
            info.listKey = {};
        }
    }
    return records;
}

void AM_AAX_ViewInterface::refreshParameters() const {
    const std::vector<ParamInfo> records = fetchParameters();
    if (records.size() == parameters_.size())
        std::ranges::copy(records, parameters_.begin());
}

void AM_AAX_ViewInterface::setViewMan(AM_ViewMan* viewMan) {
    edits_.releaseAll();
    AM_View_Interface::setViewMan(viewMan);
}

ProcessDescription AM_AAX_ViewInterface::getPluginInfo() const {
    ProcessDescription description;
    description.displayName = readTextField(plugin_.displayName);
    description.makerName = readTextField(plugin_.makerName);
    description.productName = readTextField(plugin_.productName);
    description.subProductName = readTextField(plugin_.subProductName);
    description.presetVersion = plugin_.presetVersion;
    description.hasModSources = plugin_.hasModSources != 0;
    description.isInstrument = plugin_.isInstrument != 0;
    description.guiEditor = plugin_.guiEditor != 0;
    return description;
}

// ---- the host's container ----------------------------------------------------------------------

void AM_AAX_ViewInterface::requestResize(float width, float height) {
    const AAX_Point size{std::round(height), std::round(width)};
    resize_(static_cast<int>(size.horizontal), static_cast<int>(size.vertical));
    AM_EditorScope::afterwards([&container = container_, size] { container.SetViewSize(size); });
}

bool AM_AAX_ViewInterface::handleHostCommand(int index, unsigned modifiers) {
    constexpr unsigned hostsMenu = AM_Modifier::secondary | AM_Modifier::control | AM_Modifier::alt;
    const ParamInfo* const info = getParamInfo(index);
    if (modifiers != hostsMenu || !info)
        return false;
    AM_EditorScope::afterwards([&container = container_, id = idOf(*info)] {
        uint32_t held = 0;
        if (container.GetModifiers(held) != AAX_SUCCESS)
            AM_STD::trace("AAX: Unable to get key modifiers!");
        container.HandleParameterMouseDown(id.c_str(), held);
    });
    return true;
}

// ---- records and values ------------------------------------------------------------------------

const ParamInfo* AM_AAX_ViewInterface::getParamInfo(int index) const {
    return index >= 0 && index < getNumParameters() ? &parameters_[index] : nullptr;
}

const ParamInfo* AM_AAX_ViewInterface::getParamInfo(AM_HostIndex index) const {
    return index.isWithin(std::ssize(published_)) ? getParamInfo(int{published_[index.number()]})
                                                  : nullptr;
}

const ModuleInfo* AM_AAX_ViewInterface::getModuleInfo(int moduleId) const {
    return moduleId >= 0 && moduleId < getNumModules() ? &modules_[moduleId] : nullptr;
}

AM_PortValue AM_AAX_ViewInterface::getParameterValuePointer(int index) const {
    const ParamInfo* const info = getParamInfo(index);
    if (!info)
        return {};
    if (info->kind != ParamKind::complex) {
        const std::optional<float> number = ask<float>(index);
        return number ? AM_PortValue(*number) : AM_PortValue();
    }
    const std::string bytes = fetch(index);
    std::string& copy = copies_[index].assign(bytes);
    return copy.empty() ? AM_PortValue() : AM_PortValue::block(std::as_bytes(std::span(copy)));
}

// The engine gets every value directly: by way of the host it might come after the next tick.
void AM_AAX_ViewInterface::view_setParameter(int index, const AM_PortValue& value) {
    const AM_EditorScope scope(engine_);
    const ParamInfo* const info = getParamInfo(index);
    if (!info || !value || (info->kind == ParamKind::complex) == value.isNumber())
        return;
    if (value.isNumber()) {
        send(index, AM_AAX_Data::toBytes(value.number()));
        edits_.edit(*info, getParameterValue(index));
    } else if (info->complexType == ComplexType::text) {
        send(index, std::string(value.text()) + '\0');
    } else {
        send(index, AM_AAX_Data::toBytes(value.bytes()));
    }
    // A message may lock a parameter, and a target sets the range of its depths.
    if (info == findParameterByName("iCom", "iMSG") || info->kind == ParamKind::target)
        refreshParameters();
    AM_View_Interface::view_setParameter(index, value);
}

void AM_AAX_ViewInterface::notifyHostParameterChange(int index, bool begins) {
    const AM_EditorScope scope(engine_);
    if (const ParamInfo* const info = getParamInfo(index))
        edits_.hold(*info, begins);
}

AM_View_Interface::ValueString AM_AAX_ViewInterface::askValueText(AAX_CTypeID id, int index,
                                                                  AM_ParamValue value,
                                                                  int conversion,
                                                                  TextFlags flags) const {
    const uint32_t bits = value.isInteger() ? std::bit_cast<uint32_t>(value.integer())
                                            : std::bit_cast<uint32_t>(value.number());
    const auto answer = ask<AM_AAX_Data::ValueTextRecord>(
        id, {{}, flags, static_cast<uint32_t>(index), !value.isInteger(), bits, conversion});
    return answer ? answer->text : ValueString();
}

AM_View_Interface::ValueString AM_AAX_ViewInterface::getParameterString(int index,
                                                                        AM_ParamValue value,
                                                                        TextFlags flags) const {
    return askValueText(AM_AAX_Data::valueText, index, value, 0, flags);
}

AM_View_Interface::ValueString AM_AAX_ViewInterface::getParameterStringWithUnit(
    int index, AM_ParamValue value, int conversion, TextFlags flags) const {
    return askValueText(AM_AAX_Data::convertedValueText, index, value, conversion, flags);
}

// ---- news and states ---------------------------------------------------------------------------

std::vector<std::string> AM_AAX_ViewInterface::takeMessages() {
    const std::string texts = fetch(AM_AAX_Data::messages);
    std::vector<std::string> messages;
    for (size_t start = 0; start < texts.size(); start += messages.back().size() + 1)
        messages.emplace_back(texts.c_str() + start);
    return messages;
}

std::vector<int> AM_AAX_ViewInterface::takeChangedBlocks() {
    return fetchList<int>(AM_AAX_Data::changedBlocks);
}

// A session's state brings its locks along.
uint32_t AM_AAX_ViewInterface::countLoads() const {
    const uint32_t count = ask<uint32_t>(AM_AAX_Data::loadCount).value_or(loadsOfParameters_);
    if (std::exchange(loadsOfParameters_, count) != count)
        refreshParameters();
    return count;
}

bool AM_AAX_ViewInterface::selectModule(uint32_t moduleId) {
    const ParamInfo* const selection = findParameterByName("PCore", "SelMod");
    return selection &&
           send(selection->ParamID, AM_AAX_Data::toBytes(static_cast<float>(moduleId)));
}

std::string AM_AAX_ViewInterface::readState(uint32_t moduleId) {
    std::string state = selectModule(moduleId) ? fetch(AM_AAX_Data::state) : "";
    selectModule(0);
    return state;
}

bool AM_AAX_ViewInterface::sendState(AAX_CTypeID id, std::string_view state, uint32_t moduleId) {
    const bool isLoaded = selectModule(moduleId) && send(id, state);
    selectModule(0);
    return isLoaded;
}

bool AM_AAX_ViewInterface::loadState(std::string_view state, uint32_t moduleId) {
    return sendState(AM_AAX_Data::state, state, moduleId);
}

bool AM_AAX_ViewInterface::restoreState(std::string_view state, uint32_t moduleId) {
    return sendState(AM_AAX_Data::restoredState, state, moduleId);
}

// The host's settings file is a chunk whose header is big-endian and counts itself.
std::string AM_AAX_ViewInterface::makeProgramFileImage() {
    const std::string state = getModuleStateInfo();
    if (state.empty())
        return {};
    constexpr size_t headerSize = sizeof(AAX_SPlugInChunkHeader);
    std::string file;
    for (const uint32_t word :
         {static_cast<uint32_t>(headerSize + state.size()), AM_AAX::chunkVersion,
          AM_AAX::manufacturerId, AM_AAX::productId, getPluginId(), AM_AAX::chunkId})
        appendBigEndian(file, word);
    file.resize(headerSize);
    return file + state;
}
