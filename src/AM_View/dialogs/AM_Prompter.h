// Whoever puts the editor's questions to the user: its windows, or a test's list of answers.
#pragma once

#include "AM_View/dialogs/AM_DialogValues.h"
#include "AM_View/dialogs/AM_MessageBox.h"
#include "Platform/AM_Geometry.h"

#include <cstdint>
#include <memory>

namespace AM_Menu {
class Table;
}

namespace AM_Dialog {

struct Description;

// All texts are translated already.
struct Message {
    std::string title;
    std::string text;
    std::vector<std::string> buttons;
    int escapeButton = 0;
    Icon icon = Icon::none;
};

struct PathRequest {
    std::string title;
    bool wantsFolder = false;
    std::optional<FileFilter> filter;
    std::optional<std::filesystem::path> start;
};

// A line of text that is typed over a control.
struct FieldRequest {
    enum class Alignment { left, centre, right };

    AM_Rect bounds;  // in the editor's units
    std::string text;
    std::size_t maxBytes = 0;
    Alignment alignment = Alignment::left;
    float fontSize = 12.0f;
    std::optional<std::uint32_t> background;  // 0xRRGGBBAA
    std::optional<std::uint32_t> textColour;
    bool staysOpen = false;  // at Enter, Escape and Down, which it tells instead
};

// Stands open for as long as it lives.
class Field {
public:
    enum class State { typing, accepted, cancelled };
    struct Key {
        char32_t code;
        std::string text;  // of the field, when the key was pressed
    };

    virtual ~Field() = default;
    virtual State getState() const = 0;
    virtual std::string getText() const = 0;
    // The oldest key that a field which stays open has to tell.
    virtual std::optional<Key> takeKey() { return std::nullopt; }
};

}  // namespace AM_Dialog

// The calls that give an answer wait for it; there is none when the wait is cancelled.
class AM_Prompter {
public:
    virtual ~AM_Prompter() = default;

    // Gives the index of the chosen entry, 0 for none. The position is in the editor's units.
    virtual int chooseFromMenu(const AM_Menu::Table& table, vec2 position, bool alternateMenu) = 0;
    virtual std::optional<int> showMessage(const AM_Dialog::Message& message) = 0;
    virtual std::optional<std::filesystem::path> choosePath(const AM_Dialog::PathRequest&) = 0;
    virtual std::optional<AM_Dialog::Result> runDialog(AM_Dialog::Description description) = 0;
    // Doesn't wait. Null where no field can be laid over the editor.
    virtual std::unique_ptr<AM_Dialog::Field> openField(const AM_Dialog::FieldRequest&) = 0;

    virtual void tick() {}
    // A key (see AM_Key) that has reached the editor instead of what stands open, as those do that
    // a host passes on. False when nothing is open.
    virtual bool key(char32_t /*code*/, unsigned /*modifiers*/) { return false; }

    // The prompter of the editor that the calling thread works for, or null.
    static AM_Prompter* current();

    // Makes a prompter the thread's current one for a while. AM_Modal holds one around handlers.
    class Scope {
    public:
        explicit Scope(AM_Prompter* prompter);
        ~Scope();
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

    private:
        AM_Prompter* outer_;
    };
};
