// The system's fonts, for characters that the editor's own faces lack.
#pragma once

#include "AM_View/drawing/AM_LateValue.h"
#include "AM_View/drawing/AM_Typeface.h"

#include <map>

// Fontconfig is loaded, and its folders are read, when the first character is looked for. Slow
// folders are left to a thread: the character is then found later. One thread at a time.
class AM_SystemFonts {
public:
    // The face that the system prefers for a character; null when it has none, and nothing while
    // that isn't known yet.
    std::optional<AM_Typeface*> find(char32_t character);
    // Changes when characters can be found that weren't known before.
    int getRevision();

private:
    struct List;

    static std::shared_ptr<const List> listFonts();

    std::optional<AM_LateValue<std::shared_ptr<const List>>> list_;
    std::map<std::size_t, AM_LateValue<std::unique_ptr<AM_Typeface>>> typefaces_;  // by their place
    AM_Patience patience_ = std::chrono::milliseconds(150);  // for all waits together
    bool hasMissed_ = false;
    int revision_ = 0;
};
