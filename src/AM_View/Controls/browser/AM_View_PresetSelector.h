// The presets of a list's shown folder, in columns: a click loads one.
#pragma once

#include "AM_View/Controls/browser/PresetListView.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "presets/basics/PresetListItem.h"

class AM_View_PresetSaver;
class PresetFolder;

// Names run down the columns. The list scrolls by rows or, laid out horizontally, by columns; only
// what is on the screen is looked at.
class AM_View_PresetSelector : public PresetListView, public iPresetSelector {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        favouriteTextColour = scrollBarColour + 1,
        favouriteHiliteTextColour,
        favouriteBackColour,
        favouriteHiliteBackColour,
        junkTextColour,
        junkHiliteTextColour,
        junkBackColour,
        junkHiliteBackColour,
        scrollTrackColour,
        dividerColour,
    };

    AM_View_PresetSelector(AM_ViewMan& viewMan, const AM_Rect& bounds);

    std::string_view getModuleName() const override { return getListName(); }
    // It shows the name of each preset that is loaded here.
    void attachSaver(AM_View_PresetSaver* saver);
    AM_View_PresetSaver* getSaver() const;
    void setColumns(int columns);
    int getColumns() const;
    bool isHorizontal() const;

    // Where the item of that position lies, on the screen or off it.
    AM_Rect getItemRect(int index);
    void makeCurrentPresetVisible();
    // Loads the first preset, and gets the keys from now on.
    void enterList();

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool handleListKey(char32_t key, unsigned modifiers) override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void collectPreferences(std::vector<const PreferenceDescriptor*>& descriptors) override;
    void buildEditMenu() override;

    void dragStarted(AM_Clipboard::Clipboard& content) override;
    std::uint32_t allowedOperations() override;
    AM_Clipboard::DragImageStyle getDragImageStyle(const AM_Clipboard::Item& item) override;
    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session) override;
    bool performDrop(AM_DragDrop::Session& session) override;

private:
    using Path = std::filesystem::path;
    using Record = PresetListItem::Data;
    enum class ScrollType { vertical, horizontal, automatic };
    enum class IconPosition { left, right };

    // What a context menu is about.
    struct MenuSubject {
        std::shared_ptr<const void> rows;  // which the list may replace while the menu is open
        std::optional<Record> clicked;
        std::vector<const PresetListItem*> targets;
        bool canEdit = false;

        std::vector<Record> records() const;
        std::vector<Path> files() const;
    };

    void updateRows();
    int lineOf(int index) const;
    AM_Rect cellRect(int index) const;
    const PresetListItem* findItemAt(const ModulePresetList& list, vec2 point) const;
    void makeItemVisible(int index);
    void followSelection(const ModulePresetList& list);

    void findFirstPresets();
    void loadMarkIcons();
    AM_Graphic* getMarkIcon(std::int32_t mark) const;
    static bool isSearching(const ModulePresetList& list);
    void drawNotice(AM_Context& context, std::string& text, std::string_view key);
    void drawNothingFound(AM_Context& context, const ModulePresetList& list);
    bool isOnWayOut(const ModulePresetList& list, vec2 point) const;
    AM_Rect wayOutRect() const;
    void drawItem(AM_Context& context, const ModulePresetList& list, int index) const;
    void drawDividers(AM_Context& context) const;

    bool pressScrollBar(vec2 point);
    void pressItem(ModulePresetList& list, const PresetListItem& item, unsigned modifiers);
    void selectRange(ModulePresetList& list, const PresetListItem& item);
    void loadItem(ModulePresetList& list, const PresetListItem& item);
    void showNameInSaver(const ModulePresetList& list);
    bool handleArrow(ModulePresetList& list, char32_t arrow);
    void loadFarItem(ModulePresetList& list, char32_t key);

    void showContextMenu(ModulePresetList& list, const PresetListItem* item, vec2 point,
                         unsigned modifiers);
    void addMarkItems(AM_Menu::Menu& menu, ModulePresetList& list, const MenuSubject& subject);
    void addFileItems(AM_Menu::Menu& menu, ModulePresetList& list, const MenuSubject& subject);
    void addRevealItems(AM_Menu::Menu& menu, ModulePresetList& list, const MenuSubject& subject);
    void addConvertItem(AM_Menu::Menu& menu, ModulePresetList& list, const MenuSubject& subject);
    void addClipboardItems(AM_Menu::Menu& menu, ModulePresetList& list, const MenuSubject& subject);
    void openRenameDialog(const ModulePresetList& list, const Record& preset);
    void renamePreset(const Path& file, const std::string& name);
    void renameSelected(const ModulePresetList& list);
    void trashSelected(ModulePresetList& list);
    void showInOwnFolder(ModulePresetList& list);

    PresetFolder* findDropFolder(const AM_DragDrop::Session& session);
    void revealOneOf(const std::vector<Path>& files);

    int columns_;
    ScrollType scrollType_;
    float textOffset_;
    IconPosition iconPosition_;
    float columnGap_;

    int rowsPerColumn_ = 1;
    AM_ControlRef<> saver_;
    Path pressedFile_;   // one of several, which a click chooses alone
    Path menuFile_;      // outlined while its menu is open
    Path revealedFile_;  // the current preset, when it was last scrolled to
    bool dragsArchive_ = false;
    bool hasGreeted_ = false;  // it has been drawn with a library
    std::vector<AM_Graphic*> markIcons_;
    std::string busyNotice_;
    std::string emptyNotice_;
    std::string missingNotice_;
    std::string nothingFoundNotice_;
    AM_Presets::DbPath searchedRoot_;  // which that notice names
    std::string wayOutNotice_;
};
