// Reads the NKS map: one keyword a line, with its quoted arguments behind commas.
#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_TraceFormat.h"
#include "presets/tags/SplitTrimmed.h"
#include "presets/tags/TagDatabase.h"
#include "soundsets/nks/NKS_Categories.h"

#include <algorithm>

namespace AM_Tags {

namespace {

struct KindKeyword {
    std::string_view keyword;
    NKS_Kind kind;
};
constexpr KindKeyword kindKeywords[] = {{"Synth", NKS_Kind::instrument}, {"FX", NKS_Kind::effect}};

struct VersionKeyword {
    std::string_view keyword;
    NKS_Version version;
};
constexpr VersionKeyword versionKeywords[] = {{"NKSVersion=1.0", NKS_Version::v1_0},
                                              {"NKSVersion=1.5", NKS_Version::v1_5},
                                              {"NKSVersion=2.0", NKS_Version::v2_0}};

// A line's arguments end with a mode, or with a type and its sub-type.
enum class MapTarget { mode, type, typeWithOptionalSubType };

struct MapKeyword {
    std::string_view keyword;
    std::size_t arguments;
    MapTarget target;
    std::string_view insertion;
    std::string_view complaint;  // {0} is the line's number, {1} to {4} are its arguments
    std::optional<NKS_Kind> onlyFor = {};
    std::string_view counterpart = {};  // the keyword of the other kind
};

constexpr std::string_view wrongCategoryType =
    "ERROR({0}): '{3}':'{4}' is not a correct NKS type! (mapped from '{1}':'{2}')";
constexpr std::string_view wrongFeatureMode =
    "ERROR(line {0}): '{2}' is not a correct NKS mode! (mapped from feature:'{1}')";
constexpr std::string_view insertFeatureMode = "NKSFeatureApplicationModes VALUES(?,?)";

constexpr MapKeyword mapKeywords[] = {
    {"Category", 4, MapTarget::typeWithOptionalSubType, "NKSTypes VALUES(0,?,?,?,?)",
     wrongCategoryType},
    {"MonoCategory", 4, MapTarget::type, "NKSTypes VALUES(1,?,?,?,?)", wrongCategoryType},
    {"PolyCategory", 4, MapTarget::type, "NKSTypes VALUES(2,?,?,?,?)", wrongCategoryType},
    {"Application", 2, MapTarget::mode, insertFeatureMode, wrongFeatureMode, NKS_Kind::effect,
     "Feature"},
    {"Feature", 2, MapTarget::mode, insertFeatureMode, wrongFeatureMode, NKS_Kind::instrument,
     "Application"},
    {"Character", 2, MapTarget::mode, "NKSCharacterModes VALUES(?,?)",
     "ERROR(line {0}): '{2}' is not a correct NKS mode! (mapped from character:'{1}')"},
    {"CategoryMode", 3, MapTarget::mode, "NKSCategoryModes VALUES(?,?,?)",
     "ERROR(line {0}): '{3}' is not a correct NKS mode! (mapped from '{1}':'{2}')"},
    {"Type", 2, MapTarget::type, "NKSPreDefinedTypes VALUES(?,?)",
     "ERROR(line {0}):  '{1}':'{2}' is not a correct predefined NKS type!"},
    {"Mode", 1, MapTarget::mode, "NKSPreDefinedModes VALUES(?)",
     "ERROR(line {0}): '{1}' is not a correct predefinded NKS mode!"},
};

template <typename Entry, std::size_t size>
const Entry* findKeyword(const Entry (&table)[size], std::string_view keyword) {
    const Entry* entry = std::ranges::find(table, keyword, &Entry::keyword);
    return entry == std::end(table) ? nullptr : entry;
}

class NksMapReader {
public:
    explicit NksMapReader(const AM_Sqlite::Connection& connection) : connection_(connection) {}

    int read(std::string_view text) {
        for (const std::string& line : AM_Presets::splitTrimmed(text, "\n\r")) {
            ++lineNumber_;
            if (!line.empty() && line.front() != '/')
                readLine(AM_Presets::splitTrimmed(line, ","));
        }
        return errors_;
    }

private:
    using Fields = std::vector<std::string>;

    void readLine(Fields fields) {
        const std::string keyword = fields.front();
        fields.erase(fields.begin());
        if (const KindKeyword* kind = findKeyword(kindKeywords, keyword)) {
            AM_STD::traceFormat("NKSMapping: {}", keyword);
            kind_ = kind->kind;
            AM_Sqlite::Statement(connection_, "UPDATE tagGlobals SET NKSKind=?;").run(*kind_);
        } else if (const VersionKeyword* version = findKeyword(versionKeywords, keyword)) {
            AM_STD::traceFormat("NKSMapping: NKS Version {}",
                                keyword.substr(keyword.find('=') + 1));
            version_ = version->version;
            AM_Sqlite::Statement(connection_, "UPDATE tagGlobals SET NKSVersion=?;").run(*version_);
        } else if (const MapKeyword* mapping = findKeyword(mapKeywords, keyword)) {
            checkPrerequisitesOnce();
            if (fitsKind(*mapping) && unquote(*mapping, fields) && namesNksWord(*mapping, fields))
                store(*mapping, fields);
        } else {
            complain("ERROR(line {}): keyword {} not recognized.", keyword);
        }
    }

    // The pattern's first place takes the line's number. Always false.
    template <typename... Args>
    bool complain(std::string_view pattern, const Args&... args) {
        AM_STD::traceText(fmt::format(fmt::runtime(pattern), lineNumber_, args...));
        ++errors_;
        return false;
    }

    void checkPrerequisitesOnce() {
        if (std::exchange(arePrerequisitesChecked_, true))
            return;
        if (!kind_)
            complain("ERROR: NKSMap needs 'Synth' or 'FX' before map keywords.");
        if (!version_)
            complain(
                "ERROR: NKSMap needs 'NKSVersion=1.0' or 'NKSVersion=1.5' before map keywords.");
    }

    NKS_Kind kind() const { return kind_.value_or(NKS_Kind::instrument); }

    bool fitsKind(const MapKeyword& mapping) {
        return mapping.onlyFor.value_or(kind()) == kind() ||
               complain("ERROR(line {}): used keyword {} in an effect! use '{}' instead.",
                        mapping.keyword, mapping.counterpart);
    }

    bool unquote(const MapKeyword& mapping, Fields& fields) {
        const std::string emptyArgument = "''";
        if (mapping.target == MapTarget::typeWithOptionalSubType &&
            fields.size() + 1 == mapping.arguments)
            fields.push_back(emptyArgument);
        const auto lacksQuotes = [&](const auto& field) {
            return field.size() < emptyArgument.size();
        };
        if (fields.size() != mapping.arguments || std::ranges::any_of(fields, lacksQuotes))
            return complain("ERROR(line {}): keyword {} expects {} arguments.", mapping.keyword,
                            mapping.arguments);
        for (std::string& field : fields)
            field = field.substr(1, field.size() - emptyArgument.size());
        return true;
    }

    bool namesNksWord(const MapKeyword& mapping, Fields arguments) {
        const NKS_Version version = version_.value_or(NKS_Version::v1_0);
        const auto last = arguments.rbegin();
        if (mapping.target == MapTarget::mode
                ? isValidNKSMode(last[0], kind(), version)
                : isValidNKSSubType(last[1], last[0], kind(), version))
            return true;
        arguments.resize(4);
        return complain(mapping.complaint, arguments[0], arguments[1], arguments[2], arguments[3]);
    }

    void store(const MapKeyword& mapping, const Fields& arguments) {
        AM_Sqlite::Statement insert(connection_, fmt::format("INSERT INTO {};", mapping.insertion));
        insert.bindAll(arguments);
        insert.step();
    }

    const AM_Sqlite::Connection& connection_;
    std::optional<NKS_Kind> kind_;
    std::optional<NKS_Version> version_;
    bool arePrerequisitesChecked_ = false;
    int lineNumber_ = 0;
    int errors_ = 0;
};

}  // namespace

int readNksMap(const std::filesystem::path& file, const AM_Sqlite::Connection& tagDatabase) {
    const int errors = NksMapReader(tagDatabase).read(AM_FileView::FileMap::open(file).text());
    AM_STD::traceFormat("nksmap file '{}' parsed with {} errors.", file, errors);
    return errors;
}

}  // namespace AM_Tags
