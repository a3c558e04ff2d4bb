// A second process for tests, which is killed at whatever it does when its object goes.
#pragma once

#include <csignal>
#include <functional>
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// A process that runs a function and may send letters. No database may be open when it starts.
class Child {
public:
    explicit Child(const std::function<void(Child&)>& body) {
        EXPECT_EQ(::pipe(pipe_), 0);
        if ((process_ = ::fork()) == 0) {
            ::prctl(PR_SET_PDEATHSIG, SIGKILL);
            try {
                body(*this);
            } catch (...) {
            }
            ::_exit(0);
        }
        ::close(pipe_[1]);
    }
    ~Child() {
        ::kill(process_, SIGKILL);
        ::waitpid(process_, nullptr, 0);
        ::close(pipe_[0]);
    }

    void send(char letter) { EXPECT_EQ(::write(pipe_[1], &letter, 1), 1); }
    // "!" when the child has ended instead.
    char receive() {
        char letter = 0;
        return ::read(pipe_[0], &letter, 1) == 1 ? letter : '!';
    }

private:
    int pipe_[2] = {};
    pid_t process_ = 0;
};
