// The wavetable selector's menu, and its steps from file to file.
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/ControlsForThemes/wavetable/AM_View_WavetableSelector.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/dialogs/AM_TextRequest.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "presets/basics/PresetMessages.h"

// ---- Steps ----

void AM_View_WavetableSelector::listenerValueChanged(int listener, const AM_PortValue& value) {
    // Indexed by the listener number itself, so the names must stand in the order of the listener
    // ids.
    constexpr const char* stepNames[] = {"PREVIOUS FOLDER", "NEXT FOLDER", "PREVIOUS FILE",
                                         "NEXT FILE"};
    AM_STD::trace("AM_View_WavetableSelector::listenerValueChanged %d %d", listener,
                  value.number());
    // A value of 0 makes no step, so a control that goes to 1 and back to 0 moves on by one file,
    // not two. The range check also guards the index into stepNames.
    if (value.number() == 0.0f || listener < previousFolder || listener > nextTable)
        return;
    // The undo entry is added before stepWavetable() selects another file. Without parameter info
    // the step still happens, but leaves no entry.
    if (const ParamInfo* parameter = getParamInfo(filePort)) {
        viewMan().history().addUndoObject(std::make_unique<AM_ViewControl_ParameterUndo>(
            viewMan(), "Change Wave Table", *parameter, this));
    }
    AM_STD::traceText(stepNames[listener]);
    // The first flag says whether to leave the folder, the second whether to go backwards:
    // nextFolder gives true and false, previousTable gives false and true.
    stepWavetable(listener == previousFolder || listener == nextFolder,
                  listener == previousFolder || listener == previousTable);
}

// Looks up the current file in the tree, picks one of its neighbours and selects that by its
// relative path. Going back by folder lands on the last file of the folder before: with A/1, A/2
// and B/1, it leads from B/1 to A/2.
void AM_View_WavetableSelector::stepWavetable(bool toOtherFolder, bool backwards) {
    // This local root keeps the nodes alive until the end of the step, even if a new scan replaces
    // the shared tree meanwhile.
    const WaveTableTree::Root tree = getTree();
    const WaveTableTree* current = tree->findByPath(currentFullPath_);
    // When the current file isn't in the tree, the root stands in for it. The walk begins there,
    // so every file counts as coming after it: a step forwards gives the first file, and one
    // backwards finds nothing and wraps to the last.
    const auto around = tree->collectNeighbours(current ? *current : *tree);
    const WaveTableTree* target =
        backwards ? (toOtherFolder ? around.previousInOtherFolder : around.previous)
                  : (toOtherFolder ? around.nextInOtherFolder : around.next);
    // Wraps round at the ends. A folder step also gets here when no other folder lies in that
    // direction.
    if (!target)
        target = backwards ? around.last : around.first;
    // Still null if the tree holds no file besides the current one; the selection then stays.
    if (target)
        selectFile(target->getRelativePath());
}

// ---- Building the menu ----

bool AM_View_WavetableSelector::mouseDown(vec2 point, unsigned modifiers) {
    // The menu entries carry pointers to nodes, so the tree is held in a member until a choice has
    // been handled, not just while the menu is built.
    menuTree_ = getTree();
    if (!menuTree_->isFolder()) {
        AM_STD::trace("current still == nullptr");
        return false;
    }
    // Null just means that no entry gets a check mark; the menu opens all the same.
    const WaveTableTree* current = menuTree_->findByPath(currentFullPath_);
    if (!current)
        AM_STD::trace("current == nullptr");

    viewMan().menus().beginMenu(this, point);
    const WaveTableTree& start = menuTree_->firstBranch();
    // A small collection fits into one nested menu. For a large one, the place of the click
    // decides: a y less than the centre's lists the folders, any other lists the files of one
    // folder.
    if (!menuTree_->isLargeCollection())
        addMenuItems(AM_Menu::rootMenu, start, current);
    else if (point.y < getBounds().centre().y)
        addFolderItems(start, current);
    else
        addFileItems(start, current);
    addCommandItems();
    return viewMan().menus().popupMenu(modifiers);
}

// The check mark compares addresses, so the checked node must come from the same tree as the
// listed one. The node itself goes along as the entry's pointer, which runMenuCommand() reads
// back.
void AM_View_WavetableSelector::addTreeItem(int menu, const WaveTableTree& node,
                                            const WaveTableTree* checked) {
    viewMan().menus().addMenuItem(menu, AM_Menu::makeId(ControlCommand::own), node.getName(),
                                  AM_Menu::checkMark(&node == checked), &node);
}

// What the node holds, with a sub-menu for each folder; the node itself when it holds nothing.
void AM_View_WavetableSelector::addMenuItems(int menu, const WaveTableTree& node,
                                             const WaveTableTree* current) {
    // Files get here through the recursion below: a file is passed on with its parent's menu and
    // adds itself to it. It also serves a start node that is a single file.
    if (node.getChildren().empty())
        addTreeItem(menu, node, current);
    for (const auto& child : node.getChildren()) {
        addMenuItems(
            child->isFolder() ? viewMan().menus().addSubMenu(menu, child->getName()) : menu, *child,
            current);
    }
}

// Puts the folders of all levels into one flat menu, the start node included if it holds anything.
// The check mark goes to the folder of the current file.
void AM_View_WavetableSelector::addFolderItems(const WaveTableTree& start,
                                               const WaveTableTree* current) {
    start.walk([&](const WaveTableTree& node) {
        if (!node.getChildren().empty())
            addTreeItem(AM_Menu::rootMenu, node, current ? current->getParent() : nullptr);
    });
}

void AM_View_WavetableSelector::addFileItems(const WaveTableTree& start,
                                             const WaveTableTree* current) {
    // The folder chosen last comes first, then that of the current file. It is kept as a path and
    // not as a node, so it can be found again in a newer tree; if it is gone from there, the start
    // node is listed instead.
    const WaveTableTree* folder = chosenFolder_ ? menuTree_->findByPath(*chosenFolder_)
                                  : current     ? current->getParent()
                                                : nullptr;
    for (const auto& child : (folder ? *folder : start).getChildren()) {
        // Sub-folders are left out here, as addFolderItems() offers them.
        if (!child->isFolder())
            addTreeItem(AM_Menu::rootMenu, *child, current);
    }
}

// These entries carry no node; their command is the index within the id, which runMenuCommand()
// switches on.
void AM_View_WavetableSelector::addCommandItems() {
    const auto add = [&](MenuCommand command, std::string_view text) {
        viewMan().menus().addMenuItem(
            AM_Menu::rootMenu, AM_Menu::makeId(ControlCommand::own, static_cast<uint32_t>(command)),
            text);
    };
    viewMan().menus().addMenuSeparator();
    add(MenuCommand::refresh, "Refresh Wavetables");
    add(MenuCommand::reveal, "Show in File Manager");
    if (fileRecord_.source != nothing)
        add(MenuCommand::unload, "Unload Current");
}

// ---- Commands ----

bool AM_View_WavetableSelector::executeMenuCommand(const AM_MenuChoice& choice) {
    // Reported as handled without doing anything, which keeps this command from the base class.
    if (choice.context == editMenuContext && choice.entry.command() == ControlCommand::attachPane)
        return true;
    // A choice that runMenuCommand() turns down goes on to the base class.
    if (choice.context == 0 && choice.entry.command() == ControlCommand::own &&
        runMenuCommand(choice.entry))
        return true;
    return AM_FontControl::executeMenuCommand(choice);
}

bool AM_View_WavetableSelector::runMenuCommand(const AM_Menu::Entry& entry) {
    switch (static_cast<MenuCommand>(entry.index())) {
        case MenuCommand::treeEntry: {
            const auto* node = entry.pointer<const WaveTableTree>();
            return node && chooseNode(*node);
        }
        case MenuCommand::enterTerm:
            if (entry.text == "Enter Term")
                requestFormula();
            return false;
        case MenuCommand::refresh:
            refresh();
            return true;
        case MenuCommand::reveal:
            revealCurrentFolder();
            return true;
        case MenuCommand::unload:
            sendRecord(nothing, notFound, {});
            return true;
    }
    return false;
}

// Selects a file, or remembers a folder of a large collection, whose files the file menu then
// lists. True means that the choice has been dealt with.
bool AM_View_WavetableSelector::chooseNode(const WaveTableTree& node) {
    if (!node.isFolder()) {
        // With no chosen folder, the file menu follows the folder of the current file again.
        chosenFolder_.reset();
        AM_STD::trace("before pathChanged() %s", node.getFullPath());
        AM_STD::trace("relative File %s", node.getRelativePath());
        selectFile(node.getRelativePath());
    } else if (menuTree_->isLargeCollection()) {
        chosenFolder_ = node.getFullPath();
        chosenFolderName_ = node.getName();
    } else {
        // Reached when a small collection is empty: addMenuItems() then lists the root itself,
        // which is a folder.
        AM_STD::trace("user chose wavtebale directory... why?");
        return false;
    }
    updateDisplayText();
    return true;
}

void AM_View_WavetableSelector::requestFormula() {
    // The callback captures this, so it must not run once the control is gone.
    const auto accept = [this](const std::string& text) {
        formula_ = text;
        AM_STD::trace("Input: %s", formula_);
        sendRecord(formula, notFound, formula_);
    };
    // The request starts from the last formula, and takes its length limit from the size of the
    // path field.
    viewMan().textInput().requestTextInput(*this, {formula_, sizeof(FileReference::path), accept});
}

void AM_View_WavetableSelector::revealCurrentFolder() const {
    std::error_code error;
    // With an error code, a failed check counts as "doesn't exist" instead of throwing. An empty
    // current path has an empty parent, so nothing is opened for it.
    if (exists(currentFullPath_.parent_path(), error))
        AM_FilesystemSupport::reveal(currentFullPath_.parent_path());
}

void AM_View_WavetableSelector::refresh() {
    // The result can be dropped, since mouseDown() and stepWavetable() each ask for the tree anew.
    // Nodes of the last menu stay alive through menuTree_.
    getTree(WaveTableTree::Scan::again);
    updateDisplayText();
}

void AM_View_WavetableSelector::receiveMessage(AM_Object* sender, AM_Message message) {
    // New content may have brought wavetables along. This message ends here and isn't passed to
    // the base class.
    if (message.is<AM_Message_ContentInstalled>())
        refresh();
    else
        AM_FontControl::receiveMessage(sender, message);
}
