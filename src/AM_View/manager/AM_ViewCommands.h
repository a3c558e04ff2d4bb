// Carries out the commands of a skin's buttons, stickers and menu entries.
#pragma once

#include "AM_View/manager/AM_Command.h"

#include <string_view>

class AM_ViewMan;

class AM_ViewCommands {
public:
    explicit AM_ViewCommands(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // The text is a module's name, a link or a folder, as the command needs it.
    void executeCommand(AM_Command command, std::string_view text = {});
    // Takes the next step of a run through the presets.
    void tick();

private:
    void stepPresets(std::string_view listName, int direction);

    AM_ViewMan& viewMan_;
    int presetSteps_ = 0;  // still to take; backwards when negative
};
