// The state that several of the GUI manager's sources share, one record for each concern.
#pragma once

#include "AM_View/core/AM_Animation.h"
#include "AM_View/core/AM_ControlChains.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/iArchiveReceiver.h"
#include "AM_View/manager/AM_ClientList.h"
#include "AM_View/manager/AM_DeferredTasks.h"
#include "AM_View/manager/AM_DirtyRects.h"
#include "AM_View/manager/AM_ImageLoader.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "Platform/AM_Platform.h"

#include <array>
#include <deque>
#include <map>

struct AM_ViewMan::Life {
    static constexpr int32_t expectedObjects = 10000;

    // For the trace lines that time the start.
    double millisecondsSinceStart() const {
        return static_cast<double>(AM_Platform::nowNanoseconds() - startTime) * 1e-6;
    }

    AM_ObjectHost host{expectedObjects};
    int64_t startTime = AM_Platform::nowNanoseconds();
    uint32_t uiInstanceNumber = 0;
    bool isCounted = false;  // in the instance record
    bool isBeingDeleted = false;
};

struct AM_ViewMan::Registry {
    std::unique_ptr<AM_Colour> colours;  // each owns the siblings behind it
    std::unique_ptr<AM_Graphic> graphics;
    AM_ControlRef<> editorRoot;
    AM_ControlRef<AM_RootView> rootView;
    AM_ControlRef<> templateControl;
    AM_ControlRef<> missingResourcesPane;
    std::string activeLayerName;

    Registry();
    ~Registry();

    // Empties the process's lists of control types and converters.
    static void forgetTypes();
};

struct AM_ViewMan::Painter {
    void paint(AM_ViewMan& viewMan, std::span<const AM_Rect> rects);
    void paintAround(AM_ViewMan& viewMan, AM_Context& context, const AM_Rect& rect);
    void paintArea(AM_ViewMan& viewMan, AM_Context& context, const AM_Rect& area);

    AM_DirtyRects dirty;
    std::optional<AM_Rect> invalidationClip;
    std::optional<AM_Rect> excluded;
    std::vector<AM_ViewControl*> overlays;
    std::vector<AM_ControlRef<>> raisedOverlays;  // kept for the overlays' own use
    int overlayHolds = 0;
    bool isPainting = false;
    bool hasPainted = false;
};

struct AM_ViewMan::Displays {
    std::array<AM_ViewInfoLine, AM_ViewInfoLine::count> lines;
    AM_DisplayChain chain;
    bool isChainStale = false;
};

struct AM_ViewMan::Pointer {
    enum class Sweep { none, selecting, deselecting };
    static constexpr int numRecentParameters = 10;

    bool press(AM_ViewMan& viewMan, vec2 point, unsigned modifiers);
    void turnWheel(AM_ViewMan& viewMan, vec2 point, unsigned modifiers, int step);
    bool refusesEvents(AM_ViewMan& viewMan, vec2 point) const;
    // The control that was active loses its frame.
    void activate(AM_ViewControl* control);
    void endWheelCapture();
    void forgetHover();
    void hover(AM_ViewControl* control, vec2 point);
    void rememberParameter(AM_ViewControl& control);

    // The GUI editor's gestures. True when the press has started a sweep and goes no further.
    bool pressInEditMode(AM_ViewMan& viewMan, unsigned modifiers);
    static void selectOnly(AM_ViewMan& viewMan, AM_ViewControl* control);
    void sweepOver(AM_ViewControl* control) const;

    AM_ControlRef<> active;
    AM_ControlRef<> hovered;
    AM_ControlRef<> focused;
    AM_ControlRef<> wheelCapture;
    int wheelCaptureTicks = 0;
    vec2 lastPoint;
    vec2 lastHoverPoint{-1.0f, -1.0f};
    unsigned lastModifiers = 0;
    uint64_t numPresses = 0;
    std::array<const ParamInfo*, numRecentParameters> recentParameters{};  // the newest first
    AM_EventState eventState = AM_EventState::none;
    Sweep sweep = Sweep::none;
    bool isActivePressed = false;
    bool isTracking = false;
    bool isHoverAccepted = false;
    bool isDragging = false;      // a drag event is being handled
    bool isEventGuarded = false;  // so is a press, a wheel step or a key
};

struct AM_ViewMan::Keys {
    enum class Axis { none, horizontal, vertical };

    static bool edit(AM_ViewMan& viewMan, char32_t key, unsigned modifiers);
    bool play(AM_ViewMan& viewMan, char32_t key, unsigned modifiers);
    bool moveFocus(AM_ViewControl& active, char32_t arrow);

    AM_ControlRef<> grabber;
    AM_ControlRef<> arrowOrigin;
    Axis arrowAxis = Axis::none;
};

struct AM_ViewMan::Clock {
    void stepPresets(AM_ViewMan& viewMan, std::string_view listName, int direction);
    void followRequests(AM_ViewMan& viewMan);
    void runTasks(AM_ViewMan& viewMan);
    void switchTheme(AM_ViewMan& viewMan);
    void callTimerClients(AM_ViewMan& viewMan);
    void loadImages(AM_ViewMan& viewMan);

    std::function<int64_t()> now = AM_Platform::nowNanoseconds;
    AM_TimerChain chain;
    AM_ClientList<AM_TimerClient> timerClients;
    std::vector<AM_TimerClient*> waitingClients;  // for the user's answer, inside their call
    AM_ClientList<AM_LayoutClient> layoutClients;
    AM_DeferredTasks tasks;
    AM::Animation::Manager animations;
    AM_ImageLoader imageLoader;
    std::optional<int> pendingTheme;
    int presetSteps = 0;  // still to take; backwards when negative
    int startUpTicks = 5;
    bool isTicking = false;
    bool isRunningTasks = false;
    bool isChainStale = false;
    bool wantsRefresh = false;
    bool wantsModulatorUpdate = true;
    bool wantsFullModulatorUpdate = false;
    bool wantsImages = false;
    bool mayLoadImages = false;
};

struct AM_ViewMan::Skins {
    static void buildEditorRoot(AM_ViewMan& viewMan, AM_Rect bounds);
    // Replaces the skin's controls by those of the script.
    static void load(AM_ViewMan& viewMan, const std::optional<path>& script);
    // Lets the new controls take up their preferences, and tells them that the skin stands.
    static void announce(AM_ViewMan& viewMan, uint32_t typeMask);

    // The preference "DefaultSkin"; null with fewer than two themes.
    const PreferenceDescriptor* describeSkinChoice();

    std::map<AM_PathKind, path> paths;
    std::deque<AM_Theme> themes;
    std::vector<ValueName> themeNames;
    PreferenceDescriptor skinChoice;
    path setupPath;
    path themeFilePath;
    int numSetupControls = 0;  // that the script of these two has built, with those it includes
    std::vector<path> openScripts;  // the one that runs, and those that have included it
    bool absolutelyNoDrawing = false;
};

struct AM_ViewMan::Transfers {
    AM_DragDrop::Receiver* getReceiver() const;
    void leaveReceiver();

    AM_Clipboard::Exchange clipboard;
    std::weak_ptr<AM::Copy::Session> copySession;
    AM_DragDrop::SessionCore dragCore;
    AM_DragDrop::Session dragSession{dragCore};
    AM_ControlRef<> pressed;  // whose press has become the drag
    AM_ControlRef<> receiver;
    std::unique_ptr<iArchiveReceiver> archiveReceiver;
};
