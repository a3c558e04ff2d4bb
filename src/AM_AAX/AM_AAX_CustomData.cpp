/*
 * Serves the editor's reads and writes by id, turning engine data into flat bytes and back. A read
 * goes from get() to answer(), where an empty optional means refusal; a write goes from set() to
 * the one function that takes its kind of data. Ids without a meaning of their own are parameter
 * indices. State, messages and changed blocks are produced when their size is asked and kept in
 * `measured_`, so the size query must come before the read. `selectedModule_` decides which module
 * a state read or write concerns.
 */
#include "AM_AAX/AM_AAX_CustomData.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/interface/AM_EditorScope.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/formats/AM_PresetLines.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "Platform/AM_Platform.h"

#include <bit>
#include <cmath>

// ---- reading -----------------------------------------------------------------------------------

AAX_Result AM_AAX_CustomData::get(AAX_CTypeID id, std::span<char> buffer, uint32_t& written) {
    // A value text request arrives in the buffer itself, so without one there is nothing to answer
    // and only the size is given.
    if (buffer.empty() && (id == AM_AAX_Data::valueText || id == AM_AAX_Data::convertedValueText)) {
        written = sizeof(AM_AAX_Data::ValueTextRecord);
        return AAX_SUCCESS;
    }
    const AM_EditorScope scope(getAudioMan());
    // The buffer is both request and reply. The answer is a string of its own, so copying it back
    // cannot disturb the request while it is read.
    const Answer bytes = answer(id, {buffer.data(), buffer.size()});
    // A buffer that is too small stays untouched, as does `written`. A measured answer is kept, so
    // the read can be repeated with more room.
    if (!bytes || bytes->size() > buffer.size())
        return AAX_ERROR_INVALID_ARGUMENT;
    std::ranges::copy(*bytes, buffer.begin());
    written = static_cast<uint32_t>(bytes->size());
    return AAX_SUCCESS;
}

AM_AAX_CustomData::Answer AM_AAX_CustomData::answer(AAX_CTypeID id, std::string_view request) {
    using namespace AM_AAX_Data;
    switch (id) {
        case sizeQuery: {
            const auto asked = fromBytes<AAX_CTypeID>(request);
            // The answer is a count, not the data: ten bytes of data give a uint32_t of 10. Asking
            // for the size of a size query is refused, as the inner request is empty.
            const Answer bytes = asked ? measure(*asked) : Answer();
            return bytes ? toBytes(static_cast<uint32_t>(bytes->size())) : Answer();
        }
        case parameterList:
            return listParameters();
        case moduleList:
            return listModules();
        case valueText:
        case convertedValueText:
            return answerValueText(request, id == convertedValueText);
        case pluginInfo:
            return describePlugin();
        case engineAddress:
            return toBytes(getAudioMan());
        case processId:
            return toBytes(AM_Platform::processId());
        case loadCount:
            return toBytes(countLoads());
        case state:
            if (!measured_.contains(state))
                AM_STD::trace("can not get k_State prior to size query");
            [[fallthrough]];
        case messages:
        case changedBlocks:
            // Without a size query before it, the read succeeds with no bytes. The copy stays
            // until the next size query for the same id replaces it.
            return measured_.contains(id) ? measured_[id] : "";
        default:
            return answerValue(id);
    }
}

// What could change between the size query and the read is produced now.
AM_AAX_CustomData::Answer AM_AAX_CustomData::measure(AAX_CTypeID id) {
    using namespace AM_AAX_Data;
    switch (id) {
        case valueText:
        case convertedValueText:
            // There is no request to answer yet, and a blank record has the same size as a filled
            // one.
            return toBytes(ValueTextRecord());
        case state:
            return measured_[id] = readState(selectedModule_);
        case messages:
            return measured_[id] = takeMessageTexts();
        case changedBlocks:
            return measured_[id] = toBytes<int>(takeChangedBlocks());
        default:
            // These answers need no request and are produced again at the read.
            return answer(id, {});
    }
}

AM_AAX_CustomData::Answer AM_AAX_CustomData::answerValueText(std::string_view request,
                                                             bool isConverted) const {
    auto record = AM_AAX_Data::fromBytes<AM_AAX_Data::ValueTextRecord>(request);
    // An unreadable request becomes index -1, so that the check for an unknown parameter refuses
    // it too.
    const int index = record ? static_cast<int>(record->index) : -1;
    if (!getParamInfo(index))
        return {};
    // The same 32 bits serve both types: 0x3F800000 is 1.0 as a float but 1065353216 as an
    // integer.
    const AM_ParamValue value = record->isFloat
                                    ? AM_ParamValue(std::bit_cast<float>(record->valueBits))
                                    : AM_ParamValue(std::bit_cast<int32_t>(record->valueBits));
    // The text goes into the record that was received, so the reply returns index and value with
    // it and keeps the size announced by measure().
    record->text =
        isConverted ? getValueStringShortForValue(index, value, record->conversion, record->flags)
                    : getValueString(index, value, record->flags);
    return AM_AAX_Data::toBytes(*record);
}

AM_AAX_CustomData::Answer AM_AAX_CustomData::answerValue(AAX_CTypeID index) const {
    const ParamInfo* const info = getParamInfo(static_cast<int>(index));
    if (!info)
        return {};
    const AM_PortValue value = getParameterValuePointer(static_cast<int>(index));
    // A parameter without a value reads as zeros of its full length: a maxValue of 64 gives 64
    // bytes.
    if (!value)
        return std::string(static_cast<size_t>(info->maxValue), '\0');
    return value.isNumber() ? AM_AAX_Data::toBytes(value.number())
                            : AM_AAX_Data::toBytes(value.bytes());
}

std::string AM_AAX_CustomData::listParameters() const {
    return AM_AAX_Data::toBytes<ParamInfo>(getAudioMan()->getParaMan()->getTable());
}

std::string AM_AAX_CustomData::listModules() const {
    std::string bytes;
    // Records follow one another in the order of their ids, so the position of a record tells its
    // module.
    for (int id = 0; id < getNumModules(); ++id)
        bytes += AM_AAX_Data::toBytes(*getModuleInfo(id));
    return bytes;
}

std::string AM_AAX_CustomData::describePlugin() const {
    const ProcessDescription description = getPluginInfo();
    // Zeroed first, so bytes that the copied texts do not reach hold nothing left over.
    AM_AAX_Data::PluginRecord record{};
    AM_STD::copyText(description.displayName, record.displayName);
    AM_STD::copyText(description.makerName, record.makerName);
    AM_STD::copyText(description.productName, record.productName);
    AM_STD::copyText(description.subProductName, record.subProductName);
    record.pluginCode = getPluginId();
    record.presetVersion = description.presetVersion;
    record.hasModSources = description.hasModSources;
    record.isInstrument = description.isInstrument;
    record.guiEditor = description.guiEditor;
    return AM_AAX_Data::toBytes(record);
}

std::string AM_AAX_CustomData::takeMessageTexts() {
    std::string texts;
    for (const std::string& text : takeMessages())
        texts.append(text.c_str()).push_back('\0');
    return texts;
}

// ---- writing -----------------------------------------------------------------------------------

AAX_Result AM_AAX_CustomData::set(AAX_CTypeID id, std::string_view data) {
    const AM_EditorScope scope(getAudioMan());
    const bool isState = id == AM_AAX_Data::state || id == AM_AAX_Data::restoredState;
    const bool isTaken = isState                            ? takeState(id, data)
                         : id == AM_AAX_Data::viewInterface ? takeRegistration(data)
                                                            : takeValue(id, data);
    return isTaken ? AAX_SUCCESS : AAX_ERROR_INVALID_ARGUMENT;
}

// A module's text has no header by which to know it.
bool AM_AAX_CustomData::takeState(AAX_CTypeID id, std::string_view state) {
    // With selection 0 the text must be a preset file; it is refused before the engine sees it.
    if (selectedModule_ == 0 && !AM_isPresetFile(state))
        return false;
    return id == AM_AAX_Data::restoredState ? restoreState(state, selectedModule_)
                                            : loadState(state, selectedModule_);
}

bool AM_AAX_CustomData::takeRegistration(std::string_view data) {
    const auto registration = AM_AAX_Data::fromBytes<AM_AAX_Data::Registration>(data);
    // The record carries a pointer, which means something only in the process that made it. Empty
    // data is accepted and clears the registration.
    if (!data.empty() && (!registration || registration->processId != AM_Platform::processId()))
        return false;
    editor_ = registration ? registration->editor : nullptr;
    return true;
}

bool AM_AAX_CustomData::takeValue(AAX_CTypeID id, std::string_view data) {
    const auto index = static_cast<int>(id);
    const ParamInfo* const info = getParamInfo(index);
    if (!info || data.empty())
        return false;
    if (info->kind == ParamKind::complex) {
        // A block may be shorter than maxValue but not longer: with 16, 17 bytes are refused.
        // Texts may have any length.
        if (info->complexType != ComplexType::text &&
            static_cast<float>(data.size()) > info->maxValue)
            return false;
        view_setParameter(index, AM_PortValue::block(std::as_bytes(std::span(data))));
        return true;
    }
    const std::optional<float> value = AM_AAX_Data::fromBytes<float>(data);
    // The size is checked first, so the value is looked at only if all four bytes came. NaN and
    // infinities go no further.
    if (data.size() != sizeof(float) || !std::isfinite(*value))
        return false;
    // The engine has the selection only while a state passes: the host may save at any time.
    if (index == getAudioMan()->getParaMan()->getCoreIndex(CoreParameter::selectedModule)) {
        // Refusing unknown modules here keeps `selectedModule_` valid for the state calls that use
        // it later.
        if (!getModuleInfo(valueAsInt(*value)))
            return false;
        selectedModule_ = static_cast<uint32_t>(valueAsInt(*value));
        return true;
    }
    view_setParameter(index, *value);
    // Sent after the value is set, so a host that reads in response finds the new one.
    if (info->hasFlag(ParamFlag::refreshesFolder))
        getAudioMan()->mainThread().sendHostNotification(AM_HostNotification::valuesChanged, 0);
    return true;
}

void AM_AAX_CustomData::disconnectEditor() {
    // The pointer is cleared before the call, so a second disconnect does nothing. Unlike get()
    // and set(), this takes no editor scope.
    if (AM_AAX_Data::Editor* const editor = std::exchange(editor_, nullptr))
        editor->disconnectAudioMan();
}
