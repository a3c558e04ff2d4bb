// Cuts the body of a preset text into lines "name=value" and scripts.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Comments are skipped, and blanks count between single quotes only. The text ends at a zero or at
// the binary section. Scripts are left to the caller, who says how far they reach.
class PresetLines {
public:
    enum class Item { value, script, end };

    // The text must outlive the reader.
    explicit PresetLines(std::string_view text) : text_(text.substr(0, text.find('\0'))) {}

    Item next();

    // Of the latest value; neither is empty.
    std::string_view getName() const { return std::string_view(line_).substr(0, separator_); }
    std::string_view getValue() const { return std::string_view(line_).substr(separator_ + 1); }

    // What follows the "<?" of a script, and the line on which that is.
    std::string_view getScript() const { return text_.substr(position_); }
    int32_t getLine() const { return lineNumber_; }
    // Goes on behind the "?>" that ends a script of so many characters.
    void skipScript(size_t length);

private:
    static constexpr size_t maxLineLength = 251;

    bool readLine();  // true when it ended, false at a script
    void skipTo(std::string_view end);
    bool isAt(std::string_view token) const { return text_.substr(position_).starts_with(token); }
    bool isAtBinarySection() const;

    std::string_view text_;
    size_t position_ = 0;
    int32_t lineNumber_ = 1;
    bool hasEnded_ = false;

    std::string line_;
    size_t separator_ = std::string::npos;
    bool isQuoted_ = false;
    bool isLineComplete_ = false;
};

// A section begins: the values of a module.
inline bool AM_hasSections(std::string_view text) {
    return text.find("#cm=") != text.npos;
}

// A preset text names its product or, at the least, a module.
inline bool AM_isPresetText(std::string_view text) {
    return text.find("#AM=") != text.npos || AM_hasSections(text);
}

// The first line that says something; a comment that doesn't end is left. The preset's texts about
// itself are a comment too ("/*@Meta").
std::string_view AM_withoutLeadingComments(std::string_view text, bool keepsMeta = false);

// A file that people write by hand may only change the sound that is there. It then begins with a
// script, a command, or with what becomes of everything that it doesn't name.
inline bool AM_isPresetFile(std::string_view file) {
    const std::string_view text = AM_withoutLeadingComments(file);
    const bool isScript = text.starts_with("<?") && !text.starts_with("<?xml");
    return isScript || text.starts_with('!') || text.starts_with("#defaults") ||
           AM_isPresetText(file);
}
