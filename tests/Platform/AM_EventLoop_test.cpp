// Timers, posts and descriptors on one loop, whatever their callbacks do.
#include "Platform/AM_EventLoop.h"

#include "Platform/AM_Platform.h"
#include "support/WaitFor.h"

#include <array>
#include <gtest/gtest.h>
#include <poll.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace AM_EventLoop_test {

constexpr std::int64_t nanosecondsPerMillisecond = 1'000'000;

// What a host does: its own loop watches the one descriptor and knows nothing else. Runs until the
// condition holds, however busy the machine is.
bool runForeignLoop(AM_EventLoop& loop, const std::function<bool()>& isDone) {
    return waitFor([&] {
        pollfd watched{loop.descriptor(), POLLIN, 0};
        if (::poll(&watched, 1, 5) > 0)
            loop.dispatch();
        return isDone();
    });
}

TEST(EventLoop, AnswersItsBellOnce) {
    AM_EventLoop loop;
    int answers = 0;
    const int bell = loop.setBell([&] { ++answers; });
    EXPECT_FALSE(loop.wait(0));
    loop.ring();
    loop.ring();
    EXPECT_TRUE(loop.wait(0));
    loop.dispatch();
    loop.dispatch();
    EXPECT_EQ(answers, 1);
    loop.remove(bell);
    loop.ring();
    EXPECT_FALSE(loop.wait(0));
}

TEST(EventLoop, RunsTimersPostsAndDescriptorsFromOneDescriptor) {
    AM_EventLoop loop;
    std::array<int, 2> pipe{};
    ASSERT_EQ(::pipe(pipe.data()), 0);
    int ticks = 0;
    int posts = 0;
    std::string received;
    const std::int64_t start = AM_Platform::nowNanoseconds();
    loop.addTimer(20, [&] { ++ticks; });
    const int removed = loop.addTimer(10, [] { FAIL() << "a removed timer ran"; });
    loop.remove(removed);
    const int reader = loop.addDescriptor(pipe[0], [&] {
        char character;
        if (::read(pipe[0], &character, 1) == 1)
            received += character;
    });
    std::thread poster([&] {
        for (int i = 0; i < 100; ++i)
            loop.post([&] { ++posts; });
        [[maybe_unused]] auto written = ::write(pipe[1], "abc", 3);
    });
    runForeignLoop(loop, [&] { return ticks >= 4 && posts == 100 && received == "abc"; });
    const auto elapsed = (AM_Platform::nowNanoseconds() - start) / nanosecondsPerMillisecond;
    poster.join();
    EXPECT_GE(ticks, 4);
    EXPECT_LE(ticks, elapsed / 20 + 1);
    EXPECT_EQ(posts, 100);
    EXPECT_EQ(received, "abc");

    loop.remove(reader);
    [[maybe_unused]] auto written = ::write(pipe[1], "d", 1);
    loop.dispatch();
    EXPECT_EQ(received, "abc");
    ::close(pipe[0]);
    ::close(pipe[1]);
}

TEST(EventLoop, SleepsWhenIdleAndCatchesUpWithOneRun) {
    AM_EventLoop loop;
    EXPECT_FALSE(loop.wait(1));
    int ticks = 0;
    loop.addTimer(50, [&] { ++ticks; });
    std::this_thread::sleep_for(std::chrono::milliseconds(170));
    loop.dispatch();
    EXPECT_EQ(ticks, 1);
    EXPECT_FALSE(loop.wait(0)) << "a missed period is still due";
}

TEST(EventLoop, CallbacksMayRemoveThemselvesPostAndDispatch) {
    AM_EventLoop loop;
    std::vector<std::string> order;
    int self = 0;
    self = loop.addTimer(1, [&] {
        order.push_back("timer");
        loop.remove(self);
        loop.post([&] { order.push_back("post"); });
        loop.dispatch();  // as a modal dialog's loop does
        order.push_back("end");
    });
    runForeignLoop(loop, [&] { return order.size() >= 3; });
    EXPECT_EQ(order, (std::vector<std::string>{"timer", "post", "end"}));
}

TEST(EventLoop, PostsGoOnWhileOneOfThemWaits) {
    AM_EventLoop loop;
    bool answered = false;
    loop.post([&] {  // a modal dialog's loop, which ends with what was posted after it
        for (int i = 0; i < 100 && !answered; ++i)
            if (loop.wait(10))
                loop.dispatch();
        EXPECT_TRUE(answered);
    });
    loop.post([&] { answered = true; });
    loop.dispatch();
    EXPECT_FALSE(loop.wait(0));
}

TEST(EventLoop, OneThreadDispatchesAtATime) {
    AM_EventLoop loop;
    std::atomic<int> inside = 0;
    std::atomic<int> runs = 0;
    loop.addTimer(1, [&] {
        EXPECT_EQ(++inside, 1);
        std::this_thread::sleep_for(std::chrono::microseconds(200));
        --inside;
        ++runs;
    });
    const auto hasRunOften = [&] { return runs >= 50; };
    std::thread own([&] { runForeignLoop(loop, hasRunOften); });
    EXPECT_TRUE(runForeignLoop(loop, hasRunOften));
    own.join();
}

}  // namespace AM_EventLoop_test
