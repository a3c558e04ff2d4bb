// Reading and writing the preference file.
#include "AudioModulesFrame/preferences/AM_Preferences.h"

#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "AudioModulesFrame/formats/AM_ScriptLine.h"
#include "Platform/AM_Platform.h"

#include <algorithm>
#include <mutex>

namespace {

constexpr const char* lineKeyword = "V_PROPERTY";
constexpr const char* fileName = "com.%s.%s.Preferences.txt";
constexpr const char* olderFileName = "com.%s.%s.UIprefs.txt";

std::mutex fileLock;
thread_local bool loadsFile = false;

struct LoadingScope {
    LoadingScope() { loadsFile = true; }
    ~LoadingScope() { loadsFile = false; }
};

std::optional<std::filesystem::path> findFile(const ProcessDescription& description,
                                              std::string_view pattern) {
    auto path = getDataFolderPath(FolderKind::support, FolderDomain::user, &description);
    if (path)
        *path /= AM_STD::toText(pattern, description.makerName, description.subProductName);
    return path;
}

bool readFile(const ProcessDescription& description, std::string_view pattern,
              AM_IPreferencesStorage& storage) {
    const auto file = findFile(description, pattern);
    std::error_code error;
    if (!file || !std::filesystem::exists(*file, error))
        return false;
    const AM_FileView::Buffer content = AM_FileView::FileMap::open(*file);
    if (content.size() == 0) {
        AM_STD::traceFormat("ERROR: Can't open preferences file '{}'", *file);
        return false;
    }
    AM_Preferences::setPreferencesFromText(content.text(), storage);
    return true;
}

// Lines are written with the value at their end, so the quotes within it belong to it.
std::string_view readValue(std::string_view line, const char* asWord) {
    constexpr std::string_view opening = "value='";
    const size_t start = line.find(opening);
    const size_t end = line.rfind('\'');
    if (start == line.npos || end < start + opening.size())
        return asWord;
    const std::string_view value =
        line.substr(start + opening.size(), end - start - opening.size());
    const bool isLast = value.find("='") == value.npos;
    return isLast ? value : asWord;
}

void readLine(std::string_view text, AM_ScriptLine& line, AM_IPreferencesStorage& storage) {
    int32_t position = 0;
    line.reset();
    line.tokenize(position, text);
    if (std::string_view(line.word(0)) != lineKeyword) {
        AM_STD::trace("setPreferencesFromText error: expecting \"V_PROPERTY\" got \"%s\"",
                      line.word(0));
        return;
    }
    line.getAttribute(ScriptAttribute::viewPropertyId);
    const uint32_t id = static_cast<uint32_t>(line.integers()[0]);
    const char* const name = line.getAttribute(ScriptAttribute::viewPropertyName);
    const char* const word = line.getAttribute(ScriptAttribute::viewPropertyValue);
    if (!name || !word)
        return;
    const std::string_view value = readValue(text, word);
    if (std::string_view(name) == "Preference")
        AM_Preferences::applyPreferenceRecord(value, id, storage);
    else if (std::string_view(name) == "Author" && !value.empty())
        storage.setAuthor(value);
}

// A line end within a text would begin a line of its own.
std::string onOneLine(std::string text) {
    std::replace_if(
        text.begin(), text.end(), [](char character) { return character >= 0 && character < ' '; },
        ' ');
    return text;
}

}  // namespace

void AM_Preferences::loadPreferences(const ProcessDescription& description,
                                     AM_IPreferencesStorage& storage) {
    const std::lock_guard guard(fileLock);
    const LoadingScope scope;
    if (!readFile(description, fileName, storage))
        readFile(description, olderFileName, storage);
}

// "section:key:value". A backslash keeps a colon from separating, and stays in the text.
void AM_Preferences::applyPreferenceRecord(std::string_view record, uint32_t id,
                                           AM_IPreferencesStorage& storage) {
    std::vector<std::string_view> parts;
    size_t start = 0;
    for (size_t i = 0; i <= record.size(); ++i) {
        const bool isSeparator =
            i == record.size() || (record[i] == ':' && (i == 0 || record[i - 1] != '\\'));
        if (isSeparator) {
            parts.push_back(record.substr(start, i - start));
            start = i + 1;
        }
    }
    if (parts.size() != 3) {
        AM_STD::trace("Detected strange number of strings for prefs property '%s'", record);
        return;
    }
    const bool isAudio = parts[0] == audioPreferenceSection;
    storage.setPreference(parts[0], parts[1], parts[2], id,
                          isAudio ? AM_PreferenceType::audio : AM_PreferenceType::ordinary);
}

void AM_Preferences::setPreferencesFromText(std::string_view text,
                                            AM_IPreferencesStorage& storage) {
    AM_ScriptLine line;
    AM_STD::TextCursor cursor{text};
    char buffer[256];
    while (AM_STD::getNextLine(cursor, buffer) != 0)
        readLine(buffer, line, storage);
}

bool AM_Preferences::storePreferences(const std::vector<const AM_StoredPreference*>& entries,
                                      const ProcessDescription& description,
                                      std::string_view author) {
    std::string text =
        onOneLine(AM_STD::toText("%s name='Author' id='0' value='%s'", lineKeyword, author)) + '\n';
    for (const AM_StoredPreference* entry : entries)
        text +=
            onOneLine(AM_STD::toText("%s name='Preference' id='%d' value='%s:%s:%s'", lineKeyword,
                                     entry->id, entry->section, entry->key, entry->value)) +
            '\n';

    const std::lock_guard guard(fileLock);
    const auto file = findFile(description, fileName);
    std::error_code error;
    if (file && std::filesystem::exists(*file, error) &&
        AM_FileView::FileMap::open(*file).text() == text)
        return true;  // also where nothing may be written
    if (file && AM_Platform::writeFileSafely(*file, text))
        return true;
    AM_STD::trace("Can't store UI Preferences");
    return false;
}

bool AM_Preferences::isLoading() {
    return loadsFile;
}
