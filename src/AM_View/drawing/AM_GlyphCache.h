// The faces and glyphs that the editors of a process have drawn, so that each is rendered once.
#pragma once

#include "AM_View/drawing/AM_SystemFonts.h"
#include "AM_View/drawing/AM_TextOrder.h"

#include <array>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string_view>
#include <unordered_map>

// Any thread; every operation locks. Texts are UTF-8. What a face lacks comes from the system's
// fonts; a box stands for a character that they lack too, or that they haven't shown yet.
class AM_GlyphCache {
public:
    struct Style {
        std::string_view file;  // empty for the default face
        AM_Typeface::Size size;
    };

    // The one cache; it goes with its last holder.
    static std::shared_ptr<AM_GlyphCache> acquire();
    static void setFontFolder(const std::filesystem::path& folder);
    // Another number: texts drawn before may look different now.
    static int getFontRevision();

    // In pixels; 0 when the face can't be loaded.
    float measure(const Style& style, std::string_view text);
    // Where a caret stands before each byte of the text, and behind the last. It stands on the
    // right of a character that is read from the right.
    std::vector<float> findCarets(const Style& style, std::string_view text);
    // The pen starts at (x, y) on the baseline; the colour is premultiplied.
    void draw(const Style& style, std::string_view text, int x, int y, AM_Pixel colour,
              const AM_PixelView& target, const AM_PixelRect& clip);

private:
    struct Glyph {
        AM_Typeface* typeface = nullptr;  // null for a box, and for what shows nothing
        unsigned index = 0;
        int advance = 0;
        bool isFinal = false;
        std::array<std::optional<AM_Typeface::Coverage>, AM_Typeface::quartersPerPixel> coverage{};
    };
    struct Face {
        std::unique_ptr<AM_Typeface> typeface;  // null for a file that couldn't be loaded
        std::map<AM_Typeface::Size, std::unordered_map<char32_t, Glyph>> sizes;
    };

    Face& findFace(std::string_view file);
    void identify(Glyph& glyph, char32_t character, const Face& face,
                  const AM_Typeface::Size& size);
    template <typename Visit>
    int64_t layOut(const Style& style, std::string_view text, Visit&& visit);

    std::mutex mutex_;
    AM_SystemFonts systemFonts_;  // before the faces, whose glyphs come from them
    std::map<std::string, Face, std::less<>> faces_;
    std::vector<AM_TextCharacter> line_;  // kept, so that painting takes no memory
    std::size_t bytesHeld_ = 0;
    int fontFolderRevision_ = 0;
};
