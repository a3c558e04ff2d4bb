// What painting costs: a page of 200 knobs on panels, and the things that it is made of.
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Font.h"
#include "AM_View/drawing/AM_PixelMap.h"
#include "AM_View/graphics/AM_FrameShapes.h"
#include "AM_View/graphics/AM_ValueShapes.h"
#include "AM_View/graphics/AM_View_SVG.h"

#include <benchmark/benchmark.h>

namespace {

constexpr AM_Rect page{0, 0, 1200, 720};

// The argument is the scale in percent.
AM_AGG_Context makePage(const benchmark::State& state) {
    // An argument of 200 gives a scale of 2 and 2400 by 1440 pixels. The context gets the scale
    // too, so the painting code keeps to page units at both sizes.
    const float scale = static_cast<float>(state.range(0)) / 100;
    return {static_cast<int>(page.width * scale), static_cast<int>(page.height * scale), scale};
}

// Lends its shapes pointers to its own colours, so a Painter has to stay where it was built: in a
// copy the shapes would still point at the colours of the first.
class Painter {
public:
    Painter() {
        // The list's type is spelled out because the three pointers differ in type and a bare
        // braced list could not be deduced.
        for (AM_Shape* shape : std::initializer_list<AM_Shape*>{&panel_, &arc_, &pointer_}) {
            shape->setColour(0, &dark_);
        }
        panel_.setColour(1, &light_);
        arc_.setProperty("Shape Option", 0, "1");
        arc_.setProperty("Angle Min", 0, "135");
        arc_.setProperty("Outer Min", 0, "0.48");
        shaded_.addStop(std::make_unique<AM_Colour>()).setLocation(1);
    }

    // Draws the arc twice, first in its own dark colour as the track, then lit up to the value.
    // The label is 8 units wider than the knob on each side, 60 for a knob of 44, which is the
    // column spacing of the page, so neighbouring labels meet without overlapping.
    void paintKnob(AM_Context& context, const AM_Rect& rect, float value) {
        arc_.paint(context, rect, {});
        arc_.paint(context, rect, {.value = value, .colour = &light_});
        context.setColourObject(&shaded_);
        context.fillCircle(rect.centre(), rect.width * 0.32f);
        pointer_.paint(context, rect, {.value = value, .colour = &light_});
        context.setFont(&font_);
        context.setFontSize(11);
        context.drawText("Resonance", {rect.x - 8, rect.bottom(), rect.width + 16, 14},
                         AM_TextAlignment::centre);
    }

    void paintPage(AM_Context& context) {
        context.setColourObject(&dark_);
        context.fillRect(page);
        for (int i = 0; i < 12; ++i) {
            // The integer division and remainder come first: panel 5 is in column 1 and row 1, at
            // 300, 240. Twelve panels fill the page, and the inset leaves 8 units between
            // neighbours.
            panel_.paint(context, AM_Rect{i % 4 * 300.0f, i / 4 * 240.0f, 300, 240}.inset(4), {});
        }
        for (int i = 0; i < 200; ++i) {
            // Twenty columns by ten rows: knob 25 stands at 308, 78 with the value 0.125. The last
            // row's labels end at 712, still on the page.
            paintKnob(context, {i % 20 * 60.0f + 8, i / 20 * 72.0f + 6, 44, 44}, i / 200.0f);
        }
    }

private:
    // Declared before the shapes, so that the colours are destroyed after the shapes that point at
    // them.
    AM_Colour dark_{{0.1f, 0.1f, 0.12f, 1}};
    AM_Colour light_{{1, 0.6f, 0.2f, 1}};
    AM_Colour shaded_{{0.4f, 0.4f, 0.4f, 1}};
    AM_Font font_{"/usr/share/fonts/opentype/inter/Inter-Medium.otf"};
    AM_RoundRect panel_{nullptr, 0};
    AM_ShapeCirc arc_{nullptr, 0};
    AM_ShapeRotateTri pointer_{nullptr, 0};
};

void wholePage(benchmark::State& state) {
    AM_AGG_Context context = makePage(state);
    // Kept for all iterations, so that the font is loaded once and not for each page.
    Painter painter;
    for (auto _ : state) {
        painter.paintPage(context);
    }
}

// With new pixels, the font still to be loaded and no glyph cached.
void firstPage(benchmark::State& state) {
    for (auto _ : state) {
        AM_AGG_Context context = makePage(state);
        Painter().paintPage(context);
    }
}

void oneKnob(benchmark::State& state) {
    AM_AGG_Context context = makePage(state);
    Painter painter;
    for (auto _ : state) {
        painter.paintKnob(context, {100, 100, 44, 44}, 0.7f);
    }
}

void translucentVeil(benchmark::State& state) {
    AM_AGG_Context context = makePage(state);
    context.setColour(0, 0, 0, 0.5f);
    for (auto _ : state) {
        context.fillRect(page);
    }
}

void pageSizedLayer(benchmark::State& state) {
    AM_AGG_Context context = makePage(state);
    AM_AGG_Context layer = makePage(state);
    // Painted once before the loop, so that only the transfer is timed. Both contexts have the
    // same size and scale.
    Painter().paintPage(layer);
    for (auto _ : state) {
        layer.drawInto(context, page);
    }
}

void turnedPicture(benchmark::State& state) {
    AM_AGG_Context context = makePage(state);
    // The picture has 96 pixels for 48 units: it is halved at 100 percent and keeps its size at
    // 200.
    const AM_PixelMap picture{96, 96, true, std::vector<AM_Pixel>(96 * 96, 0x80FF8040)};
    for (auto _ : state) {
        context.drawGraphic(picture, {100, 100, 48, 48}, 30, 1);
    }
}

void svgIcon(benchmark::State& state) {
    AM_AGG_Context context = makePage(state);
    // Built outside the loop, so the time is that of drawing and not of reading the text.
    AM_View_SVG icon(R"(<svg viewBox="0 0 24 24" stroke="white" stroke-width="2">
        <circle cx="10" cy="10" r="7"/><path d="M15 15l6 6" fill="none"/></svg>)");
    for (auto _ : state) {
        icon.drawScaled(context, {100, 100, 24, 24});
    }
}

void atBothScales(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(100)->Arg(200)->Unit(benchmark::kMicrosecond);
}

BENCHMARK(wholePage)->Apply(atBothScales);
BENCHMARK(firstPage)->Apply(atBothScales);
BENCHMARK(oneKnob)->Apply(atBothScales);
BENCHMARK(translucentVeil)->Apply(atBothScales);
BENCHMARK(pageSizedLayer)->Apply(atBothScales);
BENCHMARK(turnedPicture)->Apply(atBothScales);
BENCHMARK(svgIcon)->Apply(atBothScales);

}  // namespace
