// Actions and proxies.
#include "Platform/x11/Xdnd.h"

namespace Xdnd {

namespace {

constexpr std::pair<AM_DropAction, std::string_view> actionNames[] = {
    {AM_DropAction::copy, "XdndActionCopy"},
    {AM_DropAction::move, "XdndActionMove"},
    {AM_DropAction::link, "XdndActionLink"},
};

}  // namespace

xcb_atom_t toAtom(X11Server& server, AM_DropAction action) {
    for (const auto& [named, name] : actionNames)
        if (named == action)
            return server.atom(name);
    return XCB_NONE;
}

// Actions that we don't know leave the original in place, as a copy does.
AM_DropAction toAction(X11Server& server, xcb_atom_t atom) {
    for (const auto& [action, name] : actionNames)
        if (server.atom(name) == atom)
            return action;
    return AM_DropAction::copy;
}

xcb_window_t proxyOf(X11Server& server, xcb_window_t window) {
    const X11Server::Words proxy = server.words(window, "XdndProxy");
    if (proxy.size() == 1 && server.words(proxy[0], "XdndProxy") == proxy)
        return proxy[0];
    return XCB_NONE;
}

}  // namespace Xdnd
