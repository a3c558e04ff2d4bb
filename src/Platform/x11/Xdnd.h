// What both ends of the drag-and-drop protocol XDND share.
#pragma once

#include "Platform/AM_DataTransfer.h"
#include "Platform/x11/X11Server.h"

namespace Xdnd {

constexpr uint32_t version = 5;
constexpr int versionShift = 24;        // in the second word of XdndEnter
constexpr uint32_t hasTypeList = 1;     // there too
constexpr uint32_t accepts = 1;         // in the second word of XdndStatus and XdndFinished
constexpr uint32_t wantsEveryMove = 2;  // in that of XdndStatus
constexpr std::string_view selection = "XdndSelection";

xcb_atom_t toAtom(X11Server& server, AM_DropAction action);
AM_DropAction toAction(X11Server& server, xcb_atom_t atom);

// The window that takes drops for this one, or none. A proxy names itself; a stale one doesn't.
xcb_window_t proxyOf(X11Server& server, xcb_window_t window);

}  // namespace Xdnd
