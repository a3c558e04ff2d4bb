// The open browser over 30,000 tagged presets: the longest that anything holds the editor's thread.
//
// To be met: 16 ms for an action with its tick and for every later tick; 30 ms for the next preset.
#include "AM_View/Controls/browser/AM_View_PresetManager.h"
#include "AM_View/Controls/browser/AM_View_PresetSelector.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetLoading.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTagging.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"
#include "support/EditionPlayer.h"
#include "support/PresetLibrary.h"
#include "support/TestFolder.h"
#include "support/editor/EditorRig.h"

#include <benchmark/benchmark.h>

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// Holds the presets 700 to 799, so it lists 100 rows.
constexpr char directory[] = "User/Set 7";
constexpr char feature[] = "Tags/Features/Mono";
// Lists the whole library, because the constructor of `LargeBrowser` puts the folder of all
// presets into favourite 1.
constexpr char allPresets[] = "Favourites/Favourite 1";

// What else runs on the machine isn't among it.
Clock::duration threadTime() {
    timespec time{};
    // Counts the calling thread alone, so neither sleep nor the database's work on other threads
    // is in the result.
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

double millisecondsOf(const std::function<void()>& work) {
    const auto start = threadTime();
    work();
    // Dividing by a duration gives a plain number: 2,500,000 ns become 2.5.
    return (threadTime() - start) / 1.0ms;
}

class LargeBrowser {
public:
    // The order matters: the folders have to exist before the rig, the database has to be ready
    // before `writePresets` asks it for the tags, and the presets have to be scanned before they
    // can become favourites.
    LargeBrowser() {
        makeTestFolders();
        rig_.emplace(EditorRig::shippedSkin);
        rig_->click("Browse presets");
        tickUntil([&] { return list().library().isDatabaseReady(); });
        writePresets();
        list().library().rescanPresets();
        settle();
        list().tags().addPathsToFavourite({rig_->dataFolder() / "UserPresets/Vantor-1"}, 1);
    }
    ~LargeBrowser() {
        rig_.reset();
        removeTestFolders();
    }

    ModulePresetList& list() { return *ModulePresetList::find(rig_->viewMan()); }
    EditorRig& rig() { return *rig_; }
    void show(std::string_view folder) {
        list().shown().showFolder(*list().tree().findFolder(AM_Presets::DbPath(folder)));
    }
    vec2 firstRow() {
        return rig_->control<AM_View_PresetSelector>("_PresetSelectorView").getItemRect(0).centre();
    }
    // The text is handed to the simulated user first, because the click is what asks for it.
    void search(const char* text) {
        rig_->user().type(text);
        rig_->click("_SearchTextInput");
    }

    // All give the longest tick, in milliseconds of CPU time.
    double tickUntil(const std::function<bool()>& isDone) {
        // Ticks at least once, even if the condition already holds. The sleep gives other threads
        // time to get on and is not measured.
        double longest = 0.0;
        do {
            std::this_thread::sleep_for(2ms);
            longest = std::max(longest, millisecondsOf([&] { rig_->tick(); }));
        } while (!isDone());
        return longest;
    }
    double settle() {
        // Asks for three quiet ticks in a row, since one may fall between two pieces of work.
        // Quiet, quiet, busy starts again from 0.
        int quietTicks = 0;
        return tickUntil([&] {
            quietTicks = list().library().isDatabaseReady() && !list().shown().isListing() &&
                                 !rig_->viewMan().prompts().getModal().isWaiting()
                             ? quietTicks + 1
                             : 0;
            return quietTicks > 2;
        });
    }

    double longestStep = 0.0;  // of a drag, which is many actions; else 0

private:
    void writePresets() {
        constexpr int presetCount = 30'000;
        constexpr int presetsPerFolder = 100;
        PresetDice dice(
            *list().library().getTagDescription(),
            {"warm", "wide", "glassy", "copper", "night", "wire", "velvet", "amber", "hollow"});
        // All presets share the engine's present state as their body, so that they can really be
        // loaded. Only the block of texts and tags before it differs.
        const std::string state = rig_->player().engine.states().getStateInfo();
        const std::string body(readPresetMeta(state).body);
        // The two targets of `moveToTheOther`, which need to be in the tree before anything is
        // dropped there.
        for (const char* empty : {"Inbox", "Outbox"})
            create_directories(rig_->dataFolder() / "UserPresets/Vantor-1" / empty);
        for (int i = 0; i < presetCount; ++i) {
            std::vector<AM_Tags::TagID> tags;
            const PresetTexts texts = dice.texts(tags);
            writeText(rig_->dataFolder() / "UserPresets/Vantor-1" /
                          ("Set " + std::to_string(i / presetsPerFolder)) /
                          (dice.words(2) + ' ' + std::to_string(i) + ".qpf"),
                      texts.metaBlock() + body);
        }
    }

    // Optional, so that the constructor can make the folders first and the destructor can close
    // the editor before they go.
    std::optional<EditorRig> rig_;
};

// The actions in `cases` are plain function pointers without arguments and reach the browser
// through this. `main` sets it before the run.
LargeBrowser* browser = nullptr;

// Has to equal the `presetCount` of `writePresets`, as `selectFirst` takes this count to mean the
// whole list.
constexpr std::size_t all = 30'000;

// An action, from the folder that is shown before it; each ends with a tick.
struct Case {
    const char* name;
    const char* folder;
    void (*act)();
    std::size_t numSelected = 0;
};

// For less than the whole list, `count` must not exceed the rows on show, as each row is read by
// its index.
void selectFirst(std::size_t count) {
    ShownPresets& shown = browser->list().shown();
    if (count >= all)
        return shown.selectAll();
    for (std::size_t row = 0; row < count; ++row)
        shown.selectItem(shown.getDisplayedItems()[row], false);
}

void showAndTick(const char* folder) {
    browser->show(folder);
    browser->rig().tick();
}

void rescan() {
    browser->list().library().rescanPresets();
    browser->rig().tick();
}

void limitTo(const char* displayRoot) {
    browser->list().tree().setDisplayRootFolder(
        *browser->list().tree().findFolder(AM_Presets::DbPath(displayRoot)));
    browser->rig().tick();
}

void nextPreset() {
    browser->list().loading().selectNextPreset();
    browser->rig().tick();
}

// The answer is given before the click, because the menu asks for it while the click is being
// handled.
void chooseForFirstRow(const char* entry) {
    browser->rig().user().choose(entry);
    browser->rig().rightClick(browser->firstRow());
}

// Marks a single preset, even in the case where all are selected.
void markFirstRow() {
    browser->list().tags().markPresets({browser->list().shown().getDisplayedItems().front().data()},
                                       1);
    browser->rig().tick();
}

void countAnew() {
    browser->list().tree().findFolder(AM_Presets::DbPath("User"))->setExpanded(false);
    browser->list().notices().notifyTagsChanged();
    browser->rig().tick();
}

// Picks the selection up and moves it about over a folder of the tree.
void dragOver(const char* place, bool drops = false) {
    EditorRig& rig = browser->rig();
    const AM_Presets::DbPath folder(place);
    PresetTree& tree = browser->list().tree();
    // Folding `User` takes its 300 sets out of the way to the target. The loop below then unfolds
    // what lies above the target, which opens `User` again if the target is in it. A folder inside
    // a closed one would have no rectangle to aim at.
    tree.findFolder(AM_Presets::DbPath("User"))->setExpanded(false);
    for (AM_Presets::DbPath above = folder.parent(); !above.empty(); above = above.parent())
        tree.findFolder(above)->setExpanded(true);
    auto& view = rig.control<AM_View_PresetManager>("_PresetManagerView");
    // Asked for anew after each turn of the wheel, since scrolling moves the row.
    const auto middle = [&] { return view.getFolderRect(folder).value().centre(); };
    while (!view.getBounds().contains(middle()))
        rig.wheel(view, middle().y < view.getBounds().y ? 1 : -1);
    const vec2 target = middle();
    // Times each step by itself, because the thread is free between them. `measure` resets the
    // maximum before each action.
    const auto step = [](const std::function<void()>& work) {
        browser->longestStep = std::max(browser->longestStep, millisecondsOf(work));
    };
    step([&] { rig.press(browser->firstRow()); });
    // Leaves the row in three short moves with a wait before each, so that the press becomes a
    // drag. The waits are timed too.
    for (const float distance : {8.0f, 16.0f, 24.0f}) {
        step([&] { rig.wait(100); });
        step([&] { rig.moveTo(browser->firstRow() + vec2{distance, 0}); });
    }
    // Stays on the folder for three moves, so that both arriving there and moving within it are
    // measured.
    for (const float distance : {0.0f, 1.0f, 2.0f})
        step([&] { rig.moveTo(target + vec2{distance, 0}); });
    // Leaves the folder first, so that the release drops nothing on it.
    if (!drops)
        step([&] { rig.moveTo({1, 1}); });
    step([&] { rig.release(); });
}

void moveToTheOther() {
    // Static, so that the swap lasts from one iteration to the next: Inbox, Outbox, Inbox. A
    // second drop on the same folder would find the presets already there.
    static const char* target = "User/Inbox";
    static const char* other = "User/Outbox";
    dragOver(target, true);
    std::swap(target, other);
}

// The cases run in this order on one browser and one library, so what a drop or a mark changes
// remains for those after it.
constexpr Case cases[] = {
    {"list/100", "User/Set 8", [] { showAndTick(directory); }},
    {"list/4000", directory, [] { showAndTick(feature); }},
    {"list/all", directory, [] { showAndTick(allPresets); }},
    {"leaveAll", allPresets, [] { showAndTick(directory); }},
    {"tabTags", directory, [] { browser->rig().click("_SearchButton"); }},
    {"search/wide", directory, [] { browser->search("e"); }},
    {"search/narrow", directory, [] { browser->search("29999"); }},
    {"scan/100", directory, rescan},
    {"scan/all", allPresets, rescan},
    {"displayRoot/all", directory, [] { limitTo("User"); }},
    {"displayRoot/100", directory, [] { limitTo(directory); }},
    {"counts", feature, countAnew},
    {"mark/all", allPresets, markFirstRow},
    {"selectAll", allPresets, [] { chooseForFirstRow("Select All"); }},
    {"selected/mark", allPresets, markFirstRow, all},
    {"selected/menu", allPresets, [] { browser->rig().rightClick(browser->firstRow()); }, all},
    {"selected/scan", allPresets, rescan, all},
    {"drag/10000", allPresets, [] { dragOver("User"); }, 10'000},
    {"drag/all", allPresets, [] { dragOver("User"); }, all},
    {"drag/tag", allPresets, [] { dragOver(feature); }, 10'000},
    {"drop/tag", allPresets, [] { dragOver(feature, true); }, 1'000},
    {"drop/folder", allPresets, moveToTheOther, 10'000},
    {"next/100", directory, nextPreset},
    {"next/all", allPresets, nextPreset},
    {"drop/mark", allPresets, [] { dragOver("Favourites/Favourite 2", true); }, 10'000},
};

// The time is that until the rows are on the screen.
void measure(benchmark::State& state, const Case& measured) {
    ModulePresetList& list = browser->list();
    double longest = 0.0;
    for (auto _ : state) {
        state.PauseTiming();
        // Undoes what earlier cases leave behind: an open search tab, and a tree narrowed by
        // `limitTo`, in which the folder to be shown might be absent.
        browser->rig().click("_DirectoryButton");
        list.tree().setDisplayRootFolder(list.tree().getRoot());
        browser->show(measured.folder);
        // The rows have to be listed before the first one is taken, as `front` needs a list that
        // isn't empty.
        browser->settle();
        // Gives `nextPreset` a fixed start: from the first row it goes to the second.
        list.loading().loadPreset(list.shown().getDisplayedItems().front());
        selectFirst(measured.numSelected);
        browser->settle();
        state.ResumeTiming();

        browser->longestStep = 0.0;
        const double wholeAction = millisecondsOf(measured.act);
        // For a drag the longest step counts, not the sum: steps of 3, 9 and 5 ms give 9, not 17.
        // A `longestStep` still at 0 means that the action was a single one.
        longest =
            std::max(longest, browser->longestStep > 0.0 ? browser->longestStep : wholeAction);
        longest = std::max(longest, browser->settle());

        state.PauseTiming();
        const auto end = Clock::now() + 300ms;  // for the counts
        // `settle` doesn't wait for the counts, so ticking goes on for 300 ms. The pause keeps
        // this out of the reported time, but a slow tick here still raises the counter.
        longest = std::max(longest, browser->tickUntil([&] { return Clock::now() > end; }));
        state.ResumeTiming();
    }
    // The worst over all iterations, not an average, as it is to be held against a limit.
    state.counters["longestTickMs"] = longest;
    state.counters["rows"] = static_cast<double>(list.shown().getDisplayedItems().size());
}

}  // namespace

// The editor has to close before the process's static objects go.
int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    for (const Case& each : cases)
        benchmark::RegisterBenchmark(each.name, measure, each)
            ->Unit(benchmark::kMillisecond)
            ->Iterations(3);
    // Built after the registration and before the run, so the writing and scanning of the presets
    // falls into no benchmark's time.
    LargeBrowser large;
    browser = &large;
    benchmark::RunSpecifiedBenchmarks();
}
