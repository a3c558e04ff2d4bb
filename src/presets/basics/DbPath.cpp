// Joining and parting the library's tree paths.
#include "presets/basics/DbPath.h"

#include <algorithm>

namespace AM_Presets {

DbPath::DbPath(std::string_view text) {
    if (text.empty())
        return;
    text_ = separator;
    for (const char character : text) {
        if (character != '/' && character != separator)
            text_ += character;
        else if (text_.back() != separator)
            text_ += separator;
    }
    if (!isRoot() && text_.back() == separator)
        text_.pop_back();
}

std::string DbPath::withForwardSlashes() const {
    std::string text = text_;
    std::ranges::replace(text, separator, '/');
    return text;
}

bool DbPath::isWithin(const DbPath& folder) const {
    const std::size_t length = folder.text_.size();
    return !folder.empty() && text_.starts_with(folder.text_) &&
           (folder.isRoot() || text_.size() == length || text_[length] == separator);
}

DbPath DbPath::join(std::string_view name) const {
    return DbPath(text_ + separator + std::string(name));
}

DbPath DbPath::parent() const {
    if (empty() || isRoot())
        return {};
    return DbPath(std::string_view(text_).substr(0, text_.rfind(separator) + 1));
}

std::string_view DbPath::last() const {
    return std::string_view(text_).substr(text_.rfind(separator) + 1);
}

std::string_view DbPath::below(const DbPath& folder) const {
    const std::size_t start = folder.isRoot() ? 1 : folder.text_.size() + 1;
    return std::string_view(text_).substr(std::min(start, text_.size()));
}

bool DbPath::followMove(const DbPath& from, const DbPath& to) {
    const bool hasMoved = isWithin(from);
    if (hasMoved)
        *this = to.join(below(from));
    return hasMoved;
}

}  // namespace AM_Presets
