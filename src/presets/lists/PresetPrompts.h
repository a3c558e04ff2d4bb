// What the preset lists tell and ask the user.
#pragma once

#include "AM_View/dialogs/AM_Locale.h"

#include <system_error>

class AM_ViewMan;

class PresetPrompts {
public:
    using Placeholders = std::initializer_list<AM_Locale::Placeholder>;

    explicit PresetPrompts(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // Of the locale, with the given placeholders filled.
    std::string text(std::string_view key, Placeholders placeholders = {}) const;

    // The box comes on the next tick, so the caller never waits; when the editor is closing, in the
    // next one. The title is a key of the locale; the message is shown as it stands.
    void tell(std::string_view title, std::string message) const;
    void tellError(std::string_view title, std::string message, Placeholders ofTitle = {}) const;
    // The system's text, or the advice to check the permissions. These two name the data folder
    // instead while it is missing, as with its disk.
    void tellFileError(std::string_view title, std::error_code error = {}) const;
    void tellUnchangedDatabase(std::string_view title = "Error") const;
    // False, after telling so, for a name that no preset or folder may have.
    bool checkName(std::string_view title, std::string_view name) const;

    // Waits, while ticks go on. Both texts are shown as they stand. Gives the pressed button, which
    // is a key of the locale; empty when there is no answer.
    std::string ask(const std::string& title, const std::string& message,
                    const std::vector<std::string>& buttons) const;
    // Undo doesn't bring files back, and nobody else has a copy of the factory's.
    bool confirmTrashing(const std::string& title, bool isFactory) const;

private:
    bool tellOfMissingDataFolder() const;

    AM_ViewMan& viewMan_;
};
