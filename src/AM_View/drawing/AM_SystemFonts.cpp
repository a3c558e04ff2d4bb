// Fontconfig tells which fonts there are, and in which order the user's language wants them.
#include "AM_View/drawing/AM_SystemFonts.h"

#include "Platform/AM_Platform.h"

#include <algorithm>
#include <fontconfig/fontconfig.h>
#include <span>

namespace {

// Loaded when the first character is looked for, since most users never need it.
struct Fontconfig {
    // The member gives the function its type, and nothing checks that the name belongs to it. One
    // missing function is enough to make listFonts give up.
    template <typename Function>
    void load(Function*& function, const char* name) {
        function =
            reinterpret_cast<Function*>(AM_Platform::installedFunction("libfontconfig.so.1", name));
        isComplete = isComplete && function;
    }

    Fontconfig() {
        load(loadConfig, "FcInitLoadConfigAndFonts");
        load(destroyConfig, "FcConfigDestroy");
        load(parseName, "FcNameParse");
        load(substitute, "FcConfigSubstitute");
        load(substituteDefaults, "FcDefaultSubstitute");
        load(destroyPattern, "FcPatternDestroy");
        load(getString, "FcPatternGetString");
        load(getInteger, "FcPatternGetInteger");
        load(getCharacters, "FcPatternGetCharSet");
        load(hasCharacter, "FcCharSetHasChar");
        load(list, "FcFontList");
        load(sort, "FcFontSetSort");
        load(destroySet, "FcFontSetDestroy");
    }

    // Has to be true before the constructor's body runs, as load can only turn it off.
    bool isComplete = true;
    decltype(&FcInitLoadConfigAndFonts) loadConfig;
    decltype(&FcConfigDestroy) destroyConfig;
    decltype(&FcNameParse) parseName;
    decltype(&FcConfigSubstitute) substitute;
    decltype(&FcDefaultSubstitute) substituteDefaults;
    decltype(&FcPatternDestroy) destroyPattern;
    decltype(&FcPatternGetString) getString;
    decltype(&FcPatternGetInteger) getInteger;
    decltype(&FcPatternGetCharSet) getCharacters;
    decltype(&FcCharSetHasChar) hasCharacter;
    decltype(&FcFontList) list;
    decltype(&FcFontSetSort) sort;
    decltype(&FcFontSetDestroy) destroySet;
};

const Fontconfig& fontconfig() {
    // Built on the first call. The language lets other threads wait for that, which matters as
    // listFonts runs on one.
    static const Fontconfig library;
    return library;
}

using FontSet = std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)>;
using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

Pattern parsePattern(const char* name) {
    return {fontconfig().parseName(reinterpret_cast<const FcChar8*>(name)),
            fontconfig().destroyPattern};
}

}  // namespace

struct AM_SystemFonts::List {
    struct Font {
        std::string file;
        int face;
        const FcCharSet* characters;  // the set's
    };

    // Has to live as long as the fonts below, since find still asks their character sets after
    // listFonts has ended.
    FontSet set;
    std::vector<Font> fonts;
};

// On a thread. The configuration is our own, since the host may be changing its one.
std::shared_ptr<const AM_SystemFonts::List> AM_SystemFonts::listFonts() {
    const Fontconfig& library = fontconfig();
    if (!library.isComplete)
        return nullptr;
    const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config(library.loadConfig(),
                                                                       library.destroyConfig);
    if (!config)
        return nullptr;
    // Bitmap, variable and colour fonts are left out, as AM_Typeface draws plain outlines.
    const Pattern outlines = parsePattern(":scalable=true:variable=false:color=false");
    const FontSet installed(library.list(config.get(), outlines.get(), nullptr),
                            library.destroySet);
    const Pattern wanted = parsePattern("sans-serif");
    // The user's rules come first, then the defaults fill in what is still unset, such as the
    // language. Both must be done before sorting, which goes by this pattern.
    library.substitute(config.get(), wanted.get(), FcMatchPattern);
    library.substituteDefaults(wanted.get());

    FcFontSet* sets[] = {installed.get()};
    FcResult result = FcResultNoMatch;
    constexpr FcBool isTrimmed = FcTrue;  // without fonts that add no character
    auto list = std::make_shared<List>(
        FontSet(library.sort(config.get(), sets, 1, wanted.get(), isTrimmed, nullptr, &result),
                library.destroySet));
    // Without a set the result is null, which find takes as a system without fonts.
    if (!list->set)
        return nullptr;
    for (FcPattern* font :
         std::span(list->set->fonts, static_cast<std::size_t>(list->set->nfont))) {
        FcChar8* file = nullptr;
        FcCharSet* characters = nullptr;
        int face = 0;
        // A font that lacks one of the three is passed over; the others keep the order of
        // preference. The file name is copied, while the characters stay the pattern's own.
        if (library.getString(font, FC_FILE, 0, &file) == FcResultMatch &&
            library.getInteger(font, FC_INDEX, 0, &face) == FcResultMatch &&
            library.getCharacters(font, FC_CHARSET, 0, &characters) == FcResultMatch)
            list->fonts.push_back({reinterpret_cast<const char*>(file), face, characters});
    }
    return list;
}

// Goes through the fonts in order of preference and stops at the first that isn't ready, rather
// than give a lesser font that would have to be replaced later.
std::optional<AM_Typeface*> AM_SystemFonts::find(char32_t character) {
    if (!list_)
        list_.emplace(&AM_SystemFonts::listFonts);
    // There are two kinds of null: no pointer means that the list isn't there yet, a pointer to
    // null that there will be none.
    const std::shared_ptr<const List>* const list = list_->get(patience_);
    if (!list) {
        hasMissed_ = true;
        return std::nullopt;
    }
    if (!*list)
        return nullptr;
    for (std::size_t place = 0; place < (*list)->fonts.size(); ++place) {
        const List::Font& font = (*list)->fonts[place];
        // Asked before opening, so that only files which claim to have the character are read.
        if (!fontconfig().hasCharacter(font.characters, character))
            continue;
        // Takes copies, so that opening the file doesn't depend on the list.
        const auto open = [file = font.file, face = font.face] {
            return AM_Typeface::openInstalled(file, face);
        };
        // A face is opened once and kept by its place in the list. One that couldn't be opened
        // stays as null and is passed over from then on.
        const auto* const typeface =
            typefaces_.try_emplace(place, open).first->second.get(patience_);
        if (!typeface) {
            hasMissed_ = true;
            return std::nullopt;
        }
        // The face itself has the last word: if it has no glyph after all, the next font is tried.
        if (*typeface && (*typeface)->findGlyph(character) != 0)
            return typeface->get();
    }
    return nullptr;
}

// Looks without waiting whether everything that was begun has arrived, and only then counts up by
// one, so that several late faces make one change. A caller that sees a new number can ask find
// again. That may miss once more, as when the list is there but a face must now be opened, and
// then the number changes again later.
int AM_SystemFonts::getRevision() {
    AM_Patience none = AM_Patience::zero();
    if (hasMissed_ && list_->get(none) && std::ranges::all_of(typefaces_, [&](auto& typeface) {
            return typeface.second.get(none) != nullptr;
        })) {
        hasMissed_ = false;
        ++revision_;
    }
    return revision_;
}
