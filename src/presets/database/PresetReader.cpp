// Reads a preset's meta block, and looks its tags up.
#include "presets/database/PresetReader.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AudioModulesFrame/formats/AM_Parser.h"
#include "presets/basics/BrowserVocabulary.h"

#include <algorithm>
#include <fstream>

namespace AM_Presets {

namespace {

// Turns the block at the head of a preset file into the texts and tag ids of a PresetRecord. load
// fills head_ from one file and parse then runs the parser over it, so each parse needs its own
// load before it. The delegate remembers the key it is in: beginKey chooses between a text field
// and a tag group, setCategory narrows that group, and addValue stores by this choice. Names that
// lead to no usable tag are counted across files until traceDroppedTags reports them.
struct MetaTextKey {
    std::string_view key;
    std::string PresetRecord::*field;
    // Most keys have none. setText compares it only with text that isn't empty, so the default
    // matches nothing.
    std::string_view placeholder = {};  // stands for no text
    std::string_view placeholderNote = {};
};
// A key that isn't listed here is looked up as a tag group instead.
constexpr MetaTextKey metaTextKeys[] = {
    {"Author", &PresetRecord::author, noAuthorName, "[unknown] author name found."},
    {"Usage", &PresetRecord::use},
    {"Description", &PresetRecord::desc},
    {"Bank", &PresetRecord::bank, noBankName, "[no bank] bank name found."},
};

class PresetParseDelegate : public AM_Parser::Delegate {
public:
    // Keeps references only, so all three arguments must outlive the delegate; parse makes a new
    // one for each record.
    PresetParseDelegate(const AM_Tags::Vocabulary& vocabulary, PresetRecord& record,
                        std::map<std::string, int>& droppedTags)
        : vocabulary_(vocabulary), record_(record), droppedTags_(droppedTags) {}

    void setFavourites(std::uint32_t) override {
        throw std::runtime_error("favourties can't be defined in presets");
    }

    // Sets the state for the values that follow; at most one of textKey_ and categoryGroup_ is
    // set. "Author" finds a text field and no group is sought. A key that is neither is traced
    // once here, and addValue then passes over its values.
    void beginKey(Text key) override {
        const auto textKey = std::ranges::find(metaTextKeys, key, &MetaTextKey::key);
        textKey_ = textKey == std::end(metaTextKeys) ? nullptr : textKey;
        categoryGroup_ = textKey_ ? nullptr : vocabulary_.findTagGroup(key, std::nullopt);
        // The subcategory belongs to the previous key; left standing, it would make addTagValue
        // search the wrong group.
        subCategoryGroup_ = nullptr;
        if (!textKey_ && !categoryGroup_)
            AM_STD::traceFormat("error: tag-category {} not in definition file!", key);
    }

    // If the group has no such subcategory, the pointer becomes null and addTagValue searches the
    // key's own group.
    void setCategory(Text key, Text category, std::optional<Text>) override {
        if (categoryGroup_)
            subCategoryGroup_ = vocabulary_.findTagGroup(category, categoryGroup_->tagGroupID);
        else
            AM_STD::traceFormat("error: tag list has not tag-category with name {} requested by {}",
                                key, category);
    }

    void addValue(Text key, Text category, Text value, std::optional<Text>,
                  AM_Parser::MetaEncoding encoding) override {
        // Converted before unescaping, so that unescapeString gets UTF-8 whatever the block's
        // encoding. The cast relies on both types using the same numbers.
        const std::string text = AM_STD::unescapeString(
            AM_STD::convertToUTF8(value, static_cast<AM_STD::CodePage>(encoding)));
        if (textKey_)
            setText(text);
        else if (categoryGroup_)
            addTagValue(key, category, text);
    }

    bool end() override { return true; }
    bool eachTagOwnCategory() override { return false; }
    bool requiresHeader() override { return true; }
    void setDisplaysGroups(bool) override {}

private:
    void setText(const std::string& text) {
        // Without the test for empty text, an empty "Usage" would equal its missing placeholder
        // and trace an empty note.
        const bool isPlaceholder = !text.empty() && text == textKey_->placeholder;
        if (isPlaceholder)
            AM_STD::traceText(textKey_->placeholderNote);
        record_.*textKey_->field = isPlaceholder ? std::string() : text;
    }

    void addTagValue(Text key, Text category, Text name) {
        // Called only where a message or a count needs the name. Key "Tone" with name "Warm" gives
        // "Tone:Warm", and with category "Pad" it gives "Tone:Pad:Warm".
        const auto fullName = [&] {
            return fmt::format("{}:{}{}{}", key, category, category.empty() ? "" : ":", name);
        };
        const AM_Tags::Tag* tag =
            vocabulary_.findTag(subCategoryGroup_ ? subCategoryGroup_ : categoryGroup_, name);
        // Ids below firstDescriptionTag are marks, which a file can't give itself. A repeated tag
        // is left out because tagMap has no unique key and would take a second row.
        if (!tag || tag->tagID < firstDescriptionTag)
            ++droppedTags_[fullName()];
        else if (std::ranges::count(record_.tags, tag->tagID))
            AM_STD::traceFormat(
                "Tag '{}' found twice in meta data of '{}/{}'. Will merge tags in database.",
                fullName(), record_.dbPath.text(), record_.file.filename());
        else
            record_.tags.push_back(tag->tagID);
    }

    const AM_Tags::Vocabulary& vocabulary_;
    PresetRecord& record_;
    std::map<std::string, int>& droppedTags_;
    const MetaTextKey* textKey_ = nullptr;
    const AM_Tags::TagGroup* categoryGroup_ = nullptr;
    const AM_Tags::TagGroup* subCategoryGroup_ = nullptr;
};

void traceUnreadPreset(const std::filesystem::path& file, std::string_view reason) {
    AM_STD::traceFormat("ERROR: file not found during scan '{}' - {}", file, reason);
}

}  // namespace

// Reads 2048 bytes, then doubles head_ while an opened block lacks its end: 2048, 4096 and so on
// up to 1048576, ten reads at most. A file that doesn't begin with a block is done after the
// first.
bool PresetReader::load(const std::filesystem::path& file) {
    constexpr std::size_t usualHead = 2048;
    constexpr std::size_t longestHead = 1 << 20;

    std::ifstream stream;
    // read fetches large pieces straight into head_, so a stream buffer gains nothing. With
    // libstdc++ this works only before open.
    stream.rdbuf()->pubsetbuf(nullptr, 0);
    stream.open(file, std::ios::binary);
    head_.clear();
    do {
        const std::size_t known = head_.size();
        head_.resize(std::max(usualHead, 2 * known));
        stream.read(head_.data() + known, static_cast<std::streamsize>(head_.size() - known));
        // Cuts off the zeros that resize added beyond the bytes read. A file of 300 bytes leaves
        // 300 here, and its failed read ends the loop.
        head_.resize(known + static_cast<std::size_t>(stream.gcount()));
    } while (stream && head_.size() < longestHead && head_.starts_with("/*@") &&
             head_.find("*/") == head_.npos);

    // Reaching the end of the file sets the fail bit but not the bad bit, so short files count as
    // read.
    const bool wasRead = stream.is_open() && !stream.bad();
    if (!wasRead)
        traceUnreadPreset(file, "it can't be read");
    return wasRead;
}

void PresetReader::parse(PresetRecord& record) {
    // parsePresets has no handler of its own, so an error let through here would end the scan for
    // all remaining files.
    try {
        PresetParseDelegate delegate(vocabulary_, record, droppedTags_);
        AM_Parser::parseMeta(head_, delegate);
    } catch (const std::exception& error) {
        traceUnreadPreset(record.file, error.what());
    }
}

void PresetReader::traceDroppedTags() const {
    for (const auto& [tag, count] : droppedTags_)
        AM_STD::traceFormat("Dropping tag '{}' {} times.", tag, count);
}

}  // namespace AM_Presets
