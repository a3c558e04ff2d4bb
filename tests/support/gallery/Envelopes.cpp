// The gallery's editors of envelopes, waves and steps: four pages in one set of colours.
#include "AM_View/ControlsForThemes/envelopes/MultiStageEnvelope.h"
#include "AM_View/ControlsForThemes/envelopes/SegmentEnvelopeRecord.h"
#include "AM_View/ControlsForThemes/envelopes/WaveSet.h"
#include "AM_View/ControlsForThemes/steps/StepRow.h"
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace {

// In radians, so sin(fullTurn * x) makes one cycle while x goes from 0 to 1.
constexpr float fullTurn = 6.2831853f;

// The four pages each put this text first, so a change here recolours all of them. The last byte
// of a value is its opacity: Line is 0x4FB3D9FF, and Fill is the same blue with 0x30, about 19
// percent.
std::string makeCurveColours() {
    constexpr std::pair<const char*, uint32_t> colours[] = {
        {"Background", 0x14171AFF},
        {"Border", 0x4A525AFF},
        {"Dot", 0xE8ECEFFF},
        {"Line", 0x4FB3D9FF},
        {"Text", 0x8A949EFF},
        {"SelectDot", 0xFF9F43FF},
        {"Grid", 0x4A525AFF},
        {"SelectLoop", 0x8A5A20FF},
        {"LoopRegion", 0x2C4A57FF},
        {"ShadeEnv", 0xFFFFFF40},
        {"LoopPoint", 0x7BE08AFF},
        {"PhaseLine", 0xFF9F43FF},
        {"Fill", 0x4FB3D930},
        {"MorphCurve", 0xFF9F4380},
        {"Curve Fill", 0x4FB3D930},
        {"Meter", 0xFF9F43FF},
        {"SeglineLeft", 0x4A525AFF},
        {"LineSelected", 0xFF9F43FF},
        {"Tool", 0x8A949EFF},
        {"ToolSelected", 0xFFFFFFFF},
        {"SelectFrame", 0xFFFFFFFF},
        {"Row1", 0x4FB3D9FF},
        {"Row2", 0x7BE08AFF},
        {"Row3", 0xFF9F43FF},
        {"BackgroundHilite", 0x2C4A57FF},
    };
    std::string text;
    // The prefix is part of the name that other text must use: the row "Line" becomes defaultLine,
    // which the icons of makeMultiStagePage ask for.
    for (const auto& [slot, rgba] : colours)
        text += Skin::colour(std::string("default") + slot, rgba);
    return text;
}

// A row of buttons, each named after the listener of the owner that it is.
std::string makeListenerButtons(const std::string& owner, vec2 corner,
                                std::initializer_list<const char*> listeners) {
    std::string text;
    for (const char* listener : listeners) {
        // The listener's name also becomes the name of the button, so two rows on one page must
        // not share a name.
        text += Skin::control("Button On-Off", listener, {corner.x, corner.y, 60, 20}) +
                Skin::listener(owner, listener, listener, "Button Value");
        // A button is 60 wide, which leaves a gap of 10. The corner is this function's own copy:
        // three buttons from x = 20 stand at 20, 90 and 160.
        corner.x += 70;
    }
    return text;
}

// ---- Multistage envelopes ----

MultiStageEnvelope makeZigzag(int numSegments, float sCurve, float bend) {
    // Peaks sink and valleys rise from left to right, so that neighbouring points differ in
    // height. The number of segments must not be 0, because it divides below.
    MultiStageEnvelope envelope;
    envelope.numSegments = numSegments;
    // The loop lies within both envelopes made here, which have 8 and 32 segments. A shorter one
    // would need other loop points.
    envelope.loopStart = 2;
    envelope.loopEnd = 5;
    // There is one point more than there are segments, so the points need room for numSegments + 1
    // entries.
    for (int point = 0; point <= numSegments; ++point) {
        const float share = static_cast<float>(point) / numSegments;
        // The points spread over 16 units, whatever their number. With 8 segments, point 1 has a
        // share of 0.125 and lands at 2 with height 0.9375, point 2 at 4 with 0.0625, and point 8
        // at 16 with 0.25.
        envelope.points[point] = {16 * share, point % 2 ? 1 - share / 2 : share / 4, sCurve, bend};
    }
    return envelope;
}

std::vector<GalleryModule> describeMultiStageModules() {
    // The maximum of a complex parameter is its size in bytes, since KeepingModule sizes the
    // buffer by it.
    constexpr float size = sizeof(MultiStageEnvelope);
    return {{"Stages: Stages",
             {{"Env1", "Envelope 1", ComplexType::structure, size, 0},
              {"Env2", "Envelope 2", ComplexType::structure, size, 0},
              {"Phase", "Phase", ParamKind::meter, -1, 128, 0}},
             {{"Env1", bytesOf(makeZigzag(8, 0, -0.6f))},
              {"Env2", bytesOf(makeZigzag(32, -0.8f, 0))}}}};
}

std::string makeMultiStagePage() {
    std::string icons;
    // The names are strings and not literals, because the lines below join them to literals with
    // +.
    for (const std::string name : {"defaultEnvDrag0", "defaultEnvDrag1", "defaultEnvDrag2"}) {
        icons += "GRAPHIC name='" + name + "' type='rounded rect'\n";
        // Each setting starts with the quoted property name and carries the rest of the line, as
        // in GR_PROPERTY graphic='defaultEnvDrag0' name='width' value='20'.
        for (const char* setting :
             {"'width' value='20'", "'height' value='10'", "'colour' id='0' value='defaultLine'"})
            icons += "GR_PROPERTY graphic='" + name + "' name=" + setting + "\n";
    }
    // Both editors are bound to Env2, once beside Env1 and once alone with other dots and lines.
    // Only the first has the phase meter.
    return makeCurveColours() + icons +
           Skin::boundControl(
               "MultiStage", "Stages", {20, 20, 650, 228},
               {{"MSEG1", "Stages:Env1"}, {"MSEG2", "Stages:Env2"}, {"Phase1", "Stages:Phase"}}) +
           Skin::property("Stages", "alpha icon off", "30") +
           Skin::boundControl("MultiStage", "Long", {20, 280, 650, 228},
                              {{"MSEG2", "Stages:Env2"}}) +
           Skin::property("Long", "dot shape", "circle") +
           Skin::property("Long", "line width", "2");
}

// ---- Waves ----

std::vector<GalleryModule> describeMultipointModules() {
    using namespace WaveSet;
    // Both records are filled from the one formula below, as points in one and as samples in the
    // other, so the two editors start with the same waves.
    CurveRecord curves;
    ValueRecord values;
    curves.numPoints = 8;
    for (int wave = 0; wave < numWaves; ++wave) {
        // The waves pass from a sine to its third harmonic. At x = 0.25 the first wave gives 0.8
        // and the last gives -0.8. The blend of two sines stays within 0.8 of zero. It takes at
        // least two waves, or the share would divide by zero.
        const auto valueAt = [wave](float x) {
            const float share = static_cast<float>(wave) / (numWaves - 1);
            return 0.8f * std::lerp(std::sin(fullTurn * x), std::sin(3 * fullTurn * x), share);
        };
        Curve curve = curves.getWave(wave);
        for (int point = 0; point < curve.count; ++point) {
            // Dividing by the count leaves out x = 1, where the cycle would repeat its first
            // point. With 8 points the last one is at 0.875.
            const float x = static_cast<float>(point) / curve.count;
            // The height is negated here but not in the samples: the first wave at x = 0.25 is
            // -0.8 as a point and 0.8 as a sample.
            curve.points[point] = {x, -valueAt(x), Smoothness::smooth, Smoothness::smooth};
        }
        // getWave gave a local Curve, and setWave puts the changed points back into the record.
        curves.setWave(wave, curve);
        for (int sample = 0; sample < numSamples; ++sample)
            values.waves[wave][sample] = valueAt(static_cast<float>(sample) / numSamples);
    }
    // Mode starts at 0 and Painted at 2, so that the two editors can be in different modes at the
    // same time.
    return {{"Waves: Waves",
             {{"Curves", "Curves", curvesType, sizeof(curves), 0},
              {"Values", "Values", valuesType, sizeof(values), 0},
              {"Select", "Select", ParamKind::continuous, 1, 17, 1},
              {"Mode", "Mode", ParamKind::integer, 0, 4, 0},
              {"Painted", "Painted", ParamKind::integer, 0, 4, 2}},
             {{"Curves", bytesOf(curves)}, {"Values", bytesOf(values)}}}};
}

std::string makeMultipointPage() {
    // The mode is the only binding in which the editors differ; curves, samples and selection are
    // shared. An editor takes 210 in height and its strip starts 10 below it, so the first pair
    // ends at 272 and the second starts at 300.
    const auto makeEditor = [](const std::string& name, float top, const char* mode) {
        const std::string strip = name + " Order";
        // The strip has no parameters of its own and finds its editor by the name in
        // clientmultipoint. That name must stay equal to the editor's.
        return Skin::boundControl("MultiPoint", name, {20, top, 650, 210},
                                  {{"Curve", "Waves:Curves"},
                                   {"Wavetables", "Waves:Values"},
                                   {"Select", "Waves:Select"},
                                   {"Mode", mode}}) +
               Skin::slotColour(name, 4, 0xFFFFFF20) +
               Skin::control("MultiOrder", strip, {20, top + 220, 650, 32}) +
               Skin::slotColour(strip, 1, 0x8A949EFF) +
               Skin::property(strip, "clientmultipoint", name, 1);
    };
    return makeCurveColours() + makeEditor("Points", 20, "Waves:Mode") +
           makeEditor("Samples", 300, "Waves:Painted");
}

// ---- Steps ----

std::vector<GalleryModule> describeStepModules() {
    // The values stay within 0.9 of zero and take both signs. A step of 0.7 radians repeats the
    // wave about every nine steps.
    StepRow::Values steps;
    for (int step = 0; step < StepRow::maximumSteps; ++step)
        steps[step] = 0.9f * std::sin(0.7f * static_cast<float>(step) + 0.3f);
    // Short starts with the first 64 bytes of the same row, so the row must have at least that
    // many.
    const std::vector<std::byte> bytes = bytesOf(steps);
    // Bars, Stairs and Line hold the modes of the editors with those names and start at 2, 0 and
    // 1, so each shows a different one.
    return {{"Steps: Steps",
             {{"Steps", "Steps", ComplexType::none, sizeof(steps), 0},
              {"Short", "Short", ComplexType::bytes, 64, 0},
              {"Count", "Count", ParamKind::integer, 0, 17, 11},
              {"Bars", "Bars", ParamKind::integer, 0, 3, 2},
              {"Stairs", "Stairs", ParamKind::integer, 0, 3, 0},
              {"Line", "Line", ParamKind::integer, 0, 3, 1},
              {"Step", "Step", ParamKind::meter, 0, 127, 0},
              {"Phase", "Phase", ParamKind::meter, 0, 1, 0},
              {"Value", "Value", ParamKind::meter, -1, 1, 0}},
             {{"Steps", bytes}, {"Short", {bytes.begin(), bytes.begin() + 64}}}}};
}

// Bars and Line share one row of steps, but only Bars has its number of steps bound. Stairs has
// the short row, and Wave has no steps at all, just a phase and a value.
std::string makeStepPage() {
    return makeCurveColours() +
           Skin::boundControl("GenericStep", "Bars", {20, 20, 330, 210},
                              {{"Steps", "Steps:Steps"},
                               {"Meter", "Steps:Step"},
                               {"NumSteps", "Steps:Count"},
                               {"StepMode", "Steps:Bars"}}) +
           Skin::boundControl("GenericStep", "Stairs", {370, 20, 330, 210},
                              {{"Steps", "Steps:Short"}, {"StepMode", "Steps:Stairs"}}) +
           Skin::boundControl("GenericStep", "Line", {20, 250, 680, 210},
                              {{"Steps", "Steps:Steps"}, {"StepMode", "Steps:Line"}}) +
           Skin::property("Line", "dot shape", "circle") +
           Skin::boundControl("GenericStep", "Wave", {720, 20, 330, 210},
                              {{"Meter", "Steps:Phase"}, {"WaveVal", "Steps:Value"}});
}

// ---- Segments ----

std::vector<GalleryModule> describeSegmentModules() {
    // The first eight positions keep the record's defaults, and the later ones are changed to show
    // what the editor can draw.
    SegmentEnvelopeRecord record;
    // The shape changes every four positions: 8 to 11 get 2 and 12 to 15 get 3, wrapped at the
    // number of shapes.
    for (int position = 8; position < record.numPositions; ++position) {
        record.shape[position] = position / 4 % record.numShapes;
        record.curve[position] /= 2;
        // This grows from 1 at position 8 to 3 at position 23, and the next line caps it at the
        // record's maximum.
        record.ratchet[position] = 1.0f + static_cast<float>(position - 8) / 7.5f;
        record.ratchet[position] = std::min(record.ratchet[position], record.maximumRatchet);
        record.minLevel[position] = 0.1f;
        record.maxLevel[position] = 0.8f;
    }
    record.active[10] = 1;
    // The masks are eight bits wide and start with different patterns: the lower four bits, every
    // second bit, none, and two bits at each end.
    return {{"Segs: Segments",
             {{"Env", "Envelope", ComplexType::none, sizeof(record), 0},
              {"MaskA", "Mask A", ParamKind::integer, 0, 255, 0x0F},
              {"MaskB", "Mask B", ParamKind::integer, 0, 255, 0x55},
              {"MaskC", "Mask C", ParamKind::integer, 0, 255, 0x00},
              {"MaskD", "Mask D", ParamKind::integer, 0, 255, 0xC3},
              {"Cell", "Cell", ParamKind::meter, -1, 7, 0}},
             {{"Env", bytesOf(record)}}}};
}

std::string makeSegmentPage() {
    // Both selectors are bound to the same four masks and the same meter; only their looks and
    // places differ.
    const auto makeSelector = [](const std::string& name, float top) {
        return Skin::boundControl("SegmentSelector", name, {20, top, 640, 80},
                                  {{"Select A", "Segs:MaskA"},
                                   {"Select B", "Segs:MaskB"},
                                   {"Select C", "Segs:MaskC"},
                                   {"Select D", "Segs:MaskD"},
                                   {"Meter A", "Segs:Cell"}}) +
               Skin::property(name, "handle width", "80") +
               Skin::property(name, "handle height", "80");
    };
    const Skin::Pairs port = {{"Envelope", "Segs:Env"}};
    // Segments and Hexagon show one envelope. The magnifier is bound to no parameter and is tied
    // to Segments by the property that holds its name, so the two names must change together.
    return makeCurveColours() +
           Skin::boundControl("SegmentEnvelope", "Segments", {20, 20, 640, 150}, port) +
           Skin::control("SegmentEnvelope", "Magnifier", {680, 20, 300, 150}) +
           Skin::property("Magnifier", "usage profile", "mouse all") +
           Skin::property("Segments", "magnifier", "Magnifier") +
           makeListenerButtons("Segments", {20, 180},
                               {"Saw Shape", "Square Shape", "Triangle Shape"}) +
           Skin::boundControl("SegmentEnvelope", "Hexagon", {20, 220, 640, 100}, port) +
           Skin::property("Hexagon", "hexagonClip", "3") +
           Skin::property("Hexagon", "usage profile", "mouse+menu") + makeSelector("Cells", 340) +
           Skin::property("Cells", "layout", "rows") +
           makeListenerButtons("Cells", {20, 430}, {"Row 1", "Row 2", "Row 3", "Row 4"}) +
           makeSelector("Pairs", 470) + Skin::property("Pairs", "handle shape", "circle") +
           Skin::property("Pairs", "pinch X", "15");
}

}  // namespace

// A const at namespace scope is private to its source unless it is declared extern, and the list
// in GalleryFamilies.cpp needs to link to these four.
extern const GalleryFamily multiStageFamily{"MultiStage", describeMultiStageModules,
                                            makeMultiStagePage};
extern const GalleryFamily multipointFamily{"Multipoint", describeMultipointModules,
                                            makeMultipointPage};
extern const GalleryFamily stepFamily{"Steps", describeStepModules, makeStepPage};
extern const GalleryFamily segmentFamily{"Segments", describeSegmentModules, makeSegmentPage};
