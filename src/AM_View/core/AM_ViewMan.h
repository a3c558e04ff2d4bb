// The GUI manager: owns one editor's controls, routes events to them and paints what changed.
#pragma once

#include "AM_View/core/AM_TimerClient.h"
#include "AM_View/core/AM_ViewMan_Types.h"
#include "AM_View/dialogs/AM_DialogValues.h"
#include "AM_View/dialogs/AM_TextRequest.h"
#include "AM_View/drawing/iView_Owner.h"
#include "AudioModulesFrame/basics/AM_Object.h"
#include "AudioModulesFrame/description/AM_MenuRegistry.h"
#include "AudioModulesFrame/description/AM_PluginDefinition.h"
#include "AudioModulesFrame/formats/AM_FileTypes.h"
#include "AudioModulesFrame/preferences/AM_PreferencesView.h"
#include "Platform/AM_Geometry.h"

#include <any>
#include <cstdio>
#include <set>
#include <vector>

class AM_Colour;
class AM_Context;
class AM_Display;
class AM_Graphic;
class AM_Locale;
class AM_Modal;
class AM_RootView;
class AM_ScriptLine;
class AM_UndoHistory;
class AM_UndoObject;
class AM_View_Interface;
class AM_ViewControl;
class AM_ViewCursor;
class AM_Window;
class iArchiveReceiver;
class iPresetList;
enum class AM_ControlCategory;
struct AM_ControlTableRow;
struct AM_ControlType;
struct AM_ViewPrompts;
struct ParamInfo;
struct PreferenceDescriptor;
struct PresetListRequest;
namespace AM::Animation {
class Manager;
}
namespace AM::Copy {
class Session;
}
namespace AM::Paste {
class Session;
}
namespace AM_Clipboard {
class Clipboard;
class Initiator;
}  // namespace AM_Clipboard
namespace AM_DragDrop {
class Session;
class SessionCore;
}  // namespace AM_DragDrop
namespace AM_Menu {
class Menu;
}
namespace AM_Tags {
class Description;
}
namespace AM_ValueToString {
class Converter;
}

// One for each open editor: built, initialize(), ticks and events, beforeDelete(), deleted. GUI
// thread only, inside the instance's MainThreadScope. Events bring window pixels; everything else
// is in editor units, which the scale turns into pixels. A pointer result is null when there is no
// such thing. The sections below are the sources AM_ViewMan_<Section>.cpp.
class AM_ViewMan : public AM_Object,
                   public AM_View_IPreferenceListener,
                   public AM_IPreferencesStorage,
                   public iView_Owner {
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
    bool isBeingDeleted() const;

    const char* getName() const override { return "ViewMan"; }
    AM_ViewMan* asViewMan() override { return this; }
    void receiveMessage(AM_Object* sender, uint32_t message, uint32_t value, void* data) override;

    AM_View_Interface& getViewInterface() const { return viewInterface_; }
    const ProcessDescription& getProcessDescription() const { return description_; }
    // The edition's name, after which its skin and its preferences are called.
    const std::string& getProductKey() const { return description_.subProductName; }
    AM_ViewInstanceRecord& getInstanceRecord() const;
    // The managers of the process, and the initialised ones of this edition.
    static int getInstanceCount();
    int getProductInstanceCount() const;
    // How often this instance's editor was opened before; the data of AM_Message_ViewInitialized.
    uint32_t getUIInstanceNumber() const;

    // ---- Window ----

    // Guests, from now on painted to; both null while there is no window.
    virtual void attachWindow(AM_Display* display, AM_Window* window);
    AM_Window* getPlatformWindow() const { return window_; }
    // The work area of the window's monitor, in pixels.
    std::optional<vec2> getScreenSize() const;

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

    // A hidden pane over the whole skin, for whoever shows a message inside the editor.
    AM_ViewControl* getModalBlockerPane();

    // False, and the cursor stays with the caller, when its name is taken.
    bool insertCursor(std::unique_ptr<AM_ViewCursor>&& cursor);
    // Takes the place of the cursor of the same name.
    void replaceCursor(std::unique_ptr<AM_ViewCursor> cursor);
    AM_ViewCursor* getCursor(std::string_view name) const;
    // In the order of their names.
    std::vector<AM_ViewCursor*> getCursors() const;
    // Null is the arrow. Returns the cursor that was shown before.
    AM_ViewCursor* setCursor(AM_ViewCursor* cursor);
    AM_ViewCursor* getCurrentCursor() const;

    // ---- Registry: controls, colours, graphics, converters ----

    // The top of every hit test and of every painting; its bounds are the editor's.
    AM_ViewControl* getRootControl() const { return rootControl_; }
    // The control "root", below which the skin stands.
    AM_RootView* getRootView() const;
    // The topmost visible control at a point in editor units.
    AM_ViewControl* findControlAt(vec2 point) const;
    // The first control of that name, depth first.
    AM_ViewControl* findControl(std::string_view name) const;
    template <typename Control>
    Control* findControl(std::string_view name) const {
        return dynamic_cast<Control*>(findControl(name));
    }

    uint32_t newObjectId() override { return nextObjectId_++; }

    // Called by the parent that has taken the control. Without a parent the manager owns it, as
    // the root control or behind it.
    void registerControl(AM_ViewControl& control, AM_ViewControl* parent);
    // Called by a control's destructor: nothing in the manager points at it afterwards.
    void forgetControl(AM_ViewControl& control);

    // For all editors of the process; a name is registered once.
    static void registerControlType(const AM_ControlType& type, AM_ControlCategory category);
    // In the order of their registration.
    static std::vector<AM_ControlTableRow> getControlTypeList();
    static const AM_ControlType* findControlType(std::string_view typeName);
    // Without bounds it has its type's size, at the origin. It is in no tree yet.
    std::unique_ptr<AM_ViewControl> createControlOfType(std::string_view typeName,
                                                        std::optional<AM_Rect> bounds = {});

    AM_Colour& registerColour(std::unique_ptr<AM_Colour> colour);
    AM_Colour* findColour(std::string_view name) override;
    // The first colour; the others are its siblings.
    AM_Colour* getColourRoot() const;

    AM_Graphic& registerGraphic(std::unique_ptr<AM_Graphic> graphic);
    // The current theme's graphic, else that of the product's own skin.
    AM_Graphic* findGraphic(std::string_view name) const override;
    AM_Graphic* findGraphicInTheme(std::string_view name, uint32_t theme) const;
    // The first graphic; the others are its siblings.
    AM_Graphic* getGraphicsRoot() const;
    // For the strips of frames that follow the parameter "LED".
    void setLedValue(float value);
    // No picture of this editor is blended although it is opaque.
    bool getForceAlpha() const override { return false; }
    // Whether new controls look for "default" graphics: while a script runs.
    void setDefaultGraphicsOffered(bool offered) { defaultGraphicsOffered_ = offered; }
    bool offersDefaultGraphics() const { return defaultGraphicsOffered_; }

    // For all editors of the process. The converter lives as long as the library.
    void registerValueToString(const AM_ValueToString::Converter& converter);
    const AM_ValueToString::Converter* findValueToString(std::string_view name) const;
    std::vector<const AM_ValueToString::Converter*> getValueToStrings() const;
    // This edition's list of names under that key.
    const AM_MenuRegistry::Entry* findNameList(std::string_view listKey) const;

    // Tells the panes to leave the layer of the old name and to show that of the new one.
    void setActiveLayerName(std::string_view name);

    // ---- Drawing ----

    // The editor's own pixels; also measures texts outside of painting.
    virtual AM_Context* getContext() = 0;
    // An off-screen picture of the rectangle's size in pixels. Any thread.
    virtual std::unique_ptr<AM_Context> createContext(const AM_Rect& size) = 0;

    // Painted on the next tick; without a rectangle, the whole editor.
    void invalidateRect(std::optional<AM_Rect> rect = {});
    // While one is set, nothing outside it becomes dirty.
    void setInvalidationClip(std::optional<AM_Rect> clip);
    // An area that somebody else paints: neither painted nor clicked while it is set.
    void setExcludedRect(std::optional<AM_Rect> rect);
    // Paints at once: what is dirty, one rectangle, everything.
    void draw();
    void draw(const AM_Rect& rect);
    void redrawAll();
    // For a window that has lost its picture.
    void presentAll();

    // Overlays are painted after the tree, in the order of their levels; at most 128. The control
    // hears wiresChanged() with `passOn`.
    void setOverlay(AM_ViewControl& control, bool on, bool passOn = true);
    bool removeOverlay(AM_ViewControl& control);
    // Its position among the overlays, or -1.
    int findOverlay(const AM_ViewControl& control) const;
    std::span<AM_ViewControl* const> getOverlays() const;
    // Overlays aren't painted while more calls held than let go.
    void suspendOverlays(bool hold);
    bool isRectCoveredByOverlay(const AM_Rect& rect) const;

    // Whether controls draw their own frame around the keyboard focus.
    void setShowKeyFocus(bool show) { showKeyFocus_ = show; }
    bool isShowKeyFocus() const { return showKeyFocus_; }

    // ---- Info lines ----

    // AM_ViewInfoLine::parameterLine or editLine. Fill it, then call setInfoLineShown().
    AM_ViewInfoLine& getInfoLine(int index);
    void setInfoLineShown(int index, bool shown);
    void showShapeParameter(std::string_view label, std::string_view valueText) override;
    void showShapeDetail(std::string_view label, std::string_view valueText) override;
    // The displays hear the info lines, each passing them on to the next.
    void updateDisplayChain();
    AM_ViewControl* getFirstDisplay();
    // Tells the displays the name of the current preset.
    void presetNameChanged();

    // ---- Mouse: points in window pixels, modifiers as in AM_Modifier ----

    // True when a control tracks the press until its release.
    virtual bool handleMouseDown(vec2 point, unsigned modifiers);
    // Every move, with or without a button. True when an offered drag is to begin now.
    virtual bool handleMouseDrag(vec2 point);
    virtual void handleMouseUp(vec2 point);
    void handleDoubleClick(vec2 point, unsigned modifiers);
    // The step is +1 or -1.
    void handleMouseWheel(vec2 point, unsigned modifiers, int step);
    void handleMouseMove(vec2 point);
    // The pointer has left the window.
    void handleMouseLeave();
    bool isInteractiveAt(vec2 point, unsigned modifiers);
    // Ends a press and a wheel gesture that are under way; the control hears no release.
    void cancelMouseGestures();

    // In editor units.
    vec2 getLastMousePoint() const;
    unsigned getLastModifiers() const;
    // The keys and the button that are held now.
    unsigned getModifierKeys() const;
    AM_EventState getEventState() const;
    uint64_t getMouseDownCount() const;
    // Whether the active control gets the moves and the release.
    void setTracking(bool tracking);
    bool isTracking() const;
    // Lets events in again although their handler hasn't returned.
    void clearEventGuard();

    // The control that took the last press or that the arrow keys have reached; keys go to it.
    void setActiveControl(AM_ViewControl* control, bool pressed = false);
    AM_ViewControl* getActiveControl() const;
    bool isActiveControlPressed() const;
    AM_ViewControl* getHoveredControl() const;
    // It gets the wheel until the pointer leaves it or 20 ticks pass without a step.
    void setWheelCapture(AM_ViewControl* control);
    // The parameter of the k-th last press on a bound control, k from 1 to 10.
    const ParamInfo* getRecentParameter(int k) const;

    // ---- Keys ----

    // The code is that of AM_Key::toControlCode. False: the editor has no use for the key, and the
    // host gets it.
    bool handleKeyEvent(char32_t key, unsigned modifiers);
    bool forwardKeyToKeyGrabber(char32_t key, unsigned modifiers);
    // Where the present run of arrow keys began.
    AM_ViewControl* getArrowKeyOrigin() const;

    // ---- Timer ----

    // One tick, at the monitor's rate.
    // A control's timer() can't wait for an answer; it defer()s its questions.
    void timer();
    void updateTimerChain();
    // The next tick rebuilds the chain of the controls that want ticks.
    void invalidateTimerChain();
    // The next tick gives every control its parameter's value.
    void requestRefreshAll();
    bool isRefreshAllRequested() const;
    // The next tick marks the modulators in use: those that changed, or all.
    void scheduleModulatorActivityUpdate(bool full);
    AM::Animation::Manager& getAnimations();
    // In nanoseconds. Whatever a control times, it times by this clock, which tests set themselves.
    int64_t getTime() const;
    void setClock(std::function<int64_t()> clock);

    // Clients may come and go at any time, also from inside their call.
    void addTimerClient(AM_TimerClient& client);
    void removeTimerClient(AM_TimerClient& client);
    void addLayoutClient(AM_LayoutClient& client);
    void removeLayoutClient(AM_LayoutClient& client);

    // Tasks run on a later tick, one after the other, and may wait for a dialog.
    void postTask(AM_Exec::Task task);
    // Runs once.
    void defer(std::function<void()> function);

    // Raised once the preset database is ready; from then on pictures are decoded ahead of use.
    void allowImageLoading();

    // ---- Paths and themes ----

    void setPath(AM_PathKind kind, const path& value);
    void clearPath(AM_PathKind kind) { setPath(kind, {}); }
    std::optional<path> getPath(AM_PathKind kind) const;
    // A file in the folder of scripts, unless the kind is set already.
    void setDefaultPath(AM_PathKind kind, std::string_view fileName);
    // Creates base/name where it is missing and makes it the path of that kind.
    void createFolder(const path& base, std::string_view name, AM_PathKind kind);
    using File = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;
    File openFile(AM_PathKind kind, bool forWriting) const;
    // Shows it in the file manager.
    void revealPath(const path& item) const;
    // What follows the last slash or backslash.
    static std::string_view fileNameOfPath(std::string_view text);

    void scanThemes();
    // A path that is listed already is ignored.
    void addTheme(AM_Theme theme);
    // The records stay where they are.
    const AM_Theme* getTheme(int position) const;
    int getNumThemes() const;
    const AM_Theme* findTheme(std::string_view name) const;
    // The record of the script that was loaded last.
    const AM_Theme* findThemeByPath() const;
    // The next tick switches to it.
    void selectTheme(int position);
    void loadTheme(int position);
    // The current theme's number; 0 for the product's own skin.
    uint32_t getSkinState() const { return skinState_; }
    void setSkinState(uint32_t number) { skinState_ = number; }
    // The skin that instance, preference or default file choose: its script and its number.
    uint32_t findCurrentSkin(path& script);
    std::optional<std::string> readDefaultSkinName() const;
    // The name of the file, among the scripts, that names the default skin.
    std::string getDefaultSkinFileName() const { return getProductKey() + "default.txt"; }

    // ---- Setups ----

    // A file among the scripts; "default" is the current skin.
    void loadSkin(const path& fileName);
    // With a parent's name, that takes the place of "*placeholder*".
    void loadSetup(const path& script, bool editable = false,
                   std::optional<std::string_view> parentName = {});
    // The main setup, editable.
    void loadMainSetup();
    // The file "Inject.txt", or a text.
    void injectSetup(bool editable, std::optional<std::string_view> parentName);
    void injectText(std::string_view text, bool editable = false,
                    std::optional<std::string_view> parentName = {});
    // Deletes the skin's controls and leaves an empty root view.
    void resetViewTree();
    // The innermost script that built the whole skin; while there is no skin, the last one that was
    // asked for without a parent, and the last one that could be read.
    const path& getSetupPath() const;
    const path& getThemeFilePath() const;

    // ---- Scripts: read and written (room "skins") ----

    void runScript(std::string_view text, bool editable);
    void broadcastDotLine(AM_ScriptLine& line, int count);
    void setViewProperty(std::string_view name, int id, std::string_view value);
    // Builds the pane that stands in for a skin.
    void showMissingResources(std::string_view message, bool centre = false);
    void setMissingResourcesPane(AM_ViewControl* pane);
    bool isShowingMissingResources() const;

    void saveSetup();
    void saveControlAsTemplate(AM_ViewControl& control);
    // Makes the current skin the one with which editors open.
    void makeDefault();

    // Colours, control types, converters and cursors that every skin may name.
    void registerBuiltIns();
    // One plain control for each parameter of the module.
    void createDefaultControls(AM_ViewControl& container, int moduleId);

    // ---- The GUI editor ----

    struct EditorOptions {
        bool geometryBroadcast = false;  // copies follow their masters ("construction history")
        bool showBounds = true;          // and their edges resize them ("live scale")
        bool firstClick = true;          // a first click only selects
        bool cloning = false;            // a clone is being made with Alt held
        int32_t cloneCount = 0;          // a position in AM_ViewNames::cloneModes
    };
    EditorOptions& getEditorOptions() { return editorOptions_; }
    bool isGeometryBroadcast() const { return editorOptions_.geometryBroadcast; }
    bool isShowBounds() const { return editorOptions_.showBounds; }
    bool isFirstClickEnabled() const { return editorOptions_.firstClick; }
    bool isCloning() const { return editorOptions_.cloning; }
    int32_t getCloneCount() const { return editorOptions_.cloneCount; }
    void setGeometryBroadcast(bool on) { editorOptions_.geometryBroadcast = on; }
    void setShowBounds(bool on) { editorOptions_.showBounds = on; }
    void setFirstClickEnabled(bool on) { editorOptions_.firstClick = on; }
    void setCloneCount(int32_t count) { editorOptions_.cloneCount = count; }

    // Whether the editor was opened with its tools, and whether the skin is being edited now.
    bool isEditorReady() const { return editorReady_; }
    bool isEditMode() const { return editMode_; }
    void setEditMode(bool on);

    // The head of the chain of selected controls.
    AM_ViewControl* getFocusedControl() const;
    void setFocusedControl(AM_ViewControl* control);
    bool hasMultipleSelection() const;
    // Null deselects all.
    void selectControl(AM_ViewControl* control, bool selected);
    // The correction that brings a dragged point onto the grid; true when an axis snapped.
    bool snapToGrid(vec2 point, vec2& correction) const;

    // What the edit menus copy style, size and layout from.
    void setTemplateControl(AM_ViewControl* control);
    AM_ViewControl* getTemplateControl() const;
    // What was picked last in a menu or a lab.
    void setCurrentColour(AM_Colour* colour) { currentColour_ = colour; }
    AM_Colour* getCurrentColour() const { return currentColour_; }
    void setCurrentGraphic(AM_Graphic* graphic) { currentGraphic_ = graphic; }
    AM_Graphic* getCurrentGraphic() const { return currentGraphic_; }

    // ---- Commands ----

    // The text is a module's name, a link or a folder, as the command needs it.
    void executeCommand(AM_Command command, std::string_view text = {});

    // ---- MIDI learn ----

    // The next controller that moves is assigned to the parameter, or also to a further one.
    void midiLearnController(uint32_t parameterId);
    void midiLearnAddController(uint32_t parameterId);
    void midiUnlearnController(uint32_t parameterId);
    void midiLearnStop();
    // Removes every assignment.
    void midiLearnClear();
    // The parameters that are shown as waiting for a controller; the engine hears nothing.
    void setLearnController(uint32_t parameterId);
    void clearLearnControllers();
    bool isLearnController(uint32_t parameterId) const;

    // ---- Presets ----

    // For the view interface, which keeps the list. Null in an editor without preset lists.
    virtual std::unique_ptr<iPresetList> createPresetList(const PresetListRequest& request) = 0;
    // Also true when there is no database at all.
    bool isPresetScanRunning() const;
    const AM_Tags::Description* getPresetsModuleData() const;

    // ---- Undo ----

    // The record joins the step that is being gathered.
    void addUndoObject(std::unique_ptr<AM_UndoObject> record);
    // Ends that step; it enters the history when it changed something.
    void commitUndoStep();
    void undo();
    void redo();
    void flushUndoHistory();
    void updateUndoButtons();
    AM_UndoHistory& getUndoHistory() const { return *undoHistory_; }

    // ---- Preferences ----

    // The storage's entry: writes the file, unless that is being read, and tells the listeners.
    void setPreference(std::string_view section, std::string_view key, std::string_view value,
                       uint32_t id, AM_PreferenceType type) override;
    void setPreference(std::string_view section, std::string_view key, std::string_view value,
                       uint32_t id, AM_PreferenceType type, AM_PreferenceUpdate update);
    const char* getPreference(std::string_view section, std::string_view key, uint32_t id) override;
    // A missing preference is created with the default.
    int getDefaultInt(std::string_view section, std::string_view key, uint32_t id, int value,
                      AM_PreferenceType type);
    float getDefaultFloat(std::string_view section, std::string_view key, uint32_t id, float value,
                          AM_PreferenceType type);
    std::string getDefaultString(std::string_view section, std::string_view key, uint32_t id,
                                 std::string_view value, AM_PreferenceType type);
    void setPreferenceGUIInfo(std::string_view section, std::string_view key, uint32_t id,
                              std::vector<std::string> choices);
    void registerPreferenceListener(std::string_view section, std::string_view key, uint32_t id,
                                    AM_View_IPreferenceListener& listener);
    void unregisterPreferenceListener(std::string_view section, std::string_view key, uint32_t id,
                                      AM_View_IPreferenceListener& listener);
    void loadPreferences();
    AM_PreferencesView* getPreferencesView() const { return getInstanceRecord().preferences; }

    void setAuthor(std::string_view author) override;
    const std::string& getPreferencesAuthor();

    // The manager's own preferences: skin, size, gamma, keys and the engine's options.
    void collectPreferences(std::vector<const PreferenceDescriptor*>& descriptors) override;
    void preferenceChanged(std::string_view key, std::string_view value) override;
    bool wantsPreference(std::string_view key) const override;
    void registerPreferences();
    void unregisterViewsPreferenceListeners();
    void showPreferencesPane();
    // A position in AM_EditorPreferences::gammaNames.
    void setGraphicsGamma(int level);
    int getGraphicsGamma() const override;
    void setKeyControlEnabled(bool enabled);
    bool isKeyControlEnabled();

    // ---- The engine's messages ----

    void receiveCom(std::string_view subject, std::string_view body);

    // ---- Questions to the user ----

    // Whatever may open a menu or a dialog runs through it.
    AM_Modal& getModal();
    AM_Locale& getLocale();
    void initializeLocale();
    // From now on they are asked in windows of that display; null for none.
    void attachPrompts(AM_Display* display);
    // First in every tick: carries on the handlers whose answers have come.
    void tickPrompts();
    // Ends every menu, dialog and text input as cancelled.
    void cancelPrompts();
    // While a dialog or a text field has the input, the editor takes no mouse events.
    bool isModalWindowActive() const;
    // One of the locale's dialogs; the callback gets the button and the values.
    void showDialog(const std::string& name, const AM_Dialog::Values& inputs,
                    AM_Dialog::ResultCallback callback = {});

    // ---- Menus ----

    // A table of entries: begin it, add to it, pop it up. Menu 0 is the root. The choice goes to
    // the owner's executeMenuCommand(), with the root id.
    void beginMenu(AM_ViewControl* owner, vec2 position, uint32_t rootId = 0);
    // Flags are those of AM_Menu::Flag. Gives the entry's index; 0 for a dropped separator.
    int addMenuItem(int menu, uint32_t id, std::string_view text, uint32_t flags = 0,
                    std::any data = {}, AM_Graphic* icon = nullptr);
    int addMenuSeparator(int menu = 0);
    // The new menu's number.
    int addSubMenu(int parentMenu, std::string_view text, AM_Graphic* icon = nullptr);
    void addGraphicsMenu(int parentMenu, uint32_t id);
    // Waits for the choice; true when one was made and handled.
    bool popupMenu(unsigned modifiers = 0);
    // A model alone, or behind the entries of the table that was begun.
    bool showMenuAt(vec2 position, unsigned modifiers, AM_Menu::Menu menu);
    bool showMenuModel(AM_Menu::Menu menu, unsigned modifiers = 0);
    void endMenu();
    bool isMenuOpen() const;

    // The groups by which graphics are listed: "no path", "Shapes", "Controls" and so on.
    static int getNumGraphicPaths();
    static int findGraphicPath(std::string_view name);
    static std::string_view getGraphicPathName(int index);

    // ---- Text input ----

    // In a small dialog, or in a field over the control.
    void requestTextInput(AM_ViewControl& control, AM_TextRequest request);
    void startTextInput(AM_ViewControl& control, AM_TextRequest request);
    bool isTextInputOpen() const;
    void abortTextInput(bool cancelled);
    // Nothing happens while no input is open.
    void commitTextInput();
    void cancelTextInput();
    bool handleTextInputKey(char32_t key, unsigned modifiers);
    // Reads the edition's MIDI assignments into the editors' copy.
    void loadMidiAssignFile();

    // ---- Clipboard ----

    // What is added to its content reaches the system's clipboard when it is let go.
    std::shared_ptr<AM::Copy::Session> startCopySession();
    std::shared_ptr<AM::Paste::Session> startPasteSession();
    // The types that the system's clipboard offers as formats of their own.
    std::set<AM_Clipboard::Type> queryClipboard();
    // Adds an item for each file whose type is known.
    void makeClipboardItems(std::span<const path> files, AM_Clipboard::Clipboard& content) const;

    // ---- Drag and drop ----

    // From a control's mouseDown(): the press becomes a drag once the pointer has gone far enough.
    AM_DragDrop::Session& offerDragItems(AM_Clipboard::Initiator& initiator);
    AM_DragDrop::SessionCore& getDragCore();
    AM_DragDrop::Session& getDragSession();
    // From the window, which has put content, pointer and keys into the core.
    void dragEntered();
    // What a drop would do: one of AM_Clipboard::Operation.
    uint32_t dragOver();
    bool performDrop();
    void dragExited();
    // The editor's own drag is over, at that point of the window.
    void dragEnded(vec2 point);
    bool isArchiveInstallRunning() const;
    // Deletes the one before; a receiver may so delete itself from inside its timer call.
    void setArchiveReceiver(std::unique_ptr<iArchiveReceiver> receiver);

protected:
    // What only the assembled editor knows.
    virtual std::span<const AM_ControlTableRow> getBuiltInControlTypes() const = 0;
    virtual void collectBrowserPreferences(std::vector<const PreferenceDescriptor*>& list) = 0;
    // Takes a drag of soundsets, wherever it is dropped; null for any other drag.
    virtual std::unique_ptr<iArchiveReceiver> createArchiveReceiver(AM_DragDrop::Session& drag) = 0;
    // Makes a graphic of every picture in the folder.
    virtual void scanPictures(const path& folder, uint32_t theme) = 0;

private:
    // Each concern keeps its state, and the functions that only it needs, in its own sources.
    struct Life;
    struct Registry;
    struct Cursors;
    struct Painter;
    struct Displays;
    struct Pointer;
    struct Keys;
    struct Clock;
    struct Skins;
    struct Scripts;
    struct Preferences;
    struct Transfers;

    AM_View_Interface& viewInterface_;
    ProcessDescription description_;
    AM_Display* display_ = nullptr;
    AM_Window* window_ = nullptr;
    AM_ViewControl* rootControl_ = nullptr;  // owned, as a node of the object tree
    AM_Colour* currentColour_ = nullptr;
    AM_Graphic* currentGraphic_ = nullptr;
    std::unique_ptr<AM_ViewPrompts> prompts_;
    std::unique_ptr<AM_UndoHistory> undoHistory_;
    std::vector<uint32_t> learnControllers_;
    EditorOptions editorOptions_;
    vec2 viewOrigin_;
    float scale_ = 1.0f;
    uint32_t nextObjectId_ = 0;
    uint32_t skinState_ = 0;
    bool defaultGraphicsOffered_ = false;
    bool showKeyFocus_ = true;
    bool editorReady_ = false;
    bool editMode_ = false;

    AM_ConcernState<Life> life_;
    AM_ConcernState<Registry> registry_;
    AM_ConcernState<Cursors> cursors_;
    AM_ConcernState<Painter> painter_;
    AM_ConcernState<Displays> displays_;
    AM_ConcernState<Pointer> pointer_;
    AM_ConcernState<Keys> keys_;
    AM_ConcernState<Clock> clock_;
    AM_ConcernState<Skins> skins_;
    AM_ConcernState<Scripts> scripts_;
    AM_ConcernState<Preferences> preferences_;
    AM_ConcernState<Transfers> transfers_;
};
