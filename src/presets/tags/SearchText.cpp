// From a search's words to tokens, and from tokens to LIKE conditions.
#include "presets/tags/SearchText.h"

#include "AM_STD/AM_Characters.h"
#include "soundsets/nks/AM_Tags_Vocabulary.h"

#include <algorithm>
#include <cstdlib>
#include <fmt/ranges.h>
#include <memory>
#include <span>
#include <utf8proc.h>
#include <utility>
#include <vector>

namespace AM_Presets {

namespace {

// Tokens are terms (with their quotes), brackets, and keys, which end with ":" or "=".
class SearchTokenizer {
public:
    // No tokens for a text with unbalanced brackets, or with a key before a key or a bracket.
    std::vector<std::string> tokenize(std::string_view words) {
        if (!std::ranges::all_of(words, [this](char character) { return read(character); }))
            return {};
        endToken();
        if (isKeyPending_)
            tokens_.pop_back();
        return depth_ == 0 ? tokens_ : std::vector<std::string>();
    }

private:
    bool read(char character) {
        if (character == '"')
            return readQuote();
        if (!isInQuotes_ && character == ' ')
            return readBlank();
        if (!isInQuotes_ && (character == '(' || character == ')'))
            return readBracket(character);
        current_ += character;
        if (!isInQuotes_ && (character == ':' || character == '=')) {
            endToken();
            return !std::exchange(isKeyPending_, true);
        }
        isKeyPending_ = false;
        return true;
    }

    bool readQuote() {
        if (!isInQuotes_)
            endToken();
        current_ += '"';
        if (isInQuotes_)
            endToken();
        isInQuotes_ = !isInQuotes_;
        isKeyPending_ = false;
        return true;
    }

    bool readBlank() {
        endToken();
        if (std::exchange(isKeyPending_, false))
            tokens_.pop_back();
        return true;
    }

    bool readBracket(char bracket) {
        endToken();
        tokens_.emplace_back(1, bracket);
        depth_ += bracket == '(' ? 1 : -1;
        return !isKeyPending_ && depth_ >= 0;
    }

    void endToken() {
        if (!current_.empty())
            tokens_.push_back(std::exchange(current_, {}));
    }

    std::vector<std::string> tokens_;
    std::string current_;
    int depth_ = 0;
    bool isInQuotes_ = false;
    bool isKeyPending_ = false;  // the last token is a key, and its value hasn't begun
};

using SearchColumns = std::span<const std::string_view>;
constexpr std::string_view searchedColumns[] = {"name", "author", "desc", "use", "bank"};
constexpr SearchColumns allColumns = searchedColumns;

struct FieldKeyword {
    std::string_view keyword;
    SearchColumns columns;
};
constexpr FieldKeyword searchFieldKeywords[] = {
    {"*", allColumns},
    {"any", allColumns},
    {"all", allColumns},
    {"name", allColumns.subspan(0, 1)},
    {"author", allColumns.subspan(1, 1)},
    {"desc", allColumns.subspan(2, 1)},
    {"description", allColumns.subspan(2, 1)},
    {"use", allColumns.subspan(3, 1)},
    {"usage", allColumns.subspan(3, 1)},
    {"bank", allColumns.subspan(4, 1)},
};

// Safe between single quotes, with the backslash as the escape character of LIKE.
std::string escapeLikeText(std::string_view term) {
    if (term.starts_with('"'))
        term = term.substr(1, std::max<std::size_t>(term.size(), 2) - 2);
    std::string escaped;
    for (const char character : term) {
        if (character == '%' || character == '_' || character == '\\')
            escaped += '\\';
        if (character != '\0')
            escaped.append(character == '\'' ? 2 : 1, character);
    }
    return escaped;
}

// Empty when the text isn't UTF-8.
std::string normalForm(const std::string& text, decltype(&utf8proc_NFC) normalise) {
    const std::unique_ptr<utf8proc_uint8_t, void (*)(void*)> form(
        normalise(reinterpret_cast<const utf8proc_uint8_t*>(text.c_str())), std::free);
    return form ? reinterpret_cast<const char*>(form.get()) : "";
}

std::string replaced(std::string text, std::string_view part, std::string_view other) {
    const auto equal = [](char a, char b) { return AM_STD::toLower(a) == AM_STD::toLower(b); };
    for (auto from = text.begin();;) {
        const auto found = std::search(from, text.end(), part.begin(), part.end(), equal);
        if (found == text.end())
            return text;
        const auto place = found - text.begin();
        text.replace(found, found + std::ssize(part), other);
        from = text.begin() + place + std::ssize(other);
    }
}

// Files from macOS spell accents as two characters, others as one, and capitals spell out the
// German sharp S: all spellings are sought.
std::string normalizedLikeCondition(SearchColumns columns, const std::string& pattern) {
    constexpr std::string_view sharpS = "\u00df";
    std::vector<std::string> forms = {normalForm(pattern, utf8proc_NFC),
                                      normalForm(pattern, utf8proc_NFD)};
    if (forms[0] == forms[1])
        forms = {pattern};
    for (const std::string& form :
         {replaced(forms[0], "ss", sharpS), replaced(forms[0], sharpS, "ss")})
        if (form != forms[0])
            forms.push_back(form);
    std::vector<std::string> tests;
    for (const std::string_view column : columns)
        for (const std::string& form : forms)
            tests.push_back(fmt::format(R"(p.{} LIKE '{}' ESCAPE '\')", column, form));
    return fmt::format("({})", fmt::join(tests, " OR "));
}

std::string containsCondition(SearchColumns columns, std::string_view term) {
    return normalizedLikeCondition(columns, '%' + escapeLikeText(term) + '%');
}

std::string patternCondition(SearchColumns columns, std::string_view term) {
    std::string pattern = escapeLikeText(term);
    std::ranges::replace(pattern, '*', '%');
    std::ranges::replace(pattern, '?', '_');
    return normalizedLikeCondition(columns, pattern);
}

// A key that names no field is part of what is sought.
std::string keyCondition(const std::string& key, const std::string& value) {
    const auto condition = key.ends_with(':') ? containsCondition : patternCondition;
    const std::string_view keyword(key.data(), key.size() - 1);
    for (const FieldKeyword& field : searchFieldKeywords)
        if (namesMatch(field.keyword, keyword, AM_Tags::Match::ignoreCase))
            return condition(field.columns, value);
    return condition(allColumns, key + value);
}

// Takes operands, operators and balanced brackets in any order and keeps them well-formed.
class ConditionWriter {
public:
    void operand(std::string condition) {
        prefix(std::move(condition));
        expectsOperand_ = false;
    }

    // "NOT" or "("
    void prefix(std::string word) {
        infix("AND");
        parts_.push_back(std::move(word));
    }

    void infix(std::string word) {
        if (!std::exchange(expectsOperand_, true))
            parts_.push_back(std::move(word));
    }

    void closeBracket() {
        dropDanglingOperators();
        expectsOperand_ = parts_.back() == "(";
        if (expectsOperand_)
            parts_.pop_back();
        else
            parts_.emplace_back(")");
    }

    std::string finish() {
        dropDanglingOperators();
        return fmt::format("{}", fmt::join(parts_, " "));
    }

private:
    void dropDanglingOperators() {
        while (!parts_.empty() &&
               (parts_.back() == "AND" || parts_.back() == "OR" || parts_.back() == "NOT"))
            parts_.pop_back();
    }

    std::vector<std::string> parts_;
    bool expectsOperand_ = true;
};

}  // namespace

std::string buildTermCondition(std::string_view words) {
    const std::vector<std::string> tokens = SearchTokenizer().tokenize(words);
    ConditionWriter writer;
    for (std::size_t i = 0; i < tokens.size(); ++i) {
        const std::string& token = tokens[i];
        if (token == "AND" || token == "OR")
            writer.infix(token);
        else if (token == "NOT" || token == "(")
            writer.prefix(token);
        else if (token == ")")
            writer.closeBracket();
        else if (!token.ends_with(':') && !token.ends_with('='))
            writer.operand(containsCondition(allColumns, token));
        else if (i + 1 < tokens.size() && tokens[i + 1] != "(" && tokens[i + 1] != ")")
            writer.operand(keyCondition(token, tokens[++i]));
    }
    return writer.finish();
}

}  // namespace AM_Presets
