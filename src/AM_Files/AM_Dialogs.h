// The dialogs that the engine may ask for. The editor provides them; without it there are none.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

class AM_Dialogs {
public:
    enum Button : int { noButton = 0, ok = 1, cancel = 2, yes = 4, no = 8 };
    enum class Icon { none, warning, error };

    virtual ~AM_Dialogs() = default;

    // Shows the texts as given and waits; returns the button that was pressed.
    virtual Button messageBox(const std::string& caption, const std::string& text, int buttons,
                              Icon icon) = 0;
    // Nothing when the user cancels.
    virtual std::optional<std::filesystem::path> selectFolder(
        const std::string& title, const std::optional<std::filesystem::path>& start) = 0;

    // Process-wide, main thread. The provider is not owned; null takes it away.
    static void setProvider(AM_Dialogs* provider);
    static AM_Dialogs* provider();
};
