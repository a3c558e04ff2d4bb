// The editor's folders and files.
#pragma once

#include <cstdio>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string_view>

enum class AM_PathKind : int {
    scripts = 3,
    images = 4,
    fonts = 5,
    mainSetup = 6,  // the edition's name and ".txt"
    editorSetup = 7,
    preferencesMenu = 8,
    inject = 9,
};

class AM_ViewPaths {
public:
    using path = std::filesystem::path;
    using File = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

    void setPath(AM_PathKind kind, const path& value) { paths_[kind] = value; }
    void clearPath(AM_PathKind kind) { setPath(kind, {}); }
    std::optional<path> getPath(AM_PathKind kind) const;
    // A file in the folder of scripts, unless the kind is set already.
    void setDefaultPath(AM_PathKind kind, std::string_view fileName);
    // Creates base/name where it is missing and makes it the path of that kind.
    void createFolder(const path& base, std::string_view name, AM_PathKind kind);
    File openFile(AM_PathKind kind, bool forWriting) const;
    // Shows it in the file manager.
    void revealPath(const path& item) const;
    // What follows the last slash or backslash.
    static std::string_view fileNameOfPath(std::string_view text);

private:
    std::map<AM_PathKind, path> paths_;
};
