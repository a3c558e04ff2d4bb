// Handlers that wait while their caller goes on.
#include "AM_View/dialogs/AM_Modal.h"

#include "support/TraceText.h"

#include <gmock/gmock.h>
#include <stdexcept>
#include <thread>

namespace AM_Modal_test {

// Handlers started with run() can stop in waitUntil() while the caller goes on, and resume() lets
// those continue whose condition has come true. Here one handler starts another, and both are left
// waiting. The outer one is answered first and so finishes first, although the inner one began to
// wait before it.
TEST(Modal, WaitingHandlersGoOnInTheOrderOfTheirAnswers) {
    AM_Modal modal;
    std::string log;
    bool first = false, second = false;
    EXPECT_FALSE(modal.waitUntil([] { return true; })) << "no handler, no wait";

    // run() gives false because the handler has not finished: it returns to its caller as soon as
    // the handler waits.
    EXPECT_FALSE(modal.run([&] {
        EXPECT_FALSE(
            modal.run([&] { log += modal.waitUntil([&] { return second; }) ? "2" : "?"; }));
        log += modal.waitUntil([&] { return first; }) ? "1" : "?";
    }));
    EXPECT_TRUE(modal.ask([] { return true; }, false)) << "others run meanwhile";
    // Neither condition is true yet, so this call must leave both handlers waiting.
    modal.resume();
    EXPECT_EQ(modal.getNumWaiting(), 2);

    first = true;
    modal.resume();
    second = true;
    // Handlers may also be resumed from a thread other than the one that started them.
    std::thread([&] { modal.resume(); }).join();
    EXPECT_EQ(log, "12");
    EXPECT_FALSE(modal.isWaiting());
}

TEST(Modal, ClosingEndsEveryWaitAndLetsTheHandlersCleanUp) {
    // Log and pointer live outside the inner block because the handlers still use them while the
    // modal is being destroyed.
    std::string log;
    const auto owned = std::make_shared<int>();
    {
        AM_Modal modal;
        for (const char* name : {"old", "new"}) {
            modal.run([&, name, owned] {
                EXPECT_FALSE(modal.waitUntil([] { return false; }));
                // Once closing has begun, a further wait also ends at once with false, so a
                // handler cannot hold up the destruction.
                EXPECT_FALSE(modal.waitUntil([] { return false; }));
                log += name;
            });
        }
    }
    // The newest handler is ended first. The count of one below shows that the handlers' captured
    // copies were destroyed as well.
    EXPECT_EQ(log, "newold");
    EXPECT_EQ(owned.use_count(), 1);
}

TEST(Modal, ExceptionsStayWithTheirHandler) {
    TraceText trace;
    AM_Modal modal;
    bool answered = false;
    modal.run([&] {
        try {
            throw std::runtime_error("the handler's");
        } catch (...) {
            // The handler waits in the middle of a catch block, with its exception still being
            // handled. The caller must see nothing of that, and the later rethrow must find the
            // same exception again.
            modal.waitUntil([&] { return answered; });
            throw;
        }
    });
    EXPECT_FALSE(std::current_exception());
    try {
        throw std::runtime_error("the host's");
    } catch (...) {
        answered = true;
        modal.resume();
        // The handler ended with its own exception during resume(), yet a bare throw here must
        // still raise the host's. The handler's is only traced.
        EXPECT_THAT([] { throw; }, testing::ThrowsMessage<std::runtime_error>("the host's"));
    }
    EXPECT_THAT(trace.take(), testing::HasSubstr("the handler's"));
}

}  // namespace AM_Modal_test
