// A restless host and a random user at work on two instances of the built library. Meant for the
// sanitizers; VANTOR_STRESS_SECONDS makes it a long run.
#include "Platform/XdgFolders.h"
#include "stress/Confinement.h"
#include "stress/ScreenUser.h"
#include "support/RealTimeWatch.h"
#include "support/ShippedData.h"
#include "support/TestFiles.h"
#include "support/TestFolder.h"

#include <execinfo.h>
#include <fstream>
#include <iostream>
#include <regex>

namespace Stress_test {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Format = HostedPlugin::Format;

struct Setting {
    Format format;
    size_t skin;
};
// The first four, which a short run plays, have every format and every skin.
constexpr Setting settings[] = {{Format::clap, 0},
                                {Format::vst3, 1},
                                {Format::vst2, 2},
                                {Format::aax, 0},
                                {Format::clapWithThreadPool, 1},
                                {Format::vst3, 0},
                                {Format::vst2, 1},
                                {Format::clap, 1},
                                {Format::vst2, 2},
                                {Format::aax, 1},
                                {Format::vst2, 0}};
constexpr int fewestProjects = 4;
constexpr int secondsUntilHung = 300;
constexpr vec2 windowCorners[] = {{0, 0}, {1240, 0}};

// From the loading of the library to its unloading. The first instance stays, the second may be
// replaced by another edition.
class Project {
public:
    Project(Setting setting, const std::vector<SkinMap>& skins, Dice dice, HostTally& hostTally,
            UserTally& userTally)
        : format_(setting.format),
          skins_(skins),
          dice_(dice),
          tally_(hostTally),
          user_(
              dice_.split(), [this] { runHost(); }, userTally) {
        install();
        setTrack(0, skins[setting.skin]);
        setTrack(1, skins[setting.skin]);
    }

    // Each page of the first instance, and after each some page of the second.
    void tour(int actionsPerPage) {
        for (size_t page = 0; page < tracks_[0]->skin().pages.size(); ++page) {
            visit(*tracks_[0], page, actionsPerPage);
            if (const Setting other = dice_.pick(settings); other.format == format_)
                setTrack(1, skins_[other.skin]);
            visit(*tracks_[1], dice_.below(tracks_[1]->skin().pages.size()), actionsPerPage / 2);
        }
    }

private:
    // Also brings back what the user has deleted.
    void install() const {
        const fs::path data = folder_ / "Vantor-1.data";
        copyShipped({}, data);
        for (const SkinMap& skin : skins_) {
            const fs::path presets = data / "Presets" / skin.edition;
            fs::copy(presets / "Leads", presets / "MIDI Programs",
                     fs::copy_options::recursive | fs::copy_options::skip_existing);
        }
    }

    void setTrack(size_t place, const SkinMap& skin) {
        tracks_[place].reset();
        tracks_[place].emplace(format_, skin, folder_, windowCorners[place], dice_.split(), tally_);
    }

    void visit(const BusyTrack& track, size_t page, int numActions) {
        constexpr int actionsUntilAstray = 20;  // they may leave the page
        for (int done = 0; done < numActions; ++done) {
            if (done % actionsUntilAstray == 0)
                user_.turnTo(track, page);
            user_.act(track, page);
        }
    }

    // The host's deeds fall anywhere: into a drag, or under a menu.
    void runHost() {
        ::alarm(secondsUntilHung);
        for (std::optional<BusyTrack>& track : tracks_) {
            std::this_thread::sleep_for(4ms);
            track->idle();
            if (dice_.oneIn(50))
                track->disturb();
        }
    }

    const Format format_;
    const std::vector<SkinMap>& skins_;
    const fs::path folder_ = testFolder() / "installed";
    Dice dice_;
    HostTally& tally_;
    ScreenUser user_;
    std::optional<BusyTrack> tracks_[std::size(windowCorners)];
};

// The library keeps its exceptions from the host, and tells only its log of them.
void expectNoExceptionsIn(const fs::path& log) {
    const std::regex caught("Assert failed|(the host has|editor|task|drop|question) failed");
    std::ifstream lines(log);
    for (std::string line; std::getline(lines, line);)
        EXPECT_FALSE(std::regex_search(line, caught)) << line;
}

void showFirstOffender() {
    static std::atomic_flag hasShown;
    void* frames[32];
    if (!hasShown.test_and_set())
        ::backtrace_symbols_fd(frames, ::backtrace(frames, std::size(frames)), STDERR_FILENO);
}

void report(int numProjects, const HostTally& host, const UserTally& user) {
    std::cout << numProjects << " projects: " << user.actions << " actions (" << user.inMenus
              << " in menus, " << user.inDialogs << " in dialogs), " << host.edits
              << " edits heard, " << host.blocks << " blocks (" << host.soundingBlocks
              << " sounding), " << host.loads << " states loaded, " << host.activations
              << " activations, " << host.openings << " editors opened" << std::endl;
}

void runProjects(const std::vector<SkinMap>& skins) {
    const std::chrono::seconds length(numberFromEnvironment("VANTOR_STRESS_SECONDS", 0));
    const Clock::time_point end = Clock::now() + length;
    const int first = numberFromEnvironment("VANTOR_RANDOM_SEED", 0);
    const fs::path log = AM_Platform::homeFolder() / "Desktop/Vantor-1.log";
    HostTally host;
    UserTally user;
    for (int done = 0; done < fewestProjects || Clock::now() < end; ++done) {
        writeText(log, "");
        Project(settings[(first + done) % std::size(settings)], skins, Dice(done), host, user)
            .tour(length > 0s ? 60 : 2);
        expectNoExceptionsIn(log);
        report(done + 1, host, user);
    }
    ::alarm(0);
}

// Runs the function on a confined thread; false when there can be none.
bool runConfined(const std::function<void()>& function) {
    bool isConfined = false;
    std::jthread([&] {
        isConfined = confineThreadTo(testFolder().parent_path());  // with HOME
        if (isConfined)
            function();
    }).join();
    return isConfined;
}

TEST(Stress, ARestlessHostAndARandomUserBreakNothing) {
    const std::vector<SkinMap> skins = SkinMap::drawAll();
    const VirtualScreen screen("-screen 0 3640x1440x24");
    numAllocations = numWaits = 0;
    onForbiddenCall = showFirstOffender;
    if (!runConfined([&] { runProjects(skins); }))
        GTEST_SKIP() << "this kernel can't confine the user";
    EXPECT_EQ(numAllocations, 0);
    EXPECT_EQ(numWaits, 0);
}

TEST(Stress, TheUserCanNeitherWriteOutsideNorStartAProgram) {
    const fs::path inside = testFolder() / "inside";
    fs::create_directory(inside);
    std::jthread([&] {
        if (!confineThreadTo(inside))
            GTEST_SKIP() << "this kernel can't confine the user";
        EXPECT_TRUE(std::ofstream(inside / "file"));
        EXPECT_FALSE(std::ofstream(testFolder() / "file"));
        EXPECT_NE(std::system("true"), 0);
    }).join();
}

}  // namespace Stress_test
