// Reading and writing the preference file.
#include "AudioModulesFrame/preferences/AM_Preferences.h"

#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "AudioModulesFrame/formats/AM_ScriptLine.h"
#include "AudioModulesFrame/preferences/SettingsFileLock.h"

#include <algorithm>
#include <mutex>

namespace {

constexpr const char* lineKeyword = "V_PROPERTY";
constexpr const char* fileName = "com.%s.%s.Preferences.txt";
constexpr const char* olderFileName = "com.%s.%s.UIprefs.txt";

std::mutex fileLock;

std::optional<std::filesystem::path> findFile(const ProcessDescription& description,
                                              std::string_view pattern) {
    auto path = findSettingsFolder(productNames(description));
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

void readFiles(const ProcessDescription& description, AM_IPreferencesStorage& storage) {
    if (!readFile(description, fileName, storage))
        readFile(description, olderFileName, storage);
}

AM_Platform::FileStamp stampOfFile(const ProcessDescription& description,
                                   std::string_view pattern) {
    const auto file = findFile(description, pattern);
    return file ? AM_Platform::stampOf(*file) : AM_Platform::FileStamp();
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

// New lines go first.
void merge(const std::vector<const AM_StoredPreference*>& changes,
           std::vector<AM_StoredPreference>& entries) {
    std::vector<AM_StoredPreference> merged;
    for (const AM_StoredPreference* const change : changes) {
        const auto known = std::ranges::find_if(
            entries, [&](const AM_StoredPreference& entry) { return entry.isSameAs(*change); });
        if (known == entries.end())
            merged.push_back(*change);
        else if (change->isChanged)
            known->value = change->value;
    }
    std::ranges::move(entries, std::back_inserter(merged));
    entries = std::move(merged);
}

std::string format(const AM_PreferenceContent& content) {
    std::string text = onOneLine(AM_STD::toText("%s name='Author' id='0' value='%s'", lineKeyword,
                                                content.author)) +
                       '\n';
    for (const AM_StoredPreference& entry : content.entries)
        text +=
            onOneLine(AM_STD::toText("%s name='Preference' id='%d' value='%s:%s:%s'", lineKeyword,
                                     entry.id, entry.section, entry.key, entry.value)) +
            '\n';
    return text;
}

}  // namespace

void AM_Preferences::loadPreferences(const ProcessDescription& description,
                                     AM_IPreferencesStorage& storage) {
    const std::lock_guard guard(fileLock);
    readFiles(description, storage);
}

bool AM_Preferences::followPreferences(const ProcessDescription& description,
                                       AM_IPreferencesStorage& storage,
                                       AM_Platform::FileStamp& known) {
    const std::lock_guard guard(fileLock);
    AM_Platform::FileStamp stamp = stampOfFile(description, fileName);
    if (stamp == AM_Platform::FileStamp())  // missing
        stamp = stampOfFile(description, olderFileName);
    if (std::exchange(known, stamp) == stamp)
        return false;
    readFiles(description, storage);
    return true;
}

AM_PreferenceType AM_Preferences::typeOfSection(std::string_view section) {
    return section == audioPreferenceSection ? AM_PreferenceType::audio
                                             : AM_PreferenceType::ordinary;
}

// "section:key:value". Only the value may hold further colons; a backslash keeps one of the others
// from separating, and stays in the text.
void AM_Preferences::applyPreferenceRecord(std::string_view record, uint32_t id,
                                           AM_IPreferencesStorage& storage) {
    const auto findSeparator = [record](size_t start) {
        size_t place = record.find(':', start);
        while (place != record.npos && place > 0 && record[place - 1] == '\\')
            place = record.find(':', place + 1);
        return place;
    };
    const size_t first = findSeparator(0);
    const size_t second = first == record.npos ? first : findSeparator(first + 1);
    if (second == record.npos) {
        AM_STD::trace("Detected strange number of strings for prefs property '%s'", record);
        return;
    }
    const std::string_view section = record.substr(0, first);
    const AM_PreferenceType type = typeOfSection(section);
    std::string_view value = record.substr(second + 1);
    if (type == AM_PreferenceType::audio && value == "None")  // as older editors wrote it
        value = "none";
    storage.setPreference(section, record.substr(first + 1, second - first - 1), value, id, type);
}

void AM_Preferences::setPreferencesFromText(std::string_view text,
                                            AM_IPreferencesStorage& storage) {
    AM_ScriptLine line;
    AM_STD::TextCursor cursor{text};
    char buffer[1024];
    while (AM_STD::getNextLine(cursor, buffer) != 0)
        readLine(buffer, line, storage);
}

void AM_PreferenceContent::setPreference(std::string_view section, std::string_view key,
                                         std::string_view value, uint32_t id, AM_PreferenceType) {
    entries.push_back({std::string(section), std::string(key), std::string(value), id});
}

bool AM_Preferences::storePreferences(const std::vector<const AM_StoredPreference*>& entries,
                                      const ProcessDescription& description,
                                      std::optional<std::string_view> author) {
    const std::lock_guard guard(fileLock);
    if (const auto file = findFile(description, fileName)) {
        const SettingsFileLock lock(*file);
        AM_PreferenceContent content;
        readFiles(description, content);
        merge(entries, content.entries);
        if (author)
            content.author = *author;
        const std::string text = format(content);
        std::error_code error;
        if (std::filesystem::exists(*file, error) &&
            AM_FileView::FileMap::open(*file).text() == text)
            return true;  // also where nothing may be written
        if (AM_Platform::writeFileSafely(*file, text))
            return true;
    }
    AM_STD::trace("Can't store UI Preferences");
    return false;
}
