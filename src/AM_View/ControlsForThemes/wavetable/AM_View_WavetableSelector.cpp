// The wavetable selector's record, and its two lines of text.
#include "AM_View/ControlsForThemes/wavetable/AM_View_WavetableSelector.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "wavetables/WavetablePath.h"

namespace {

// The order matches the Port enum, whose values are used as port numbers; a new port must be added
// at the same place in both.
constexpr AM_PortDescriptor wavetablePorts[] = {
    {"Wavetable File", PortKind::structure | PortKind::complex},
    {"Wavetable Status", PortKind::meter | PortKind::continuous},
};
// In the order of the Listener enum.
constexpr AM_PortDescriptor wavetableListeners[] = {
    {"Prev Folder", PortKind::numbers},
    {"Next Folder", PortKind::numbers},
    {"Prev Table", PortKind::numbers},
    {"Next Table", PortKind::numbers},
};
constexpr std::string_view wavetableColours[] = {"Background", "Border", "Text", "BackgroundHilite",
                                                 "TextHilite"};
// The place of "Text" in the list above, to be changed together with it.
constexpr int wavetableTextColour = 2;
constexpr std::string_view wavetableGraphics[] = {
    "WavetableSelectorBackground", "WavetableSelectorArrowPrevOff", "WavetableSelectorArrowPrevOn",
    "WavetableSelectorArrowNextOff"};

constexpr size_t longestDisplayLine = 127;
constexpr size_t longestFormulaExcerpt = 20;

// Cuts characters off the end until the text fits, and returns an empty view if not even one does.
// The font must be set in the context beforehand, as the measuring depends on it. The result
// refers to the caller's text and owns nothing.
std::string_view fitTextToWidth(std::string_view text, AM_Context& context, float width) {
    text = AM_STD::cutAtCharacter(text, longestDisplayLine);
    while (!text.empty() && context.measureString(text) > width)
        text = AM_STD::cutAtCharacter(text, text.size() - 1);
    return text;
}

}  // namespace

const AM_ControlType AM_View_WavetableSelector::type =
    AM_ControlType::of<AM_View_WavetableSelector>("WavetableSelector On-Off", {160, 40});

AM_View_WavetableSelector::AM_View_WavetableSelector(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = wavetablePorts,
                            .listeners = wavetableListeners,
                            .colours = wavetableColours,
                            .graphics = wavetableGraphics,
                            .flags = ControlFlag::timer});
    // Gives the control a text before the parameter has delivered a record. An updateDisplayText()
    // overridden in a derived class isn't reached from here, since that part of the object doesn't
    // exist yet.
    takeRecord({});
}

WaveTableTree::Root AM_View_WavetableSelector::getTree(WaveTableTree::Scan scan) const {
    return WaveTableTree::build(productNames(viewMan().getProcessDescription()), scan);
}

void AM_View_WavetableSelector::connectParameterPort(int port, const ParamInfo* parameter) {
    // A parameter of another kind, or one too small for a whole FileReference, is replaced by
    // null. The base class still gets the call, and the other code checks getParamInfo() before it
    // reads the port.
    if (port == filePort && parameter &&
        (parameter->kind != ParamKind::complex || parameter->maxValue < sizeof(FileReference))) {
        AM_STD::trace("Error: parameter %s can't hold a wavetable", parameter->longName);
        parameter = nullptr;
    }
    AM_FontControl::connectParameterPort(port, parameter);
}

void AM_View_WavetableSelector::setParameterValue(int port, const AM_PortValue& value) {
    // A value that holds no FileReference leaves the record and the text alone, but still goes on
    // to the base class.
    if (const auto record = value.as<FileReference>(); record && port == filePort)
        takeRecord(*record);
    AM_FontControl::setParameterValue(port, value);
}

// It may come from a preset: a path that leaves the wavetable folder counts as not found.
void AM_View_WavetableSelector::takeRecord(const FileReference& record) {
    fileRecord_ = record;
    // The path is read as a C string below, and a record from outside may fill the whole field
    // without a final zero.
    std::end(fileRecord_.path)[-1] = '\0';
    currentFullPath_.clear();
    // For a formula the path field holds the formula's text, so it must not be taken for a file.
    // In both of these cases the full path stays empty.
    if (fileRecord_.source != formula && fileRecord_.source != nothing) {
        const auto relative = toContainedPath(fileRecord_.path);
        // Only the control's own copy is marked; the parameter keeps the record it has.
        if (!relative)
            fileRecord_.status = notFound;
        // Without a usable relative path the full path points to the "Factory" folder, and if the
        // wavetable folder itself is absent it stays empty.
        if (const WaveTableTree::Root tree = getTree(); tree->isFolder())
            currentFullPath_ =
                tree->getFullPath() / (relative && !relative->empty() ? *relative : "Factory");
    }
    updateDisplayText();
}

void AM_View_WavetableSelector::sendRecord(Source source, Status status, std::string_view path) {
    FileReference record;
    // A path that exactly fills the field is refused too, because the last byte is needed for the
    // final zero. Nothing is sent then, and the parameter keeps its earlier choice.
    if (path.size() >= sizeof(record.path)) {
        AM_STD::trace("Error: the wavetable's path is too long: %s", path);
        return;
    }
    std::ranges::copy(path, record.path);
    record.source = source;
    record.status = status;
    sendParameterValue(filePort, AM_PortValue::record(record));
}

void AM_View_WavetableSelector::selectFile(const std::filesystem::path& relativePath) {
    if (kindOfWavetableFile(relativePath) != WavetableFileKind::none)
        sendRecord(file, inWavetableFolder, relativePath.string());
}

void AM_View_WavetableSelector::timer() {
    if (!isVisible() || !getParamInfo(statusPort))
        return;
    const float progress = getParameterValuePointer(statusPort).number();
    // Acts once for each change: while the progress rests at 1, the record isn't read again on
    // every tick.
    if (progress == lastProgress_)
        return;
    lastProgress_ = progress;
    AM_STD::trace("AM_View_WavetableSelector progress %f", progress);
    // At 1 the module has finished and may have changed the record's status, so the record is
    // fetched again and the text follows it.
    if (progress == 1.0f && getParamInfo(filePort))
        setParameterValue(filePort, getParameterValuePointer(filePort));
}

bool AM_View_WavetableSelector::handleMouseMove(vec2, vec2) {
    return !getPort(filePort)->hasFlag(ParamFlag::hidden);
}

void AM_View_WavetableSelector::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    const bool wasVisible = isVisible();
    AM_FontControl::setVisibleForLayer(visible, layers, asked);
    // The base class decides whether the control really appears or vanishes, so the states before
    // and after are compared. Only a real change clears the chosen folder, and the text is rebuilt
    // only if there was one, as the upper line was showing its name.
    if (isVisible() != wasVisible && std::exchange(chosenFolder_, std::nullopt))
        updateDisplayText();
}

// ---- Display ----

std::string AM_View_WavetableSelector::describePlace() const {
    // The status is checked before the disk, since an embedded table needs no file at the full
    // path.
    if (fileRecord_.status == embedded)
        return "Embedded in Preset";
    if (fileRecord_.status == notFound)
        return "File Not Found";
    if (fileRecord_.status == besidePreset)
        return viewMan().prompts().getLocale().getString("Preset Diretcory");
    // With the error code, a failing file system doesn't throw but counts as no file. For
    // "Factory/Saw.wav" the answer is "Factory"; for a path that is itself a folder it is
    // "<empty>".
    std::error_code error;
    return is_regular_file(currentFullPath_, error)
               ? currentFullPath_.parent_path().filename().string()
               : "<empty>";
}

void AM_View_WavetableSelector::updateDisplayText() {
    if (fileRecord_.source == formula) {
        // The excerpt is limited in bytes but cut at a character, so it may turn out slightly
        // shorter than the limit.
        const std::string excerpt(AM_STD::cutAtCharacter(fileRecord_.path, longestFormulaExcerpt));
        text_ = {"<formula>", excerpt + "..."};
    } else if (fileRecord_.source == nothing)
        text_ = {"Click here to", "Browse Wavetables"};
    else
        text_ = {describePlace(), currentFullPath_.filename().string()};
    // Comes after the cases above because the chosen folder's name replaces the upper line
    // whatever the source is.
    if (chosenFolder_)
        text_.upperLine = chosenFolderName_;
    invalidate();
}

void AM_View_WavetableSelector::drawLine(AM_Context& context, std::string_view text,
                                         const AM_Rect& rect) const {
    drawText(context, fitTextToWidth(text, context, rect.width), rect);
}

void AM_View_WavetableSelector::draw(AM_Context& context) {
    drawPlainFace(context, *this);
    // Without a text colour only the face is drawn.
    if (!useColour(context, wavetableTextColour))
        return;
    // Has to come before drawLine(), which measures the text to shorten it.
    useFont(context);
    AM_Rect half = getBounds();
    // Each line gets half the height: at the default 160 by 40 the lower one starts at 20.
    half.height /= 2.0f;
    drawLine(context, text_.upperLine, half);
    drawLine(context, text_.lowerLine, half.translated({0.0f, half.height}));
}
