// What all instances of one plug-in code, and all instances of one edition, share in this process.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"
#include "AudioModulesFrame/parameters/AM_CustomParams.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"

#include <mutex>

namespace {

constexpr size_t maximumRecords = 32;

// Hosts may construct instances on several threads at once.
struct SharedRecords {
    // Guards the search and the counts in both arrays. What a record contains is filled in under
    // the record's own lock.
    std::mutex lock;
    std::array<AM_InstanceRecord, maximumRecords> instances;
    std::array<std::unique_ptr<AM_PreferencesAudio>, maximumRecords> preferences;
};

SharedRecords& sharedRecords() {
    // Built on the first call, which the language makes safe when several threads arrive together.
    static SharedRecords records;
    return records;
}

}  // namespace

AM_InstanceRecord* acquireInstanceRecord(uint32_t pluginCode) {
    SharedRecords& shared = sharedRecords();
    const std::lock_guard guard(shared.lock);
    for (AM_InstanceRecord& record : shared.instances) {
        // Code 0 marks a free record. Records are taken from the front and keep their code on
        // release, so a match comes before the first free one: with codes 7, 9, 0, a request for 9
        // gets the second and one for 5 the third.
        if (record.pluginCode != pluginCode && record.pluginCode != 0)
            continue;
        record.pluginCode = pluginCode;
        ++record.instanceCount;
        return &record;
    }
    return nullptr;
}

void releaseInstanceRecord(AM_InstanceRecord* record) {
    if (!record)
        return;
    const std::lock_guard guard(sharedRecords().lock);
    if (--record->instanceCount > 0)
        return;
    AM_STD::trace("AM_InstanceRecs[ i ].preferences == NULL: %d", record->preferences == nullptr);
    // The last instance frees the shared tables, while code and preferences stay for a later
    // instance, which builds the tables anew.
    record->publicParameters.reset();
    record->midiBankFolders.clear();
    record->midiPrograms.reset();
}

AM_PreferencesAudio* findAudioPreferences(const ProcessDescription& description) {
    SharedRecords& shared = sharedRecords();
    const std::lock_guard guard(shared.lock);
    for (std::unique_ptr<AM_PreferencesAudio>& preferences : shared.preferences) {
        // Reaching an empty place means that no earlier one matched, so the new preferences are
        // made there. They stay after their instances are gone, which keeps the pointers in the
        // records valid.
        if (!preferences)
            preferences = std::make_unique<AM_PreferencesAudio>(description);
        if (preferences->getSubProductName() == description.subProductName)
            return preferences.get();
    }
    AM_STD::trace("ERROR more than %d %s AM_PreferencesAudio instances!", int{maximumRecords},
                  description.subProductName);
    return nullptr;
}
