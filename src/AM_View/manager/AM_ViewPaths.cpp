#include "AM_View/manager/AM_ViewPaths.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_Trace.h"

std::optional<std::filesystem::path> AM_ViewPaths::getPath(AM_PathKind kind) const {
    const auto found = paths_.find(kind);
    if (found == paths_.end() || found->second.empty())
        return std::nullopt;
    return found->second;
}

void AM_ViewPaths::setDefaultPath(AM_PathKind kind, std::string_view fileName) {
    const std::optional<path> scripts = getPath(AM_PathKind::scripts);
    if (scripts && !getPath(kind))
        setPath(kind, *scripts / fileName);
}

void AM_ViewPaths::createFolder(const path& base, std::string_view name, AM_PathKind kind) {
    const path folder = base / name;
    std::error_code error;
    if (std::filesystem::create_directories(folder, error))
        AM_STD::trace("created %s folder at %s\n", name, folder);
    if (error)
        AM_STD::trace("ERROR: could not create %s folder at %s\n", name, folder);
    setPath(kind, error ? path() : folder);
}

AM_ViewPaths::File AM_ViewPaths::openFile(AM_PathKind kind, bool forWriting) const {
    const std::optional<path> file = getPath(kind);
    if (!file) {
        AM_STD::trace("ERROR(AM_ViewMan::openFile): path(%d) not defined.", kind);
        return {nullptr, std::fclose};
    }
    AM_STD::trace("(AM_ViewMan::openFile) path is '%s'.", *file);
    return {std::fopen(file->c_str(), forWriting ? "wb+" : "rb"), std::fclose};
}

void AM_ViewPaths::revealPath(const path& item) const {
    AM_FilesystemSupport::reveal(item);
}

std::string_view AM_ViewPaths::fileNameOfPath(std::string_view text) {
    return text.substr(text.find_last_of("/\\") + 1);
}
