// Stands where an editor would: a display with one child window, noting all that it hears.
#pragma once

#include "Platform/AM_EventLoop.h"
#include "support/VirtualScreen.h"

#include <gmock/gmock.h>
#include <utility>

struct Listener : AM_WindowClient, AM_DropClient {
    using Notes = std::vector<std::string>;

    bool pressed(vec2 point, unsigned modifiers) override {
        note("press", point, modifiers);
        return true;
    }
    bool moved(vec2 point, bool buttonDown) override {
        ++moves;
        lastMove = point;
        return wasButtonDown = buttonDown;
    }
    void released(vec2 point) override { note("release", point); }
    void wheel(vec2 point, unsigned, int step) override { note(step > 0 ? "up" : "down", point); }
    bool key(char32_t code, unsigned modifiers) override {
        keys.emplace_back(code, modifiers);
        return code != U' ';
    }
    void exposed() override { ++exposures; }
    void focusChanged(bool focus) override { hasFocus = focus; }
    void pointerLeft() override { hasPointerLeft = true; }
    void closeRequested() override { notes.push_back("close"); }

    Notes chooseFormats(Notes offered) override { return offered; }
    void entered(const AM_DataOffer& data, AM_DropActions actions) override {
        offer = data;
        allowed = actions;
        notes.push_back("entered");
    }
    AM_DropAction over(vec2 point, unsigned) override {
        lastMove = point;
        return dropAction;
    }
    void left() override { notes.push_back("left"); }
    AM_DropAction dropped() override {
        note("dropped", lastMove);
        return dropAction;
    }

    void note(std::string what, vec2 point, unsigned modifiers = 0) {
        what += " " + std::to_string(int(point.x)) + "," + std::to_string(int(point.y));
        notes.push_back(modifiers ? what + " +" + std::to_string(modifiers) : what);
    }

    Notes notes;
    std::vector<std::pair<char32_t, unsigned>> keys;
    int moves = 0;
    int exposures = 0;
    vec2 lastMove;
    bool wasButtonDown = false;
    bool hasFocus = false;
    bool hasPointerLeft = false;
    AM_DataOffer offer;
    AM_DropActions allowed;
    AM_DropAction dropAction = AM_DropAction::copy;
};

// Its window is 200 × 100 pixels.
struct Guest : Listener {
    Guest(AM_EventLoop& loop, HostWindow& host) {
        std::string error;
        display = AM_Display::open(
            loop, [](const auto& entry) { entry(); }, error);
        if (!display)
            throw std::runtime_error(error);
        window = display->createChild(host.id(), 200, 100, *this);
        window->setDropClient(this);
        EXPECT_TRUE(runLoopUntil(loop, [this] { return exposures > 0; }));
    }

    std::unique_ptr<AM_Display> display;
    std::unique_ptr<AM_Window> window;
};

struct OnScreen : testing::Test {
    bool until(const std::function<bool()>& condition) { return runLoopUntil(loop, condition); }
    bool untilNotes(const Listener& listener, std::size_t count) {
        return until([&] { return listener.notes.size() >= count; });
    }

    VirtualScreen screen;
    AM_EventLoop loop;
    HostWindow host{{100, 50, 300, 200}};
    Guest guest{loop, host};
};
