// Trees are copied, moved and listed; links, permissions and views of files.
#include "AM_Files/AM_FilesystemSupport.h"

#include "AM_Files/AM_FileView.h"
#include "AM_Files/AM_PersistentThread.h"
#include "Platform/AM_Platform.h"
#include "support/Child.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace AM_FilesystemSupport_test {

namespace fs = std::filesystem;

// Builds a small tree for each test, with a nested file, an empty folder and a link, and removes
// it afterwards.
class FilesystemSupport : public testing::Test {
protected:
    void SetUp() override {
        root_ = fs::canonical(fs::temp_directory_path()) / "filesystem-support-test";
        fs::remove_all(root_);
        fs::create_directories(root_ / "source/inner/empty");
        std::ofstream(root_ / "source/a.txt") << "a";
        std::ofstream(root_ / "source/inner/b.txt") << "b";
        // The link points back to its own ancestor, so a walk that followed links would go round
        // in circles.
        fs::create_directory_symlink(root_ / "source", root_ / "source/inner/loop");
    }
    void TearDown() override { fs::remove_all(root_); }

    fs::path root_;
};

TEST_F(FilesystemSupport, CopiesAndMovesTrees) {
    using namespace AM_FilesystemSupport;
    // The target lies inside the source. The copy must not pick up its own output, which the check
    // for copy/copy below confirms, and the link must arrive as a link.
    ASSERT_TRUE(copyDirectory(root_ / "source", root_ / "source/copy")) << "into itself";
    EXPECT_TRUE(fs::exists(root_ / "source/copy/inner/b.txt"));
    EXPECT_TRUE(fs::is_directory(root_ / "source/copy/inner/empty"));
    EXPECT_TRUE(fs::is_symlink(root_ / "source/copy/inner/loop"));
    EXPECT_FALSE(fs::exists(root_ / "source/copy/copy"));
    // The target exists from the first call, so the second is refused.
    EXPECT_FALSE(copyDirectory(root_ / "source", root_ / "source/copy")) << "never overwrites";
    EXPECT_FALSE(copyDirectory(root_ / "missing", root_ / "x"));
    EXPECT_TRUE(movePath(root_ / "source", root_ / "moved"));
    EXPECT_FALSE(fs::exists(root_ / "source"));
    EXPECT_EQ(pathsOnSameVolume(root_, root_ / "moved"), true);
    // A missing path gives no answer at all, which callers must tell apart from false.
    EXPECT_EQ(pathsOnSameVolume(root_, root_ / "missing"), std::nullopt);
}

TEST_F(FilesystemSupport, MovesBetweenVolumes) {
    const fs::path other = "/dev/shm/filesystem-support-test";
    std::error_code error;
    // The test needs two volumes. If the question cannot be answered, value_or(true) counts them
    // as one and the test is skipped.
    if (!fs::is_directory("/dev/shm", error) || !AM_Platform::canWrite("/dev/shm") ||
        AM_FilesystemSupport::pathsOnSameVolume(root_, "/dev/shm").value_or(true))
        GTEST_SKIP() << "no second volume";
    // This folder lies outside root_, so TearDown does not reach it and the test clears it both
    // before and after.
    fs::remove_all(other);
    // A plain rename fails between file systems, so the tree has to arrive by other means and the
    // source must still be gone.
    EXPECT_TRUE(AM_FilesystemSupport::movePath(root_ / "source", other));
    EXPECT_TRUE(fs::exists(other / "inner/b.txt"));
    EXPECT_FALSE(fs::exists(root_ / "source"));
    fs::remove_all(other);
}

TEST_F(FilesystemSupport, ListsWhatAUserWouldSee) {
    const fs::path folder = root_ / "list";
    fs::create_directories(folder / "__MACOSX");
    fs::create_directories(folder / "Sub");
    for (const char* name : {".DS_Store", "a10.qpf", "a2.qpf"})
        std::ofstream(folder / name) << "x";
    using Paths = std::vector<fs::path>;
    // Files come before folders, and a2 before a10 because numbers are compared by value. The
    // .DS_Store file and the __MACOSX folder are left out.
    EXPECT_EQ(AM_FilesystemSupport::list(folder, true, true),
              (Paths{folder / "a2.qpf", folder / "a10.qpf", folder / "Sub"}));
    EXPECT_EQ(AM_FilesystemSupport::list(folder, false, true),
              (Paths{folder / "a2.qpf", folder / "a10.qpf"}));
    // Listing a file gives an empty list and does not throw.
    EXPECT_TRUE(AM_FilesystemSupport::list(folder / "a2.qpf", true, true).empty());
}

TEST_F(FilesystemSupport, ResolvesLinksAndMendsPermissions) {
    // Both link texts are relative and must be resolved against the folder that holds the link,
    // giving root_/source and root_/nowhere.
    fs::create_symlink("source", root_ / "link");
    fs::create_symlink("nowhere", root_ / "dangling");
    const auto folder = AM_FilesystemSupport::resolveLink(root_ / "link");
    EXPECT_EQ(folder.target, root_ / "source");
    EXPECT_TRUE(folder.isLink && folder.isFolder);
    const auto plain = AM_FilesystemSupport::resolveLink(root_ / "source");
    EXPECT_TRUE(!plain.target && !plain.isLink && plain.isFolder);
    const auto dangling = AM_FilesystemSupport::resolveLink(root_ / "dangling");
    // A dangling link still reports its target but has isLink false, so isLink alone does not tell
    // whether a target was found.
    EXPECT_TRUE(dangling.target == root_ / "nowhere" && !dangling.isLink && !dangling.isFolder);

    // Without write and execute rights nothing inside the folder can be reached. ensureDirectory
    // restores all owner rights, while a file in the folder's place makes it fail.
    fs::permissions(root_ / "source/inner", fs::perms::owner_read);
    EXPECT_TRUE(AM_FilesystemSupport::ensureDirectory(root_ / "source/inner"));
    EXPECT_EQ(fs::status(root_ / "source/inner").permissions(), fs::perms::owner_all);
    EXPECT_FALSE(AM_FilesystemSupport::ensureDirectory(root_ / "source/a.txt"));
    // 0x1A4 is octal 644, printed right by right. 0xBFF is octal 5777, where each full group of
    // three shrinks to one word and the special bits follow.
    EXPECT_EQ(AM_FilesystemSupport::permissionsToString(fs::perms(0x1A4)),
              "owner_read owner_write group_read others_read ");
    EXPECT_EQ(AM_FilesystemSupport::permissionsToString(fs::perms(0xBFF)),
              "owner_all group_all others_all set_uid_on_exe sticky_bit ");
}

TEST_F(FilesystemSupport, ViewsHoldWhatTheFileHeld) {
    std::ofstream(root_ / "empty").flush();
    auto view = AM_FileView::FileMap::open(root_ / "source/a.txt");
    // Empties the file after it was opened. The view must still read "a", so it cannot depend on
    // the file's later content.
    fs::resize_file(root_ / "source/a.txt", 0);
    const char* data = view.data();
    const AM_FileView::Buffer moved = std::move(view);
    // Moving keeps the address, so pointers taken from the view before the move stay usable while
    // the new owner lives.
    EXPECT_EQ(moved.data(), data);
    EXPECT_EQ(moved.text(), "a");
    EXPECT_TRUE(AM_FileView::FileMap::open(root_ / "empty"));
    std::ofstream(root_ / "endless").flush();
    // Grows the file to one byte over the limit without writing its content, so the refusal can be
    // tested cheaply.
    fs::resize_file(root_ / "endless", AM_FileView::longestText + 1);
    for (const char* name : {"missing", "source", "endless"})
        EXPECT_FALSE(AM_FileView::FileMap::open(root_ / name));
    EXPECT_EQ(AM_FileView::span({}),
              std::pair(static_cast<const char*>(nullptr), std::uint64_t(0)));
}

TEST(PersistentThread, RunsOncePerSubmissionAndPublishesResults) {
    int runs = 0;  // plain on purpose: submitting and waiting order the accesses
    {
        PersistentThread worker([&runs] { ++runs; }, true, "test.worker");
        // Two submissions must cause two runs even if the second arrives while the first is
        // pending. Round 0 ends at 2 and round 19,999 at 40,000.
        for (int round = 0; round < 20'000; ++round) {
            worker.submit();
            worker.submit();
            worker.waitUntilDone();
            ASSERT_EQ(runs, 2 * round + 2);
        }
    }
    // Nothing is submitted to this thread, so its function must not run just because the thread
    // started.
    PersistentThread idle([&runs] { ++runs; });
    EXPECT_EQ(runs, 40'000);
}

// The system ends a program whose real-time thread works on without ever sleeping.
TEST(PersistentThread, SleepsNowAndThenUnderRealTimePriority) {
    // The limit applies to a whole process and can end it, so the work happens in a child that
    // reports back when it is done.
    Child program([](Child& child) {
        // Real-time work may use 0.2 seconds of processor time without a blocking call. The 500
        // runs of one millisecond need 0.5 seconds, so the thread must sleep in between to
        // survive.
        constexpr rlimit microseconds{200'000, 200'000};
        ::setrlimit(RLIMIT_RTTIME, &microseconds);
        PersistentThread thread(
            [] {
                // Spins on the clock, because a sleep here would reset the very time the limit
                // measures.
                const std::int64_t end = AM_Platform::nowNanoseconds() + 1'000'000;
                while (AM_Platform::nowNanoseconds() < end) {
                }
            },
            true);
        for (int run = 0; run < 500; ++run)
            thread.submit();
        thread.waitUntilDone();
        child.send('.');
    });
    // The dot is sent after all runs are finished, so it arrives only if the child was not ended
    // before.
    EXPECT_EQ(program.receive(), '.');
}

}  // namespace AM_FilesystemSupport_test
