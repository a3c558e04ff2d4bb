// The requestor's side of the selection protocol, with INCR and limits.
#include "Platform/x11/X11SelectionFetch.h"

#include "Platform/AM_Platform.h"

#include <utility>

namespace {

// Fetches a selection in several formats, one after another, and collects them in arrived_.
// request asks for the front of formats_, handle takes the answer whole or in INCR pieces, and
// goToNextFormat removes that format and asks again. pieces_ has a value only during an INCR
// transfer and decides which events count. When the formats run out, or time, size or the
// connection fails, finish reports once, and what has arrived by then stays.
constexpr std::int64_t nanosecondsPerMillisecond = 1'000'000;
constexpr std::int64_t longestSilence = 2'000 * nanosecondsPerMillisecond;
constexpr std::int64_t longestFetch = 20'000 * nanosecondsPerMillisecond;
constexpr std::size_t largestFormat = 256 << 20;  // bytes

}  // namespace

X11SelectionFetch::X11SelectionFetch(X11Connection& connection, std::string_view selection,
                                     xcb_timestamp_t time, std::vector<std::string> formats,
                                     std::function<void()> whenDone)
    : connection_(connection),
      window_(connection, *this, connection.root(), XCB_EVENT_MASK_PROPERTY_CHANGE),
      selection_(connection.atom(selection)),
      property_(connection.atom("TOLVANE_TRANSFER")),
      time_(time),
      formats_(std::move(formats)),
      whenDone_(std::move(whenDone)),
      startTime_(AM_Platform::nowNanoseconds()),
      lastNewsTime_(startTime_) {
    // An owner that falls silent sends no event that could end the fetch, so a timer has to look.
    constexpr int millisecondsBetweenLooks = 250;
    watchdog_ = connection_.startTimer(millisecondsBetweenLooks, [this] {
        if (isOverdue())
            finish();
    });
    // Reads the front of formats_, so the list must not be empty.
    request();
}

// Running out of time here doesn't end the fetch: events and the watchdog can still finish it
// later.
void X11SelectionFetch::block(int milliseconds) {
    constexpr int longestNap = 10;
    const std::int64_t end =
        AM_Platform::nowNanoseconds() + milliseconds * nanosecondsPerMillisecond;
    connection_.dispatchFor(window_.id());
    while (!isDone_ && AM_Platform::nowNanoseconds() < end) {
        connection_.waitForServer(longestNap);
        connection_.dispatchFor(window_.id());
        if (!isDone_ && isOverdue())
            finish();
    }
}

bool X11SelectionFetch::isOverdue() const {
    const std::int64_t now = AM_Platform::nowNanoseconds();
    return now - lastNewsTime_ > longestSilence || now - startTime_ > longestFetch ||
           !connection_.isConnected();
}

void X11SelectionFetch::request() {
    xcb_convert_selection(connection_.xcb(), window_.id(), selection_,
                          connection_.atom(formats_.front()), property_, time_);
    connection_.flush();
}

void X11SelectionFetch::handle(const xcb_generic_event_t& event) {
    if (isDone_)
        return;
    // Set before the check below, so an event after a long silence still counts; only the total
    // time or a lost connection can then end the fetch.
    lastNewsTime_ = AM_Platform::nowNanoseconds();
    const int type = x11EventType(event);
    if (isOverdue())
        finish();
    else if (type == XCB_SELECTION_NOTIFY && !pieces_)
        receiveAnswer(x11EventAs<xcb_selection_notify_event_t>(event).property);
    else if (type == XCB_PROPERTY_NOTIFY && pieces_ &&
             x11EventAs<xcb_property_notify_event_t>(event).state == XCB_PROPERTY_NEW_VALUE)
        receivePiece();
}

void X11SelectionFetch::receiveAnswer(xcb_atom_t property) {
    X11Server::Property answer;
    // XCB_NONE means that the owner refused this format. Nothing is added, and the next one gets
    // its turn.
    if (property != XCB_NONE)
        answer = connection_.property(window_.id(), property_, true);
    if (answer.type == connection_.atom("INCR")) {
        pieces_.emplace();
        return;
    }
    if (answer.type != XCB_NONE)
        arrived_.push_back({formats_.front(), std::move(answer.bytes)});
    goToNextFormat();
}

void X11SelectionFetch::receivePiece() {
    const X11Server::Property piece = connection_.property(window_.id(), property_, true);
    // The property may be gone already, read for an earlier event. That isn't the end, which is a
    // property that exists but is empty.
    if (piece.type == XCB_NONE)
        return;
    if (piece.bytes.empty()) {
        // Pieces of 65536, 65536, 1000 and 0 bytes arrive as one entry of 132072. Emptying pieces_
        // lets the next format's answer through in handle.
        arrived_.push_back({formats_.front(), *std::exchange(pieces_, std::nullopt)});
        goToNextFormat();
    } else if (pieces_->append(piece.bytes).size() > largestFormat) {
        // Drops the pieces and the formats still to come.
        finish();
    }
}

void X11SelectionFetch::goToNextFormat() {
    formats_.erase(formats_.begin());
    if (formats_.empty())
        finish();
    else
        request();
}

void X11SelectionFetch::finish() {
    isDone_ = true;
    watchdog_.reset();
    // The exchange leaves whenDone_ empty, so a second call reports nothing.
    if (const std::function<void()> callback = std::exchange(whenDone_, nullptr))
        callback();
}
