// Counts the clipboard's owners, reads from them, and becomes one.
#include "Platform/x11/X11Clipboard.h"

#include "Platform/x11/X11SelectionFetch.h"
#include "Platform/x11/X11SelectionOwner.h"

#include <limits>
#include <mutex>
#include <xcb/xfixes.h>

namespace {

constexpr std::string_view clipboardSelection = "CLIPBOARD";

// A selection goes with its owner, and users copy in one editor, close it and paste in the next. So
// the last copy belongs to the library, and to the desktop once that is unloaded.
struct LastCopy {
    ~LastCopy() {
        if (owner)
            owner->leaveToClipboardManager();
    }

    std::mutex mutex;
    std::unique_ptr<X11SelectionOwner> owner;
};

void keepClipboardOwner(std::unique_ptr<X11SelectionOwner> owner) {
    static LastCopy kept;
    const std::lock_guard lock(kept.mutex);
    kept.owner = std::move(owner);
}

}  // namespace

X11Clipboard::X11Clipboard(X11Connection& connection)
    : connection_(connection), watcher_(connection, *this, connection.root(), 0) {
    if (connection_.fixesEvents())
        xcb_xfixes_select_selection_input(
            connection_.xcb(), watcher_.id(), connection_.atom(clipboardSelection),
            XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER |
                XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_WINDOW_DESTROY |
                XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_CLIENT_CLOSE);
}

std::uint64_t X11Clipboard::changeCount() {
    if (!connection_.fixesEvents())
        return ++ownerChanges_;  // nobody tells us, so it may have changed
    connection_.synchronize();
    connection_.dispatchFor(watcher_.id());
    return ownerChanges_;
}

std::vector<std::string> X11Clipboard::formats() {
    const AM_DataOffer answer = fetch({"TARGETS"});
    const std::string* atoms = answer.read("TARGETS");
    return connection_.atomNames(atoms ? X11Server::toWords(*atoms) : X11Server::Words());
}

AM_DataOffer X11Clipboard::read(const AM_FormatChoice& choose) {
    return fetch(choose(formats()));
}

AM_DataOffer X11Clipboard::fetch(std::vector<std::string> formats) {
    constexpr int usualMilliseconds = 30;
    if (formats.empty())
        return {};
    X11SelectionFetch fetch(connection_, clipboardSelection, XCB_CURRENT_TIME, std::move(formats));
    fetch.block(usualMilliseconds);
    if (!fetch.isDone() && !(waiter_ && waiter_([&fetch] { return fetch.isDone(); })))
        fetch.block(std::numeric_limits<int>::max());
    return fetch.takeOffer();
}

bool X11Clipboard::write(const AM_DataSource& source) {
    auto owner = X11SelectionOwner::take(clipboardSelection);
    if (!owner)
        return false;
    owner->serve(source.allFormats());
    keepClipboardOwner(std::move(owner));
    return true;
}
