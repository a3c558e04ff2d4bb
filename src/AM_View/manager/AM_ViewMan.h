// The GUI manager: owns the concerns of one open editor, and knows its engine and its window.
#pragma once

#include "AudioModulesFrame/basics/AM_Object.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"
#include "Platform/AM_Geometry.h"

#include <optional>
#include <span>

class AM_Context;
class AM_Display;
class AM_MidiLearn;
class AM_PreferencesView;
class AM_View_Interface;
class AM_ViewClock;
class AM_ViewCommands;
class AM_ViewCursors;
class AM_ViewEditing;
class AM_ViewFocus;
class AM_ViewInfoLines;
class AM_ViewKeys;
class AM_ViewMenus;
class AM_ViewOptions;
class AM_ViewPainter;
class AM_ViewPaths;
class AM_ViewPointer;
class AM_ViewPreferences;
class AM_ViewPrompts;
class AM_ViewRegistry;
class AM_ViewResources;
class AM_ViewSelection;
class AM_ViewSkins;
class AM_ViewTasks;
class AM_ViewTextInput;
class AM_ViewThemes;
class AM_ViewTransfers;
class AM_ViewTree;
class AM_ViewUndo;
class AM_Window;
class iArchiveReceiver;
class iPresetList;
struct AM_ControlTableRow;
struct PreferenceDescriptor;
struct PresetListRequest;
namespace AM_DragDrop {
class Session;
}

// What all editors of one edition share.
struct AM_ViewInstanceRecord {
    std::string productKey;
    uint32_t instanceCount = 0;                 // of its initialised editors
    AM_PreferencesView* preferences = nullptr;  // null when too many editions are open
};

// One for each open editor: built, initialize(), ticks and events, beforeDelete(), deleted. GUI
// thread only, inside the instance's MainThreadScope. Events bring window pixels; everything else
// is in editor units, which the scale turns into pixels. A pointer result is null when there is no
// such thing.
//
//   viewMan().menus().addMenuItem(...);    with AM_View/manager/AM_ViewMenus.h
class AM_ViewMan : public AM_Object {
public:
    using path = std::filesystem::path;

    // ---- Life ----

    // The interface outlives the manager.
    explicit AM_ViewMan(AM_View_Interface& viewInterface);
    ~AM_ViewMan() override;

    // Before initialize(); its sub-product name is the product key.
    void setProcessDescription(const ProcessDescription& description);
    // Builds the skin, once, after the paths of scripts, images and fonts were set. The rectangle
    // leaves with the editor's size in pixels.
    virtual void initialize(AM_Rect& editorRect);
    // Deletes controls, graphics, colours and preset lists, while the concrete manager is whole.
    virtual void beforeDelete();
    bool isBeingDeleted() const { return isBeingDeleted_; }

    const char* getName() const override { return "ViewMan"; }
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    // The engine's text messages.
    void receiveCom(std::string_view subject, std::string_view body);

    AM_View_Interface& getViewInterface() const { return viewInterface_; }
    const ProcessDescription& getProcessDescription() const { return description_; }
    // The edition's name, after which its skin and its preferences are called.
    const std::string& getProductKey() const { return description_.subProductName; }
    AM_ViewInstanceRecord& getInstanceRecord() const;
    // The managers of the process, and the initialised ones of this edition.
    static int getInstanceCount();
    int getProductInstanceCount() const;
    // How often this instance's editor was opened before; the data of AM_Message_ViewInitialized.
    uint32_t getUIInstanceNumber() const { return uiInstanceNumber_; }
    // For the trace lines that time the start.
    double getMillisecondsSinceStart() const;

    // ---- Its concerns, each with a header of its own ----

    AM_ViewTree& tree() const { return *tree_; }                       // the controls
    AM_ViewRegistry& registry() const { return *registry_; }           // types, converters, lists
    AM_ViewResources& resources() const { return *resources_; }        // colours and graphics
    AM_ViewCursors& cursors() const { return *cursors_; }              // by their names
    AM_ViewPainter& painter() const { return *painter_; }              // what is dirty; overlays
    AM_ViewInfoLines& infoLines() const { return *infoLines_; }        // and their displays
    AM_ViewPointer& pointer() const { return *pointer_; }              // the mouse
    AM_ViewFocus& focus() const { return *focus_; }                    // the active control
    AM_ViewKeys& keys() const { return *keys_; }                       // and where they go
    AM_ViewClock& clock() const { return *clock_; }                    // ticks and animations
    AM_ViewTasks& tasks() const { return *tasks_; }                    // for a later tick
    AM_ViewPaths& paths() const { return *paths_; }                    // folders and files
    AM_ViewThemes& themes() const { return *themes_; }                 // the skins to choose from
    AM_ViewSkins& skins() const { return *skins_; }                    // scripts, loaded and saved
    AM_ViewEditing& editing() const { return *editing_; }              // the GUI editor's state
    AM_ViewSelection& selection() const { return *selection_; }        // in the GUI editor
    AM_ViewUndo& history() const { return *history_; }                 // undo and redo
    AM_ViewPreferences& preferences() const { return *preferences_; }  // of the edition
    AM_ViewOptions& options() const { return *options_; }              // the manager's preferences
    AM_ViewMenus& menus() const { return *menus_; }                    // built and popped up
    AM_ViewTextInput& textInput() const { return *textInput_; }        // in a field or a dialog
    AM_ViewTransfers& transfers() const { return *transfers_; }        // clipboard and drags
    AM_MidiLearn& midiLearn() const { return *midiLearn_; }            // controllers for knobs
    AM_ViewCommands& commands() const { return *commands_; }           // of a skin's buttons
    AM_ViewPrompts& prompts() const { return *prompts_; }              // dialogs and the locale

    // ---- Window ----

    // Guests, from now on painted to; both null while there is no window.
    virtual void attachWindow(AM_Display* display, AM_Window* window);
    AM_Window* getPlatformWindow() const { return window_; }
    // The work area of the window's monitor, in pixels.
    std::optional<vec2> getScreenSize() const;
    // Whether the editor has room there at that scale. Without a window it has.
    bool fitsScreen(float scale) const;

    // Resizes the editor and asks the host to follow.
    void setScale(float scale);
    float getScale() const { return scale_; }
    float getInverseScale() const { return 1.0f / scale_; }
    vec2 getSizeInPixels() const;
    // The editor's top left corner in the window.
    void setViewOrigin(vec2 origin);
    vec2 getViewOrigin() const { return viewOrigin_; }
    // To whole editor units, and back.
    vec2 windowToView(vec2 point) const;
    AM_Rect viewToWindow(const AM_Rect& rect) const;

    // ---- What only the assembled editor knows ----

    // The editor's own pixels; also measures texts outside of painting.
    virtual AM_Context* getContext() = 0;
    // An off-screen picture of the rectangle's size in pixels. Any thread.
    virtual std::unique_ptr<AM_Context> createContext(const AM_Rect& size) = 0;
    // For the view interface, which keeps the list. Null in an editor without preset lists.
    virtual std::unique_ptr<iPresetList> createPresetList(const PresetListRequest& request) = 0;
    virtual std::span<const AM_ControlTableRow> getBuiltInControlTypes() const = 0;
    virtual void collectBrowserPreferences(std::vector<const PreferenceDescriptor*>& list) = 0;
    // Takes a drag of soundsets, wherever it is dropped; null for any other drag.
    virtual std::unique_ptr<iArchiveReceiver> createArchiveReceiver(AM_DragDrop::Session& drag) = 0;
    // Makes a graphic of every picture in the folder.
    virtual void scanPictures(const path& folder, uint32_t theme) = 0;

private:
    void buildEditorRoot(AM_Rect bounds);

    AM_View_Interface& viewInterface_;
    AM_ObjectHost host_;
    ProcessDescription description_;
    AM_Window* window_ = nullptr;
    vec2 viewOrigin_;
    float scale_ = 1.0f;
    int64_t startTime_;
    uint32_t uiInstanceNumber_ = 0;
    bool isCounted_ = false;  // in the instance record
    bool isBeingDeleted_ = false;

    std::unique_ptr<AM_ViewTree> tree_;
    std::unique_ptr<AM_ViewRegistry> registry_;
    std::unique_ptr<AM_ViewResources> resources_;
    std::unique_ptr<AM_ViewCursors> cursors_;
    std::unique_ptr<AM_ViewPainter> painter_;
    std::unique_ptr<AM_ViewInfoLines> infoLines_;
    std::unique_ptr<AM_ViewPointer> pointer_;
    std::unique_ptr<AM_ViewFocus> focus_;
    std::unique_ptr<AM_ViewKeys> keys_;
    std::unique_ptr<AM_ViewClock> clock_;
    std::unique_ptr<AM_ViewTasks> tasks_;
    std::unique_ptr<AM_ViewPaths> paths_;
    std::unique_ptr<AM_ViewThemes> themes_;
    std::unique_ptr<AM_ViewSkins> skins_;
    std::unique_ptr<AM_ViewEditing> editing_;
    std::unique_ptr<AM_ViewSelection> selection_;
    std::unique_ptr<AM_ViewUndo> history_;
    std::unique_ptr<AM_ViewPreferences> preferences_;
    std::unique_ptr<AM_ViewOptions> options_;
    std::unique_ptr<AM_ViewMenus> menus_;
    std::unique_ptr<AM_ViewTextInput> textInput_;
    std::unique_ptr<AM_ViewTransfers> transfers_;
    std::unique_ptr<AM_MidiLearn> midiLearn_;
    std::unique_ptr<AM_ViewCommands> commands_;
    std::unique_ptr<AM_ViewPrompts> prompts_;  // last: waiting handlers end before the rest goes
};
