// A folder's place in the library's tree, as tables, favourites files and searches name it.
#pragma once

#include <compare>
#include <string>
#include <string_view>

namespace AM_Presets {

// "\User\Bass": the root "\", a root folder's name, and the folders below it. Never a path of the
// file system: RootFolders translates between the two.
class DbPath {
public:
    static constexpr char separator = '\\';

    // No place at all.
    DbPath() = default;
    // Reads both kinds of slash, and leaves out those that are doubled or at the end.
    explicit DbPath(std::string_view text);
    static DbPath root() { return DbPath("\\"); }

    const std::string& text() const { return text_; }
    std::string withForwardSlashes() const;

    bool empty() const { return text_.empty(); }
    bool isRoot() const { return text_.size() == 1; }
    // True for the folder itself and for everything below it.
    bool isWithin(const DbPath& folder) const;

    DbPath join(std::string_view name) const;
    // Empty for the root.
    DbPath parent() const;
    std::string_view last() const;
    // "Bass\Sub" for "\User\Bass\Sub" within "\User".
    std::string_view below(const DbPath& folder) const;
    // After a folder has got another path; false when this is not within it.
    bool followMove(const DbPath& from, const DbPath& to);

    auto operator<=>(const DbPath&) const = default;

private:
    std::string text_;
};

}  // namespace AM_Presets
