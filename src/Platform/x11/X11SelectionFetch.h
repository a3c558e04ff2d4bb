// Fetches formats of a selection from its owner, one after the other, without waiting.
#pragma once

#include "Platform/x11/X11Connection.h"

// A format that the owner refuses is left out. An owner that falls silent, or sends without end,
// ends the fetch with what has come whole.
class X11SelectionFetch final : X11EventSink {
public:
    // There is at least one format. The callback comes later, once, and may destroy the fetch.
    X11SelectionFetch(X11Connection& connection, std::string_view selection, xcb_timestamp_t time,
                      std::vector<std::string> formats, std::function<void()> whenDone = {});

    bool isDone() const { return isDone_; }
    // Works on without the event loop, at most that long. For fetches without a callback.
    void block(int milliseconds);
    AM_DataOffer takeOffer() { return AM_DataOffer(std::move(arrived_)); }

private:
    void handle(const xcb_generic_event_t& event) override;
    void request();
    void receiveAnswer(xcb_atom_t property);
    void receivePiece();
    void goToNextFormat();
    void finish();
    bool isOverdue() const;

    X11Connection& connection_;
    X11HiddenWindow window_;
    xcb_atom_t selection_;
    xcb_atom_t property_;
    xcb_timestamp_t time_;
    std::vector<std::string> formats_;  // still to come; the first is on its way
    std::function<void()> whenDone_;
    std::vector<AM_FormattedData> arrived_;
    std::optional<std::string> pieces_;  // of a format that comes in pieces
    std::int64_t startTime_;
    std::int64_t lastNewsTime_;
    bool isDone_ = false;
    std::unique_ptr<AM_Timer> watchdog_;
};
