// The cells of the curve editor's palette: what they show, what they do, and their icons.
#include "AM_View/ControlsForThemes/curves/AM_UnorderedSplineEditor.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"
#include "AM_View/graphics/AM_View_SVG.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AM_View/svg/AM_SvgCurves.h"

namespace {

namespace CurveCells {

using enum ToolCode;
using Kind = PaletteItem::Kind;

// Turns a table of rows into the palette's cells and then keeps cells, editor and icons in step.
// buildPalette has to run first, since updateItems and makeCurveIcon look cells up by code.
// updateItems resets the cells, then lets the editor and after it the current controller fill them
// in. A press arrives in executeTool, where the editor handles the codes it knows and hands the
// others to the controller. refreshIcons redraws the icons of guides and shapes whose curves have
// changed.
enum Group {
    global,
    importing,
    modes,
    grid,
    guides,
    shapes,
    options,
    tools,
    actions,
    copying,
    selection,
    transition,
    properties
};
// In the order of Group, because a cell carries the number and not the name: grid is 3 and finds
// "GridConstraints".
constexpr const char* groupNames[] = {
    "Global", "Import",  "Main", "GridConstraints", "Guides",     "Shapes",    "Options",
    "Tools",  "Actions", "Copy", "Selection",       "Transition", "Properties"};

constexpr std::string_view reticulators[] = {"Match", "Smooth", "Linear"};
constexpr std::string_view precisions[] = {"Low", "Medium", "High", "Extreme"};
constexpr std::string_view dissimilarities[] = {"Total", "Blockwise", "Sequential", "Recursive",
                                                "MiddlePoint"};
constexpr std::string_view curvatures[] = {"L", "S", "Lpointy", "Lsharp", "Ssharp", "Q"};
constexpr std::string_view morphTypes[] = {"Crossfade", "Point By Point", "Closest X",
                                           "Closest X & Y", "Peaks & Valleys"};
constexpr std::string_view moveModeNames[] = {"Squish", "Keep Shape", "Keep Order", "Env Mode"};
// Turns a choice into a mode and back, so it must keep the order of moveModeNames. Index 2 is
// keepOrder and reads "Keep Order".
constexpr std::array moveModes{UnoSpline::MoveMode::squish, UnoSpline::MoveMode::keepShape,
                               UnoSpline::MoveMode::keepOrder, UnoSpline::MoveMode::envelope};

// Cells that are alike but for their codes.
struct Row {
    Group group;
    Kind kind;
    std::vector<ToolCode> codes;
    std::string_view name = {};  // without one, the code's
    int minimum = 0;
    int maximum = 0;
    std::span<const std::string_view> choices = {};
    // An index into codes, not a code. At -1 buildPalette marks no head, member or front.
    int front = -1;  // they are a stack, and show this one of them
};

// The maximum is the last index and not the count, so three choices give 0 to 2. The texts aren't
// copied into the row and must outlive it.
Row choice(Group group, ToolCode code, std::span<const std::string_view> choices) {
    return {group, Kind::Choice, {code}, {}, 0, static_cast<int>(choices.size()) - 1, choices};
}

// The front may differ from the head: with Select, HSelect and front 1, the head is Select but the
// one on show is HSelect. The front must be an index into codes.
Row stack(Group group, Kind kind, std::vector<ToolCode> codes, int front = 0) {
    return {.group = group, .kind = kind, .codes = std::move(codes), .front = front};
}

// The order of the rows is the order of the cells, and a group may come back further down, as grid
// does after guides.
std::vector<Row> makeRows() {
    return {
        {global, Kind::Switch, {Listen, Help}},
        {global, Kind::Spacer, {Spacer}, "----"},
        {importing, Kind::Switch, {ImportToggle}, "[close]"},
        {importing, Kind::Integer, {ImportTolerance}, "Tolerance", 0, 10},
        {importing, Kind::Integer, {ImportMaxNumPoints}, "Max Points", 8, 100},
        {importing, Kind::Switch, {ImportOptimizeEnds, ImportOptimizePhase}},
        {importing, Kind::Integer, {ImportMaxNumFrames}, "Max Frames", 2, 16},
        choice(importing, ImportReticulator, reticulators),
        choice(importing, AnalysisPrecision, precisions),
        choice(importing, Dissimilarity, dissimilarities),
        {importing, Kind::Switch, {PitchOrAll, ImportDo}},
        {modes, Kind::Tool, {Shapes, Edit, Morph, PreviousCurve, NextCurve}},
        {grid, Kind::Switch, {HarmonicGrid}},
        {grid, Kind::Integer, {GX}, "Grid X", 4, 32},
        {grid, Kind::Integer, {GY}, "Grid Y", 2, 24},
        stack(grid, Kind::Switch, {GridSnapXY, GridSnapX, GridSnapY}),
        choice(grid, SqueezeTrimStop, moveModeNames),
        {guides, Kind::Tool, {EditGuide, Guide1, Guide2, Guide3}},
        {grid, Kind::Switch, {ShapeFlipX, ShapeFlipY, ShapeAutoFlip}},
        {shapes, Kind::Tool, {Shape01, Shape02, Shape03, Shape04, Shape05, Shape06, Shape07}},
        {shapes, Kind::Tool, {Shape08, Shape09, Shape10, Shape11, Shape12, GridMoveY, GridStep}},
        choice(options, CurvatureSelect, curvatures),
        stack(options, Kind::Tool, {MoveXY, MoveX, MoveY}),
        {options, Kind::Tool, {MorphVector}},
        stack(options, Kind::Tool, {Select, HSelect}, 1),
        {options, Kind::Switch, {Handles}},
        {tools, Kind::Tool, {ArrowTool, AddPoints, PointSplit, Paint}},
        {copying, Kind::Action, {Copy, CopySVG, Paste}},
        {tools, Kind::Tool, {Scale, Multiply}},
        stack(tools, Kind::Tool, {WarpLinear, WarpExpo, WarpCubic}),
        {tools, Kind::Tool, {Rotate, ExpoForm, Pinch, HandleRotate}},
        {actions, Kind::Action, {FlipX, FlipY, SinOMatic, Simplify, Beautify, LineUp, DistributeX}},
        {actions, Kind::Action, {CleanUp, ForceGrid, ExportWav, Add1, Add4, Double, Half}},
        {properties, Kind::Switch, {CloseShapeLeft, CloseShapeRight}},
        {actions, Kind::Action, {Delete}},
        {selection, Kind::Action, {SelectSimilar, SelectAll, InvertSelection, ExpandSelectionL}},
        {selection, Kind::Action, {ExpandSelectionR, MoveSelectionL, MoveSelectionR}},
        {actions, Kind::Plain, {CurveToGuide, GuideToCurve}},
        {actions, Kind::Action, {MaxTo, MinTo, ScaleBelow, ScaleAbove, CutAbove, CutBelow}},
        {actions,
         Kind::Action,
         {PrintTo, AddFitting, SetLoopStart, SetLoopEnd, SetLoopToSelection}},
        choice(transition, MorphType, morphTypes),
        {transition, Kind::Integer, {MorphEaseOut}, "Ease Out", 0, 100},
        {transition, Kind::Integer, {MorphEaseIn}, "Ease In", 0, 100},
        {global, Kind::Tool, {Nothing}},
    };
}

// Ties a cell to the integer in ImportSettings that it shows and sets. Switches use an integer
// too, with 0 for off, so one type of member pointer serves them all.
struct ImportCell {
    ToolCode code;
    int ImportSettings::*setting;
    bool needsLongAudio = false;
};

// A new import setting needs an entry here besides its row in makeRows: updateImportItem reads
// through this table and executeOwnTool writes through it. ImportToggle and ImportDo hold no value
// and are absent.
constexpr ImportCell importCells[] = {
    {ImportTolerance, &ImportSettings::tolerance},
    {ImportMaxNumPoints, &ImportSettings::maxPoints},
    {ImportOptimizeEnds, &ImportSettings::optimizesEnds},
    {ImportOptimizePhase, &ImportSettings::optimizesPhase},
    {ImportReticulator, &ImportSettings::reticulator},
    {ImportMaxNumFrames, &ImportSettings::maxFrames, true},
    {AnalysisPrecision, &ImportSettings::precision, true},
    {Dissimilarity, &ImportSettings::dissimilarity, true},
    {PitchOrAll, &ImportSettings::takesAllFrames, true},
};

const ImportCell* findImportCell(ToolCode code) {
    const auto found = std::ranges::find(importCells, code, &ImportCell::code);
    return found == std::end(importCells) ? nullptr : found;
}

}  // namespace CurveCells

}  // namespace

void AM_UnorderedSplineEditor::buildPalette() {
    groupNames.assign(std::begin(CurveCells::groupNames), std::end(CurveCells::groupNames));
    for (const CurveCells::Row& row : CurveCells::makeRows()) {
        for (int place = 0; place < std::ssize(row.codes); ++place) {
            const int id = static_cast<int>(row.codes[place]);
            // Adds to the list without emptying it, so a second call would double the cells. In a
            // row that is no stack, front is -1 and all three stack flags come out false.
            paletteItems.push_back(
                {.id = id,
                 .group = row.group,
                 .name = std::string(row.name.empty() ? toolCodeName[id] : row.name),
                 .kind = row.kind,
                 .stackHead = row.front >= 0 && place == 0,
                 .stackMember = row.front >= 0 && place > 0,
                 .stackFront = place == row.front,
                 .choices = row.choices,
                 .minimum = row.minimum,
                 .maximum = row.maximum});
        }
    }
}

// The code must have a row in makeRows, and buildPalette must have run, because the search result
// is dereferenced at once. Settings, for one, has no cell.
PaletteItem& AM_UnorderedSplineEditor::itemOf(ToolCode code) {
    return *std::ranges::find(paletteItems, code, codeOf);
}

// ---- What they show ----

void AM_UnorderedSplineEditor::updateItems() {
    for (PaletteItem& item : paletteItems) {
        // Each pass starts from hidden, disabled and unselected, so a cell that neither the editor
        // nor the controller touches stays that way. The controller has its turn last and can
        // overrule what the editor has set.
        item.visible = item.enabled = item.selected = false;
        if (item.group == CurveCells::importing)
            updateImportItem(item);
        else
            updateOwnItem(item);
        currentController_->updateItem(item);
    }
    // Has to wait until the loop is over, since the controller may enable the cell in it. GX sets
    // the columns of the regular grid alone.
    itemOf(ToolCode::GX).enabled &= workspace_.grid == &regularGrid_;
}

void AM_UnorderedSplineEditor::updateImportItem(PaletteItem& item) {
    item.visible = item.enabled = showsImport_;
    if (const CurveCells::ImportCell* cell = CurveCells::findImportCell(codeOf(item))) {
        item.value = importSettings_.*cell->setting;
        // A choice or a number other than 0 must not look pressed, so the kind counts too.
        item.selected = item.kind == PaletteItem::Kind::Switch && item.value != 0;
        if (cell->needsLongAudio && importedSamples_.size() <= longestSingleCycle)
            item.visible = item.enabled = false;
    }
}

void AM_UnorderedSplineEditor::updateOwnItem(PaletteItem& item) {
    using enum ToolCode;
    const auto hasNeighbour = [&](int step) {
        return positions_.findNeighbour(editCurveIndex_, step) >= 0;
    };
    // Cells without a case stay as updateItems reset them and are left to the controller. GX and
    // GY get their numbers here, but not their visibility.
    switch (codeOf(item)) {
        case Edit:
            return showItem(item, currentController_ == &editController_);
        case Shapes:
            return showItem(item, currentController_ == &shapesController_);
        case Morph:
            // A neighbour on either side will do, because enterMorphMode steps back when no curve
            // follows the edit curve.
            return showItem(item, currentController_ == &morphController_,
                            hasNeighbour(1) || hasNeighbour(-1));
        case PreviousCurve:
            return showItem(item, false, hasNeighbour(-1));
        case NextCurve:
            return showItem(item, false, hasNeighbour(1));
        case Help:
            return showItem(item, showsHints_);
        case Listen:
            return showItem(item, preListens_);
        case GX:
            item.minimum = descriptor_.gridMinimum;
            item.maximum = descriptor_.gridMaximum;
            item.value = regularGrid_.columns;
            return;
        case GY:
            item.value = regularGrid_.rows;
            return;
        case SqueezeTrimStop:
            item.visible = item.enabled = currentController_ == &editController_;
            // The reverse of the lookup in executeOwnTool: the place of the mode in moveModes is
            // the choice, so envelope gives 3.
            item.value = static_cast<int>(
                std::ranges::find(CurveCells::moveModes, workspace_.pointTool.mode) -
                CurveCells::moveModes.begin());
            return;
        case HarmonicGrid:
            item.visible = item.enabled = !descriptor_.isEnvelope();
            item.selected = workspace_.grid == &harmonicGrid_;
            return;
        default:
            return;
    }
}

bool AM_UnorderedSplineEditor::isToolEnabled(int id, int /*value*/) {
    return currentController_->isToolEnabled(static_cast<ToolCode>(id));
}

// ---- What they do ----

void AM_UnorderedSplineEditor::executeTool(int id, int value) {
    const auto code = static_cast<ToolCode>(id);
    if (code == ToolCode::ExportWav)
        return exportWavetable();
    // Comes before noteUndo, so that a number without a code doesn't touch the undo history.
    if (id < 0 || id >= numToolCodes)
        return;

    const AM_ControlRef<> self(this);  // a paste waits for the clipboard
    noteUndo();
    // The editor goes first. After a true the controller doesn't see the code, so switching to
    // Edit isn't passed on to the controller just switched to.
    if (!executeOwnTool(code, value))
        controller().executeTool(code, value);
    // The editor may be gone once the tool returns, and everything below uses its members.
    if (!self)
        return;
    finishEdit();
    // Only a press has a release that ends the step.
    if (const AM_EventState event = viewMan().pointer().getEventState();
        event != AM_EventState::down && event != AM_EventState::drag)
        viewMan().history().commitUndoStep();
}

// False: it is for the controller, or for the controller too.
bool AM_UnorderedSplineEditor::executeOwnTool(ToolCode code, int value) {
    using enum ToolCode;
    // Holds whatever limits the cells have: 0 becomes 1, and 300 becomes 256.
    constexpr int mostDivisions = 256;
    switch (code) {
        case Edit:
            switchController(editController_);
            break;
        case Shapes:
            switchController(shapesController_);
            break;
        case Morph:
            enterMorphMode();
            break;
        case PreviousCurve:
        case NextCurve:
            stepEditCurve(code == NextCurve ? 1 : -1);
            break;
        case GX:
            regularGrid_.columns = std::clamp(value, 1, mostDivisions);
            break;
        case GY:
            // Both grids get the same rows, so HarmonicGrid can switch between them without
            // changing that number.
            regularGrid_.rows = harmonicGrid_.rows = std::clamp(value, 1, mostDivisions);
            break;
        case HarmonicGrid:
            // A toggle that ignores value: the harmonic grid goes in first, and if it was there
            // already, the regular one replaces it.
            if (std::exchange(workspace_.grid, &harmonicGrid_) == &harmonicGrid_)
                workspace_.grid = &regularGrid_;
            break;
        case SqueezeTrimStop:
            if (value >= 0 && value < std::ssize(CurveCells::moveModes))
                workspace_.pointTool.mode = CurveCells::moveModes[value];
            break;
        case Help:
            showsHints_ = value != 0;
            break;
        case Listen:
            sendParameterValue(listenSwitchPort, value != 0 ? 1.0f : 0.0f);
            break;
        case Select:
        case HSelect:
            // The two codes share one rectangle and differ in this flag. Returning false lets the
            // controller have the code as well, to make it the current tool.
            workspace_.selectionRectangle.isFullHeight = code == HSelect;
            return false;
        case ImportToggle:
            showsImport_ = !showsImport_;
            break;
        case ImportDo:
            importAgain();
            break;
        default:
            const CurveCells::ImportCell* cell = CurveCells::findImportCell(code);
            if (!cell)
                return false;
            importSettings_.*cell->setting = value;
    }
    return true;
}

void AM_UnorderedSplineEditor::switchController(UNO_Curve_BaseController& next) {
    // The controller that leaves drops its gesture, so a drag still under way no longer reaches a
    // tool there. Choosing the mode that is already on drops the gesture too.
    std::exchange(currentController_, &next)->abandonGesture();
}

void AM_UnorderedSplineEditor::enterMorphMode() {
    // Morphing needs a curve after the edit curve. From the second of two curves this goes back to
    // the first, which has the second behind it.
    if (positions_.findNeighbour(editCurveIndex_, 1) < 0)
        stepEditCurve(-1);
    if (positions_.findNeighbour(editCurveIndex_, 1) >= 0)
        switchController(morphController_);
}

// In the morph mode the edit curve keeps a curve behind it.
void AM_UnorderedSplineEditor::stepEditCurve(int step) {
    const int index = positions_.findNeighbour(editCurveIndex_, step);
    // With curves A, B and C, and B edited in the morph mode, a step forward would reach C, which
    // has none behind it, so B stays. In the other modes the first test lets the step through.
    if (currentController_ != &morphController_ || positions_.findNeighbour(index, 1) >= 0)
        setEditCurveIndex(index, true);
}

// ---- Icons ----

void AM_UnorderedSplineEditor::refreshIcons() {
    const bool hadShapesChanged = std::exchange(shapesController_.shapesChanged, false);
    if (!std::exchange(hasShapesOfSkin_, true))
        takeShapesOfSkin();
    bool hasChanged = hadShapesChanged;
    for (int i = 0; i < ModuleDescriptor::numGuides; ++i) {
        // guidesOfIcons_ holds the guides as last drawn, so an unchanged guide costs a comparison
        // and no new picture.
        if (differsFrom(workspace_.guides[i], guidesOfIcons_[i])) {
            updateStyle();
            guidesOfIcons_[i] = workspace_.guides[i];
            makeCurveIcon(guidesOfIcons_[i], ToolCode::Guide1 + i, workspace_.style.guideLines[i]);
            hasChanged = true;
        }
    }
    for (int i = 0; hadShapesChanged && i < std::ssize(shapesController_.shapes); ++i) {
        updateStyle();
        makeCurveIcon(shapesController_.shapes[i], ToolCode::Shape01 + i, workspace_.style.line);
    }
    if (hasChanged)
        refreshPalette();
}

void AM_UnorderedSplineEditor::takeShapesOfSkin() {
    // The number goes up as the name is made, before the search, so a missing picture doesn't
    // shift those after it. The tenth shape is Curve_Shape10.svg, the first Curve_Shape1.svg
    // without a zero.
    for (int number = 1; UnoSpline::Array & shape : shapesController_.shapes) {
        const std::string name = "Curve_Shape" + std::to_string(number++) + ".svg";
        if (const auto* picture =
                dynamic_cast<const AM_View_SVG*>(viewMan().resources().findGraphic(name))) {
            UnoSpline::Array drawn = extractCurve(picture->getDocument());
            mapToRegion(drawn, {0.0f, 0.0f, 1.0f, 1.0f});
            // The old shape serves as the state before the edit, so it may be overwritten only
            // afterwards.
            settleEdit(drawn, shape);
            shape = drawn;
        }
    }
}

void AM_UnorderedSplineEditor::makeCurveIcon(UnoSpline::Array curve, ToolCode code,
                                             AM_Colour* colour) {
    constexpr float size = 20.0f;
    constexpr float margin = 2.0f;
    selectAll(curve, false);
    mapToRegion(curve, {0.0f, 0.0f, 1.0f, 1.0f});
    const std::string text = curveToSvgText(curve, size, margin);
    std::unique_ptr<AM_View_SVG>& icon = icons_[code];
    // An existing icon is loaded anew in place, which keeps the pointer in its cell valid.
    if (icon)
        icon->loadText(text);
    else
        icon = std::make_unique<AM_View_SVG>(text);
    icon->setProperty("flexRatio", 0, "1");
    icon->setColour(0, colour);
    // The cell merely borrows the icon. icons_ owns it and must keep it while the cell points to
    // it.
    itemOf(code).icon = icon.get();
}
