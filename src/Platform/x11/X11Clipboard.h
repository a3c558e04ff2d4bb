// The selection "CLIPBOARD".
#pragma once

#include "Platform/x11/X11Connection.h"

class X11Clipboard : public AM_SystemClipboard, X11EventSink {
public:
    explicit X11Clipboard(X11Connection& connection);

    std::uint64_t changeCount() override;
    std::vector<std::string> formats() override;
    AM_DataOffer read(const AM_FormatChoice& choose) override;
    bool write(const AM_DataSource& source) override;
    void setWaiter(Waiter waiter) override { waiter_ = std::move(waiter); }

private:
    void handle(const xcb_generic_event_t&) override { ++ownerChanges_; }
    AM_DataOffer fetch(std::vector<std::string> formats);

    X11Connection& connection_;
    X11HiddenWindow watcher_;
    std::uint64_t ownerChanges_ = 0;
    Waiter waiter_;
};
