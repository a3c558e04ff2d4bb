// Saves the sound or, bound to a module's preset parameter, loads, saves and copies that module.
// The property "module" names one that has no such parameter.
#pragma once

#include "AM_View/Controls/common/AM_HoverHelp.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/dialogs/AM_DialogValues.h"
#include "AM_View/transfer/AM_DragDrop.h"

#include <functional>

class ModulePresetList;

// Bound, it shows the name of the module's preset or of the tuning. It takes one dropped file.
class AM_View_PresetSaver : public AM_FontControl, public AM_DragDrop::Receiver {
public:
    static const AM_ControlType type;
    enum Port { presetPort, formatPort, lockablePort };
    enum ColourSlot { backgroundColour, borderColour, textColour };

    AM_View_PresetSaver(AM_ViewMan& viewMan, const AM_Rect& bounds);

    const std::string& getShownText() const { return shownText_; }
    // Into the parameter, cut to what that holds; nothing while unbound.
    void setDisplayedPresetName(std::string_view name);
    // Into one buffer for all editors of the process.
    void copy();

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2, vec2) override { return help_.show(); }
    void mouseLeave(vec2, vec2) override { help_.hide(); }
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void buildEditMenu() override;
    void addContextMenuItems(AM_Menu::Menu& menu) override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session) override;
    bool performDrop(AM_DragDrop::Session& session) override;

private:
    // Has what was there when the dialog opened. False when nothing was saved.
    using SaveAction =
        std::function<bool(ModulePresetList&, const std::string& name, const AM_Dialog::Result&)>;

    ModulePresetList* getList() const;
    bool servesModule() const;
    bool connectToEngine(int port, std::string_view module, std::string_view parameter);
    void showListType();
    // The module whose presets these are, as people call it.
    std::string nameOwner() const;
    void openBrowserPanes();
    void quickSave(unsigned modifiers);

    void showMainMenu(vec2 point, unsigned modifiers);
    void addFormatItems(AM_Menu::Menu& menu);
    void addTagPaneItem(AM_Menu::Menu& menu);
    void showModuleMenu(vec2 point, unsigned modifiers);
    void addPresetItems(AM_Menu::Menu& menu, ModulePresetList& list);
    void load(const std::filesystem::path& file);
    std::string getCopiedModule() const;
    const ParamInfo* findCopyButton() const;
    bool canPaste() const;
    void paste();
    void revealInFileBrowser() const;

    void openSavePatchDialog();
    void openModulePresetDialog();
    void askAndSave(const std::string& dialog, AM_Dialog::Values values, std::string_view name,
                    const SaveAction& save);
    void askUntilSaved(const std::string& dialog, const AM_Dialog::Values& values,
                       const SaveAction& save);

    std::string listName_ = mainPresetListName;
    std::string moduleName_;  // of a module without a preset parameter
    std::string shownText_ = ".!.";
    AM_ControlRef<AM_View_Pane> clientPane_;
    bool opensBrowser_;
    bool canCopyPaste_;
    bool canSave_;
    AM_HoverHelp help_{*this};
};
