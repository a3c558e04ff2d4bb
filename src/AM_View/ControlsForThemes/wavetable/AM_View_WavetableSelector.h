// Shows a module's wavetable, and chooses another from a menu or step by step.
#pragma once

#include "AM_View/ControlsForThemes/wavetable/WaveTableTree.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AudioModulesFrame/dsp/AM_AudioBuffer.h"

// Every choice goes to the parameter as a FileReference. The module loads the file, notes in the
// record where it found it, and then sets its progress to 1.
class AM_View_WavetableSelector : public AM_FontControl {
public:
    static const AM_ControlType type;
    enum Port { filePort, statusPort };
    enum Listener { previousFolder, nextFolder, previousTable, nextTable };

    struct DisplayText {
        std::string upperLine;
        std::string lowerLine;

        bool operator==(const DisplayText&) const = default;
    };

    AM_View_WavetableSelector(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // Relative to the wavetable folder; what is no wavetable file is ignored.
    virtual void selectFile(const std::filesystem::path& relativePath);
    const DisplayText& getDisplayText() const { return text_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void listenerValueChanged(int listener, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void timer() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;
    void draw(AM_Context& context) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;

protected:
    virtual void updateDisplayText();

private:
    // The values of a FileReference's fields.
    enum Status : uint32_t { notFound = 0, inWavetableFolder = 2, besidePreset = 3, embedded = 6 };
    enum Source : uint32_t { file = 0, formula = 3, nothing = 4 };

    enum class MenuCommand : uint32_t { treeEntry, enterTerm, refresh, reveal, unload };

    WaveTableTree::Root getTree(WaveTableTree::Scan scan = WaveTableTree::Scan::whenMissing) const;
    void takeRecord(const FileReference& record);
    void sendRecord(Source source, Status status, std::string_view path);
    std::string describePlace() const;
    void drawLine(AM_Context& context, std::string_view text, const AM_Rect& rect) const;

    void stepWavetable(bool toOtherFolder, bool backwards);
    void addTreeItem(int menu, const WaveTableTree& node, const WaveTableTree* checked);
    void addMenuItems(int menu, const WaveTableTree& node, const WaveTableTree* current);
    void addFolderItems(const WaveTableTree& start, const WaveTableTree* current);
    void addFileItems(const WaveTableTree& start, const WaveTableTree* current);
    void addCommandItems();
    bool runMenuCommand(const AM_Menu::Entry& entry);
    bool chooseNode(const WaveTableTree& node);
    void requestFormula();
    void revealCurrentFolder() const;
    void refresh();

    FileReference fileRecord_;
    std::filesystem::path currentFullPath_;
    std::string formula_ = "sin(pi*2*phase)";
    DisplayText text_;
    float lastProgress_ = 0.0f;
    // In a large collection: the folder whose files the next menu lists.
    std::optional<std::filesystem::path> chosenFolder_;
    std::string chosenFolderName_;
    WaveTableTree::Root menuTree_;  // keeps the nodes of an open menu alive
};
