// Turns a clipboard item into real files for the time of a paste or a drop.
#pragma once

#include "AM_View/transfer/AM_ClipboardItem.h"

namespace AM_Clipboard {

// A fresh temporary folder that only this user can enter. It goes, with all in it, with the object.
class PromiseFolder {
public:
    PromiseFolder();
    ~PromiseFolder();
    PromiseFolder(PromiseFolder&& other) noexcept;
    PromiseFolder& operator=(PromiseFolder&& other) noexcept;

    // Empty when it couldn't be made.
    const Path& path() const { return path_; }

private:
    Path path_;
};

// Keep it as long as the files are used: it deletes what it had written, and nothing else. The item
// must live until materialize() was called.
class Materialization {
public:
    Materialization(const Item& item, Type type, bool unpack)
        : item_(&item), type_(type), unpack_(unpack) {}

    // The item's file of that type, written now if it was promised. With `unpack`, of a packed
    // folder that exists as a file, the folder into which it was unpacked.
    std::optional<Path> materialize();

private:
    std::optional<Path> unpackArchive(const Path& archive);

    const Item* item_;
    Type type_;
    bool unpack_;
    std::optional<PromiseFolder> folder_;
    std::optional<Path> result_;
};

}  // namespace AM_Clipboard
