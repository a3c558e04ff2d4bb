// The small records, numbers and client interfaces of the GUI manager's operations.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class AM_PreferencesView;
class AM_ViewMan;

// The editor's folders and files.
enum class AM_PathKind : int {
    scripts = 3,
    images = 4,
    fonts = 5,
    mainSetup = 6,  // the edition's name and ".txt"
    editorSetup = 7,
    preferencesMenu = 8,
    inject = 9,
};

// A skin that the user may choose.
struct AM_Theme {
    std::filesystem::path path;  // its script: absolute, or a bare file name for an alternative
    std::string name;
    uint32_t number = 0;  // from 1; 0 for an alternative of the product's own skin
    bool hasEditorSetup = false;
};

// What all editors of one edition share.
struct AM_ViewInstanceRecord {
    std::string productKey;
    uint32_t instanceCount = 0;                 // of its initialised editors
    AM_PreferencesView* preferences = nullptr;  // null when too many editions are open
};

// The event that the manager is handling.
enum class AM_EventState : uint32_t { none, down, up, inside, enter, leave, drag, wheel, key };

// What follows a change of a preference.
enum class AM_PreferenceUpdate { quiet, store, notify, storeAndNotify };

// A line of text for the info displays. Every text keeps at most 31 bytes.
class AM_ViewInfoLine {
public:
    static constexpr int parameterLine = 0;  // the parameter that was touched last
    static constexpr int editLine = 1;       // the control that is being edited
    static constexpr int count = 2;

    // Whom the line is about: a parameter's module, or a control.
    void setSource(std::string_view name);
    void setLabel(std::string_view text);
    // Drops the second text.
    void setValueText(std::string_view text) { set(text, std::nullopt); }
    void set(std::string_view valueText, std::optional<std::string_view> secondText);
    void setShown(bool shown) { shown_ = shown; }

    const std::string& getSource() const { return source_; }
    const std::string& getLabel() const { return label_; }
    const std::string& getValueText() const { return valueText_; }
    const std::optional<std::string>& getSecondText() const { return secondText_; }
    bool isShown() const { return shown_; }

private:
    std::string source_;
    std::string label_;
    std::string valueText_;
    std::optional<std::string> secondText_;
    bool shown_ = false;
};

// Called on every tick before anything is painted, from AM_ViewMan::addLayoutClient on.
class AM_LayoutClient {
public:
    virtual void layoutPass() = 0;
    virtual ~AM_LayoutClient() = default;
};

// Work that must not run inside the call that asks for it.
namespace AM_Exec {

enum class Repeat { again, finished };

enum class Mode {
    always,       // runs on every tick until it has finished
    coalesced,    // of the waiting tasks with its key only the last one runs
    afterMarker,  // runs only on a tick for which a marker with its key was posted
    coalescedAfterMarker,
    marker,
};

struct Task {
    std::function<Repeat(AM_ViewMan&)> function;
    uint64_t key = 0;
    Mode mode = Mode::always;
};

}  // namespace AM_Exec

constexpr uint32_t makeCommandCode(const char (&text)[5]) {
    return uint32_t(text[0]) << 24 | uint32_t(text[1]) << 16 | uint32_t(text[2]) << 8 |
           uint32_t(text[3]);
}

// What buttons, stickers and menu entries of a skin can ask for. Skins store the number.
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
    toggleShowJunk = makeCommandCode("tgsj"),
    toggleShowEmptyFolders = makeCommandCode("tgef"),
    toggleTagInspector = makeCommandCode("tgti"),
    folderUp = makeCommandCode("folU"),
    clearFolder = makeCommandCode("cleF"),
    restorePreset = makeCommandCode("resP"),
    showDirectory = makeCommandCode("pbSD"),
    showSearch = makeCommandCode("pbSS"),
    submitPreset = makeCommandCode("_pst"),
};

struct AM_CommandName {
    AM_Command code;
    const char* name;
};

// The commands that the GUI editor offers, in the order of its menu.
std::span<const AM_CommandName> getCommandNames();

// The private state of one of the manager's concerns, made at its first use. Only the sources of
// that concern need to know the type.
template <typename State>
class AM_ConcernState {
public:
    // The arguments go to the constructor, the first time.
    template <typename... Arguments>
    State& get(Arguments&&... arguments) const {
        if (!state_)
            state_ = std::make_shared<State>(std::forward<Arguments>(arguments)...);
        return *state_;
    }
    State* operator->() const { return &get(); }
    // Null before the first use.
    State* find() const { return state_.get(); }
    void reset() { state_.reset(); }

private:
    mutable std::shared_ptr<State> state_;  // never shared: it deletes without the type
};
