// Walks the descriptive block at the start of a preset text and hands its entries to a delegate.
#include "AM_STD/AM_Characters.h"
#include "AudioModulesFrame/formats/AM_Parser.h"
#include "AudioModulesFrame/formats/AM_PresetLines.h"

#include <limits>

namespace AM_Parser {

namespace {

using Text = std::string_view;

bool isAlphanumeric(char character) {
    return AM_STD::isDigit(character) || AM_STD::isLetter(character);
}

bool isLineEnd(char character) {
    return character == '\n' || character == '\r';
}

// Goes through the text once. mode_ says what the characters belong to: a colon ends a key and
// chooses the mode for its value, and a closing quote or the end of a number returns to Mode::key.
// token_ marks the current word, and the delegate gets views into the text, which must outlive the
// reader.
class MetaReader {
public:
    MetaReader(Text text, Delegate& delegate, MetaEncoding encoding)
        : text_(text), delegate_(delegate), encoding_(encoding) {}

    // True when the block was read to its end.
    bool run() {
        while (position_ < text_.size()) {
            // The end mark counts even inside quotes, but not in a line comment. A text that stops
            // without it also counts as read to its end.
            if (!isInComment_ && text_.substr(position_).starts_with("*/")) {
                if (encoding_ == MetaEncoding::unknown)
                    return false;  // the end of a block that never began
                break;
            }
            readCharacter(text_[position_]);
            ++position_;
        }
        delegate_.end();
        return true;
    }

private:
    enum class Mode { key, tagList, list, text, number };
    static constexpr std::size_t unset = Text::npos;

    // The span from the first to the last letter or digit; a slash splits it into two parts.
    struct Token {
        std::size_t first = unset;
        std::size_t end = 0;  // behind the last character
        std::size_t split = unset;

        bool exists() const { return first != unset; }
    };

    // A slash before the first letter puts the split ahead of the token's start; without the test,
    // end - first would wrap around.
    Text span(std::size_t first, std::size_t end) const {
        return first < end ? text_.substr(first, end - first) : Text();
    }
    // For "Bass/Sub" this gives "Bass", and subPart() gives "Sub". For "Bass/" the second part
    // exists but is empty.
    Text mainPart() const {
        return span(token_.first, token_.split == unset ? token_.end : token_.split);
    }
    std::optional<Text> subPart() const {
        if (token_.split == unset)
            return std::nullopt;
        return span(token_.split + 1, token_.end);
    }

    void readCharacter(char character) {
        if (isInComment_) {
            isInComment_ = character != '\n';
            return;
        }
        if (mode_ == Mode::number)
            return readNumber();
        if (character == ':' && mode_ == Mode::key)
            return finishKey();
        if (character == ':' && mode_ == Mode::tagList)
            return finishCategory();
        const bool isList = mode_ == Mode::tagList || mode_ == Mode::list;
        if (character == ',' && isList && token_.exists()) {
            handOverValue();
            // With own categories, "Bass:Sub,Lead" puts Sub under Bass and makes Lead a category
            // of its own; without this reset, Lead would go under Bass too.
            if (delegate_.eachTagOwnCategory())
                category_ = {};
            return;
        }
        // An escaped apostrophe can't close the text. The second of two backslashes is itself
        // escaped and starts no new escape, so a quote behind the pair can close.
        if (character == '\\' && mode_ == Mode::text && !followsEscape()) {
            escape_ = position_;
            return;
        }
        if (character == '\'' && isQuoteMark())
            return isQuoted_ ? closeQuotes() : openQuotes();
        if (character == '/' && mode_ != Mode::text)
            return readSlash();
        if (isAlphanumeric(character)) {
            if (!token_.exists())
                token_.first = position_;
            token_.end = position_ + 1;
        }
    }

    void readNumber() {
        while (position_ < text_.size() && (text_[position_] == ' ' || text_[position_] == '\n'))
            ++position_;
        constexpr std::uint64_t largest = std::numeric_limits<std::uint32_t>::max();
        std::uint64_t number = 0;
        // The limit is applied after each digit, so the 64-bit number can't overflow: 4294967296
        // is reported as 4294967295. Without any digits the delegate gets 0.
        for (; position_ < text_.size() && AM_STD::isDigit(text_[position_]); ++position_)
            number =
                std::min(number * 10 + static_cast<std::uint64_t>(text_[position_] - '0'), largest);
        delegate_.setFavourites(static_cast<std::uint32_t>(number));
        token_ = {};
        mode_ = Mode::key;
        // The character that ended the digits is passed over, unless it ends the block.
        if (text_.substr(std::min(position_, text_.size())).starts_with("*/"))
            --position_;
    }

    void finishKey() {
        if (!token_.exists())
            return;
        constexpr Text hiddenCategories = "CategoriesHidden";
        constexpr Text categories = "Categories";
        key_ = mainPart();
        // The delegate learns of the hidden groups before beginKey and then sees the usual key
        // "Categories", whose values are read as tags.
        if (key_ == hiddenCategories) {
            delegate_.setDisplaysGroups(false);
            key_ = key_.substr(0, categories.size());
        }
        delegate_.beginKey(key_);
        token_ = {};
        category_ = {};
        if (key_ == "Author" || key_ == "Description" || key_ == "Usage" || key_ == "Bank")
            mode_ = Mode::text;
        else if (key_ == categories)
            mode_ = Mode::tagList;
        else
            mode_ = key_ == "Favourites" ? Mode::number : Mode::list;
    }

    void finishCategory() {
        if (token_.exists() && mainPart() != category_) {
            category_ = mainPart();
            delegate_.setCategory(key_, category_, subPart());
        }
        token_ = {};
    }

    void handOverValue() {
        const Text value = mainPart();
        if (mode_ == Mode::tagList && category_.empty() && delegate_.eachTagOwnCategory()) {
            category_ = value;
            delegate_.setCategory(key_, category_, subPart());
        }
        delegate_.addValue(key_, category_, value, subPart(), encoding_);
        token_ = {};
    }

    bool followsEscape() const { return escape_ != unset && escape_ + 1 == position_; }

    // An apostrophe inside a line is an ordinary character.
    bool isQuoteMark() const {
        if (mode_ == Mode::key || followsEscape())
            return false;
        // In a line 'Don't stop', the first and last apostrophes are marks and the middle one is
        // text. An apostrophe that starts or ends a line within a text therefore has to be
        // escaped.
        const bool startsLine = position_ > 0 && isLineEnd(text_[position_ - 1]);
        const bool endsLine = position_ + 1 == text_.size() || isLineEnd(text_[position_ + 1]);
        return startsLine || endsLine;
    }

    void openQuotes() {
        isQuoted_ = true;
        if (mode_ == Mode::text)
            token_.first = position_ + 1;
    }

    void closeQuotes() {
        if (mode_ == Mode::text)
            token_.end = position_;
        // An empty quoted text still has a token, set by openQuotes, and is handed over as an
        // empty value; an empty list has none and is passed over.
        if (token_.exists())
            handOverValue();
        isQuoted_ = false;
        token_ = {};
        mode_ = Mode::key;
    }

    // The first slash may be a split or the start of a comment; a second one right behind it
    // decides and takes the split back, so "Bass//old" leaves "Bass". In "A/B/C" the later slash
    // stays in the second part, "B/C".
    void readSlash() {
        if (token_.split == unset) {
            token_.split = position_;
        } else if (token_.split + 1 == position_) {
            isInComment_ = true;
            token_.split = unset;
        }
    }

    Text text_;
    Delegate& delegate_;
    MetaEncoding encoding_;
    std::size_t position_ = 0;
    Mode mode_ = Mode::key;
    Text key_;
    Text category_;
    Token token_;
    bool isQuoted_ = false;
    bool isInComment_ = false;
    std::size_t escape_ = unset;
};

}  // namespace

bool parseMeta(Text text, Delegate& delegate) {
    constexpr std::size_t markerSize = 7;
    if (const Text own = AM_withoutLeadingComments(text, true); own.starts_with("/*@"))
        text = own;
    MetaEncoding encoding = MetaEncoding::unknown;
    // The case of one letter tells the encoding. The marker has to be removed afterwards, or its
    // letters would run into the first key's token.
    if (text.starts_with("/*@Meta"))
        encoding = MetaEncoding::utf8;
    else if (text.starts_with("/*@meta"))
        encoding = MetaEncoding::windows1252;
    else if (delegate.requiresHeader())
        return false;
    if (encoding != MetaEncoding::unknown)
        text.remove_prefix(markerSize);
    // A text without a marker can be refused late, at an end mark, when the delegate has already
    // received the entries before it.
    return MetaReader(text, delegate, encoding).run();
}

// The assignments copy the text, which is valid during the call only. If a key comes twice, the
// last value stays.
void MetaDelegate::addValue(Text key, Text, Text value, std::optional<Text>, MetaEncoding) {
    if (key == "Author")
        meta_.author = value;
    else if (key == "Usage")
        meta_.use = value;
    else if (key == "Description")
        meta_.desc = value;
    else if (key == "Bank")
        meta_.bank = value;
}

// The delegate requires a marker, so a text is refused before its first entry and then gives an
// empty record.
AM_Presets::PresetMeta readMeta(Text text) {
    AM_Presets::PresetMeta meta;
    MetaDelegate delegate(meta);
    parseMeta(text, delegate);
    return meta;
}

}  // namespace AM_Parser
