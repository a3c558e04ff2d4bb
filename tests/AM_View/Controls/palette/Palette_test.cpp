// The tool palette with a client of the test's own.
#include "AM_View/Controls/palette/AM_View_Palette.h"
#include "support/editor/ControlChecks.h"

namespace Palette_test {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using enum PaletteItem::Kind;

constexpr std::string_view gridNames[] = {"Off", "Beats", "Bars"};

class Toolbox : public AM_ViewControl, public iPaletteClient {
public:
    enum Tool { snap = 1, clear, locked, steps, grid, pen, brush };
    static const AM_ControlType type;

    Toolbox(AM_ViewMan& viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds, type) {
        groupNames = {"Edit", "Draw"};
        paletteItems = {
            {.id = snap, .name = "Snap", .kind = Switch},
            {.id = clear, .name = "Clear", .kind = Action},
            {.id = locked, .name = "Locked", .kind = Action},
            {.id = steps, .name = "Steps", .kind = Integer, .minimum = 0, .maximum = 4},
            {.id = grid, .name = "Grid", .kind = Choice, .choices = gridNames, .maximum = 2},
            {.id = pen,
             .group = 1,
             .name = "Pen",
             .kind = PaletteItem::Kind::Tool,
             .stackHead = true,
             .stackFront = true},
            {.id = brush,
             .group = 1,
             .name = "Brush",
             .kind = PaletteItem::Kind::Tool,
             .stackMember = true}};
    }

    void updateItems() override {
        for (PaletteItem& item : paletteItems) {
            item.visible = item.id != hidden;
            item.enabled = item.id != locked;
            item.value = values[item.id];
            item.selected = item.value != 0;
        }
    }
    void executeTool(int id, int value) override { calls.emplace_back(id, values[id] = value); }

    int hidden = 0;
    std::map<int, int> values;
    std::vector<std::pair<int, int>> calls;
};

const AM_ControlType Toolbox::type = AM_ControlType::of<Toolbox>("Toolbox", {10, 10});

struct PaletteRig : EditorRig {
    explicit PaletteRig(const std::string& further = {})
        : EditorRig(Skin::page() + Skin::control("Toolbox", "Box", {380, 280, 10, 10}) +
                        Skin::control("Palette", "Tools", {10, 10, 70, 200}) +
                        Skin::control("Palette", "Other", {200, 10, 70, 200}) +
                        Skin::property("Tools", "client", "Box") + further,
                    {.types = {&Toolbox::type}}) {
        wait(1000);
    }

    Toolbox& box() { return control<Toolbox>("Box"); }
    // Of the cell with that name, where the user sees it.
    std::optional<vec2> find(std::string_view name, const char* paletteName = "Tools") {
        auto& palette = control<AM_View_Palette>(paletteName);
        const AM_Rect bounds = palette.getBounds();
        for (vec2 point = bounds.position(); point.y < bounds.bottom(); point.y += 1) {
            for (point.x = bounds.x; point.x < bounds.right(); point.x += 1) {
                if (const PaletteItem* item = palette.itemAtPoint(point);
                    item && item->name == name)
                    return point + vec2{4, 4};
            }
        }
        return std::nullopt;
    }
    vec2 cell(std::string_view name) { return find(name).value(); }
};

TEST(Palette, CellsFlowUnderTheirHeadingsAndCloseGaps) {
    PaletteRig rig;
    EXPECT_LT(rig.cell("Edit").y, rig.cell("Snap").y);
    EXPECT_EQ(rig.cell("Clear").y, rig.cell("Snap").y);
    EXPECT_GT(rig.cell("Steps").y, rig.cell("Snap").y) << "three fit a row";
    EXPECT_GT(rig.cell("Draw").y, rig.cell("Grid").y);
    EXPECT_FALSE(rig.find("Brush")) << "it is behind the pen";

    const vec2 first = rig.cell("Snap");
    rig.box().hidden = Toolbox::snap;
    rig.box().refreshPalette();
    rig.wait(2000);
    EXPECT_EQ(rig.cell("Clear"), first);
    EXPECT_FALSE(rig.find("Snap"));
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(Palette, EachKindOfCellCommandsTheClient) {
    PaletteRig rig;
    const auto take = [&] { return std::exchange(rig.box().calls, {}); };
    rig.click(rig.cell("Snap"));
    rig.click(rig.cell("Snap"));
    rig.click(rig.cell("Clear"));
    rig.click(rig.cell("Locked"));
    rig.click(rig.cell("Edit"));
    EXPECT_THAT(take(), ElementsAre(Pair(Toolbox::snap, 1), Pair(Toolbox::snap, 0),
                                    Pair(Toolbox::clear, 1)));

    rig.dragBy(rig.cell("Steps"), {0, -25});
    EXPECT_EQ(rig.box().values[Toolbox::steps], 2);
    for (int notch = 0; notch < 5; ++notch)
        rig.wheel(rig.cell("Steps"), 1);
    EXPECT_EQ(rig.box().values[Toolbox::steps], 4);

    take();
    rig.user().choose("Bars");
    rig.click(rig.cell("Grid"));
    rig.user().choose("Brush");
    rig.rightClick(rig.cell("Pen"));
    EXPECT_THAT(take(), ElementsAre(Pair(Toolbox::grid, 2), Pair(Toolbox::brush, 1)));
    rig.wait(1000);
    EXPECT_TRUE(rig.find("Brush"));
    EXPECT_FALSE(rig.find("Pen"));
}

TEST(Palette, ASatelliteShowsOneGroupAndPassesItsClicksOn) {
    PaletteRig rig(Skin::property("Tools", "satellite", "Other", 1));
    EXPECT_FALSE(rig.find("Snap", "Other"));
    rig.click(rig.find("Pen", "Other").value());
    EXPECT_THAT(rig.box().calls, ElementsAre(Pair(Toolbox::pen, 1)));
}

TEST(Palette, ASatellitesCellsKeepTheSizesThatTheyHadInTheirOwnPalette) {
    PaletteRig rig(Skin::property("Tools", "satellite", "Other", 1) +
                   Skin::property("Tools", "column", "Three", Toolbox::pen));
    auto& other = rig.control<AM_View_Palette>("Other");
    const PaletteItem* pen = other.itemAtPoint(rig.find("Pen", "Other").value());
    EXPECT_EQ(pen->columnSpan, 3);
    rig.control("Other").setProperty("column", Toolbox::pen, "Two");
    rig.box().refreshPalette();
    rig.wait(1000);
    EXPECT_EQ(pen->columnSpan, 2);
}

TEST(Palette, SavesClientSatelliteAndCustomisedCells) {
    PaletteRig rig(Skin::property("Tools", "satellite", "Other", 1) +
                   Skin::property("Tools", "column", "Three", Toolbox::snap));
    EXPECT_GT(rig.cell("Clear").y, rig.cell("Snap").y);
    const std::string records = recordsOfPage(rig);
    for (const char* record :
         {"name='client' id='0' value='Box'", "name='satellite' id='1' value='Other'",
          "name='column' id='1' value='Three'"})
        EXPECT_THAT(records, HasSubstr(record));
}

TEST(Palette, HostileSkinsAndVanishingPartnersDoNoHarm) {
    for (const char* victim : {"Box", "Tools", "Other"}) {
        PaletteRig rig(Skin::property("Tools", "satellite", "Other", 0) +
                       Skin::property("Other", "satellite", "Tools", 0) +
                       Skin::property("Tools", "satellite", "Tools", -7) +
                       Skin::property("Tools", "client", "Page"));
        const vec2 steps = rig.cell("Steps");
        rig.press(steps);
        rig.run([&] { delete &rig.control(victim); });
        rig.moveTo(steps - vec2{0, 40});
        rig.release();
        rig.click(steps);
        rig.click(steps + vec2{190, 0});
        rig.wait(500);
    }
    maltreat("Palette");
}

}  // namespace Palette_test
