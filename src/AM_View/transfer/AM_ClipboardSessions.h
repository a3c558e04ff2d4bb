// Copying and pasting: an editor's clipboard content, kept in step with the system's clipboard.
#pragma once

#include "AM_View/transfer/AM_Clipboard.h"

#include <memory>
#include <set>

struct AM_SystemClipboard;

namespace AM_Clipboard {
class Exchange;
}

namespace AM::Copy {

// Add items to its content. They reach the clipboard when the session ends; none, and the clipboard
// stays as it was. It must end before its editor does.
class Session {
public:
    explicit Session(AM_Clipboard::Exchange& exchange) : exchange_(exchange) {}
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    AM_Clipboard::Clipboard& content() { return content_; }

private:
    AM_Clipboard::Exchange& exchange_;
    AM_Clipboard::Clipboard content_;
};

}  // namespace AM::Copy

namespace AM::Paste {

// What was on the clipboard when the session began.
class Session {
public:
    explicit Session(AM_Clipboard::Clipboard content) : content_(std::move(content)) {}

    AM_Clipboard::Clipboard& content() { return content_; }

private:
    AM_Clipboard::Clipboard content_;
};

}  // namespace AM::Paste

namespace AM_Clipboard {

// One per editor. Without a system clipboard, copy and paste work inside the editor.
class Exchange {
public:
    void setSystemClipboard(AM_SystemClipboard* system);

    std::shared_ptr<AM::Copy::Session> startCopySession();
    // Reads the system's clipboard when somebody else has copied since the last time.
    std::shared_ptr<AM::Paste::Session> startPasteSession();
    // The types that the system's clipboard offers as formats of their own.
    std::set<Type> queryClipboard();

private:
    friend class AM::Copy::Session;
    void commit(Clipboard content);

    AM_SystemClipboard* system_ = nullptr;
    Clipboard content_;
    std::optional<std::uint64_t> seenChangeCount_;
};

}  // namespace AM_Clipboard
