// Once a picture has been painted, painting it again takes no memory.
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/graphics/AM_GraphicFactory.h"
#include "AM_View/graphics/AM_View_SVG.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "ShippedSkin.h"
#include "support/RealTimeWatch.h"
#include "support/editor/SkinOwner.h"

#include <climits>

namespace PaintingRealTime_test {

TEST(Repainting, ShapesAndVectorGraphicsAllocateNothing) {
    SkinOwner skin;
    skin.addColour("Paint", 0xFF8A6BFF);
    std::vector<AM_Graphic*> graphics;
    for (const char* type : {"circ", "circ", "rotate tri", "rounded rect", "captioned rect",
                             "star shape", "tick ring", "hexarect"}) {
        graphics.push_back(&skin.keep(createGraphicByType(type, &skin, 0)));
        for (int slot = 0; slot < 4; ++slot)
            graphics.back()->setProperty("colour", slot, "Paint");
    }
    graphics.front()->setProperty("Shape Option", 0, "1");
    AM_View_SVG svg(R"(<svg viewBox="0 0 20 20" stroke="blue"><circle cx="10" cy="10" r="7"/>
        <g id="morph"><path d="M2 2H6V6z"/><path d="M2 2H18V12z"/></g></svg>)");
    graphics.push_back(&svg);

    AM_AGG_Context context(100, 100);
    for (AM_Graphic* graphic : graphics) {
        const auto turn = [&] {
            for (float value = 0; value <= 1; value += 0.05f)
                graphic->paint(context, {value, 0, 64, 64}, {.value = value});
        };
        turn();
        EXPECT_EQ(countCalls(turn).allocations, 0) << graphic->getTypeName();
    }
}

class RepaintingSkins : public ShippedSkin {};

TEST_P(RepaintingSkins, NoPageAllocates) {
    ASSERT_TRUE(
        rig.waitUntil([&] { return !rig.viewMan().getViewInterface().isPresetScanRunning(); }));
    for (const std::string& page : pages()) {
        turnTo(page);
        rig.run([&] {
            const auto repaint = [&] { rig.viewMan().painter().redrawAll(); };
            // A text that has just changed may bring a new glyph; a fault allocates every time.
            int fewest = INT_MAX;
            for (int round = 0; round < 4; ++round)
                fewest = std::min(fewest, countCalls(repaint).allocations);
            EXPECT_EQ(fewest, 0) << page;
        });
    }
}

INSTANTIATE_TEST_SUITE_P(Editions, RepaintingSkins, testing::ValuesIn(skinCases));

}  // namespace PaintingRealTime_test
