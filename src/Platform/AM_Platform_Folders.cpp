// Where things lie: the library's own file, the user's folders, links and settings.
#include "Platform/AM_Platform.h"
#include "Platform/XdgFolders.h"

#include <cinttypes>
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <fstream>
#include <iterator>
#include <pwd.h>
#include <unistd.h>
#include <vector>

namespace AM_Platform {

namespace fs = std::filesystem;

path homeFolder() {
    if (auto home = environmentFolder("HOME"))
        return *home;
    std::vector<char> buffer(4096);
    passwd record{};
    passwd* found = nullptr;
    if (::getpwuid_r(::getuid(), &record, buffer.data(), buffer.size(), &found) == 0 && found &&
        found->pw_dir)
        return found->pw_dir;
    return "/";
}

namespace {

// A host in a sandbox has a folder of its own, which no installer fills: then the usual one counts.
std::vector<path> userConfigFolders() {
    return {userConfigFolder(), homeFolder() / ".config"};
}

std::vector<path> machineConfigFolders() {
    const char* value = std::getenv("XDG_CONFIG_DIRS");
    std::string_view list = value && *value ? value : "/etc/xdg";
    std::vector<path> folders;
    while (!list.empty()) {
        const std::string_view folder = list.substr(0, list.find(':'));
        if (folder.starts_with('/'))
            folders.emplace_back(folder);
        list.remove_prefix(std::min(folder.size() + 1, list.size()));
    }
    return folders;
}

// The folder that a line such as XDG_DESKTOP_DIR="$HOME/Desktop" names.
std::optional<path> configuredUserFolder(std::string_view name) {
    std::ifstream file(userConfigFolder() / "user-dirs.dirs");
    for (std::string line; std::getline(file, line);) {
        std::string_view text = line;
        text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
        if (!text.starts_with(name) || !text.substr(name.size()).starts_with("=\""))
            continue;
        text.remove_prefix(name.size() + 2);
        text = text.substr(0, text.find('"'));
        if (text.starts_with("$HOME"))
            return path(homeFolder().native() + std::string(text.substr(5)));
        if (text.starts_with('/'))
            return path(text);
    }
    return std::nullopt;
}

// The file that holds the given address, as the kernel sees it. Names the file although the host
// loaded it by a relative path and has changed its folder since.
std::optional<path> mappedFile(const void* address) {
    std::ifstream maps("/proc/self/maps");
    const auto wanted = reinterpret_cast<std::uintptr_t>(address);
    for (std::string line; std::getline(maps, line);) {
        std::uintptr_t first = 0;
        std::uintptr_t last = 0;
        const auto name = line.find('/');
        if (name != line.npos &&
            std::sscanf(line.c_str(), "%" SCNxPTR "-%" SCNxPTR, &first, &last) == 2 &&
            first <= wanted && wanted < last)
            return path(line.substr(name));
    }
    return std::nullopt;
}

constexpr char insideTheLibrary = 0;

bool isSettingKey(const path& key) {
    if (key.empty() || key.is_absolute() || !key.has_filename())
        return false;
    for (const path& part : key)
        if (part == "..")
            return false;
    return true;
}

}  // namespace

path libraryAsOpened() {
    // Asked once: dladdr waits for the loader, which may be unloading us and joining the caller.
    static const char* const name = [] {
        Dl_info info{};
        return ::dladdr(&insideTheLibrary, &info) != 0 && info.dli_fname ? info.dli_fname : "";
    }();
    return name;
}

std::optional<path> libraryFile() {
    const path opened = libraryAsOpened();
    const std::optional<path> file = opened.is_absolute() ? opened : mappedFile(&insideTheLibrary);
    if (!file)
        return std::nullopt;
    std::error_code error;
    path resolved = fs::canonical(*file, error);
    return error ? std::nullopt : std::optional(std::move(resolved));
}

std::optional<path> programFile() {
    return linkTarget("/proc/self/exe");
}

void* installedFunction(const path& library, const char* name) {
    void* const handle = ::dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
    return handle ? ::dlsym(handle, name) : nullptr;
}

std::optional<path> knownFolder(KnownFolder folder) {
    struct Names {
        std::string_view setting;
        const char* usual;
    };
    static constexpr Names names[] = {{"XDG_DESKTOP_DIR", "Desktop"},
                                      {"XDG_DOCUMENTS_DIR", "Documents"},
                                      {"XDG_PUBLICSHARE_DIR", "Public"},
                                      {"XDG_DOWNLOAD_DIR", "Downloads"}};
    const auto index = static_cast<std::size_t>(folder);
    if (index >= std::size(names))
        return std::nullopt;
    return configuredUserFolder(names[index].setting).value_or(homeFolder() / names[index].usual);
}

std::optional<path> linkTarget(const path& link) {
    std::error_code error;
    const path target = fs::read_symlink(link, error);
    if (error)
        return std::nullopt;
    const path absolute = fs::absolute(link.parent_path() / target, error);
    return error ? std::nullopt : std::optional(absolute.lexically_normal());
}

std::optional<std::string> readSetting(SettingScope scope, std::string_view key) {
    if (!isSettingKey(key))
        return std::nullopt;
    const std::vector<path> folders =
        scope == SettingScope::user ? userConfigFolders() : machineConfigFolders();
    for (const path& folder : folders) {
        std::ifstream file(folder / key, std::ios::binary);
        if (!file)
            continue;
        std::string value;
        try {
            value.assign(std::istreambuf_iterator<char>(file), {});
        } catch (const std::ios_base::failure&) {  // a folder, for instance
            continue;
        }
        std::erase(value, '\0');
        while (value.ends_with('\n') || value.ends_with('\r'))  // people edit these files
            value.pop_back();
        return value;
    }
    return std::nullopt;
}

bool writeSetting(SettingScope scope, std::string_view key, std::string_view value) {
    if (!isSettingKey(key))
        return false;
    path file = userConfigFolder() / key;
    if (scope == SettingScope::machine) {
        const std::vector<path> folders = machineConfigFolders();
        if (folders.empty())
            return false;
        file = folders.front() / key;
    }
    std::error_code error;
    fs::create_directories(file.parent_path(), error);
    return writeFileSafely(file, value);
}

}  // namespace AM_Platform
