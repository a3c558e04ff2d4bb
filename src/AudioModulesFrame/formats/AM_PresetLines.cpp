#include "AudioModulesFrame/formats/AM_PresetLines.h"

#include <algorithm>

std::string_view AM_withoutLeadingComments(std::string_view text, bool keepsMeta) {
    for (;;) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
        if (keepsMeta && (text.starts_with("/*@Meta") || text.starts_with("/*@meta")))
            return text;
        const std::string_view end = text.starts_with("//") ? "\n" : "*/";
        const size_t found =
            text.starts_with("//") || text.starts_with("/*") ? text.find(end, 2) : text.npos;
        if (found == text.npos)
            return text;
        text.remove_prefix(found + end.size());
    }
}

PresetLines::Item PresetLines::next() {
    while (!hasEnded_) {
        // A script in the middle of a line doesn't break it.
        if (isLineComplete_) {
            line_.clear();
            separator_ = std::string::npos;
            isQuoted_ = false;
        }
        isLineComplete_ = readLine();
        if (!isLineComplete_)
            return Item::script;
        if (separator_ != std::string::npos && separator_ != 0 && separator_ + 1 < line_.size())
            return Item::value;
    }
    return Item::end;
}

// Two dollar signs with no third one near them end a run of four, behind which binary data stand.
bool PresetLines::isAtBinarySection() const {
    const auto isDollar = [this](size_t position) {
        return position < text_.size() && text_[position] == '$';
    };
    return isDollar(position_ + 1) && !isDollar(position_ + 2) && !isDollar(position_ + 3);
}

bool PresetLines::readLine() {
    for (; position_ < text_.size(); ++position_) {
        const char character = text_[position_];
        if (character == '\n' || character == '\r') {
            lineNumber_ += character == '\n';
            ++position_;
            return true;
        }
        if (line_.size() == maxLineLength) {
            ++position_;
            return true;
        }
        if (character == '$' && isAtBinarySection())
            break;
        if (isAt("//")) {
            position_ = std::min(text_.find_first_of("\n\r", position_), text_.size()) - 1;
        } else if (isAt("/*")) {
            position_ += 2;
            skipTo("*/");
            --position_;
        } else if (isAt("<?")) {
            position_ += 2;
            return false;
        } else if (character == '=' && separator_ == std::string::npos) {
            separator_ = line_.size();
            line_ += character;
        } else if (character != '$' && (isQuoted_ || (character != ' ' && character != '\t'))) {
            if (character == '\'')
                isQuoted_ = !isQuoted_;
            line_ += character;
        }
    }
    hasEnded_ = true;
    return true;
}

void PresetLines::skipTo(std::string_view end) {
    const size_t found = text_.find(end, position_);
    const size_t stop = found == text_.npos ? text_.size() : found + end.size();
    const std::string_view skipped = text_.substr(position_, stop - position_);
    lineNumber_ += static_cast<int32_t>(std::ranges::count(skipped, '\n'));
    position_ = stop;
}

// The script may or may not count its own end.
void PresetLines::skipScript(size_t length) {
    length = std::min(length, text_.size() - position_);
    constexpr std::string_view end = "?>";
    const std::string_view script = text_.substr(position_, length - std::min(length, end.size()));
    lineNumber_ += static_cast<int32_t>(std::ranges::count(script, '\n'));
    position_ += script.size();
    skipTo(end);
}
