// The test product, and all pages of the gallery. With VANTOR_PICTURES set they are written there.
#include "support/TraceText.h"
#include "support/editor/Picture.h"
#include "support/editor/RandomUser.h"
#include "support/gallery/GalleryRig.h"

#include <gmock/gmock.h>

namespace Gallery_test {

TEST(Gallery, ItsProductKeepsRecordsAndMeters) {
    GalleryRig rig("");
    const std::string before = rig.getState();
    const auto record = rig.getRecord<uint32_t>("Pads:Command");
    rig.setRecord("Pads:Command", record + 1);
    EXPECT_EQ(rig.getRecord<uint32_t>("Pads:Command"), record + 1);
    rig.setState(before);
    EXPECT_EQ(rig.getRecord<uint32_t>("Pads:Command"), record);
    rig.setMeter("Pads:Level", 42);
    EXPECT_EQ(rig.get("Pads:Level"), 42);
}

TEST(Gallery, EveryPageOpensWithoutComplaintAndThenPaintsNothing) {
    for (const GalleryFamily* family : Gallery::getFamilies()) {
        SCOPED_TRACE(family->name);
        TraceText trace;
        GalleryRig rig(*family);
        EXPECT_THAT(trace.take(), testing::Not(testing::ContainsRegex(
                                      "ALERT|WOOOPS|connectParameter|wrong parameter|Error!")));
        rig.wait(3000);
        AM_Context& context = *rig.viewMan().getContext();
        context.resetPaintedPixelCount();
        rig.tick(10);
        EXPECT_EQ(context.getPaintedPixelCount(), 0);
        EXPECT_TRUE(rig.isPictureCurrent());
        showPicture(context, std::string("gallery-") + family->name);
    }
}

TEST(Gallery, AHostileRandomUserLeavesAStateThatLoads) {
    for (const GalleryFamily* family : Gallery::getFamilies()) {
        SCOPED_TRACE(family->name);
        GalleryRig rig(*family);
        RandomUser user(rig);
        for (int step = RandomUser::getNumSteps(100); step > 0; --step)
            user.act();
        const std::string state = rig.getState();
        rig.run([&] { EXPECT_TRUE(rig.viewInterface().setModuleStateInfo(state)); });
    }
}

}  // namespace Gallery_test
