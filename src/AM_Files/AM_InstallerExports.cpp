/*
 * Gives installers C functions that turn their wide text into UTF-8 paths, leave the file work to
 * AM_FilesystemSupport and AM_Platform, and take a null pointer as empty text or log it as "NULL".
 */
#include "AM_Files/AM_InstallerExports.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "Platform/AM_Platform.h"

#include <string>

namespace {

std::filesystem::path toPath(const wchar_t* text) {
    return AM_STD::wideToUTF8(text ? std::wstring_view(text) : std::wstring_view());
}

}  // namespace

void Function1() {
    AM_STD::trace("HELLO WORLD!");
}

void Function2(const wchar_t* text) {
    // An installer written in C can't catch what a failed assertion would throw.
    AM_STD::trace("Log: %S", text ? std::wstring_view(text) : std::wstring_view(L"NULL"));
}

bool checkWritePermissions(const wchar_t* path) {
    std::error_code error;
    std::filesystem::path folder = std::filesystem::absolute(toPath(path), error);
    // The root has no relative part, so the climb ends there at the latest. With only /opt in
    // place, /opt/a/b is tested as /opt, the folder in which an installer would have to create the
    // rest.
    while (!std::filesystem::is_directory(folder, error) && folder.has_relative_path())
        folder = folder.parent_path();
    return AM_Platform::canWrite(folder);
}

const char* resolveShortcut(const wchar_t* path) {
    static std::string target;
    AM_STD::trace("Trying to resolve link called %S", path ? std::wstring_view(path) : L"");
    target = AM_FilesystemSupport::resolveLink(toPath(path)).target.value_or("").string();
    AM_STD::trace("What we found was: %s", target);
    AM_STD::trace("(equally): %s", target);
    return target.c_str();
}
