// The MIDI assignments as text: one line for each page, then one for each record.
#include "AM_Files/AM_DataFolder.h"
#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/preferences/AM_MIDIAssign.h"
#include "AudioModulesFrame/preferences/SettingsFileLock.h"
#include "AudioModulesFrame/values/AM_IParameterProvider.h"

#include <algorithm>
#include <atomic>

namespace {

constexpr const char* header = "// Global MidiCC Map\n\n\n";
constexpr size_t maximumPageName = 23;
constexpr int32_t lastController = 127;

// All instances of the process read and write one after the other.
std::mutex assignFileLock;
std::atomic<uint32_t> writeCounter{0};

// The place of a name in its table; 0 when it isn't there.
template <typename Enum, size_t size>
Enum findName(const std::array<const char*, size>& names, std::string_view name) {
    const auto found = std::find(names.begin(), names.end(), name);
    return static_cast<Enum>(found == names.end() ? 0 : found - names.begin());
}

// -1 for a text that names no parameter, nothing for a parameter that this edition doesn't have.
std::optional<int32_t> findTarget(std::string_view text, const AM_IParameterProvider& provider) {
    const size_t colon = text.find(':');
    if (colon == text.npos)
        return -1;
    const ModuleInfo* const module =
        provider.findModuleIndex(std::string(text.substr(0, colon)).c_str());
    if (!module)
        return std::nullopt;
    std::string_view name = text.substr(colon + 1);
    name = name.substr(0, name.find(' '));
    const int numParameters = provider.getNumParameters();
    for (int index = 0; index < numParameters; ++index) {
        const ParamInfo* const info = provider.getParamInfo(AM_ParamIndex(index));
        if (info && info->moduleID == static_cast<int32_t>(module->moduleID) && info->hasName(name))
            return index;
    }
    return std::nullopt;
}

std::optional<MidiAssignPage> parsePageLine(std::string_view line) {
    MidiAssignPage page;
    const int found = AM_STD::SScanf(line, "Page%d:%s, %d, %d, %d, %d", &page.number, &page.name,
                                     &page.left, &page.right, &page.up, &page.down);
    if (found != 6) {
        AM_STD::trace("%d results", found);
        return std::nullopt;
    }
    page.name = AM_STD::cutAtCharacter(page.name, maximumPageName);
    return page;
}

std::string formatPageLine(const MidiAssignPage& page) {
    return AM_STD::toText("Page%d:%s, %d, %d, %d, %d", page.number, page.name, page.left,
                          page.right, page.up, page.down);
}

}  // namespace

std::optional<std::filesystem::path> getMidiAssignPath(const ProductNames& names) {
    auto path = findSettingsFolder(names);
    if (path)
        *path /= AM_STD::toText("com.%s.%s.midiassign.txt", names.maker, names.subProduct);
    return path;
}

uint32_t MidiAssignMap::getWriteCounter() {
    return writeCounter;
}

bool MidiAssignMap::readMidiAssignFile(const std::filesystem::path& file,
                                       const AM_IParameterProvider& provider) {
    const std::lock_guard guard(assignFileLock);
    knownFile_ = AM_Platform::stampOf(file);
    return read(file, provider);
}

bool MidiAssignMap::writeMidiAssignFile(const std::filesystem::path& file,
                                        const AM_IParameterProvider& provider) const {
    const std::lock_guard guard(assignFileLock);
    return write(file, provider);
}

bool MidiAssignMap::editFile(const std::optional<std::filesystem::path>& file,
                             const AM_IParameterProvider& provider,
                             const std::function<void()>& edit) {
    const std::lock_guard guard(assignFileLock);
    if (!file) {
        edit();
        hasUnwrittenEdits_ = true;
        return false;
    }
    const SettingsFileLock lock(*file);
    takeNews(*file, provider);
    edit();
    hasUnwrittenEdits_ = !write(*file, provider);
    knownFile_ = AM_Platform::stampOf(*file);
    return !hasUnwrittenEdits_;
}

bool MidiAssignMap::followFile(const std::filesystem::path& file,
                               const AM_IParameterProvider& provider) {
    const std::lock_guard guard(assignFileLock);
    const bool hasNews = takeNews(file, provider);
    writeCounter += hasNews;
    return hasNews;
}

// What couldn't be written yet joins what the file has.
bool MidiAssignMap::takeNews(const std::filesystem::path& file,
                             const AM_IParameterProvider& provider) {
    const AM_Platform::FileStamp stamp = AM_Platform::stampOf(file);
    if (std::exchange(knownFile_, stamp) == stamp)
        return false;
    const Content own = hasUnwrittenEdits_ ? getContent() : Content();
    if (!read(file, provider))
        return false;
    for (const MidiAssign& assign : own.assigns) {
        if (!findAssign(assign, 0))
            addAssign(assign);
    }
    return true;
}

bool MidiAssignMap::read(const std::filesystem::path& file, const AM_IParameterProvider& provider) {
    AM_STD::trace("READING midiAssignFile");
    std::error_code error;
    const AM_FileView::Buffer content = std::filesystem::exists(file, error)
                                            ? AM_FileView::FileMap::open(file)
                                            : AM_FileView::Buffer();
    if (content.size() == 0) {
        AM_STD::trace("No midiassign-file");
        return false;
    }
    parseText(content.text(), provider);
    return true;
}

bool MidiAssignMap::write(const std::filesystem::path& file,
                          const AM_IParameterProvider& provider) const {
    AM_STD::trace("WRITING midiAssignFile");
    const Content content = getContent();
    std::string text = header;
    for (const MidiAssignPage& page : content.pages)
        text += formatPageLine(page) + '\n';
    for (const MidiAssign& assign : content.assigns)
        text += formatAssignLine(assign, provider) + '\n';
    if (!AM_Platform::writeFileSafely(file, text)) {
        AM_STD::trace("Can't open midiAssignFile for writing");
        return false;
    }
    ++writeCounter;
    return true;
}

void MidiAssignMap::parseText(std::string_view text, const AM_IParameterProvider& provider) {
    Content parsed;
    size_t numDropped = 0;
    AM_STD::TextCursor cursor{text};
    char line[128];
    while (AM_STD::getNextLine(cursor, line) != 0) {
        if (line[0] == 'P') {
            const auto page = parsePageLine(line);
            if (page && parsed.pages.size() < maximumPages)
                parsed.pages.push_back(*page);
        } else if (const auto assign = parseAssignLine(line, provider)) {
            if (parsed.assigns.size() < maximumAssigns)
                parsed.assigns.push_back(*assign);
            else
                ++numDropped;
        }
    }
    if (numDropped != 0)
        AM_STD::trace(
            "error: MidiAssignMap::setNumberOfMIDIassigns, number of "
            "assigns is limited to 1024");

    const std::lock_guard guard(lock_);
    if (parsed.pages.empty())
        parsed.pages = std::move(content_.pages);
    content_ = std::move(parsed);
    ++revision_;
}

std::optional<MidiAssign> MidiAssignMap::parseAssignLine(std::string_view line,
                                                         const AM_IParameterProvider& provider) {
    constexpr int numFields = 7;
    int32_t channel = -1;
    int32_t controller = -1;
    int32_t page = 0;
    std::string target, mode, type, isPageBound;
    const int found = AM_STD::SScanf(line, "%d:%d=%s, %s, %d, %s, %s ", &channel, &controller,
                                     &target, &mode, &page, &type, &isPageBound);
    if (found < numFields || channel < 0 || controller < 0) {
        const std::string_view content = AM_STD::trim(line);
        if (!content.empty() && !content.starts_with("//"))
            AM_STD::trace("Error: was not able to parse line: '%s'", content);
        return std::nullopt;
    }
    const auto parameter = controller > lastController ? -1 : findTarget(target, provider);
    if (!parameter)
        return std::nullopt;

    MidiAssign assign;
    assign.channel = static_cast<uint8_t>(channel);
    assign.controller = static_cast<uint8_t>(controller);
    assign.parameter = *parameter;
    assign.mode = findName<MidiAssignMode>(midiAssignModeNames, mode);
    assign.page = static_cast<uint8_t>(page);
    assign.type = findName<MidiAssignType>(midiAssignTypeNames, type);
    assign.pageBound = isPageBound == "Yes";
    return assign;
}

std::string MidiAssignMap::formatAssignLine(const MidiAssign& assign,
                                            const AM_IParameterProvider& provider) {
    std::string target = "none";
    std::string comment = "no parameter";
    if (assign.parameter >= 0 && assign.parameter < provider.getNumParameters()) {
        const ParamInfo& info = *provider.getParamInfo(AM_ParamIndex(assign.parameter));
        if (const ModuleInfo* const module = provider.getModuleInfo(info.moduleID)) {
            target = AM_STD::toText("%s:%s", module->shortName, info.shortName);
            comment = AM_STD::toText("%s:%s", module->longName, info.longName);
        }
    }
    return AM_STD::toText("%d:%d=%s, %s, %d, %s, %s //%s", assign.channel, assign.controller,
                          target, midiAssignModeNames[static_cast<size_t>(assign.mode)],
                          assign.page, midiAssignTypeNames[static_cast<size_t>(assign.type)],
                          assign.pageBound ? "Yes" : "No", comment);
}
