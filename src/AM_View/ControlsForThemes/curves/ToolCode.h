// The codes in which the curve editor, its controllers and its palette speak.
#pragma once

#include <iterator>
#include <string_view>

// Skins store the numbers.
// clang-format off
enum class ToolCode : int {
    // No code has a number of its own, so they count up from 0 without gaps, and toolCodeName is
    // indexed by them. A code put in between would shift all that follow, away from the numbers in
    // the skins; a new one belongs at the end, with its name at the same place below.
    Nothing, Edit, Shapes, Morph,
    PreviousCurve, NextCurve, GridSnapXY, GridSnapX,
    GridSnapY, GX, GY, SqueezeTrimStop,
    Help, Settings, Spacer, Listen,
    EaseIn, EaseOut, MorphStrategy, EditGuide,
    // The guides must stay next to each other, because refreshIcons reaches them as Guide1 + i:
    // 20, 21 and 22.
    Guide1, Guide2, Guide3, Select,
    HSelect, MoveXY, MoveX, MoveY,
    // A code without a palette cell, such as Mold, still holds its place for the sake of the
    // numbers after it.
    MorphVector, AddPoints, Mold, L,
    S, Q, Handles, Scale,
    Multiply, WarpLinear, WarpExpo, WarpCubic,
    Rotate, Pinch, Paint, PointSplit,
    ExpoForm, Simplify, Tension, StepEdit,
    Copy, CopySVG, Paste, FlipX,
    FlipY, Delete, SelectSimilar, SelectAll,
    InvertSelection, ExpandSelectionL, ExpandSelectionR, MoveSelectionL,
    MoveSelectionR, SinOMatic, LineUp, DistributeX,
    ForceGrid, CleanUp, MaxTo, MinTo,
    ScaleBelow, ScaleAbove, CutAbove, CutBelow,
    PrintTo, CurveToGuide, GuideToCurve, AddFitting,
    // Shape01 is 76 and Shape12 is 87. refreshIcons counts through them, so none may be moved or
    // put between.
    Shape01, Shape02, Shape03, Shape04,
    Shape05, Shape06, Shape07, Shape08,
    Shape09, Shape10, Shape11, Shape12,
    ShapeAutoFlip, GridMoveY, GridStep, MorphType,
    MorphEaseOut, MorphEaseIn, Lsharp, Lpointy,
    Ssharp, Beautify, ArrowTool, CurvatureSelect,
    ConstraintXY, ShapeFlipX, ShapeFlipY, CloseShapeLeft,
    CloseShapeRight, HandleRotate, ImportToggle, ImportTolerance,
    ImportOptimizeEnds, ImportOptimizePhase, ImportMaxNumPoints, ImportReticulator,
    ImportMaxNumFrames, ImportFrameSelector, ImportMetaData, ImportDo,
    AnalysisPrecision, Dissimilarity, PitchOrAll, HarmonicGrid,
    Add1, Add4, Double, Half,
    SetLoopStart, SetLoopEnd, SetLoopToSelection, ExportWav,
};

// Also the names of the palette's cells, and the keys of their icons and hover texts.
inline constexpr std::string_view toolCodeName[] = {
    "Nothing", "Edit", "Shapes", "Morph",
    "PreviousCurve", "NextCurve", "GridSnapXY", "GridSnapX",
    "GridSnapY", "GX", "GY", "SqueezeTrimStop",
    "Help", "Settings", "Spacer", "Listen",
    "EaseIn", "EaseOut", "MorphStrategy", "EditGuide",
    "Guide1", "Guide2", "Guide3", "Select",
    "HSelect", "MoveXY", "MoveX", "MoveY",
    "MorphVector", "AddPoints", "Mold", "L",
    "S", "Q", "Handles", "Scale",
    "Multiply", "WarpLinear", "WarpExpo", "WarpCubic",
    "Rotate", "Pinch", "Paint", "PointSplit",
    "ExpoForm", "Simplify", "Tension", "StepEdit",
    "Copy", "CopySVG", "Paste", "FlipX",
    "FlipY", "Delete", "SelectSimilar", "SelectAll",
    "InvertSelection", "ExpandSelectionL", "ExpandSelectionR", "MoveSelectionL",
    "MoveSelectionR", "SinOMatic", "LineUp", "DistributeX",
    "ForceGrid", "CleanUp", "MaxTo", "MinTo",
    "ScaleBelow", "ScaleAbove", "CutAbove", "CutBelow",
    "PrintTo", "CurveToGuide", "GuideToCurve", "AddFitting",
    "Shape01", "Shape02", "Shape03", "Shape04",
    "Shape05", "Shape06", "Shape07", "Shape08",
    "Shape09", "Shape10", "Shape11", "Shape12",
    "ShapeAutoFlip", "GridMoveY", "GridStep", "MorphType",
    "MorphEaseOut", "MorphEaseIn", "Lsharp", "Lpointy",
    "Ssharp", "Beautify", "ArrowTool", "CurvatureSelect",
    "ConstraintXY", "ShapeFlipX", "ShapeFlipY", "CloseShapeLeft",
    "CloseShapeRight", "HandleRotate", "ImportToggle", "ImportTolerance",
    "ImportOptimizeEnds", "ImportOptimizePhase", "ImportMaxNumPoints", "ImportReticulator",
    "ImportMaxNumFrames", "ImportFrameSelector", "ImportMetaData", "ImportDo",
    "AnalysisPrecision", "Dissimilarity", "PitchOrAll", "HarmonicGrid",
    "Add1", "Add4", "Double", "Half",
    "SetLoopStart", "SetLoopEnd", "SetLoopToSelection", "ExportWav",
};
// clang-format on

inline constexpr int numToolCodes = std::size(toolCodeName);
// Compares the last code with the number of names, here 127 + 1 and 128. It catches a forgotten
// name but not two in the wrong order, and it must name the new last code when one is added.
static_assert(static_cast<int>(ToolCode::ExportWav) + 1 == numToolCodes);

// For the codes that come in rows, such as the guides and the shapes.
constexpr ToolCode operator+(ToolCode code, int steps) {
    // Shape01 + 2 is 78, which is Shape03. The sum isn't checked, so the caller has to stay within
    // the row.
    return static_cast<ToolCode>(static_cast<int>(code) + steps);
}
// The way back from a code to its index in a row: Shape03 - Shape01 is 2.
constexpr int operator-(ToolCode code, ToolCode first) {
    return static_cast<int>(code) - static_cast<int>(first);
}
