// The functions that the library exports for installers, with C names.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Trace a greeting, and a text, to show that the library loads and logs.
void Function1();
void Function2(const wchar_t* text);

// True when the current user may write into the folder, or into its nearest existing parent.
bool checkWritePermissions(const wchar_t* path);

// The target of a link as UTF-8, empty when it has none. The text stays valid until the next call.
const char* resolveShortcut(const wchar_t* path);
}
#pragma GCC visibility pop
