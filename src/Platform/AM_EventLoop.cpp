// The loop is one epoll descriptor that holds a timer for the next deadline, an event for posted
// functions, and the watched descriptors.
#include "Platform/AM_EventLoop.h"

#include "Platform/AM_Platform.h"

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <deque>
#include <map>
#include <mutex>
#include <poll.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>
#include <system_error>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

// What epoll reports beside the tokens of watched descriptors, which are positive.
constexpr std::int64_t timerEvent = 0;
constexpr std::int64_t postEvent = -1;

int checked(int descriptor) {
    if (descriptor < 0)
        throw std::system_error(errno, std::generic_category(), "event loop");
    return descriptor;
}

class Descriptor {
public:
    explicit Descriptor(int descriptor) : descriptor_(checked(descriptor)) {}
    ~Descriptor() { ::close(descriptor_); }
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    operator int() const { return descriptor_; }

    // Of an event: adds one to its count.
    void signal() const {
        const std::uint64_t one = 1;
        [[maybe_unused]] auto written = ::write(descriptor_, &one, sizeof(one));
    }

    // Timers and events count: reading the count makes them quiet until the next one.
    void drain() const {
        std::uint64_t count;
        while (::read(descriptor_, &count, sizeof(count)) < 0 && errno == EINTR) {
        }
    }

private:
    int descriptor_;
};

struct Source {
    std::function<void()> callback;
    int descriptor = -1;      // -1 for timers
    std::int64_t period = 0;  // nanoseconds, timers only
    std::int64_t due = 0;     // nanoseconds, timers only
    bool isRunning = false;
};

}  // namespace

struct AM_EventLoop::State {
    State() {
        watch(timer, timerEvent);
        watch(posts, postEvent);
    }

    void watch(int descriptor, std::int64_t token) {
        epoll_event event{};
        event.events = EPOLLIN;
        event.data.u64 = static_cast<std::uint64_t>(token);
        checked(::epoll_ctl(epoll, EPOLL_CTL_ADD, descriptor, &event));
    }

    // Sets the timer to the earliest deadline. Called with the mutex held.
    void armTimer() const {
        std::int64_t next = 0;
        for (const auto& [token, source] : sources)
            if (source->descriptor < 0 && !source->isRunning && (next == 0 || source->due < next))
                next = source->due;
        itimerspec setting{};
        setting.it_value.tv_sec = next / 1'000'000'000;
        setting.it_value.tv_nsec = next % 1'000'000'000;
        ::timerfd_settime(timer, TFD_TIMER_ABSTIME, &setting, nullptr);
    }

    int add(std::shared_ptr<Source> source) {
        std::lock_guard lock(mutex);
        const int token = nextToken++;
        if (source->descriptor >= 0)
            watch(source->descriptor, token);
        sources.emplace(token, std::move(source));
        armTimer();
        return token;
    }

    // Runs the callback unless it was removed or is already running further down the stack.
    void run(int token) {
        std::shared_ptr<Source> source;
        {
            std::lock_guard lock(mutex);
            auto found = sources.find(token);
            if (found == sources.end() || found->second->isRunning)
                return;
            source = found->second;
            source->isRunning = true;
        }
        struct Finish {
            State& state;
            Source& source;
            ~Finish() {
                std::lock_guard lock(state.mutex);
                source.isRunning = false;
                state.armTimer();
            }
        } finish{*this, *source};
        source->callback();
    }

    void runTimers() {
        timer.drain();
        std::vector<int> due;
        {
            std::lock_guard lock(mutex);
            const std::int64_t now = AM_Platform::nowNanoseconds();
            for (const auto& [token, source] : sources) {
                if (source->descriptor >= 0 || source->isRunning || source->due > now)
                    continue;
                due.push_back(token);
                source->due += source->period;
                if (source->due <= now)
                    source->due = now + source->period;
            }
            armTimer();
        }
        for (int token : due)
            run(token);
    }

    // The next posted function; what follows it stays visible to a dispatch() that it may call.
    std::function<void()> takePost() {
        std::lock_guard lock(mutex);
        if (posted.empty())
            return {};
        std::function<void()> function = std::move(posted.front());
        posted.pop_front();
        if (posted.empty())
            posts.drain();
        return function;
    }

    // Runs what was posted until now. What those functions post waits for the next dispatch.
    void runPosts() {
        std::size_t count = 0;
        {
            std::lock_guard lock(mutex);
            count = posted.size();
        }
        for (; count > 0; --count)
            if (const std::function<void()> function = takePost())
                function();
    }

    Descriptor epoll{::epoll_create1(EPOLL_CLOEXEC)};
    Descriptor timer{::timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK)};
    Descriptor posts{::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
    Descriptor bell{::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};

    std::mutex mutex;  // guards what follows; never held while a callback runs
    std::map<int, std::shared_ptr<Source>> sources;
    std::deque<std::function<void()>> posted;
    int nextToken = 1;

    std::recursive_mutex dispatching;
};

AM_EventLoop::AM_EventLoop() : state_(std::make_unique<State>()) {}

AM_EventLoop::~AM_EventLoop() = default;

int AM_EventLoop::addTimer(int milliseconds, std::function<void()> callback) {
    auto source = std::make_shared<Source>();
    source->callback = std::move(callback);
    source->period = std::max(milliseconds, 1) * std::int64_t(1'000'000);
    source->due = AM_Platform::nowNanoseconds() + source->period;
    return state_->add(std::move(source));
}

int AM_EventLoop::addDescriptor(int descriptor, std::function<void()> callback) {
    auto source = std::make_shared<Source>();
    source->callback = std::move(callback);
    source->descriptor = descriptor;
    return state_->add(std::move(source));
}

void AM_EventLoop::remove(int token) {
    std::shared_ptr<Source> removed;  // outlives the lock: its callback may own things
    std::lock_guard lock(state_->mutex);
    auto found = state_->sources.find(token);
    if (found == state_->sources.end())
        return;
    removed = std::move(found->second);
    state_->sources.erase(found);
    if (removed->descriptor >= 0)
        ::epoll_ctl(state_->epoll, EPOLL_CTL_DEL, removed->descriptor, nullptr);
    state_->armTimer();
}

void AM_EventLoop::post(std::function<void()> function) {
    std::lock_guard lock(state_->mutex);
    state_->posted.push_back(std::move(function));
    state_->posts.signal();
}

int AM_EventLoop::setBell(std::function<void()> callback) {
    return addDescriptor(state_->bell, [&bell = state_->bell, callback = std::move(callback)] {
        bell.drain();
        callback();
    });
}

void AM_EventLoop::ring() const {
    state_->bell.signal();
}

int AM_EventLoop::descriptor() const {
    return state_->epoll;
}

void AM_EventLoop::dispatch() {
    std::unique_lock dispatching(state_->dispatching, std::try_to_lock);
    if (!dispatching)
        return;
    epoll_event events[32];
    const int count = ::epoll_wait(state_->epoll, events, 32, 0);
    for (int i = 0; i < count; ++i) {
        const auto token = static_cast<std::int64_t>(events[i].data.u64);
        if (token == timerEvent)
            state_->runTimers();
        else if (token == postEvent)
            state_->runPosts();
        else
            state_->run(static_cast<int>(token));
    }
}

bool AM_EventLoop::wait(int milliseconds) const {
    pollfd watched{state_->epoll, POLLIN, 0};
    return ::poll(&watched, 1, milliseconds) > 0;
}
