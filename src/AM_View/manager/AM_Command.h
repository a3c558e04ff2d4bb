// What buttons, stickers and menu entries of a skin can ask for.
#pragma once

#include <cstdint>
#include <span>

constexpr uint32_t makeCommandCode(const char (&text)[5]) {
    return uint32_t(text[0]) << 24 | uint32_t(text[1]) << 16 | uint32_t(text[2]) << 8 |
           uint32_t(text[3]);
}

// Skins store the number.
enum class AM_Command : uint32_t {
    none = 0,
    nextPreset = makeCommandCode("nepr"),
    previousPreset = makeCommandCode("pvpr"),
    undo = makeCommandCode("undo"),
    redo = makeCommandCode("redo"),
    transform = makeCommandCode("xfrm"),
    array = makeCommandCode("xarr"),
    alignTop = makeCommandCode("alnt"),
    alignLeft = makeCommandCode("alnl"),
    alignRight = makeCommandCode("alnr"),
    alignBottom = makeCommandCode("alnb"),
    goWebsite = makeCommandCode("_web"),
    openLink = makeCommandCode("_lnk"),
    openFolder = makeCommandCode("_dir"),
    clearMidiAssigns = makeCommandCode("rmaM"),
    messageBoxConfirm = makeCommandCode("mmCC"),
    messageBoxAbort = makeCommandCode("mmDC"),
    messageBoxDisagree = makeCommandCode("mmAC"),
    setUpMpe = makeCommandCode("smpe"),
    randomize = makeCommandCode("rndm"),
    toggleShowJunk = makeCommandCode("tgsj"),
    toggleShowEmptyFolders = makeCommandCode("tgef"),
    toggleTagInspector = makeCommandCode("tgti"),
    folderUp = makeCommandCode("folU"),
    clearFolder = makeCommandCode("cleF"),
    restorePreset = makeCommandCode("resP"),
    showDirectory = makeCommandCode("pbSD"),
    showSearch = makeCommandCode("pbSS"),
    submitPreset = makeCommandCode("_pst"),
    lockPane = makeCommandCode("lckP"),  // that of the button
};

struct AM_CommandName {
    AM_Command code;
    const char* name;
};

// The commands that the GUI editor offers, in the order of its menu.
std::span<const AM_CommandName> getCommandNames();
