// Knows which prompter the calling thread asks.
#include "AM_View/dialogs/AM_Prompter.h"

#include <utility>

namespace {
thread_local AM_Prompter* threadsPrompter = nullptr;
}

// Never inlined: a handler may wake up on another thread, and must not keep the old one's address.
[[gnu::noinline]] AM_Prompter* AM_Prompter::current() {
    return threadsPrompter;
}

AM_Prompter::Scope::Scope(AM_Prompter* prompter)
    : outer_(std::exchange(threadsPrompter, prompter)) {}

AM_Prompter::Scope::~Scope() {
    threadsPrompter = outer_;
}
