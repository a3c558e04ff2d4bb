// What an archive says about itself in "config.json": read into its user data, or checked.
#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"

#include <algorithm>
#include <fmt/ranges.h>
#include <nlohmann/json.hpp>

namespace AM_FileArchive {

using nlohmann::json;

namespace {

// Goes to loadFile as the longest size it accepts. A file above 1048576 bytes gives no buffer
// there, so readConfig passes over it and findConfigFile reports it as not found.
constexpr std::uint64_t longestConfig = 1 << 20;

// Without what is nested deeper than any key that is known.
json parseConfig(std::string_view text) {
    // The root has depth 0, its values depth 1 and the texts in a list such as "sub_product" depth
    // 2. With 1 here, such lists would come out empty. A key with values nested more deeply than
    // that needs a higher number.
    constexpr int deepest = 2;
    // Throws on malformed text, so both callers catch json::exception. A root that is no object
    // parses well; its find() then returns end(), and every key counts as missing.
    return json::parse(text,
                       [](int depth, json::parse_event_t, json&) { return depth <= deepest; });
}

// The JSON type that a key must have, which also decides the type it is stored as. A new kind
// needs its own case in readValue, whose switch has no default.
enum class ValueKind { text, list, version, integer };

// One key that readConfig looks for; its name serves both as the JSON key and as the key in the
// user data.
struct KeyInfo {
    const char* name;
    ValueKind kind;
};
// What readConfig stores for a soundset. The check in findConfigFile doesn't use this table but
// names its keys itself, so a new key that should be checked has to be added there too.
constexpr KeyInfo soundsetKeys[] = {{"manufacturer", ValueKind::text},
                                    {"main_product", ValueKind::text},
                                    {"sub_product", ValueKind::list},
                                    {"min_product_version", ValueKind::version},
                                    {"title", ValueKind::text},
                                    {"author", ValueKind::text},
                                    {"copyright", ValueKind::text},
                                    {"description", ValueKind::text},
                                    {"revision", ValueKind::integer},
                                    {"factory_content", ValueKind::text},
                                    {"install_nks_content", ValueKind::text}};
constexpr KeyInfo localeKeys[] = {{"language", ValueKind::text}, {"revision", ValueKind::integer}};

// An empty array passes, so an empty "sub_product" is stored as an empty list and isn't an error.
bool isListOfTexts(const json& value) {
    return value.is_array() && std::all_of(value.begin(), value.end(),
                                           [](const json& element) { return element.is_string(); });
}

// "2.8" gives 0x20800. Nothing for more than three parts; throws what std::stoi throws.
std::optional<std::uint32_t> packVersion(const std::string& text) {
    // The loop also runs when start equals the size. So "" and the end of "2." each give an empty
    // part, for which std::stoi throws, instead of being passed over.
    std::vector<int> parts;
    for (std::size_t start = 0; start <= text.size();) {
        // Without a further dot, find() returns npos, which min() turns into the text's size. Then
        // end + 1 lies past the end and stops the loop; npos + 1 would wrap to 0 and start again.
        const std::size_t end = std::min(text.find('.', start), text.size());
        parts.push_back(std::stoi(text.substr(start, end - start)));
        start = end + 1;
    }
    if (parts.size() > 3)
        return std::nullopt;
    // Fills missing parts with zeros: "2.8" becomes 2, 8, 0.
    parts.resize(3);
    // The masks keep a part out of its neighbour's bits. For 2, 8, 0 this is 0x20000 | 0x800 | 0,
    // or 0x20800, so packed versions compare like numbers with the major part first.
    return static_cast<std::uint32_t>(parts[0] & 0xFFFF) << 16 |
           static_cast<std::uint32_t>(parts[1] & 0xFF) << 8 |
           static_cast<std::uint32_t>(parts[2] & 0xFF);
}

// Leaves the key unset unless the value is a text that packVersion can turn into a number.
void readVersion(Reader& reader, const char* name, const json& value) {
    if (!value.is_string()) {
        AM_STD::traceFormat("Error: key '{}' of config file '{}' is not of type string.", name,
                            reader.getPath());
        return;
    }
    const std::string text = value.get<std::string>();
    // A text such as "x" makes std::stoi throw, as does a number too big for an int. Caught here,
    // it costs this one key, and readConfig goes on with those after it.
    try {
        if (const auto version = packVersion(text))
            reader.setUserData(name, *version);
    } catch (const std::exception& error) {
        AM_STD::traceFormat("Error: config file of {} key '{}' value '{}' creates exception: '{}'.",
                            reader.getPath(), name, text, error.what());
    }
}

// Neither a missing key nor one of the wrong type is a failure for the caller. The key stays out
// of the user data, which is how getTitle knows to fall back on the file name.
void readValue(Reader& reader, const json& config, const KeyInfo& key) {
    const auto found = config.find(key.name);
    if (found == config.end()) {
        AM_STD::traceFormat("Warning: {} missed key '{}' in config file.", reader.getPath(),
                            key.name);
        return;
    }
    const json& value = *found;
    switch (key.kind) {
        case ValueKind::text:
            if (value.is_string())
                reader.setUserData(key.name, value.get<std::string>());
            else
                AM_STD::traceFormat("Error: config file of {} key '{}' is not of type string.",
                                    reader.getPath(), key.name);
            break;
        case ValueKind::list:
            // A single text counts as a list of one, so whoever reads the user data finds a list
            // in both cases.
            if (isListOfTexts(value))
                reader.setUserData(key.name, value.get<std::vector<std::string>>());
            else if (value.is_string())
                reader.setUserData(key.name, std::vector{value.get<std::string>()});
            else
                AM_STD::traceFormat("Warning: wrong type of key '{}' in config file of archive {}.",
                                    key.name, reader.getPath());
            break;
        case ValueKind::version:
            readVersion(reader, key.name, value);
            break;
        case ValueKind::integer:
            // True for signed and unsigned integers, but not for 3.0, which the parser holds as a
            // floating-point number.
            if (value.is_number_integer())
                reader.setUserData(key.name, static_cast<std::int32_t>(value.get<std::int64_t>()));
            else
                AM_STD::traceFormat("Error: config file of {} key '{}' is not of type integer.",
                                    reader.getPath(), key.name);
            break;
    }
}

// With the line, which the parser counts from a text's start. A comma too many is found behind it.
std::string describeMistake(std::string_view text, const json::exception& error) {
    // Only a parse_error knows its position; other JSON exceptions get the message without a line.
    const auto* mistake = dynamic_cast<const json::parse_error*>(&error);
    if (!mistake)
        return fmt::format("'{}' can't be read", configFileName);
    const auto line = std::ranges::count(text.substr(0, mistake->byte), '\n') + 1;
    return fmt::format("'{}' has a mistake in line {} or just above it", configFileName, line);
}

// Appends what it finds about one key after the other.
class ConfigCheck {
public:
    // Keeps references only, so the config and the report must both outlive the check.
    ConfigCheck(const json& config, VerifyReport& report) : config_(config), report_(report) {}

    // A key that isn't required may be missing, which gives a note. If it is there, it has to pass
    // the same tests as a required one.
    void checkText(const char* key, bool isRequired) {
        const json* value = find(key, isRequired);
        if (!value)
            return;
        if (!value->is_string())
            return error("config: key '{}' is not of type string.", key);
        const std::string text = value->get<std::string>();
        const std::string_view trimmed = AM_STD::trim(text);
        // Stricter than readValue, which stores the text with whatever surrounds it.
        if (trimmed != text)
            error("config: key '{}' has value '{}' which should be trimmed to '{}'.", key, text,
                  trimmed);
        else
            note("config: key '{}' has value '{}'.", key, text);
    }

    void checkList(const char* key) {
        const json* value = find(key, true);
        if (!value)
            return;
        // Accepts the same two forms as readValue. The temporary vector lives until note() has
        // formatted it; the values a and b come out as ['a', 'b'].
        if (isListOfTexts(*value))
            note("config: key '{}' has values: ['{}'].", key,
                 fmt::join(value->get<std::vector<std::string>>(), "', '"));
        else if (value->is_string())
            note("config: key '{}' has value '{}'.", key, value->get<std::string>());
        else
            error("config: wrong type of key '{}'.", key);
    }

    void checkVersion(const char* key) {
        const json* value = find(key, true);
        if (!value)
            return;
        if (!value->is_string())
            return error("config: key '{}' is not of type string.", key);
        const std::string text = value->get<std::string>();
        const bool hasDots = std::count(text.begin(), text.end(), '.') <= 2 &&
                             !text.starts_with('.') && !text.ends_with('.') &&
                             text.find("..") == text.npos;
        // Foreign characters are looked for first, so the message about the format is left for
        // texts of digits and dots. An empty text passes both this test and hasDots, which is why
        // the next branch asks for it by itself.
        if (text.find_first_not_of("0123456789.") != text.npos)
            error("config: key '{}' has invalid string value '{}'.", key, text);
        else if (text.empty() || !hasDots)
            error("config: key '{}' value '{}' has not the correct format of 'x', 'x.x' or 'x.x.x'",
                  key, text);
        else
            note("config: key '{}' has value '{}'.", key, text);
    }

    void checkInteger(const char* key) {
        const json* value = find(key, true);
        if (!value)
            return;
        if (value->is_number_integer())
            note("config: key '{}' has value '{}'.", key, value->get<std::int64_t>());
        else
            error("config: key '{}' is not of type integer.", key);
    }

private:
    // Returns a pointer into the config, or null when the key is missing. By then the error or
    // note has been added, so callers just return.
    const json* find(const char* key, bool isRequired) {
        const auto found = config_.find(key);
        if (found != config_.end())
            return &*found;
        if (isRequired)
            error("config: missing key '{}'.", key);
        else
            note("config: key '{}' not set.", key);
        return nullptr;
    }

    template <typename... Args>
    void error(fmt::format_string<Args...> pattern, Args&&... args) {
        report_.errors.push_back(fmt::format(pattern, std::forward<Args>(args)...));
    }
    template <typename... Args>
    void note(fmt::format_string<Args...> pattern, Args&&... args) {
        report_.notes.push_back(fmt::format(pattern, std::forward<Args>(args)...));
    }

    const json& config_;
    VerifyReport& report_;
};

}  // namespace

// Runs while a reader opens, and loads the file through that reader, which must already be able to
// find its entries.
void readConfig(Reader& reader) {
    const auto file = reader.loadFile(configFileName, longestConfig);
    // An archive without the file is nothing unusual: no trace line, and no configuration error is
    // set.
    if (!file)
        return;
    json config;
    try {
        config = parseConfig(file->text());
    } catch (const json::exception& error) {
        AM_STD::traceFormat("Error: config file malformed - {}", error.what());
        // Nothing has been stored yet, so a malformed file leaves the user data without any of the
        // keys.
        reader.configError_ = describeMistake(file->text(), error);
        return;
    }
    const auto type = config.find("type");
    std::span<const KeyInfo> keys = soundsetKeys;
    // Without a usable type the file is still read, with the keys of a soundset. The branches
    // below are reached only when the type is a text, so get<std::string>() can't throw there.
    if (type == config.end() || !type->is_string()) {
        AM_STD::traceFormat("Error: config file of '{}' hasn't required key '{}'.",
                            reader.getPath(), "type");
    } else if (*type == "tolvane-locale") {
        keys = localeKeys;
    } else if (*type != "tolvane-soundset") {
        // A type that is a text but neither of the two known ones stops the reading before any key
        // is stored.
        reader.configError_ = fmt::format("'{}' has the type '{}' in place of 'tolvane-soundset'",
                                          configFileName, type->get<std::string>());
        return;
    }
    for (const KeyInfo& key : keys)
        readValue(reader, config, key);
}

// Puts nothing into the user data. Past the parsing it doesn't stop at a mistake, so one run
// reports what is wrong with each key it looks at.
void findConfigFile(Reader& reader, VerifyReport& report) {
    const auto file = reader.loadFile(configFileName, longestConfig);
    // A reader may also return a buffer that is itself false, which counts as not found.
    if (!file || !*file) {
        report.errors.push_back(fmt::format("config: file '{}' not found", configFileName));
        return;
    }
    report.notes.push_back(fmt::format("'{}' found.", configFileName));
    json config;
    try {
        config = parseConfig(file->text());
    } catch (const json::exception& error) {
        report.errors.push_back(
            fmt::format("config: {}: '{}'", describeMistake(file->text(), error), error.what()));
        return;
    }
    ConfigCheck check(config, report);
    check.checkText("type", true);
    check.checkText("manufacturer", true);
    check.checkText("main_product", true);
    check.checkList("sub_product");
    check.checkVersion("min_product_version");
    check.checkText("title", true);
    check.checkText("author", false);
    check.checkText("copyright", false);
    check.checkText("description", false);
    check.checkInteger("revision");
}

bool hasConfigFile(const path& folder) {
    std::error_code error;
    // With the error code, a folder that can't be looked into gives false instead of an exception.
    return std::filesystem::exists(folder / configFileName, error);
}

std::string getTitle(const Reader& reader) {
    const std::string title = reader.getUserDataString("title");
    // Asks whether the key is set, not whether the text is empty, so an empty configured title is
    // returned as it is. The file name keeps its extension.
    return reader.hasUserData("title") ? title : reader.getPath().filename().string();
}

}  // namespace AM_FileArchive
