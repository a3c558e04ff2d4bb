// What reaches the log file, and from which threads.
#include "AM_STD/AM_Memory.h"
#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AM_Platform.h"

#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <thread>
#include <vector>

namespace AM_Trace_test {

namespace fs = std::filesystem;

fs::path desktop;

// Constructed before the library's own static objects could be, so it goes after them.
struct LastToGo {
    ~LastToGo() {
        if (block)
            AM_STD::freeRecorded(block, "late.cpp", 5);
    }
    void* block = nullptr;
};
[[gnu::init_priority(101)]] LastToGo lastToGo;

// The trace's state lasts as long as its process, so each test writes in a process of its own and
// reads the log that is left.
class TraceTest : public testing::Test {
protected:
    void SetUp() override {
        testing::FLAGS_gtest_death_test_style = "threadsafe";
        desktop =
            fs::temp_directory_path() /
            ("trace-" + std::string(testing::UnitTest::GetInstance()->current_test_info()->name()));
        fs::create_directories(desktop);
        AM_STD::setLogFolderFinder([] { return std::optional(desktop); });
    }
    void TearDown() override { fs::remove_all(desktop); }

    std::string log(const char* file = "Vantor-1.log") const {
        std::ifstream stream(desktop / file);
        return {std::istreambuf_iterator<char>(stream), {}};
    }
};

template <typename Code>
void inOwnProcess(Code code) {
    const auto runAndExit = [&] {
        code();
        std::exit(0);
    };
    EXPECT_EXIT(runAndExit(), testing::ExitedWithCode(0), "");
}

TEST_F(TraceTest, EmptiesTheLogFileAndEndsEveryLine) {
    std::ofstream(desktop / "Vantor-1.log") << "old\n";
    inOwnProcess([] {
        AM_STD::trace("%d%% of %s", 5, std::string("all"));
        AM_STD::trace("ended\n");
        AM_STD::traceFormat("{} {:.1f} {}", fs::path("/a b"), 2.5, std::error_code());
        AM_STD::traceText("%d stays");
        const float lanes[] = {1, 2, 3, 4.5f};
        AM_STD::trace("%v %f", static_cast<const float*>(lanes), 1e39);
    });
    EXPECT_EQ(log(),
              "5% of all\nended\n/a b 2.5 Success\n%d stays\n"
              "test_Float infinity at check printfdouble\n1.00 2.00 3.00 4.50 inf\n");
}

TEST_F(TraceTest, OutlivesAnotherCopyThatEmptiesTheLog) {
    std::ofstream(desktop / "Vantor-1.log").flush();
    inOwnProcess([] {
        AM_STD::trace("first");
        std::ofstream(desktop / "Vantor-1.log").flush();
        AM_STD::trace("second");
    });
    EXPECT_EQ(log(), "second\n");
}

TEST_F(TraceTest, LeavesTheHostsOutputAlone) {
    testing::internal::CaptureStderr();
    AM_STD::trace("for the developer");
    const std::string shown = testing::internal::GetCapturedStderr();
    EXPECT_EQ(shown.find("for the developer") != shown.npos, AM_Platform::isDebuggerAttached());
}

TEST_F(TraceTest, CreatesTheLogInItsFolderAndStopsAfterTheLimit) {
    fs::create_directories(desktop / "Tolvane-log");
    inOwnProcess([] {
        std::vector<std::thread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([] {
                for (int line = 0; line < 30'000; ++line)
                    AM_STD::trace("x");
            });
        for (auto& thread : threads)
            thread.join();
    });
    const std::string text = log("Tolvane-log/Vantor-1.log");
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 100'001);
}

TEST_F(TraceTest, AudioThreadsOnlyFillTheRing) {
    std::ofstream(desktop / "Vantor-1.log") << "";
    inOwnProcess([] {
        std::thread audio([] {
            AM_STD::AudioThreadScope scope;
            for (int i = 0; i < 600; ++i)
                AM_STD::trace("line %d", i);
        });
        audio.join();
        AM_STD::trace("main");
        AM_STD::flushAudioTrace();
        AM_STD::AudioThreadScope scope;
        AM_STD::trace("later");
        AM_STD::flushAudioTrace();
    });
    const std::string text = log();
    EXPECT_TRUE(text.starts_with("main\nline 0\n")) << text.substr(0, 50);
    EXPECT_NE(text.find("line 511\nWarning: 88 trace lines of the audio thread were lost\nlater\n"),
              text.npos);
}

TEST_F(TraceTest, MemoryRecordReportsWhatWasForgotten) {
    std::ofstream(desktop / "Vantor-1.log") << "";
    inOwnProcess([] {
        void* kept = AM_STD::mallocRecorded(100, 16, "/src/Thing.cpp", 12);
        AM_STD::freeRecorded(AM_STD::mallocRecorded(1, 64, "a.cpp", 1), "a.cpp", 2);
        AM_STD::freeRecorded(nullptr, "a.cpp", 3);
        AM_STD::mallocRecorded(0, 16, "a.cpp", 4);
        lastToGo.block = kept;
    });
    EXPECT_EQ(log(),
              "freeing NULL in a.cpp 3\nAllocating 0 bytes in a.cpp - 4\n"
              "AM_MemoryRecord closing down with 2 allocations vs 1 freed\n"
              "0 allocations left, all memory purged.\n");
}

TEST(Memory, AlignsLabelsAndCounts) {
    const auto before = AM_MemoryRecord::counts();
    std::vector<void*> blocks;
    for (std::size_t size = 1; size < 12'000; ++size) {
        blocks.push_back(AM_STD::mallocRecorded(size % 300 + 1, size % 2 ? 16 : 64, __FILE__, 7));
        ASSERT_EQ(reinterpret_cast<std::uintptr_t>(blocks.back()) % (size % 2 ? 16 : 64), 0u);
    }
    EXPECT_EQ(AM_MemoryRecord::counts().recorded, 10'000) << "the rest lives unrecorded";
    for (void* block : blocks)
        AM_STD::freeRecorded(block, __FILE__, 8);
    const auto after = AM_MemoryRecord::counts();
    EXPECT_EQ(after.live, before.live);
    EXPECT_EQ(after.recorded, before.recorded);
    EXPECT_EQ(AM_STD::makeRecordedArray<int>(3)[2], 0);
}

TEST(Assertion, ThrowsItsText) {
    try {
        AM_STD::require(false, "parameter error");
        FAIL();
    } catch (const char* text) {
        EXPECT_TRUE(std::string_view(text).starts_with("Assert failed at "));
        EXPECT_TRUE(std::string_view(text).ends_with(": \"parameter error\"")) << text;
    }
}

}  // namespace AM_Trace_test
