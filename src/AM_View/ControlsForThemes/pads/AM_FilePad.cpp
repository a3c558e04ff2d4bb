/*
 * Collects paths of wave files from a drop, the clipboard, a file dialog or a sample folder and
 * writes them to text parameters. All of these ways end in takePath, which asks choosePort for a
 * port, checks the length and sends the text. The last path taken is also kept in path_, which
 * sets the pad's colour when no drag is over it. During a drag hover_ sets the colour instead, so
 * both leaving and dropping must reset it.
 */
#include "AM_View/ControlsForThemes/pads/AM_FilePad.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/ControlsForThemes/pads/AM_NumberedSlots.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/dialogs/AM_MessageBox.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"

namespace {

constexpr int numFilePorts = 8;
constexpr std::size_t longestPadPath = 511;
constexpr std::size_t shortestShownPath = 10;
constexpr std::string_view sampleFolderNames[] = {"Not", "Flat"};

constexpr AM_RGBA acceptedDropColour{0, 1, 0};
constexpr AM_RGBA refusedDropColour{1, 0, 0};
constexpr AM_RGBA emptyPadColour{0, 0, 0};
constexpr AM_RGBA loadedPadColour{0.7f, 0.7f, 0.7f};

// Slots are numbered in the order in which they are added; draw uses graphic 0, the first name in
// its list.
AM_NumberedSlots makeFilePadSlots() {
    AM_NumberedSlots slots;
    slots.addPorts("File Path %d", numFilePorts, PortKind::text);
    for (const char* name : {"Background", "Accept", "Reject", "Loaded"})
        slots.addColours(name);
    for (const char* name : {"File BG", "File Accept", "File Reject", "File Loaded"})
        slots.addGraphics(name);
    return slots;
}

// Those that exist already, not the promised ones.
std::vector<std::filesystem::path> listWaveFiles(const AM_Clipboard::Clipboard& content) {
    return content.getCompatiblePaths(
        {.kind = AM_Clipboard::Kind::file, .types = {AM_Clipboard::Type::wavAudio}});
}

std::optional<std::filesystem::path> findUserFolder(const AM_ViewMan& viewMan, FolderKind kind) {
    return SFindDirectory(kind, FolderDomain::user, productNames(viewMan.getProcessDescription()));
}

}  // namespace

const AM_ControlType AM_FilePad::type = AM_ControlType::of<AM_FilePad>("FilePad", {48, 48});

AM_FilePad::AM_FilePad(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    // Built on first use and shared by all pads.
    static const AM_NumberedSlots slots = makeFilePadSlots();
    setupPortsAndResources(slots.get());
    // sampleFolder_ has no initialiser, so this reset gives it its first value.
    AM_FilePad::getPropertyDescriptions().reset();
}

AM_Properties AM_FilePad::getPropertyDescriptions() {
    return {{"Use Sampefolder", sampleFolder_, sampleFolderNames, SampleFolder::unused}};
}

// ---- Paths ----

// The first bound one that is empty, else the last bound one.
int AM_FilePad::choosePort() const {
    // With ports 0 and 1 filled and 2 empty the answer is 2. When all eight are filled it is 7,
    // whose path is then replaced, and with no port bound it is 0.
    int last = 0;
    for (int port = 0; port < numFilePorts; ++port) {
        if (!getParamInfo(port))
            continue;
        if (getParameterValuePointer(port).text().empty())
            return port;
        last = port;
    }
    return last;
}

bool AM_FilePad::takePath(const std::filesystem::path& file) {
    const std::string path = file.string();
    const int port = choosePort();
    // A bound parameter must have a maximum above the path's length: with 256, a path of 255 bytes
    // fits and one of 256 is refused. The limit of 511 holds for unbound ports as well. A refused
    // path leaves path_ and the parameter unchanged.
    if (path.size() > longestPadPath ||
        (getParamInfo(port) && static_cast<float>(path.size()) >= getMaxValue(port))) {
        AM_STD::trace("WARNING: %s can't hold the path %s", getName(), path);
        return false;
    }
    path_ = path;
    sendParameterValue(port, AM_PortValue::text(path_));
    return true;
}

void AM_FilePad::clear() {
    // Emptying path_ brings back the empty colour, and emptying each port lets choosePort start
    // again at the first bound one.
    path_.clear();
    for (int port = 0; port < numFilePorts; ++port)
        sendParameterValue(port, AM_PortValue::text(""));
}

// ---- The menu ----

bool AM_FilePad::mouseDown(vec2 point, unsigned modifiers) {
    const AM_ControlRef<> self(this);  // another program may take its time over the clipboard
    const auto pasted = listWaveFiles(viewMan().transfers().startPasteSession()->content());
    // The pad may be gone after the wait for the clipboard, so no member may be used before this
    // check.
    if (!self)
        return false;
    // The paths are copied into the action, since it runs later, when the paste session is over.
    const auto paste = [this, pasted] {
        // Each file looks for a port anew, so several spread over the empty ones. Once those run
        // out, each further file replaces the path in the last bound port, and the last file
        // stays.
        for (const std::filesystem::path& file : pasted) {
            AM_STD::trace("Paste: %s", file.string());
            takePath(file);
        }
    };
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    // The item appears only if the clipboard has wave files; the others don't depend on it.
    if (!pasted.empty())
        menu.addAction("Paste", whileAlive(*this, paste));
    menu.addAction("Clear", whileAlive(*this, [this] { clear(); }));
    menu.addAction("Pick File", whileAlive(*this, [this] { pickFile(); }));
    if (sampleFolder_ == SampleFolder::flat)
        addSampleItems(menu);
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
    return false;
}

void AM_FilePad::pickFile() {
    AM_STD::trace("Pick File...");
    const auto folder = findUserFolder(viewMan(), FolderKind::wavetables);
    if (!folder)
        return;
    // The pad can disappear while the dialog is open, so the reference is tested before takePath,
    // along with whether a file was chosen.
    const AM_ControlRef<> self(this);
    const auto file = AM_Dialog::selectFile("Select a Sample", {{"Sample", {".wav"}}}, folder);
    if (self && file)
        takePath(*file);
}

void AM_FilePad::addSampleItems(AM_Menu::Menu& menu) {
    const auto folder = findUserFolder(viewMan(), FolderKind::samples);
    if (!folder)
        return;
    menu.addSeparator();
    for (const std::filesystem::path& file : AM_FilesystemSupport::list(*folder, false, true))
        menu.addAction(file.stem().string(), AM_Menu::verbatim,
                       whileAlive(*this, [this, file] { takePath(file); }));
}

// ---- Drops ----

AM_DragDrop::DropDescription AM_FilePad::getDropDescription(AM_DragDrop::Session& session) {
    AM_DragDrop::DropDescription description;
    const bool hasWaves = !listWaveFiles(session.content()).empty();
    if (hasWaves) {
        // Keeps only the unpack operation, and only if the source allows it; the session is told
        // the same choice.
        description.operation = session.allowedOperations() & AM_DragDrop::Operation::unpack;
        description.message = "Load Sample";
        session.setChosenOperation(description.operation);
    }
    // Without a wave file the description stays at its defaults and the pad shows the refusing
    // colour.
    setHover(hasWaves ? Hover::accepted : Hover::refused);
    return description;
}

void AM_FilePad::dragLeave(AM_DragDrop::Session&) {
    setHover(Hover::none);
}

bool AM_FilePad::performDrop(AM_DragDrop::Session& session) {
    // Comes before the early returns, so the drag colour goes away even when the drop is turned
    // down.
    setHover(Hover::none);
    // No drop is taken while an archive is being installed or presets are being scanned.
    if (viewMan().transfers().isArchiveInstallRunning() ||
        viewMan().getViewInterface().isPresetScanRunning())
        return false;
    const std::vector<std::filesystem::path> files = listWaveFiles(session.content());
    if (files.empty())
        AM_STD::trace("No Wav files in clipboard...");
    // Recorded once ahead of the loop, while the ports still have their old paths, because one
    // drop can change several of them.
    pushUndoOfAllPorts(*this);
    bool hasTaken = false;
    for (const std::filesystem::path& file : files) {
        AM_STD::trace("Drop: %s", file.string());
        // The compound assignment calls takePath for each file, even after a success, and the drop
        // counts as done if at least one path was taken.
        hasTaken |= takePath(file);
    }
    return hasTaken;
}

void AM_FilePad::setHover(Hover hover) {
    // Asks for a repaint only when the state changes, as getDropDescription can set the same one
    // repeatedly during a drag.
    if (std::exchange(hover_, hover) != hover)
        invalidate();
}

void AM_FilePad::draw(AM_Context& context) {
    drawGraphicSlot(context, getGraphic(0), getBounds());
    // A drag's colour goes before the one for the path. A path_ of fewer than ten characters
    // counts as empty here.
    if (hover_ != Hover::none)
        context.setColour(hover_ == Hover::accepted ? acceptedDropColour : refusedDropColour);
    else
        context.setColour(path_.size() < shortestShownPath ? emptyPadColour : loadedPadColour);
    context.fillRect(getBounds());
}
