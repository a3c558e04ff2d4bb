// Patch cables: plugging, chains, colours, styles and the painter's thread.
#include "AM_View/ControlsForThemes/cables/AM_ViewCompressedImageData.h"
#include "AM_View/ControlsForThemes/cables/AM_View_WireIn.h"
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "support/EditionPlayer.h"
#include "support/editor/ControlChecks.h"
#include "support/editor/Picture.h"
#include "support/gallery/GalleryRig.h"

extern const GalleryFamily cableFamily;

namespace Cables_test {

using namespace testing;

constexpr float none = 0, wheel = 1, lfo = 2, gate = 3;

struct Cables : Test {
    AM_View_WireIn& plug(const std::string& name) { return rig.control<AM_View_WireIn>(name); }

    std::vector<float> sourcesOf(std::initializer_list<std::string> inputs) {
        std::vector<float> sources;
        for (const std::string& input : inputs)
            sources.push_back(rig.get("Wires:" + input));
        return sources;
    }

    // In12 hangs from In11, and that from In0.
    void makeChain() {
        rig.drag("In11", "In0");
        rig.drag("In12", "In11");
    }

    void chooseFromMenu(const std::string& entry) {
        rig.user().choose(entry);
        rig.rightClick("In0");
    }

    bool waitForShading(const std::string& name) {
        return rig.waitUntil([&] { return plug(name).isShowingShadedWire(); });
    }

    GalleryRig rig{cableFamily};
};

TEST(CablesOnAnEdition, ACablePlugsAMatrixSourceAndTheSoundFollows) {
    const auto play = [](bool plugs) {
        EditorRig rig(Skin::page() + Skin::control("Wire In", "In", {300, 200, 24, 24}) +
                      Skin::parameter("In", "Wire Param", "MM1:Source") +
                      Skin::control("Wire Out", "Wire@LFO", {20, 20, 24, 24}));
        rig.set("MM1:Source", 0);
        rig.set("MM1:Dest1", float(rig.parameter("Filter:Cutoff").ParamID));
        rig.set("MM1:Depth1", 60);
        rig.drag("Wire@LFO", plugs ? RigSpot("In") : RigSpot(200, 20));
        EXPECT_EQ(rig.get("MM1:Source"), plugs ? 5 : 0);
        EXPECT_EQ(rig.pixel("In") != Skin::pageColour, plugs);
        rig.player().play({{.length = 0.3}});
        rig.render(0.3);
        return rig.player().outputs[0];
    };
    const std::vector<float> unplugged = play(false);
    ASSERT_TRUE(play(false) == unplugged);
    EXPECT_FALSE(play(true) == unplugged);
}

TEST_F(Cables, EachGestureTakesTheChainAlongAndIsOneUndoStep) {
    makeChain();
    const vec2 nowhere{600, 250};
    const struct {
        const char* what;
        std::function<void()> gesture;
        std::vector<float> sources;  // of In0, In11, In12 and In20
    } cases[] = {
        {"new", [&] { rig.drag("Wire@LFO", "In20"); }, {wheel, wheel, wheel, lfo}},
        {"backwards", [&] { rig.drag("In20", "Wire@Gate"); }, {wheel, wheel, wheel, gate}},
        {"onto the head", [&] { rig.drag("Wire@LFO", "In0"); }, {lfo, lfo, lfo, none}},
        {"onto a link", [&] { rig.drag("Wire@LFO", "In11"); }, {wheel, lfo, lfo, none}},
        {"moved", [&] { rig.drag("In11", "In20"); }, {wheel, none, wheel, wheel}},
        {"pulled", [&] { rig.drag("In0", nowhere); }, {none, none, none, none}},
        {"onto its own chain", [&] { rig.drag("In11", "In12"); }, {wheel, none, none, none}},
        {"cloned",
         [&] { rig.drag("In0", "In20", AM_Modifier::shift); },
         {wheel, wheel, wheel, wheel}},
        {"double click", [&] { rig.doubleClick("In11"); }, {wheel, none, none, none}},
        {"menu", [&] { chooseFromMenu("Gate"); }, {gate, gate, gate, none}},
        {"all moved",
         [&] { rig.drag("Wire@ModWhl", "Wire@Gate", AM_Modifier::secondary); },
         {gate, gate, gate, none}},
        {"all pulled",
         [&] { rig.drag("Wire@ModWhl", nowhere, AM_Modifier::secondary); },
         {none, none, none, none}},
    };
    const std::string before = rig.getState();
    const int colour = plug("In0").getColourIndex();
    for (const auto& [what, gesture, sources] : cases) {
        SCOPED_TRACE(what);
        gesture();
        EXPECT_EQ(sourcesOf({"In0", "In11", "In12", "In20"}), sources);
        EXPECT_EQ(plug("In12").getProxy() != nullptr, sources[2] != none);
        EXPECT_TRUE(rig.isPictureCurrent());
        rig.undo();
        EXPECT_EQ(rig.getState(), before);
        EXPECT_EQ(plug("In12").getProxy(), &plug("In11"));
        EXPECT_EQ(plug("In12").getColourIndex(), colour);
        EXPECT_TRUE(rig.isPictureCurrent());
    }
    rig.drag("Wire@Velocity", "In0");
    EXPECT_EQ(rig.get("Wires:In0"), wheel);
}

TEST_F(Cables, ChainsAndColoursComeBackWithThePresetAndTheEditor) {
    const std::string initial = rig.getState();
    makeChain();
    const int first = plug("In0").getColourIndex();
    rig.click("In0");
    const int colour = plug("In0").getColourIndex();
    EXPECT_NE(colour, first);
    const std::string patched = rig.getState();
    const std::string colours = rig.getText("Wires:Colours");
    EXPECT_THAT(rig.getText("Wires:Chains"), MatchesRegex("(\\w{3}>\\w{3}:){2}"));

    const auto expectPatch = [&] {
        EXPECT_EQ(plug("In12").getProxy(), &plug("In11"));
        EXPECT_EQ(plug("In12").getColourIndex(), colour);
        EXPECT_EQ(rig.getText("Wires:Colours"), colours);
    };
    rig.close();
    rig.open();
    expectPatch();
    rig.setState(initial);
    EXPECT_THAT(plug("In12").getWirePoints(), IsEmpty());
    rig.setState(patched);
    expectPatch();

    rig.set("Wires:In11", gate);  // by the host: the chain no longer tells the truth
    EXPECT_EQ(plug("In12").getWirePoints().front(),
              rig.control("Wire@ModWhl").getBounds().centre());
}

TEST_F(Cables, ACableFollowsItsPlugs) {
    const vec2 middle = plug("In0").getWirePoints()[5];
    EXPECT_NE(rig.pixel(middle), Skin::pageColour);
    rig.run([&] { rig.control("Wire@ModWhl").setVisibleForLayer(false); });
    EXPECT_EQ(rig.pixel(middle), Skin::pageColour);
    rig.run([&] {
        rig.control("Wire@ModWhl").setVisibleForLayer(true);
        rig.control("Wire@LFO").moveBy({30, 100});
        rig.control("Wire@Gate").deleteLater();
    });
    rig.tick(2);
    EXPECT_NE(rig.pixel(middle), Skin::pageColour);
    EXPECT_EQ(plug("In1").getWirePoints().front(), rig.control("Wire@LFO").getBounds().centre());
    EXPECT_THAT(plug("In2").getWirePoints(), IsEmpty());
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST_F(Cables, EveryStyleLooksDifferentAndIsRepaintedInPieces) {
    makeChain();
    std::set<std::vector<AM_Pixel>> pictures;
    for (const std::string style :
         {"x-ray", "ghosted", "solid", "thick", "line", "hair", "slim", "natural"}) {
        chooseFromMenu(style);
        for (const char* name : {"In0", "In1", "In2", "In11", "In12", "MM1", "MM2"}) {
            if (style == "natural" && plug(name).getSource()) {
                ASSERT_TRUE(waitForShading(name));
            }
        }
        pictures.insert(rig.snapshot());
        rig.run([&] { rig.viewMan().painter().invalidateRect(AM_Rect{100, 200, 300, 30}); });
        EXPECT_TRUE(rig.isPictureCurrent()) << style;
        showPicture(*rig.viewMan().getContext(), "cables-" + style);
    }
    EXPECT_THAT(pictures, SizeIs(7));  // "slim" was shown twice

    rig.run([&] { rig.viewMan().setScale(1.5f); });
    ASSERT_TRUE(waitForShading("In0"));
    EXPECT_NE(rig.pixel(plug("In0").getWirePoints()[5]), Skin::pageColour);
}

TEST_F(Cables, FiftyArePaintedWhileTheEditorOpensAndCloses) {
    for (int input = 0; input < 50; ++input)
        rig.player().set("Wires", ("In" + std::to_string(input)).c_str(), float(1 + input % 3));
    chooseFromMenu("natural");
    for (int round = 0; round < 4; ++round) {
        rig.close();
        rig.open();
    }
    EXPECT_TRUE(waitForShading("In49"));
}

TEST_F(Cables, TheGuiEditorMakesAndNamesSourcePlugs) {
    const auto chooseForEditing = [&](const char* control, const char* entry) {
        rig.user().choose(entry);
        rig.run([&] { rig.control(control).showEditMenu({}); });
    };
    rig.control("Wire@Gate").setName("Spare");
    rig.rightClick("In0");
    chooseForEditing("Spare", "Gate");
    EXPECT_EQ(rig.viewMan().tree().findControl("Spare"), nullptr);
    chooseForEditing("MM1", "Create WireSource clones");
    EXPECT_THAT(plug("MM1").listSourcesWithoutPlug(), IsEmpty());
    EXPECT_EQ(rig.control("Wire@Aftertouch").getTypeName(), "Wire Out");
}

TEST_F(Cables, HostileTextsCloseNoCircle) {
    rig.drag("In11", "In0");
    const std::string link = rig.getText("Wires:Chains");
    const std::string tail = link.substr(0, 3);
    const std::string head = link.substr(4, 3);
    rig.setText("Wires:Chains", link + head + ">" + tail + ":" + head + ">" + head + ":>:zz>>::x");
    rig.setText("Wires:Colours", head + ">-2147483648:" + tail + ">many:>>:");
    rig.run([&] { rig.viewInterface().updateAllControls(); });
    EXPECT_EQ(plug("In11").getProxy(), &plug("In0"));
    EXPECT_EQ(plug("In0").getProxy(), nullptr);
    EXPECT_THAT(plug("In0").getColourIndex(), AllOf(Ge(0), Lt(6)));
    rig.doubleClick("In0");
    EXPECT_THAT(sourcesOf({"In0", "In11"}), Each(none));
}

TEST(CablesOnAnEdition, HostilePropertiesDoNoHarm) {
    maltreat("Wire Out");
    maltreat("Wire In", Skin::parameter("It", "Wire Param", "MM1:Source") +
                            Skin::control("Wire Out", "Wire@LFO", {20, 20, 0, 0}) +
                            Skin::property("It", "WireUp!", "Wire@LFO") +
                            Skin::property("It", "WireUp!", "W"));
    // The lighting is the process's.
    EditorRig(Skin::page() + Skin::control("Wire In", "It", {0, 0, 9, 9}))
        .control("It")
        .getPropertyDescriptions()
        .reset();
}

TEST(CompressedImage, ItKeepsTheVisiblePixelsAndLaysThemBack) {
    AM_AGG_Context picture(10, 3);
    for (const int x : {3, 4, 5, 9})
        picture.getPixels().at(x, 1) = 0x80402010u + uint32_t(x);
    AM_ViewCompressedImageData image;
    image.createPixelRuns(picture);
    EXPECT_THAT(image.getRuns(), ElementsAre(AM_ViewPixelRun{3, 1, 3}, AM_ViewPixelRun{9, 1, 1}));

    AM_AGG_Context target(5, 5);
    image.drawInto(target, {-4, 2});
    EXPECT_EQ(paintedBounds(target), (AM_PixelRect{0, 3, 2, 1}));
    EXPECT_EQ(target.getPixel(1, 3), picture.getPixel(5, 1));
}

}  // namespace Cables_test
