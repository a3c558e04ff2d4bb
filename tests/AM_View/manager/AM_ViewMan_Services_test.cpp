// What the manager offers to formats and controls: files, the view's place, a pane for messages.
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "ProbeSkin.h"
#include "support/TestFolder.h"

namespace AM_ViewMan_Services_test {

TEST(ViewManFiles, AreOpenedAndFoldersMadeByTheirKind) {
    ProbeRig rig;
    AM_ViewMan& viewMan = rig.viewMan();
    // The file does not exist yet, so opening it for reading yields null, while opening it for
    // writing creates it.
    viewMan.paths().setPath(AM_PathKind::inject, testFolder() / "Note.txt");
    EXPECT_FALSE(viewMan.paths().openFile(AM_PathKind::inject, false));
    // The returned handle is a temporary that closes the file at the end of the statement. That
    // flushes the 'x' before the next line opens the file to read it.
    std::fputc('x', viewMan.paths().openFile(AM_PathKind::inject, true).get());
    EXPECT_EQ(std::fgetc(viewMan.paths().openFile(AM_PathKind::inject, false).get()), 'x');
    viewMan.paths().clearPath(AM_PathKind::inject);
    EXPECT_FALSE(viewMan.paths().openFile(AM_PathKind::inject, true));

    // Both levels are made, Deep as well as Fonts, and the result is stored as the path of the
    // given kind.
    viewMan.paths().createFolder(testFolder() / "Deep", "Fonts", AM_PathKind::fonts);
    EXPECT_TRUE(is_directory(viewMan.paths().getPath(AM_PathKind::fonts).value()));
    // Note.txt is a file, so no folder can be made beneath it. The path from the successful call
    // is then cleared instead of kept, and nobody goes on using a folder that was not the one
    // asked for.
    viewMan.paths().createFolder(testFolder() / "Note.txt", "Fonts", AM_PathKind::fonts);
    EXPECT_FALSE(viewMan.paths().getPath(AM_PathKind::fonts));
}

TEST(ViewManFiles, TheMainSetupIsLoadedAgainForEditingOrMissed) {
    ProbeRig rig;
    AM_ViewMan& viewMan = rig.viewMan();
    // The tree is emptied before the setup is read, so the controls of the old skin do not stay
    // beside the new ones. The probes must be looked up again afterwards, as `rig.left()` does.
    const auto reload = [&] {
        viewMan.tree().resetViewTree();
        viewMan.skins().loadMainSetup();
    };
    rig.run(reload);
    EXPECT_TRUE(rig.left().isEditMode());
    // With neither a main setup nor a scripts folder to load from, the reload puts up a skin of
    // messages, whose label names the file that is missing.
    viewMan.paths().clearPath(AM_PathKind::mainSetup);
    viewMan.paths().clearPath(AM_PathKind::scripts);
    rig.run(reload);
    EXPECT_TRUE(viewMan.skins().isShowingMissingResources());
    EXPECT_THAT(std::string(rig.control("Message2").getLabelText().value_or("")),
                testing::HasSubstr("Vantor-1.data is missing"));
}

TEST(ViewManWindow, TheViewsOriginMovesPictureAndClicksAlike) {
    ProbeRig rig;
    AM_ViewMan& viewMan = rig.viewMan();
    rig.run([&] {
        // The origin is subtracted from a click: 130,120 less 100,10 is 30,110 in the view. For
        // drawing it is added, so the same spot of Left shows its red at 130,120.
        viewMan.setViewOrigin({100, 10});
        viewMan.painter().redrawAll();
        viewMan.pointer().handleMouseDown({130, 120}, 0);
    });
    EXPECT_THAT(rig.left().take(), testing::ElementsAre("down 30,110"));
    EXPECT_EQ(viewMan.getContext()->getPixel(130, 120), AM_RGBA::fromPacked(probeRed).toPixel());
}

TEST(ViewManWindow, TellsWhereAPressWouldReachAControl) {
    // The Lamp covers 120,30, yet a press there counts as reaching nothing. Being hit is not
    // enough; the control has to react to the mouse.
    EditorRig rig(probeSkin() + Skin::control("EncoderRGB", "Lamp", {100, 10, 40, 40}),
                  withProbes());
    EXPECT_TRUE(rig.viewMan().pointer().isInteractiveAt({30, 110}, 0));
    EXPECT_FALSE(rig.viewMan().pointer().isInteractiveAt({120, 30}, 0));
}

TEST(ViewManWindow, TheBlockerPaneIsMadeOnceAndShieldsTheSkinWhileItIsShown) {
    ProbeRig rig;
    AM_ViewControl* blocker = nullptr;
    rig.run([&] { blocker = rig.viewMan().tree().getModalBlockerPane(); });
    ASSERT_TRUE(blocker);
    EXPECT_EQ(rig.viewMan().tree().getModalBlockerPane(), blocker);
    // The flag is also the expected result: while the pane is shown, Left hears no click and its
    // red is covered, and both come back once it is hidden. Taking the events in each round keeps
    // the rounds apart.
    for (const bool isShown : {true, false}) {
        rig.run([&] { blocker->setVisibleForLayer(isShown); });
        rig.click("Left");
        EXPECT_EQ(rig.left().take().empty(), isShown);
        EXPECT_EQ(rig.pixel("Left") != probeRed, isShown);
    }
}

TEST(ViewManTree, FindsWhatLiesBeneathAControlAndDrawsEvenWhatIsHidden) {
    // Three controls share the point 30,110, in the order Left, Hidden, Top. Looking back from Top
    // skips Hidden because it is invisible and finds Left.
    EditorRig rig(probeSkin() + probeLines("Hidden", {20, 100, 40, 40}, "Filter:Reso", probeBlue) +
                      Skin::control("Probe", "Top", {0, 90, 100, 60}),
                  withProbes());
    rig.run([&] { rig.control("Hidden").setVisibleForLayer(false); });
    EXPECT_EQ(rig.control("Top").findPreviousSiblingAt({30, 110}), &rig.control("Left"));
    // At 90,110 there is only Top itself, and the page is its parent and not a sibling, so the
    // answer is null.
    EXPECT_EQ(rig.control("Top").findPreviousSiblingAt({90, 110}), nullptr);

    // Drawing into a separate picture ignores visibility: the blue of Hidden lies over the red of
    // Left, as it comes later among the siblings.
    AM_AGG_Context picture(400, 300);
    rig.run([&] { rig.control("Page").drawTree(picture); });
    EXPECT_EQ(picture.getPixel(30, 110), AM_RGBA::fromPacked(probeBlue).toPixel());
}

TEST(ViewManClipboard, TellsWhatAnotherProgramOffers) {
    ProbeRig rig;
    EXPECT_THAT(rig.viewMan().transfers().queryClipboard(), testing::IsEmpty());
    rig.setClipboardText("42");
    EXPECT_THAT(rig.viewMan().transfers().queryClipboard(),
                testing::ElementsAre(AM_Clipboard::Type::text));
}

TEST(ViewManPresets, TheTagsAreThoseOfTheMainList) {
    ProbeRig rig;
    // The module data is asked for only after the scan for presets has ended, which may still be
    // running when the editor opens.
    ASSERT_TRUE(
        rig.waitUntil([&] { return !rig.viewMan().getViewInterface().isPresetScanRunning(); }));
    EXPECT_NE(rig.viewMan().getViewInterface().getPresetsModuleData(), nullptr);
}

}  // namespace AM_ViewMan_Services_test
