// Locks, the preset version, module presets that arrive as messages, and binary snapshots.
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <cstring>

namespace {

// A snapshot is a run of records, each starting on a multiple of 4 bytes; one without data ends it.
// It stays in memory, so the byte order is the machine's.
struct SnapshotRecord {
    uint16_t size = 0;  // of the data behind the record
    uint16_t id = 0;    // table index, or presetVersionId
};
static_assert(sizeof(SnapshotRecord) == 4);

constexpr uint16_t presetVersionId = 0xFFFF;
constexpr size_t maxDataSize = 0xFFFF;

size_t padded(size_t size) {
    return (size + 3) & ~size_t{3};
}

void appendRecord(std::vector<std::byte>& snapshot, uint16_t id, std::span<const std::byte> data) {
    const SnapshotRecord record{static_cast<uint16_t>(data.size()), id};
    const size_t start = snapshot.size();
    snapshot.resize(start + sizeof(record) + padded(data.size()));
    std::memcpy(&snapshot[start], &record, sizeof(record));
    if (!data.empty())
        std::memcpy(&snapshot[start + sizeof(record)], data.data(), data.size());
}

template <typename T>
T readValue(std::span<const std::byte> data) {
    T value{};
    std::memcpy(&value, data.data(), std::min(sizeof(value), data.size()));
    return value;
}

}  // namespace

void AM_ParaMan::receiveCom(const char* command, const char* value) {
    if (std::strcmp(command, "lock Parameter") == 0)
        lockParameter(value, true);
    else if (std::strcmp(command, "unlock Parameter") == 0)
        lockParameter(value, false);
}

void AM_ParaMan::lockParameter(const char* number, bool locks) {
    int32_t index = -1;
    AM_STD::SScanf(number, "%d", &index);
    if (index < 0 || static_cast<size_t>(index) >= table_.size())
        return;
    ParamInfo& info = table_[index];
    info.setFlag(ParamFlag::locked, locks);
    getOwner()->mainThread().sendHostNotification(AM_HostNotification::stateChanged, 0);
    AM_STD::trace(locks ? "locked %s" : "unlocked %s", info.longName);
}

void AM_ParaMan::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* preset = message.as<AM_Message_ApplyModulePreset>()) {
        const int32_t selected = getCoreValue(CoreParameter::selectedModule);
        setCoreValue(CoreParameter::selectedModule, static_cast<float>(preset->module));
        parseSetting(preset->text, LoadMode::modulePreset);
        setCoreValue(CoreParameter::selectedModule, static_cast<float>(selected));
    } else if (const auto* preset = message.as<AM_Message_PresetVersion>()) {
        setPresetVersion(preset->version, true);
    }
    AM_ParameterInterface::receiveMessage(sender, message);
}

bool AM_ParaMan::keepsPlaying(LoadMode mode) const {
    return mode == LoadMode::undoneEdit ||
           (mode == LoadMode::preset && getCoreValue(CoreParameter::selectedModule) != 0);
}

void AM_ParaMan::setPresetVersion(uint32_t version, bool quiet) {
    const bool isNew = globals_->presetVersion != version;
    if (isNew)  // while an edit is undone, the audio thread reads it
        globals_->presetVersion = version;
    if (!quiet && isNew)
        sendMessage(0, AM_Message_PresetVersion{version});
}

std::vector<std::byte> AM_ParaMan::writeBinarySnapshot() {
    std::vector<std::byte> snapshot;
    appendRecord(snapshot, presetVersionId, std::as_bytes(std::span(&globals_->presetVersion, 1)));

    constexpr uint32_t leftOut = ParamFlag::readOnly | ParamFlag::instanceSetting;
    const AM_AudioObject* module = nullptr;
    bool isActive = false;
    for (const ParamInfo& info : table_) {
        const bool isSaved =
            info.isInPresets() || (info.hostFlags & ParamHostFlag::describesPreset) != 0;
        if (info.kind == ParamKind::meter || info.hasFlag(leftOut) || !isSaved)
            continue;
        AM_AudioObject* owner = getModuleOf(info);
        if (owner != module)
            isActive = isActiveModule(*owner);
        module = owner;
        if (!isActive)
            continue;
        const int32_t index = info.ParamID;
        if (info.kind == ParamKind::complex) {
            const std::span<const std::byte> data = getParameterValueComplex(index);
            if (!data.empty() && data.size() <= maxDataSize)
                appendRecord(snapshot, static_cast<uint16_t>(index), data);
        } else {
            const float value = getParameterValue(index);
            appendRecord(snapshot, static_cast<uint16_t>(index),
                         std::as_bytes(std::span(&value, 1)));
        }
    }
    appendRecord(snapshot, 0, {});
    return snapshot;
}

void AM_ParaMan::readBinarySnapshot(std::span<const std::byte> snapshot) {
    sendMessage(0, AM_Message_PresetLoading{.revision = 0});
    {
        const LoadScope scope(*this);
        while (snapshot.size() >= sizeof(SnapshotRecord)) {
            const auto record = readValue<SnapshotRecord>(snapshot);
            snapshot = snapshot.subspan(sizeof(record));
            if (record.size == 0 || record.size > snapshot.size())
                break;
            applySnapshotRecord(record.id, snapshot.first(record.size));
            snapshot = snapshot.subspan(std::min(padded(record.size), snapshot.size()));
        }
    }
    sendMessage(0, AM_Message_PresetLoading{AM_buildRevision});
}

void AM_ParaMan::applySnapshotRecord(uint16_t id, std::span<const std::byte> data) {
    if (id == presetVersionId) {
        setPresetVersion(readValue<uint32_t>(data), false);
        return;
    }
    if (id >= table_.size() || table_[id].hasFlag(ParamFlag::locked))
        return;
    if (table_[id].kind == ParamKind::complex)
        setParameterValueComplex(id, data.data(), static_cast<uint32_t>(data.size()));
    else if (table_[id].kind != ParamKind::meter)
        setParam(id, readValue<float>(data), true);
}
