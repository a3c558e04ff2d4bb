// The tick: deferred tasks, its clients, and pictures that are decoded ahead.
#include "AM_View/core/AM_TimerClient.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/graphics/AM_PngGraphic.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "ProbeSkin.h"
#include "support/editor/Picture.h"

namespace AM_ViewMan_Timer_test {

using AM_Exec::Mode;
using AM_Exec::Repeat;

class DeferredTasks : public testing::Test {
protected:
    // The task leaves its letter in the log each time that it runs.
    void post(char letter, Mode mode, uint64_t key = 0, int numRuns = 1) {
        // The lambda is mutable and holds its own copy of `numRuns`, so the count goes down from
        // run to run of the same task. With 3 it answers "again" at 2 and 1 and "finished" at 0,
        // three runs in all.
        rig.viewMan().tasks().postTask({[=, this](AM_ViewMan&) mutable {
                                            log += letter;
                                            return --numRuns > 0 ? Repeat::again : Repeat::finished;
                                        },
                                        key, mode});
    }
    std::string tick() {
        rig.tick();
        // Taking the log empties it, so each result holds only the letters of its own tick.
        return std::exchange(log, {});
    }

    ProbeRig rig;
    std::string log;
};

// The posts a, c and d share the key 7, so d replaces both, although c had asked to wait for a
// marker. The post b has the key 8 and stays. The marker afterwards finds nothing, which shows
// that c was dropped and not merely held back.
TEST_F(DeferredTasks, OfCoalescedOnesOnlyTheLastRuns) {
    post('a', Mode::coalesced, 7);
    post('b', Mode::coalesced, 8);
    post('c', Mode::coalescedAfterMarker, 7);
    post('d', Mode::coalesced, 7);
    EXPECT_EQ(tick(), "bd");
    post('-', Mode::marker, 7);
    EXPECT_EQ(tick(), "");
}

TEST_F(DeferredTasks, AMarkerReleasesOnlyThoseThatWaitOnItsTick) {
    // This marker comes before anything waits on it and is used up in its tick. Were it
    // remembered, 'a' would run without the second one. That one then releases 'a' in the same
    // tick, and 'b' stays because its key differs.
    post('-', Mode::marker, 1);
    EXPECT_EQ(tick(), "");
    post('a', Mode::afterMarker, 1);
    post('b', Mode::afterMarker, 2);
    EXPECT_EQ(tick() + tick(), "");
    post('-', Mode::marker, 1);
    EXPECT_EQ(tick(), "a");
}

// The first tick runs a, posts b, survives the exception and still reaches c: "ac". In the second,
// b goes before the repeat of a: "ba". The third holds the last of the three runs of a, and the
// fourth is empty.
TEST_F(DeferredTasks, WhatIsPostedMeanwhileRunsNextAndBeforeRepeats) {
    post('a', Mode::always, 0, 3);
    rig.viewMan().tasks().defer([&] { post('b', Mode::always); });
    rig.viewMan().tasks().defer([] { throw std::runtime_error("out of order"); });
    post('c', Mode::always);
    for (const char* expected : {"ac", "ba", "a", ""})
        EXPECT_EQ(tick(), expected);
}

TEST_F(DeferredTasks, WhileOneWaitsTheOthersWaitAndTicksGoOn) {
    bool isAnswered = false;
    // The wait takes place inside a running task, so the queue stands still and 'a' is held back.
    // The ticks themselves go on, which the two timer calls of Left prove, and 'a' follows in the
    // very tick in which the wait ends.
    rig.viewMan().tasks().defer(
        [&] { rig.viewMan().prompts().getModal().waitUntil([&] { return isAnswered; }); });
    post('a', Mode::always);
    rig.left().setTimerEnabled(true);
    EXPECT_EQ(tick() + tick(), "");
    EXPECT_EQ(rig.left().numTicks, 2);
    isAnswered = true;
    EXPECT_EQ(tick(), "a");
}

TEST_F(DeferredTasks, ClosingCancelsTheWaitingOne) {
    // The condition is never met, so only closing can end the wait. It then returns false and the
    // task runs on to its end, which is what writes the log.
    rig.viewMan().tasks().defer([&, &modal = rig.viewMan().prompts().getModal()] {
        log += modal.waitUntil([] { return false; }) ? "answered" : "cancelled";
    });
    rig.tick();
    rig.close();
    EXPECT_EQ(log, "cancelled");
}

struct Client : AM_TimerClient {
    bool timerCallback() override {
        // The count goes up before the action, which may remove other clients or decide by its
        // result whether this one stays: false ends the membership.
        ++numCalls;
        return action();
    }
    std::function<bool()> action = [] { return true; };
    int numCalls = 0;
};

TEST(ViewManTimer, ClientsMayEndAndRemoveEachOther) {
    // The clients are declared before the rig and so outlive it; the clock does not hold one that
    // is already destroyed while the editor shuts down.
    Client once, remover, added;
    auto removed = std::make_unique<Client>();
    ProbeRig rig;
    AM_ViewMan& viewMan = rig.viewMan();
    once.action = [] { return false; };
    // On its first call this removes another client and destroys it in the middle of the pass: the
    // exchanged pointer is a temporary that lives until the removal has returned. Later calls find
    // it empty and merely add `added` again.
    remover.action = [&] {
        if (removed)
            viewMan.clock().removeTimerClient(*std::exchange(removed, nullptr));
        viewMan.clock().addTimerClient(added);
        return true;
    };
    // The remover is entered twice but called once per tick, as its 3 calls in 3 ticks show. The
    // client `added` also reaches 3, so it is already called in the tick in which it joins.
    for (Client* client : {&once, &remover, &remover, removed.get()})
        viewMan.clock().addTimerClient(*client);
    rig.tick(3);
    EXPECT_EQ(once.numCalls, 1);
    EXPECT_EQ(remover.numCalls, 3);
    EXPECT_EQ(added.numCalls, 3);
}

TEST(ViewManPictures, AreListedOnceThoughLinksLeadBackToTheirFolder) {
    // The editor is opened only after the files and links exist, because it is on opening that it
    // has to find them.
    ProbeRig rig({.opens = false});
    const std::filesystem::path images = rig.dataFolder() / "Data/Images";
    std::filesystem::create_directories(images);
    AM_AGG_Context picture(4, 4);
    writePng(picture, images / "Back.png");
    // Each link leads back to the folder that holds it. A search that followed them blindly would
    // meet Back.png again at every level, with five times as many ways in each time.
    for (int number = 0; number < 5; ++number)
        create_directory_symlink(images, images / ("Link" + std::to_string(number)));
    rig.open();
    int count = 0;
    for (AM_Graphic& graphic : AM_Siblings<AM_Graphic>(rig.viewMan().resources().getGraphicsRoot()))
        count += graphic.getName() == std::string_view("Back");
    EXPECT_EQ(count, 1);
}

TEST(ViewManTimer, UsedPicturesAreDecodedAheadOnceThatIsAllowed) {
    constexpr int numPictures = 13;  // more than one pass takes
    ProbeRig rig({.opens = false});
    AM_AGG_Context picture(4, 4);
    const std::filesystem::path strip = rig.dataFolder() / "Data/Images/Animations/Strip";
    std::filesystem::create_directories(strip);
    for (int number = 0; number < numPictures; ++number)
        writePng(picture, rig.dataFolder() / "Data/Images" / (std::to_string(number) + ".png"));
    // Two frames in a folder of their own make one graphic, named after the folder, with a frame
    // count of 2.
    for (const char* frame : {"a.png", "b.png"})
        writePng(picture, strip / frame);
    rig.open();

    AM_ViewMan& viewMan = rig.viewMan();
    ASSERT_TRUE(viewMan.resources().findGraphic("Strip"));
    EXPECT_EQ(viewMan.resources().findGraphic("Strip")->getFrameCount(), 2);
    const auto countLoaded = [&] {
        int count = 0;
        for (AM_Graphic& graphic : AM_Siblings<AM_Graphic>(viewMan.resources().getGraphicsRoot())) {
            // Graphics of other kinds give a null cast and count as not loaded.
            const auto* bitmap = dynamic_cast<AM_PngGraphic*>(&graphic);
            count += bitmap && bitmap->isImageLoaded();
        }
        return count;
    };
    // Picture 0 is left out on purpose. Only acquired pictures are decoded ahead, so the count has
    // to stop at 12 of 13 and picture 0 has to stay unloaded.
    for (int number = 1; number < numPictures; ++number)
        viewMan.resources().findGraphic(std::to_string(number))->acquire();
    rig.wait(600);
    // The end of the scan allows it, and may have come already.
    EXPECT_TRUE(countLoaded() == 0 || !viewMan.getViewInterface().isPresetScanRunning());
    EXPECT_TRUE(rig.waitUntil([&] { return countLoaded() == numPictures - 1; }));
    EXPECT_FALSE(
        dynamic_cast<AM_PngGraphic&>(*viewMan.resources().findGraphic("0")).isImageLoaded());
}

}  // namespace AM_ViewMan_Timer_test
