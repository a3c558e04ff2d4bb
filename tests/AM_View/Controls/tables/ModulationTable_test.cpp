// The modulation table: its rows, its edits, and chains of tables.
#include "AM_View/Controls/tables/AM_View_ModulationTable.h"
#include "AM_View/Controls/tables/TableTests.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"

namespace ModulationTable_test {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using Table = AM_View_ModulationTable;

// Runs a two-row table in a simulated editor and checks how it follows, edits and pages the
// modulation slots. ModulationRig sets the listed selectors to 0 and makes the table watch the
// last modulator, so a slot gets a row once its selector holds that modulator's index. Tests
// change parameters from outside or click in the table, then read rows, values, host calls and
// undo steps. After an outside change they wait ticksToRefresh ticks before they look at the rows.
constexpr int ticksToRefresh = 16;
// The order counts: fillSlots() takes from the front and rows keep this order, so after
// fillSlots(5) row 3 is MM4:Source and row 4 is MM4:SH1.
constexpr const char* selectors[] = {"MM1:Source", "MM2:Source", "MM3:Source", "MM4:Source",
                                     "MM4:SH1"};

// Watches the last of the sources.
struct ModulationRig : EditorRig {
    explicit ModulationRig(const std::string& more = {})
        : EditorRig(tablePage() + skinTable("ModulationTable", "Table", 2) + more) {
        const ValueNames names = viewInterface().getModulatorList();
        source = static_cast<float>(names.size() - 1);
        for (const char* selector : selectors)
            set(selector, 0);
        // The name can only be added once the base rig exists, because the modulator list comes
        // from its view interface.
        addToSkin(Skin::property("Table", "watchedModSource", names.back().text));
    }

    Table& table(const char* name = "Table") { return control<Table>(name); }
    // count may be at most the length of selectors, as span::first() requires.
    void fillSlots(std::size_t count) {
        for (const char* selector : std::span(selectors).first(count)) {
            set(selector, source);
            tick(ticksToRefresh);
        }
    }
    void undo() {
        run([this] { viewMan().history().undo(); });
        tick(ticksToRefresh);
    }

    float source;
};

TEST(ModulationTable, RowsFollowTheSelectors) {
    ModulationRig rig;
    EXPECT_EQ(rig.table().getNumRows(), 0);
    rig.fillSlots(2);
    ASSERT_EQ(rig.table().getNumRows(), 2);

    const std::vector<AM_Pixel> before = rig.snapshot();
    rig.set("MM2:Depth1", -60);
    rig.tick(ticksToRefresh);
    EXPECT_NE(rig.snapshot(), before);
    EXPECT_TRUE(rig.isPictureCurrent());

    // Any other modulator takes the slot out of the watched rows, so MM2:Source moves up from row
    // 1 to row 0.
    rig.set("MM1:Source", 1);
    rig.tick(ticksToRefresh);
    ASSERT_EQ(rig.table().getNumRows(), 1);
    EXPECT_EQ(rig.table().findRow(0)->source, &rig.parameter("MM2:Source"));
}

TEST(ModulationTable, AddingAndDeletingAreStepsOfUndo) {
    ModulationRig rig;
    rig.set("MM1:Source", 1);
    const auto entryOf = [&](const char* name) {
        const ParamInfo& selector = rig.parameter(name);
        return std::string(rig.viewInterface().getModuleInfo(selector.moduleID)->getDisplayName()) +
               "/" + selector.getDisplayName();
    };
    rig.click(buttonOf(rig.table(), 0));
    // The button has only added a blank row. The answer must be waiting before the next click
    // opens the slot menu.
    rig.user().choose(entryOf("MM2:Source"));
    rig.click(cellOf(rig.table(), 0, Table::parameterColumn));
    // MM1:Source holds modulator 1, so its slot is taken: the menu shows it with that modulator's
    // name and disabled.
    EXPECT_THAT(rig.user().menuLines(),
                Contains(entryOf("MM1:Source") + " (Mod Wheel) [disabled]"));
    EXPECT_EQ(rig.get("MM2:Source"), rig.source);
    EXPECT_EQ(rig.table().getNumVisibleRows(), 1);

    rig.click(cellOf(rig.table(), 0, Table::deleteColumn));
    EXPECT_EQ(rig.get("MM2:Source"), 0);
    // The first undo takes back the deletion, the second the choice of the slot.
    rig.undo();
    EXPECT_EQ(rig.table().getNumRows(), 1);
    rig.undo();
    EXPECT_EQ(rig.get("MM2:Source"), 0);
}

TEST(ModulationTable, ADragOfADepthIsOneGestureAndOneStep) {
    ModulationRig rig;
    rig.fillSlots(1);
    rig.set("MM1:Depth1", 0);
    const vec2 slider = cellOf(rig.table(), 0, Table::sliderColumn);
    const vec2 number = cellOf(rig.table(), 0, Table::numberColumn);
    // Empties the log, so that the list below holds the calls of this drag alone.
    rig.takeHostCalls();
    rig.dragBy(slider, {100, 30});
    // 100 pixels to the right give 50, half a unit a pixel; the 30 pixels down do not count.
    EXPECT_FLOAT_EQ(rig.get("MM1:Depth1"), 50);
    EXPECT_THAT(rig.takeHostCalls(),
                ElementsAre("begin MM1:Depth1", "edit MM1:Depth1", "end MM1:Depth1"));
    rig.dragBy(number, {0, 100}, AM_Modifier::shift);
    // With shift, 100 pixels down take off only 0.5.
    EXPECT_NEAR(rig.get("MM1:Depth1"), 49.5, 0.001);
    rig.doubleClick(number);
    EXPECT_EQ(rig.get("MM1:Depth1"), 0);

    // Three steps are undone in turn: the reset (0 to 49.5), the fine drag (to 50) and the slider
    // drag (to 0).
    rig.undo();
    EXPECT_NEAR(rig.get("MM1:Depth1"), 49.5, 0.001);
    rig.undo();
    rig.undo();
    EXPECT_EQ(rig.get("MM1:Depth1"), 0);

    rig.press(slider);
    // Drops the calls made by the press. The button stays down, so deleting the table must itself
    // end the open gesture.
    rig.takeHostCalls();
    rig.run([&] { rig.table().deleteLater(); });
    rig.tick(2);
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("end MM1:Depth1"));
}

TEST(ModulationTable, AChainContinuesItsRowsAndIsTurnedByPages) {
    ModulationRig rig(skinTable("ModulationTable", "Slave", 2, 200) +
                      Skin::property("Slave", "masterTable", "Table"));
    Table& top = rig.table();
    Table& slave = rig.table("Slave");
    rig.fillSlots(5);
    // The top table shows rows 0 and 1, so the second row of the slave is row 3 of the chain.
    EXPECT_EQ(slave.findRow(slave.getAbsoluteRow(1))->source, &rig.parameter("MM4:Source"));
    rig.wheel(top, -1);
    EXPECT_EQ(top.getAbsoluteRow(0), 0);

    rig.dragBy(cellOf(slave, 0, Table::sliderColumn), {-70, 0});
    runButtonAction(rig, slave, "next Page");
    // The second call changes nothing: page 1 already shows the last row, with rows 2 and 3 on top
    // and row 4 in the slave.
    runButtonAction(rig, slave, "next Page");
    EXPECT_EQ(top.getPage(), 1);
    EXPECT_EQ(top.getSelectedRow(), top.getAbsoluteRow(0));
    EXPECT_EQ(slave.getNumVisibleRows(), 1);

    runButtonAction(rig, top, "previous Page");
    rig.click(buttonOf(top, 0));
    // The blank row is number 5, after the five filled ones, and adding it turns the chain to page
    // 1 again.
    EXPECT_EQ(slave.getAbsoluteRow(1), 5);
    EXPECT_EQ(slave.getNumVisibleRows(), 2);
    showPicture(rig, "modulation-chain");
    // The lower row goes first, so that the row above it keeps its place for the next click. Four
    // rows remain, which fit on page 0.
    rig.click(cellOf(slave, 1, Table::deleteColumn));
    rig.click(cellOf(slave, 0, Table::deleteColumn));
    EXPECT_EQ(rig.get("MM4:SH1"), 0);
    EXPECT_EQ(top.getPage(), 0);
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(ModulationTable, TheEditMenuLinksTablesButNeverInARing) {
    ModulationRig rig(skinTable("ModulationTable", "Slave", 2, 200) +
                      Skin::control("Pane", "Ask", {700, 300, 50, 50}));
    const auto edit = [&](const char* name, const std::string& entry) {
        rig.user().choose(entry);
        rig.run([&] { rig.table(name).showEditMenu({}); });
    };
    const std::string source = rig.viewInterface().getModulatorList()[2].text;
    edit("Slave", "Master Table/Table");
    // Slave already follows Table, so this choice would close a ring and must leave Table without
    // a master.
    edit("Table", "Master Table/Slave");
    edit("Table", "Mod Source/" + source);
    rig.control("Ask").setStateFlags(true, false);  // only what is saved is offered
    edit("Table", "Attach Pane/Ask");
    EXPECT_EQ(rig.table().getMasterTable(), nullptr);
    EXPECT_THAT(propertyRecords(rig.table("Slave")),
                HasSubstr("'masterTable' id='1' value='Table'"));
    EXPECT_THAT(propertyRecords(rig.table()), HasSubstr("'deleteAllPane' id='1' value='Ask'"));
    EXPECT_THAT(propertyRecords(rig.table()),
                HasSubstr("'watchedModSource' id='1' value='" + source + "'"));
}

}  // namespace ModulationTable_test
