// Merges, checks and packs the files of each language.
#include "AM_View/dialogs/AM_LocaleSource.h"

#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AM_Platform.h"

#include <algorithm>
#include <map>
#include <nlohmann/json.hpp>
#include <set>

namespace AM_LocaleSource {

namespace {

namespace fs = std::filesystem;
using nlohmann::json;

constexpr int archiveRevision = 16797;
constexpr int jsonIndent = 4;
constexpr int filesPerCommit = 100;
constexpr std::string_view platformFiles[] = {"strings_win.json", "strings_mac.json",
                                              platformStringsFile};

struct Errors {
    template <typename... Args>
    void add(AM_STD::LogPattern<Args...> pattern, const Args&... args) {
        lines.push_back(AM_STD::formatLogText<Args...>(pattern, args...));
    }

    std::vector<std::string> lines;
};

// The first language; every other must have the same keys in the same files.
struct Reference {
    std::string language;
    std::map<fs::path, json> files;
};

bool isSkippedSourcePath(const fs::path& name) {
    return *name.begin() == "__MACOSX" || std::ranges::any_of(name, [](const fs::path& element) {
        return element.native().starts_with('.');
    });
}

bool isLanguageName(std::string_view name) {
    return name.size() == 2 || (name.size() == 5 && name[2] == '_');
}

class LanguagePacker {
public:
    LanguagePacker(const fs::path& source, const fs::path& localeFolder, Reference& reference,
                   Errors& errors)
        : source_(source),
          language_(source.filename()),
          destination_(localeFolder / (language_ + std::string(archiveExtension))),
          reference_(reference),
          errors_(errors) {}

    // The old archive stays in place until the new one is whole.
    void compileLocaleSource() {
        if (reference_.language.empty())
            reference_.language = language_;
        if (!listFiles())
            return;
        const fs::path draft =
            destination_.native() + "." + std::to_string(AM_Platform::nowNanoseconds());
        if (!writer_->create(draft))
            return errors_.add("Could not create file for writer '{}'.", destination_);

        addMergedStrings();
        for (const fs::path& name : files_)
            addFile(name);
        if (std::ranges::find(files_, AM_FileArchive::configFileName) == files_.end())
            fail("locale source '{}' has no '{}' file.", language_, AM_FileArchive::configFileName);

        const bool written = writer_->close();
        std::error_code error;
        if (written && isWhole_)
            fs::rename(draft, destination_, error);
        if (!written || error)
            errors_.add("Could not create file for writer '{}'.", destination_);
        fs::remove(draft, error);
    }

private:
    template <typename... Args>
    void fail(AM_STD::LogPattern<Args...> pattern, const Args&... args) {
        errors_.add<Args...>(pattern, args...);
        isWhole_ = false;
    }

    bool listFiles() {
        reader_ = AM_FileArchive::createReader(source_);
        if (!reader_)
            fail("Can't create reader for locale '{}'.", source_);
        else if (!reader_->open(source_))
            fail("Error while loading locale '{}'.", source_);
        if (!isWhole_)
            return false;
        for (const AM_FileArchive::Entry& entry : reader_->getEntries()) {
            if (entry.size > 0 && !isSkippedSourcePath(entry.name))
                files_.push_back(entry.name);
        }
        std::ranges::sort(files_);
        return true;
    }

    std::optional<std::string> load(const fs::path& name) {
        const auto file = reader_->loadFile(name);
        if (file && *file)
            return std::string(file->text());
        fail("Could not get file '{}' in archive '{}'.", name, destination_);
        return std::nullopt;
    }

    std::optional<json> loadObject(const fs::path& name, const json::parser_callback_t& callback,
                                   bool allowComments) {
        const auto text = load(name);
        if (!text)
            return std::nullopt;
        try {
            json value = json::parse(*text, callback, true, allowComments);
            if (value.is_object())
                return value;
            errors_.add("String file '{}' in archive '{}' should contain json object.", name,
                        destination_);
        } catch (const json::exception& error) {
            fail("File '{}' of locale '{}' can't be parsed: {}", name, language_, error.what());
        }
        return std::nullopt;
    }

    std::optional<json> loadStrings(const fs::path& name, std::set<std::string>& knownKeys) {
        const auto rejectDuplicateKey = [&](int, json::parse_event_t event, json& parsed) {
            if (event != json::parse_event_t::key || knownKeys.insert(parsed).second)
                return true;
            errors_.add("File '{}' has duplicate key '{}'.", name, parsed.get<std::string>());
            return false;
        };
        auto strings = loadObject(name, rejectDuplicateKey, true);
        if (strings && language_ == reference_.language)
            reference_.files[name] = *strings;
        else if (strings)
            checkAgainstReference(name, *strings);
        return strings;
    }

    void checkAgainstReference(const fs::path& name, const json& strings) {
        const auto reference = reference_.files.find(name);
        if (reference == reference_.files.end())
            return errors_.add("Locale '{}' file '{}' no longer exists in reference locale.",
                               language_, name);
        for (const auto& [key, text] : reference->second.items()) {
            if (!strings.contains(key))
                errors_.add("Locale '{}' file '{}' is missing key '{}'.", language_, name, key);
        }
        for (const auto& [key, text] : strings.items()) {
            if (!reference->second.contains(key))
                errors_.add("Locale '{}' file '{}' has key '{}'that is not in reference locale.",
                            language_, name, key);
        }
    }

    void addMergedStrings() {
        json merged = json::object();
        for (const fs::path& name : files_) {
            if (name.parent_path() != "strings")
                continue;
            if (const auto strings = loadStrings(name, commonKeys_))
                merged.merge_patch(*strings);
        }
        write(stringsFile, merged.dump(jsonIndent));
    }

    void addFile(const fs::path& name) {
        if (name.parent_path() == "strings" || name == stringsFile)
            return;
        if (name == AM_FileArchive::configFileName)
            addConfig(name);
        else if (std::ranges::find(platformFiles, name.native()) != std::end(platformFiles))
            addPlatformStrings(name);
        else if (const auto bytes = load(name))
            write(name, *bytes);
    }

    void addConfig(const fs::path& name) {
        auto config = loadObject(name, nullptr, false);
        if (!config) {
            isWhole_ = false;
            return;
        }
        (*config)["revision"] = archiveRevision;
        write(name, config->dump(jsonIndent));
    }

    void addPlatformStrings(const fs::path& name) {
        std::set<std::string> keys = commonKeys_;
        const auto strings = loadStrings(name, keys);
        if (!strings)
            return;
        const std::size_t count = keys.size() - commonKeys_.size();
        if (platformKeyCount_ == 0 || count == platformKeyCount_) {
            platformKeyCount_ = count;
            platformFile_ = name;
        } else {
            errors_.add("Number of keys in '{}' count {} and '{}' count {} differ.", platformFile_,
                        platformKeyCount_, name, count);
        }
        write(name, strings->dump(jsonIndent));
    }

    void write(const fs::path& name, std::string bytes) {
        if (!writer_->addView(name, AM_FileView::Buffer(std::move(bytes)), false) ||
            (++numWritten_ % filesPerCommit == 0 && !writer_->commit()))
            fail("Could not write file '{}' to archive '{}'.", name, destination_);
    }

    fs::path source_;
    std::string language_;
    fs::path destination_;
    Reference& reference_;
    Errors& errors_;

    std::unique_ptr<AM_FileArchive::Reader> reader_;
    std::unique_ptr<AM_FileArchive::Writer> writer_ =
        AM_FileArchive::createWriter(AM_FileArchive::Kind::locale);
    std::vector<fs::path> files_;
    std::set<std::string> commonKeys_;
    fs::path platformFile_;
    std::size_t platformKeyCount_ = 0;
    int numWritten_ = 0;
    bool isWhole_ = true;
};

}  // namespace

std::vector<std::string> compile(const fs::path& sourceFolder, const fs::path& localeFolder) {
    std::vector<fs::path> folders = AM_FilesystemSupport::list(sourceFolder, true, true);
    std::ranges::stable_partition(folders,
                                  [](const fs::path& folder) { return folder.filename() == "en"; });
    Errors errors;
    Reference reference;
    for (const fs::path& folder : folders) {
        const std::string name = folder.filename();
        std::error_code ignored;
        if (!fs::is_directory(folder, ignored) || name.starts_with('_'))
            continue;
        if (!isLanguageName(name)) {
            errors.add("Name of locale directory '{}' does not conform to locale name format.",
                       folder);
            continue;
        }
        LanguagePacker(folder, localeFolder, reference, errors).compileLocaleSource();
        if (reference.files.empty()) {
            errors.add("Reference Locale '{}' strings are empty.", reference.language);
            break;
        }
    }
    return errors.lines;
}

std::string joinErrors(const std::vector<std::string>& errors) {
    std::string joined;
    for (const std::string& line : errors)
        joined += "ERROR: " + line + "\n";
    return joined;
}

}  // namespace AM_LocaleSource
