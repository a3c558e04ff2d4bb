// What an AAX editor and its instance say to each other through the host's custom data.
#pragma once

#include "AudioModulesFrame/values/AM_ValueToString.h"
#include "PluginABI/aax_abi.h"

#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// Any other number is a parameter's table index: its value is a float, or its text or block.
namespace AM_AAX_Data {
enum : AAX_CTypeID {
    sizeQuery = 1000000,  // the request is another id, the answer the bytes that it needs
    parameterList,        // ParamInfo[]
    moduleList,           // ModuleInfo[]
    valueText,            // ValueTextRecord
    pluginInfo,           // PluginRecord
    state,                // read after its size query; of the module that "SelMod" was set to
    viewInterface,        // set: a Registration; nothing ends it
    engineAddress,        // AM_AudioMan*, of use within the same process only
    processId,            // int64_t
    convertedValueText,   // ValueTextRecord, in another unit
    loadCount,            // uint32_t: the states that the engine has loaded
    messages,             // read after its size query: texts, each ended by a zero
    changedBlocks,        // read after its size query: int32_t[], table indices
    restoredState,        // set: such a state from before an edit; what sounds goes on
};

// Both request and answer.
struct ValueTextRecord {
    AM_ValueToString::ValueString text;
    uint32_t flags = 0;
    uint32_t index = 0;
    uint32_t isFloat = 0;
    uint32_t valueBits = 0;
    int32_t conversion = 0;
};
static_assert(sizeof(ValueTextRecord) == 308);

// What editors need of a ProcessDescription.
struct PluginRecord {
    char displayName[32], makerName[32], productName[32], subProductName[32];
    uint32_t pluginCode, presetVersion;
    uint32_t hasModSources, isInstrument, guiEditor;
};
static_assert(sizeof(PluginRecord) == 148);

// An editor within the instance's process, which has to go before the engine does.
struct Editor {
    virtual void disconnectAudioMan() = 0;

protected:
    ~Editor() = default;
};
struct Registration {
    int64_t processId;
    Editor* editor;
};
static_assert(sizeof(Registration) == 16);

template <class Record>
std::string toBytes(std::span<const Record> records) {
    return {reinterpret_cast<const char*>(records.data()), records.size_bytes()};
}
template <class Record>
std::string toBytes(const Record& record) {
    return toBytes(std::span(&record, 1));
}

// Nothing when there are too few bytes.
template <class Record>
std::optional<Record> fromBytes(std::string_view bytes) {
    static_assert(std::is_trivially_copyable_v<Record>);
    if (bytes.size() < sizeof(Record))
        return {};
    Record record;
    std::memcpy(static_cast<void*>(&record), bytes.data(), sizeof record);
    return record;
}

}  // namespace AM_AAX_Data
