// Formatted print into buffers and strings, the line reader, and the escaping of preset texts.
#include "AM_STD/AM_Text.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <cstring>

namespace AM_STD {

namespace {

class BufferSink final : public FormatSink {
public:
    BufferSink(char* target, std::size_t capacity) : target_(target), room_(capacity) {}
    void write(std::string_view piece) override {
        const std::size_t count = std::min(piece.size(), room_ - length_);
        std::copy_n(piece.begin(), count, target_ + length_);
        length_ += count;
    }
    std::size_t length() const { return length_; }

private:
    char* target_;
    std::size_t room_;
    std::size_t length_ = 0;
};

class StringSink final : public FormatSink {
public:
    void write(std::string_view piece) override { text.append(piece); }
    std::string text;
};

}  // namespace

std::size_t sprintv(char* target, std::size_t capacity, std::string_view format,
                    Arguments arguments) {
    if (!target || capacity == 0) {
        trace("AM_STD::sprintv target NULL");
        return 0;
    }
    if (!format.data()) {
        trace("AM_STD::sprintv format NULL");
        return 0;
    }
    BufferSink sink(target, capacity - 1);
    AM_STD::format(sink, FormatDialect::print, format, arguments);
    target[sink.length()] = '\0';
    return sink.length();
}

std::string printText(std::string_view format, Arguments arguments) {
    StringSink sink;
    AM_STD::format(sink, FormatDialect::print, format, arguments);
    return std::move(sink.text);
}

namespace {

// Where the line ends that the position lies in: at a line end, a zero or the end of the text.
std::size_t findLineEnd(std::string_view text, std::size_t position) {
    return std::min(text.find_first_of(std::string_view("\n\r\0", 3), position), text.size());
}

// The same, or at the line's comment. Looks no further, since a text may be all comments.
std::size_t findCommentOrLineEnd(std::string_view text, std::size_t position) {
    for (std::size_t at = position;; ++at) {
        at = std::min(text.find_first_of(std::string_view("\n\r\0/", 4), at), text.size());
        const std::string_view mark = text.substr(at, 2);
        if (!mark.starts_with('/') || mark == "//" || mark == "/*")
            return at;
    }
}

// Moves behind a block comment and counts its lines. An empty comment doesn't close itself: its
// text goes on to the next "*/".
void skipBlockComment(TextCursor& cursor) {
    const std::string_view text = cursor.text;
    const std::size_t close = text.find("*/", cursor.position + 3);
    const std::size_t end = close == text.npos ? text.size() : close + 2;
    const std::string_view comment = text.substr(cursor.position, end - cursor.position);
    cursor.line += static_cast<std::int32_t>(std::count(comment.begin(), comment.end(), '\n'));
    cursor.position = end;
}

}  // namespace

std::size_t getNextLine(TextCursor& cursor, char* buffer, std::size_t capacity) {
    const std::string_view text = cursor.text;
    std::size_t& position = cursor.position;
    if (cursor.stripComments)
        position = std::min(text.find_first_not_of(" \t", position), text.size());
    // A zero ends a text that came from a larger buffer.
    if (position >= text.size() || text[position] == '\0' || capacity == 0)
        return 0;

    const std::size_t end =
        cursor.stripComments ? findCommentOrLineEnd(text, position) : findLineEnd(text, position);
    const std::string_view line = text.substr(position, end - position);
    position = end;
    if (cursor.stripComments && text.substr(end).starts_with("/*"))
        skipBlockComment(cursor);
    else
        position = findLineEnd(text, end);
    const std::size_t length = std::min(line.size(), capacity - 1);
    std::memcpy(buffer, line.data(), length);
    buffer[length] = '\0';
    ++cursor.line;
    if (position < text.size() && (text[position] == '\n' || text[position] == '\r'))
        ++position;
    return length + 1;
}

namespace {

// The characters that preset texts escape, and the letters that stand for them.
constexpr std::string_view escapedCharacters = "\t\n\r\"'\\";
constexpr std::string_view escapeLetters = "tnr\"'\\";

// Never writes more than it has read; returns the new length.
std::size_t unescape(char* text, std::size_t length) {
    std::size_t written = 0;
    char lineEndBefore = 0;  // 'n' or 'r' when the last thing read was that escape
    for (std::size_t position = 0; position < length; ++position) {
        const char character = text[position];
        const char letter = character == '\\' && position + 1 < length ? text[position + 1] : '\0';
        const char lineEnd = letter == 'n' || letter == 'r' ? letter : '\0';
        const std::size_t escape = letter ? escapeLetters.find(letter) : escapeLetters.npos;
        if (escape == escapeLetters.npos) {
            text[written++] = character;
            lineEndBefore = 0;
            continue;
        }
        ++position;
        if (lineEnd && lineEndBefore && lineEnd != lineEndBefore) {
            lineEndBefore = 0;  // the second of a pair
            continue;
        }
        if (lineEnd) {
            text[written++] = '\r';
            text[written++] = '\n';
        } else {
            text[written++] = escapedCharacters[escape];
        }
        lineEndBefore = lineEnd;
    }
    return written;
}

}  // namespace

std::string escapeString(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    for (const char character : text) {
        const std::size_t escape = escapedCharacters.find(character);
        if (escape == escapedCharacters.npos) {
            result += character;
        } else {
            result += '\\';
            result += escapeLetters[escape];
        }
    }
    return result;
}

std::string unescapeString(std::string_view text) {
    std::string result(text);
    result.resize(unescape(result.data(), result.size()));
    return result;
}

char* unescapeInPlace(char* text) {
    text[unescape(text, std::strlen(text))] = '\0';
    return text;
}

}  // namespace AM_STD
