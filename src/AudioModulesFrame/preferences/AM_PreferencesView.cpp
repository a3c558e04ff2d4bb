/*
 * Keeps one registry of preferences for each edition name and carries values between editors,
 * listeners and the preference file. A change enters through setPreferenceValue(), which marks the
 * entry, has savePreferences() write the file and then tells the listeners. Values read from the
 * file go through take() into the same method, but without storing. Each save also puts a copy of
 * the entries into a map shared by the process, which stays there if writing fails, so that
 * saveLeftBehind() can try again even when the registry has gone. The mutex guards that map and
 * the attempts to write, not the registries.
 */
#include "AudioModulesFrame/preferences/AM_PreferencesView.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/description/AM_MidiControllerNames.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <utility>

namespace {

constexpr size_t maximumRegistries = 32;
constexpr size_t maximumText = 31;
constexpr size_t maximumValue = 255;
constexpr size_t maximumAuthor = 126;

std::vector<std::unique_ptr<AM_PreferencesView>>& registries() {
    static std::vector<std::unique_ptr<AM_PreferencesView>> all;
    return all;
}

std::string& author() {
    static std::string name;
    return name;
}

// What an edition's last attempt couldn't write.
struct LeftBehind {
    std::vector<AM_StoredPreference> entries;
    ProcessDescription description;
    std::optional<std::string> author;
    // Separate from the registry's `unstored_`, because it has to tell when the next attempt is
    // due after the registry has been destroyed.
    UnstoredSettings attempts;

    bool save() const {
        std::vector<const AM_StoredPreference*> lines;
        for (const AM_StoredPreference& entry : entries)
            lines.push_back(&entry);
        return AM_Preferences::storePreferences(lines, description, author);
    }
};

// An editor that has closed may have set what this one, which has read the file, doesn't know.
void keepUnstored(const std::vector<AM_StoredPreference>& before,
                  std::vector<AM_StoredPreference>& entries) {
    // Only marked entries are carried over. One that is missing from the new list is added, one
    // that is unmarked there gets the old value, and one that is marked there keeps its newer
    // value.
    for (const AM_StoredPreference& old : before) {
        if (!old.isChanged)
            continue;
        const auto entry = std::ranges::find_if(
            entries, [&](const AM_StoredPreference& other) { return other.isSameAs(old); });
        if (entry == entries.end())
            entries.push_back(old);
        else if (!entry->isChanged)
            *entry = old;
    }
}

// Locked around every attempt, so that none brings back what a later one has replaced.
std::mutex leftBehindMutex;

// To be used only with `leftBehindMutex` held.
std::map<std::string, LeftBehind>& leftBehind() {
    static std::map<std::string, LeftBehind> ofEditions;
    return ofEditions;
}

// Transient and control entries never reach the file; they are what getDefaultProperties()
// returns.
bool isStored(const AM_PreferenceEntry& entry) {
    return entry.type != AM_PreferenceType::transient && entry.type != AM_PreferenceType::control;
}

}  // namespace

AM_PreferencesView* AM_PreferencesView::findOrCreate(std::string_view editionName) {
    for (const std::unique_ptr<AM_PreferencesView>& registry : registries()) {
        if (registry->editionName_ == editionName)
            return registry.get();
    }
    // Checked after the search, so an edition that has a registry still gets it when the list is
    // full.
    if (registries().size() == maximumRegistries) {
        AM_STD::trace("ERROR more than %d %s AM_PreferencesView instances!", maximumRegistries,
                      editionName);
        return nullptr;
    }
    // The constructor is private, which rules out std::make_unique. The list may grow without
    // moving the registry itself, so pointers handed out earlier stay valid.
    registries().emplace_back(new AM_PreferencesView(editionName));
    return registries().back().get();
}

void AM_PreferencesView::destroy(AM_PreferencesView* registry) {
    std::erase_if(registries(), [=](const std::unique_ptr<AM_PreferencesView>& each) {
        return each.get() == registry;
    });
}

void AM_PreferencesView::setAuthor(std::string_view name) {
    author() = AM_STD::cutAtCharacter(name, maximumAuthor);
}

const std::string& AM_PreferencesView::getAuthor() {
    return author();
}

// Compares whole texts, while entries keep theirs cut to `maximumText`; setPreferenceValue()
// therefore cuts before it searches.
AM_PreferenceEntry* AM_PreferencesView::findPreference(std::string_view section,
                                                       std::string_view key, uint32_t id) {
    for (const std::unique_ptr<AM_PreferenceEntry>& entry : entries_) {
        const AM_StoredPreference& stored = entry->stored;
        if (stored.id == id && stored.section == section && stored.key == key)
            return entry.get();
    }
    return nullptr;
}

std::vector<AM_PreferenceEntry*> AM_PreferencesView::select(bool areStored) const {
    std::vector<AM_PreferenceEntry*> selected;
    for (const std::unique_ptr<AM_PreferenceEntry>& entry : entries_) {
        if (isStored(*entry) == areStored)
            selected.push_back(entry.get());
    }
    return selected;
}

// Pointers to the erased entries become invalid; an entry that still has a listener stays.
void AM_PreferencesView::forgetDefaultProperties() {
    std::erase_if(entries_, [](const std::unique_ptr<AM_PreferenceEntry>& entry) {
        return !isStored(*entry) && entry->listeners.empty();
    });
}

void AM_PreferencesView::setPreferenceValue(std::string_view section, std::string_view key,
                                            std::string_view value, uint32_t id,
                                            AM_PreferenceType type,
                                            const ProcessDescription& description, bool store,
                                            bool notify) {
    // Cut before the search, or a long key would miss its own entry and create another one at
    // every call.
    section = AM_STD::cutAtCharacter(section, maximumText);
    key = AM_STD::cutAtCharacter(key, maximumText);
    AM_PreferenceEntry* entry = findPreference(section, key, id);
    if (!entry) {
        entry = entries_.insert(entries_.begin(), std::make_unique<AM_PreferenceEntry>())->get();
        entry->stored = {std::string(section), std::string(key), {}, id};
        // The type is fixed when the entry is created; later calls with another type don't change
        // it.
        entry->type = type;
    }
    entry->stored.value = AM_STD::cutAtCharacter(value, maximumValue);
    if (store && isStored(*entry)) {
        // The mark has to be set before saving: it protects the value in keepUnstored() and take()
        // until a save succeeds.
        entry->stored.isChanged = true;
        savePreferences(description);
    }
    if (!notify)
        return;
    // A copy, so that all listeners hear the same value even if one of them sets the preference
    // again.
    const AM_StoredPreference told = entry->stored;
    const auto& listeners = entry->listeners;
    // Goes through a copy of the list, since listeners may register or unregister meanwhile. The
    // check against the real list skips one that has just been removed and may no longer exist;
    // one that has just been added isn't told this time.
    for (AM_View_IPreferenceListener* const listener : std::vector(listeners)) {
        if (std::find(listeners.begin(), listeners.end(), listener) != listeners.end())
            listener->preferenceChanged(told.key, told.value);
    }
}

void AM_PreferencesView::savePreferences(const ProcessDescription& description) {
    const std::lock_guard lock(leftBehindMutex);
    const std::vector<AM_PreferenceEntry*> entries = getPreferences();
    LeftBehind& mine = leftBehind()[editionName_];
    // Takes out what earlier attempts left, so that the list can be filled anew from the registry
    // and then merged with it.
    const std::vector<AM_StoredPreference> before = std::exchange(mine.entries, {});
    for (const AM_PreferenceEntry* const entry : entries)
        mine.entries.push_back(entry->stored);
    keepUnstored(before, mine.entries);
    mine.description = description;
    // Set only if the name differs from the one last known to be in the file.
    mine.author = getAuthor() != storedAuthor_ ? std::optional(getAuthor()) : std::nullopt;
    const bool isStored = mine.save();
    const bool hasFolder = getDataFolderPath(FolderKind::support, FolderDomain::user, &description,
                                             CreationMode::asPathOnly)
                               .has_value();
    // Without a folder there is nothing to try again, so the attempt is noted as if it had
    // succeeded. The entries keep their marks all the same, because the method returns below
    // before clearing them.
    unstored_.note(isStored || !hasFolder);
    mine.attempts.note(isStored || !hasFolder);
    // `mine` is gone after this and mustn't be used any more.
    if (!unstored_.areThere())
        leftBehind().erase(editionName_);
    if (!isStored)
        return;
    storedAuthor_ = getAuthor();
    for (AM_PreferenceEntry* const entry : entries)
        entry->stored.isChanged = false;
}

void AM_PreferencesView::saveLeftBehind() {
    const std::lock_guard lock(leftBehindMutex);
    for (auto& [edition, left] : leftBehind())
        if (left.attempts.isAttemptDue())
            left.attempts.note(left.save());
    // Done after the loop, because erasing inside it would invalidate its iterator.
    std::erase_if(leftBehind(),
                  [](const auto& edition) { return !edition.second.attempts.areThere(); });
}

void AM_PreferencesView::loadPreferences(const ProcessDescription& description) {
    AM_PreferenceContent content;
    AM_Preferences::loadPreferences(description, content);
    take(content, description, false);
}

void AM_PreferencesView::followPreferences(const ProcessDescription& description) {
    AM_PreferenceContent content;
    if (AM_Preferences::followPreferences(description, content, knownFile_))
        take(content, description, true);
}

void AM_PreferencesView::take(const AM_PreferenceContent& content,
                              const ProcessDescription& description, bool onlyNews) {
    // Adopts the file's name only if it has changed there. If the file has "A" and "B" was set
    // here but not written yet, reading "A" again leaves "B", which the next save still writes.
    if (content.author != storedAuthor_ && !content.author.empty())
        setAuthor(content.author);
    storedAuthor_ = content.author;
    for (const auto& [section, key, value, id, isChanged] : content.entries) {
        const AM_PreferenceEntry* const own = findPreference(section, key, id);
        // A missing entry is always taken and a marked one never. An unmarked one is news if its
        // value differs; if it is equal, it is set again only on a full load, so that the
        // listeners hear every value.
        const bool isNews = !own || (!own->stored.isChanged && own->stored.value != value);
        if (isNews || (!onlyNews && !own->stored.isChanged))
            setPreferenceValue(section, key, value, id, AM_Preferences::typeOfSection(section),
                               description, false, true);
    }
}

void AM_PreferencesView::registerListenerToPreference(AM_PreferenceEntry* entry,
                                                      AM_View_IPreferenceListener* listener) {
    if (!entry || !listener) {
        AM_STD::trace(
            "AM_PreferencesView::registerListenerToPreference: why are "
            "you passing NULLs?");
        return;
    }
    auto& listeners = entry->listeners;
    // A listener is kept once per entry, so it hears of a change once however often it registers.
    if (std::find(listeners.begin(), listeners.end(), listener) == listeners.end())
        listeners.push_back(listener);
}

void AM_PreferencesView::unregisterListenerToPreference(AM_PreferenceEntry* entry,
                                                        AM_View_IPreferenceListener* listener) {
    if (!entry || !listener) {
        AM_STD::trace(
            "AM_PreferencesView::unregisterListenerToPreference: why are "
            "you passing NULLs?");
        return;
    }
    std::erase(entry->listeners, listener);
}

void AM_PreferencesView::unregisterListener(AM_View_IPreferenceListener* listener) {
    for (const std::unique_ptr<AM_PreferenceEntry>& entry : entries_)
        std::erase(entry->listeners, listener);
}

const std::vector<std::string>& makeDefaultControllerList() {
    // Built once. "none" is at index 0, and the controllers follow in the order of
    // getMidiCCNames(), as in the engine's options.
    static const std::vector<std::string> list = [] {
        std::vector<std::string> names{"none"};
        for (const MidiControllerName& controller : getMidiCCNames())
            names.push_back(controller.name);
        return names;
    }();
    return list;
}
