// What the desktop does for its users: the trash, and showing an item in the file manager.
#include "Platform/AM_Platform.h"
#include "Platform/FileUri.h"
#include "Platform/HeldSignals.h"
#include "Platform/XdgFolders.h"

#include <cerrno>
#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <time.h>
#include <unistd.h>
#include <vector>

extern char** environ;

namespace AM_Platform {

namespace fs = std::filesystem;

namespace {

bool itemExists(const path& item) {
    struct stat status {};
    return ::lstat(item.c_str(), &status) == 0;
}

// The item's own path with its folder resolved; a link stays the link.
std::optional<path> absoluteItem(const path& item) {
    std::error_code error;
    path name = item.has_filename() ? item : item.parent_path();
    const path folder = fs::canonical(fs::absolute(name, error).parent_path(), error);
    if (error || !itemExists(folder / name.filename()))
        return std::nullopt;
    return folder / name.filename();
}

// A trash folder, and what the paths in its records are relative to ("" for absolute paths).
struct Trash {
    path folder;
    path base;
};

bool makePrivateFolders(const path& trash) {
    std::error_code error;
    fs::create_directories(trash.parent_path(), error);
    for (const path& folder : {trash, trash / "files", trash / "info"})
        if (::mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST)
            return false;
    return canWrite(trash / "files") && canWrite(trash / "info");
}

// The topmost folder of the volume that the item lies on.
path volumeTop(const path& item) {
    path top = item.parent_path();
    const auto volume = volumeOf(top);
    while (top.has_relative_path() && volumeOf(top.parent_path()) == volume)
        top = top.parent_path();
    return top;
}

// The trash of another volume: the shared one when the administrator made it safe to use, else the
// user's own.
std::optional<Trash> volumeTrash(const path& top) {
    const std::string user = std::to_string(::getuid());
    struct stat shared {};
    if (::lstat((top / ".Trash").c_str(), &shared) == 0 && S_ISDIR(shared.st_mode) &&
        (shared.st_mode & S_ISVTX) && makePrivateFolders(top / ".Trash" / user))
        return Trash{top / ".Trash" / user, top};
    const path own = top / (".Trash-" + user);
    struct stat status {};
    const bool isForeign = ::lstat(own.c_str(), &status) == 0 &&
                           (!S_ISDIR(status.st_mode) || status.st_uid != ::getuid());
    if (isForeign || !makePrivateFolders(own))
        return std::nullopt;
    return Trash{own, top};
}

// Never within a letter of UTF-8.
std::string cutName(const std::string& name, std::size_t length) {
    const auto isWithinLetter = [&] { return (name[length] & 0xC0) == 0x80; };
    while (length > 0 && length < name.size() && isWithinLetter())
        --length;
    return name.substr(0, length);
}

// Takes a free name in the trash by creating its record, which says where the item came from. Its
// own name may need all of the 255 bytes, and the record's has more behind it.
std::optional<std::string> createRecord(const Trash& trash, const path& item) {
    char date[32];
    const time_t now = ::time(nullptr);
    tm local{};
    ::localtime_r(&now, &local);
    ::strftime(date, sizeof(date), "%Y-%m-%dT%H:%M:%S", &local);
    const path shown = trash.base.empty() ? item : item.lexically_relative(trash.base);
    const std::string record =
        "[Trash Info]\nPath=" + FileUri::escape(shown) + "\nDeletionDate=" + date + "\n";

    constexpr std::size_t longestStem = 200, longestExtension = 40;
    for (int number = 1; number < 10000; ++number) {
        std::string name = cutName(item.stem(), longestStem);
        if (number > 1)
            name += "." + std::to_string(number);
        name += cutName(item.extension(), longestExtension);
        const path info = trash.folder / "info" / (name + ".trashinfo");
        const int descriptor = ::open(info.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (descriptor < 0 && errno == EEXIST)
            continue;
        if (descriptor < 0)
            return std::nullopt;
        const bool written = ::write(descriptor, record.data(), record.size()) ==
                             static_cast<ssize_t>(record.size());
        ::close(descriptor);
        if (written && !itemExists(trash.folder / "files" / name))
            return name;
        ::unlink(info.c_str());
        if (!written)
            return std::nullopt;
    }
    return std::nullopt;
}

bool moveByCopying(const path& source, const path& destination) {
    const HeldSignals held;
    std::error_code error;
    fs::copy(source, destination, fs::copy_options::recursive | fs::copy_options::copy_symlinks,
             error);
    if (error) {
        std::error_code ignored;
        fs::remove_all(destination, ignored);
        return false;
    }
    fs::remove_all(source, error);
    return !error;
}

bool moveIntoTrash(const Trash& trash, const path& item) {
    const auto name = createRecord(trash, item);
    if (!name)
        return false;
    const path destination = trash.folder / "files" / *name;
    if (::rename(item.c_str(), destination.c_str()) == 0)
        return true;
    if (errno == EXDEV && moveByCopying(item, destination))
        return true;
    if (!itemExists(destination))
        ::unlink((trash.folder / "info" / (*name + ".trashinfo")).c_str());
    return false;
}

// Runs a program without the host's descriptors and signal settings, and waits for it.
bool runProgram(const std::vector<std::string>& arguments) {
    std::vector<char*> list;
    for (const std::string& argument : arguments)
        list.push_back(const_cast<char*>(argument.c_str()));
    list.push_back(nullptr);

    posix_spawn_file_actions_t files;
    ::posix_spawn_file_actions_init(&files);
    for (int descriptor = 0; descriptor < 3; ++descriptor)
        ::posix_spawn_file_actions_addopen(&files, descriptor, "/dev/null", O_RDWR, 0);
    ::posix_spawn_file_actions_addclosefrom_np(&files, 3);
    posix_spawnattr_t attributes;
    ::posix_spawnattr_init(&attributes);
    sigset_t signals;
    ::sigemptyset(&signals);
    ::posix_spawnattr_setsigmask(&attributes, &signals);
    ::sigfillset(&signals);
    ::posix_spawnattr_setsigdefault(&attributes, &signals);
    ::posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    pid_t process = 0;
    const int result = ::posix_spawn(&process, list[0], &files, &attributes, list.data(), environ);
    ::posix_spawnattr_destroy(&attributes);
    ::posix_spawn_file_actions_destroy(&files);
    if (result != 0)
        return false;
    int status = 0;
    while (::waitpid(process, &status, 0) < 0)
        if (errno != EINTR)
            return errno == ECHILD;  // the host reaps every child itself
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

// In a session of its own, so that the program is neither waited for nor left to the host.
bool openOnDesktop(const std::string& item) {
    return runProgram({"/usr/bin/env", "setsid", "--fork", "xdg-open", item});
}

bool openDocument(const path& file, std::string_view extension) {
    std::error_code error;
    const path whole = fs::absolute(file, error);
    return whole.extension() == extension && fs::is_regular_file(whole, error) &&
           openOnDesktop(whole.string());
}

}  // namespace

bool trash(const path& item) {
    const auto source = absoluteItem(item);
    if (!source)
        return false;
    const Trash home{userDataFolder() / "Trash", {}};
    const bool hasHome = makePrivateFolders(home.folder);
    if (hasHome && volumeOf(home.folder) == volumeOf(source->parent_path()))
        return moveIntoTrash(home, *source);
    if (const auto other = volumeTrash(volumeTop(*source)))
        return moveIntoTrash(*other, *source);
    return hasHome && moveIntoTrash(home, *source);
}

bool reveal(const path& item) {
    const auto shown = absoluteItem(item);
    if (!shown)
        return false;
    // The file manager's own interface selects the item; without it, the folder opens.
    static constexpr char script[] =
        "command -v dbus-send >/dev/null || command -v xdg-open >/dev/null || exit 1\n"
        "(dbus-send --session --print-reply --reply-timeout=5000 --type=method_call"
        " --dest=org.freedesktop.FileManager1 /org/freedesktop/FileManager1"
        " org.freedesktop.FileManager1.ShowItems array:string:\"$1\" string:"
        " || xdg-open \"$2\") &\n";
    return runProgram({"/bin/sh", "-c", script, "reveal", FileUri::fromPath(*shown),
                       shown->parent_path().string()});
}

bool openLink(std::string_view address) {
    for (const std::string_view scheme : {"http://", "https://", "mailto:"}) {
        if (address.starts_with(scheme))
            return openOnDesktop(std::string(address));
    }
    return false;
}

bool openPdf(const path& file) {
    return openDocument(file, ".pdf");
}

bool openFolder(const path& folder) {
    std::error_code error;
    const path whole = fs::absolute(folder, error);
    return fs::is_directory(whole, error) && openOnDesktop(whole.string());
}

bool openTextFile(const path& file) {
    return openDocument(file, ".txt");
}

}  // namespace AM_Platform
