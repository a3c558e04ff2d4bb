// The root circuit: its controllers and its parameters.
#include "AudioModulesFrame/modules/AM_MainCircuit.h"

#include "support/ModuleTree.h"

#include <gtest/gtest.h>

namespace AM_MainCircuit_test {

class MainCircuit : public testing::Test {
protected:
    MainCircuit()
        : tree(std::make_unique<AM_MainLoopCircuit>(nullptr, ModuleTree::numChannels)),
          root(static_cast<AM_MainLoopCircuit&>(*tree.root)) {
        tree.engage();
    }

    void send(int32_t type, float value, int32_t channel = 0) {
        root.receiveValues(type, channel, 0.0f, value, 0);
    }
    // The lane's values of the next chunk.
    const float* renderLane(uint32_t controller) {
        tree.render();
        return tree.globals.lane(static_cast<int32_t>(root.getFirstSource() + controller));
    }

    ModuleTree tree;
    AM_MainLoopCircuit& root;
};

TEST_F(MainCircuit, MovesControllersTowardTheirTargets) {
    struct Case {
        int32_t smoothing;
        float target;
        int chunks;  // until the target is reached
    };
    for (const Case& expected :
         {Case{0, 0.5f, 1}, Case{1, 0.5f, 26}, Case{2, 0.1f, 57}, Case{2, 1.0f, 1}}) {
        SCOPED_TRACE(testing::Message() << expected.smoothing << " to " << expected.target);
        tree.globals.controllerSmoothing = expected.smoothing;
        root.receiveMessage(nullptr, AM_Message_ResetModLanes{});
        send(AMET_PitchBend, expected.target);
        float previous = 0.0f;
        int chunks = 0;
        while (previous != expected.target && chunks < 200) {
            const float* const lane = renderLane(1);
            for (uint32_t i = 0; i < AM_SIZE_LANE; ++i) {
                EXPECT_GE(lane[i], previous);
                previous = lane[i];
            }
            previous = tree.globals.laneValues[root.getFirstSource() + 1];
            ++chunks;
        }
        EXPECT_EQ(chunks, expected.chunks);
    }
}

TEST_F(MainCircuit, KeepsItsParametersBeforeThoseOfTheCircuit) {
    EXPECT_STREQ(root.getParameterInfo(0)->shortName, "CcOp");
    *static_cast<float*>(root.getParameterPointer(0)) = 80.0f;
    EXPECT_EQ(root.getOutputLevel(), 80.0f);
    root.setOutputOverride(true);
    EXPECT_EQ(root.getOutputLevel(), 100.0f);
}

TEST_F(MainCircuit, MayHearTheFirstChannelsModWheelAlone) {
    tree.globals.controllerSmoothing = 0;
    send(AMET_ModWheel, 0.25f, 3);
    EXPECT_EQ(renderLane(0)[AM_SIZE_LANE - 1], 0.25f);
    root.setFirstChannelModWheel(true);
    send(AMET_ModWheel, 0.5f, 0);
    send(AMET_ModWheel, 1.0f, 3);
    EXPECT_EQ(renderLane(0)[AM_SIZE_LANE - 1], 0.5f);
}

}  // namespace AM_MainCircuit_test
