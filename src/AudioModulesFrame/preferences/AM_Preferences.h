// The file in which an edition keeps what its user has chosen.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct ProcessDescription;

// Where a preference belongs; the file knows only whether it is one of the engine's.
enum class AM_PreferenceType : uint32_t {
    ordinary = 0,
    view = 1,
    transient = 2,  // never stored
    audio = 3,
    control = 4,  // a single control's own; not stored either
};

inline constexpr const char* audioPreferenceSection = "AudioPrefs";

// Takes in what a preference file holds. Called with the file lock held: load and store no
// preference file from here.
class AM_IPreferencesStorage {
public:
    virtual ~AM_IPreferencesStorage() = default;
    virtual void setPreference(std::string_view section, std::string_view key,
                               std::string_view value, uint32_t id, AM_PreferenceType type) = 0;
    // Null when there is no such preference.
    virtual const char* getPreference(std::string_view section, std::string_view key,
                                      uint32_t id) = 0;
    virtual void setAuthor(std::string_view author) = 0;
};

// One line of the preference file; every text has at most 31 characters.
struct AM_StoredPreference {
    std::string section;
    std::string key;
    std::string value;
    uint32_t id = 0;
};

// The file "com.<maker>.<edition>.Preferences.txt" in the folder "Support". One lock serves all
// instances and editors of the process. Any thread but the audio thread.
namespace AM_Preferences {

// Reads the edition's file, or the one that older versions wrote.
void loadPreferences(const ProcessDescription& description, AM_IPreferencesStorage& storage);
// Whole or not at all.
bool storePreferences(const std::vector<const AM_StoredPreference*>& entries,
                      const ProcessDescription& description, std::string_view author);

// One preference, as "section:key:value".
void applyPreferenceRecord(std::string_view record, uint32_t id, AM_IPreferencesStorage& storage);
// The lines of a preference file.
void setPreferencesFromText(std::string_view text, AM_IPreferencesStorage& storage);

// True on a thread that is reading a file; what arrives there then isn't stored again.
bool isLoading();

}  // namespace AM_Preferences
