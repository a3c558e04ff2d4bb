// An editor in edit mode, with the tools that ship.
#pragma once

#include "AM_View/manager/AM_ViewSkins.h"
#include "support/editor/ControlChecks.h"

#include <fstream>

struct WorkshopRig : EditorRig {
    // The controls stand on a pane "Page".
    explicit WorkshopRig(const std::string& controls = {})
        : EditorRig(shippedSkin, {.files = {{"Data/Scripts/Vantor-1.txt", Skin::page() + controls}},
                                  .guiEditor = true}) {}
    explicit WorkshopRig(Edition edition)
        : EditorRig(shippedSkin, {.edition = edition, .guiEditor = true}) {}
    explicit WorkshopRig(RigOptions options) : EditorRig(shippedSkin, std::move(options)) {}

    // Answers the text of the file.
    std::string save() {
        user().choose("save changes");
        rightClick(emptySpot);
        std::ifstream file(viewMan().skins().getSetupPath());
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void reopen() {
        close();
        open();
    }
    void chooseAt(const RigSpot& spot, std::string entry) {
        user().choose(std::move(entry));
        rightClick(spot);
    }
    void undo() { key('u', AM_Modifier::alt); }
    void redo() { key('r', AM_Modifier::alt); }
    // The inspector's row, or the lab's slider, that has this caption.
    AM_ViewControl& row(const char* container, std::string_view caption) {
        for (AM_ViewControl& child : control(container).subControls()) {
            if (child.isVisible() && child.getLabelText() == caption)
                return child;
        }
        throw std::runtime_error("no row is called " + std::string(caption));
    }

    // Neither skin nor tools lie there.
    static constexpr vec2 emptySpot{900, 900};
};
