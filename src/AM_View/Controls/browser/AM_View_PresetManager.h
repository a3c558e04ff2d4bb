// The folder tree of a preset list: a click shows a folder, and presets are dropped onto one.
#pragma once

#include "AM_View/Controls/browser/PresetListView.h"
#include "presets/folders/PresetFolder.h"

// Folders are kept as their tree paths, and looked up at each use.
class AM_View_PresetManager : public PresetListView {
public:
    static const AM_ControlType type;
    enum ColourSlot { scrollTrackColour = scrollBarColour + 1 };
    enum GraphicSlot { backgroundGraphic, openTriangleGraphic, closedTriangleGraphic };

    AM_View_PresetManager(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Within a browser, a double click makes a folder the display root.
    void setInBrowser(bool isInBrowser) { isInBrowser_ = isInBrowser; }
    // Where the folder's row lies, on the screen or off it; nothing when it has none.
    std::optional<AM_Rect> getFolderRect(const AM_Presets::DbPath& folder);

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool handleListKey(char32_t key, unsigned modifiers) override;
    void timer() override;
    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

    void dragStarted(AM_Clipboard::Clipboard& content) override;
    std::uint32_t allowedOperations() override;
    AM_Clipboard::DragImageStyle getDragImageStyle(const AM_Clipboard::Item& item) override;
    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session) override;
    void dragLeave(AM_DragDrop::Session& session) override;
    bool performDrop(AM_DragDrop::Session& session) override;

private:
    using DbPath = AM_Presets::DbPath;

    struct Row {
        PresetFolder* folder = nullptr;
        float left = 0.0f;  // of its triangle
    };

    // Answers their number.
    int updateRows();
    float getRowWidth() const;
    AM_Rect rowRect(int index) const;
    // Without a folder outside the rows.
    Row getRow(int index) const;
    Row rowAtPoint(vec2 point);
    std::optional<int> findRow(const DbPath& folder) const;
    PresetFolder* findFolder(const DbPath& folder) const;
    void revealShownFolder();
    void goUp(ModulePresetList& list);
    void watchLibrary(ModulePresetList& list);

    void drawRow(AM_Context& context, const ModulePresetList& list, int index) const;
    void drawTriangle(AM_Context& context, const Row& row, const AM_Rect& line) const;

    bool pressScrollBar(vec2 point);
    bool pressName(PresetFolder& folder, unsigned modifiers);
    void toggleFolder(PresetFolder& folder);
    bool showNeighbour(ModulePresetList& list, int direction);

    void showFolderMenu(PresetFolder* folder, vec2 point, unsigned modifiers);
    void addFolderActions(AM_Menu::Menu& menu, ModulePresetList& list, PresetFolder* folder);
    void addExpansionMenu(AM_Menu::Menu& menu, const ModulePresetList& list);
    void addHiddenFoldersMenu(AM_Menu::Menu& menu, const ModulePresetList& list);
    // The action runs only if the folder is still in the tree then.
    std::function<void()> actOn(const PresetFolder* folder,
                                std::function<void(PresetFolder&)> action);
    void openNewFolderDialog(const PresetFolder& parent);
    void openRenameFolderDialog(const PresetFolder& folder);

    void setDropTarget(const DbPath& folder);
    void scrollDuringDrag();

    float textCorrection_;
    float scrollBarWidth_;
    float indentPerLevel_;
    float iconDistance_;

    bool isInBrowser_ = false;
    DbPath pressedFolder_;
    DbPath menuFolder_;
    DbPath dropTarget_;
    FolderDragMode dragMode_ = FolderDragMode::plain;
    int autoScroll_ = 0;  // rows per step, while a drag rests at an edge
    int64_t lastScrollStep_ = 0;
};
