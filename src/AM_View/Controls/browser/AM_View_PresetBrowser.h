// The frame of the preset browser: it binds the skin's named children, lays them out and searches.
#pragma once

#include "AM_View/Controls/browser/AM_View_TagFilter.h"
#include "AM_View/manager/AM_Command.h"
#include "presets/basics/DbPath.h"

class AM_View_Button;
class AM_View_Label;
class AM_View_PresetManager;
class AM_View_PresetSelector;
class AM_View_TextInput;
class PresetSearchItemFolder;
namespace AM_Presets {
struct SearchItem;
}

// Works on the list "Presets". A child that is missing, or of another type, is done without.
class AM_View_PresetBrowser : public AM_ViewControl,
                              public AM_TagFilterDelegate,
                              public AM_TextInputDelegate,
                              public AM_View_MenuDelegate,
                              public AM_View_ProgressDelegate {
public:
    static const AM_ControlType type;
    // Four for the idle indicator and four for the busy one: background, frame, text, progress.
    enum ColourSlot { backgroundColour, borderColour, firstIdleColour, firstBusyColour = 6 };

    AM_View_PresetBrowser(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void boundsChanged() override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void timer() override;
    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;
    void propertyChanged(std::string_view /*name*/) override { updatePanes(); }

    void tagSelectionChanged(const TagSelection& selection) override;
    void textInputChanged(AM_ViewControl& sender, const std::string& text, bool cancelled) override;
    void textInputKey(AM_ViewControl& sender, const std::string& text, char32_t key) override;
    std::optional<bool> contextMenu(AM_ViewControl& sender, vec2 point,
                                    unsigned modifiers) override;
    float getProgress(AM_ViewControl& indicator) override;

private:
    struct Children {
        AM_ControlRef<AM_Layout::Stack> folderPane, presetPane, inspectorPane;
        AM_ControlRef<AM_Layout::Stack> treeFrame, filterFrame, displayRootFrame;
        AM_ControlRef<AM_View_Button> directoryButton, searchButton, junkButton, tagInspectorButton;
        AM_ControlRef<AM_View_Button> presetMenuButton, inspectorMenuButton;
        AM_ControlRef<AM_View_Label> restoreLabel, displayPathLabel, shownFolderLabel;
        AM_ControlRef<AM_View_TagFilter> tagFilter;
        AM_ControlRef<AM_View_PresetManager> tree;
        AM_ControlRef<AM_View_PresetSelector> selector;
        AM_ControlRef<AM_View_TextInput> searchField;
        AM_ControlRef<AM_StateButton::Control> indicator;
    };

    ModulePresetList* getList() const;
    template <typename Control>
    Control* findPart(std::string_view name);
    AM_View_Button* bindCommandButton(std::string_view name, std::string_view text,
                                      AM_Command command);
    void bindChildren();
    void connectChildren();

    bool showsInspector() const;
    void setSearchMode(bool isOn);
    void updatePanes();
    void layOutPanes(int presetColumns, int inspectorColumns);
    void updateButtons();
    void updateRestoreLabel();
    void updateFolderLabels();
    void showDatabaseState();
    void findFirstPresets();
    void showPathMenu(ModulePresetList& list, vec2 point, unsigned modifiers);

    void followSearch(AM_Message message);
    PresetSearchItemFolder* findSearchFolder() const;
    void startSearch(const std::string& text, const TagSelection& selection);
    void editSearch(const std::string& text, const TagSelection& selection);
    void searchFor(const std::string& text);
    void leaveSearch();
    void endSearch();
    void adoptShownSearch();
    void syncSearchText();
    void syncTagFilter();

    int columns_;
    int spacing_;
    int marginH_;
    int marginV_;

    Children children_;
    bool isSearchMode_ = false;
    bool hasGreeted_ = false;
    float indicatedLength_ = -1.0f;

    std::shared_ptr<AM_Presets::SearchItem> currentSearch_;
    std::string searchedText_;               // as it was typed
    AM_Presets::DbPath folderBeforeSearch_;  // where Escape leads back
    bool startsNewSearch_ = false;  // the search was picked in the tree, and edits leave it alone
    bool isStartingSearch_ = false;
};
