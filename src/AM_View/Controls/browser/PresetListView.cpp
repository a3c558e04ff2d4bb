/*
 * The common base of views that show a preset list as rows: it finds the list by name, draws
 * ground, names and scroll bar, and handles copying, pasting and dragging of files. The list isn't
 * kept as a pointer but looked up by listName_ at each use, so callers must expect null. Sizes
 * that scripts can set pass through limitedSize before they are used.
 */
#include "AM_View/Controls/browser/PresetListView.h"

#include "AM_View/Controls/browser/BrowserSupport.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_TextLine.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "Platform/AM_Input.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/LibraryFiles.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTransfers.h"
#include "presets/lists/ShownPresets.h"

namespace {

constexpr AM_PortDescriptor listViewPorts[] = {{"MPreset", PortKind::text}};
constexpr std::string_view rowAlignmentNames[] = {"left", "center", "right"};
constexpr std::string_view rowVAlignmentNames[] = {"top", "center", "bottom"};
constexpr float lowestRow = 4.0f;
constexpr float highestRow = 99.0f;
constexpr float widestThumb = 16.0f;

}  // namespace

PresetListView::PresetListView(AM_ViewMan& viewMan, const AM_Rect& bounds,
                               const AM_ControlType& type,
                               std::span<const std::string_view> colours,
                               std::span<const std::string_view> graphics)
    : AM_FontControl(viewMan, bounds, type), listName_(mainPresetListName) {
    setupPortsAndResources({.ports = listViewPorts, .colours = colours, .graphics = graphics});
    // Text without a colour of its own falls back to black.
    if (!getColour(textColour))
        storeColour(viewMan.resources().findColour("black"), textColour);
}

AM_Properties PresetListView::addCommonProperties(const AM_Properties& own,
                                                  std::string_view alignmentName,
                                                  std::string_view vAlignmentName) {
    return addResizeProperties(
        own + AM_Properties{
                  {alignmentName, textAlignment_, rowAlignmentNames, AM_TextAlignment::left},
                  {vAlignmentName, textVAlignment_, rowVAlignmentNames, AM_TextVAlignment::centre},
                  {"Scroll Thumb Width", thumbWidth_, 1, widestThumb, 10, 1},
              });
}

void PresetListView::showList(std::string_view name) {
    // Only another list starts at the top; naming the same one again keeps the scroll position.
    if (std::exchange(listName_, name) != name)
        scroller_.scrollTo(0);
    invalidate();
}

ModulePresetList* PresetListView::getList() const {
    return ModulePresetList::find(viewMan(), listName_);
}

// Null stands both for a list that is missing and for one that can't be read now, so callers need
// a single test.
ModulePresetList* PresetListView::getReadableList() const {
    ModulePresetList* list = getList();
    return list && list->library().canRead() ? list : nullptr;
}

void PresetListView::connectParameterPort(int port, const ParamInfo* parameter) {
    // When the port is disconnected the parameter is null, and the view keeps the list it had.
    if (port == 0 && parameter)
        showList(provideListFor(viewMan(), *parameter));
    AM_FontControl::connectParameterPort(port, parameter);
}

float PresetListView::getLineHeight() const {
    return limitedSize(lineHeight_, lowestRow, highestRow);
}

int PresetListView::countWholeRows() const {
    // At least one row, even in a view lower than a line: a height of 50 with lines of 20 gives 2,
    // a height of 10 gives 1. The line height is never below 4, so the division is sound.
    return std::max(AM_PixelRect::truncate(getBounds().height / getLineHeight()), 1);
}

void PresetListView::invalidateIf(bool hasChanged) {
    if (hasChanged)
        invalidate();
}

void PresetListView::mouseDrag(vec2 point) {
    invalidateIf(scroller_.drag(point));
}

void PresetListView::layOutScrollBar(const AM_Rect& strip, bool isVertical) {
    scroller_.layOut(strip, isVertical, limitedSize(thumbWidth_, 1.0f, widestThumb));
}

void PresetListView::drawGround(AM_Context& context) const {
    drawGraphicSlot(context, getGraphic(0), getBounds());
    // Painted after the graphic and therefore over it.
    fillWithColour(context, getColour(backgroundColour), getBounds());
    // The font stays set for drawName, which chooses none itself.
    context.setFont(getFont());
    context.setFontSize(limitedSize(textSize_, lowestRow, highestRow));
}

void PresetListView::drawName(AM_Context& context, const AM_Colour* colour, std::string_view name,
                              const AM_Rect& rect) const {
    const AM_ClipScope clip(context, rect.inset(0.0f, firstRowOffset));  // room for descenders
    context.setColourObject(colour);
    // The same limits as in drawGround, or the line would be placed for another size than the one
    // it is drawn in.
    const float size = limitedSize(textSize_, lowestRow, highestRow);
    context.drawTextInside(name, placeTextLine(rect, textVAlignment_, size), textAlignment_,
                           textVAlignment_ != AM_TextVAlignment::top);
}

void PresetListView::drawScrollBar(AM_Context& context, int trackSlot) const {
    scroller_.draw(
        context, {getColour(trackSlot), getColour(scrollBorderColour), getColour(scrollBarColour)});
}

void PresetListView::ignorePress() {
    // Remembers the press by its number. The next press has another one, so nothing needs to be
    // reset when the button is released.
    ignoredPress_ = viewMan().pointer().getMouseDownCount();
}

bool PresetListView::isPressIgnored() const {
    // 0 means that no press has been ignored yet.
    return ignoredPress_ != 0 && ignoredPress_ == viewMan().pointer().getMouseDownCount();
}

// Also while there is nothing to copy or paste: the host would take its own regions.
bool PresetListView::handleListKey(char32_t key, unsigned modifiers) {
    const bool copies = key == 'c' || key == 'C';
    // Control or alt must be held alone; with a further modifier the key is left to others.
    if (!(copies || key == 'v' || key == 'V') ||
        (modifiers != AM_Modifier::control && modifiers != AM_Modifier::alt))
        return false;
    ModulePresetList* list = getList();
    if (!list || !list->library().canWrite())
        return true;
    // The selection is read below, so rows that are still on their way must arrive first.
    list->shown().awaitRows();
    if (!copies)
        pasteIntoShownFolder();
    else if (list->shown().countSelected() > 0)
        copyPresets(list->shown().getSelection());
    return true;
}

void PresetListView::copyPresets(const std::vector<AM_Clipboard::Path>& files) {
    // The session is a temporary, which lives until the end of this statement and thus through the
    // whole copying.
    if (const ModulePresetList* list = getList())
        list->transfers().copyToClipboard(files,
                                          viewMan().transfers().startCopySession()->content());
}

void PresetListView::pasteIntoShownFolder() {
    // Held in a variable, because its content is still read in copyFromClipboard.
    const auto session = viewMan().transfers().startPasteSession();
    ModulePresetList* list = getList();
    if (PresetFolder* folder = list ? list->shown().getDisplayedFolder() : nullptr)
        list->transfers().copyFromClipboard(*folder, session->content());
}

// Refuses drags while an archive is being installed or presets are scanned. A drag without an
// initiator is accepted; one that has an initiator must come from a list of the same type.
bool PresetListView::isOpenFor(const AM_DragDrop::Session& session) {
    AM_Clipboard::Initiator* source = session.initiator();
    return getList() && !viewMan().transfers().isArchiveInstallRunning() &&
           !viewMan().getViewInterface().isPresetScanRunning() &&
           (!source || source->getSourceName() == getSourceName());
}

// The folder that takes them inside the editor has the database follow.
void PresetListView::itemsMoved(const std::vector<AM_Clipboard::Path>& paths, bool droppedInside) {
    // After a drop outside, the files have to be deleted here to make the copy a move. After a
    // drop inside, the list stays null and nothing is done.
    if (ModulePresetList* list = droppedInside ? nullptr : getList())
        list->files().deleteItems(paths);
}

// The type of the list, not its name, so that views of different lists of one type can exchange
// presets.
std::string PresetListView::getSourceName() {
    const ModulePresetList* list = getList();
    return list ? list->getShortTypeName() : "";
}
