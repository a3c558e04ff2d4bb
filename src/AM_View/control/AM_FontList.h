// The fonts of a folder.
#pragma once

#include "AM_View/drawing/AM_Font.h"

#include <vector>

// In the order of their paths.
class AM_FontList {
public:
    // One list serves all editors, and the folder is read again only after its last holder has
    // gone.
    static std::shared_ptr<const AM_FontList> of(const std::filesystem::path& folder);

    explicit AM_FontList(std::filesystem::path folder);

    const std::vector<std::unique_ptr<AM_Font>>& getFonts() const { return fonts_; }
    // An empty name gives the first; null when there is none.
    const AM_Font* find(std::string_view name) const;

private:
    void scan(const std::filesystem::path& folder, int depth);

    std::filesystem::path folder_;
    std::vector<std::unique_ptr<AM_Font>> fonts_;
};
