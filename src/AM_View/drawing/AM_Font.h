// A font file, named after it.
#pragma once

#include "AM_View/drawing/AM_GuiObject.h"

#include <filesystem>

// The file is read when a context first needs it; faces and glyphs are kept by the glyph cache.
class AM_Font : public AM_GuiObject {
public:
    explicit AM_Font(std::filesystem::path file) : file_(std::move(file)) {
        setName(file_.stem().string());
    }

    const std::filesystem::path& getPath() const { return file_; }

private:
    std::filesystem::path file_;
};
