// The editor's clipboard, and which control a drag and its drop go to.
#pragma once

#include "AM_View/core/AM_ControlRef.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "AM_View/transfer/AM_DragDrop.h"

#include <filesystem>
#include <set>
#include <span>

class AM_ViewMan;
class iArchiveReceiver;

class AM_ViewTransfers {
public:
    explicit AM_ViewTransfers(AM_ViewMan& viewMan);
    ~AM_ViewTransfers();

    // Null while there is no window.
    void setSystemClipboard(AM_SystemClipboard* clipboard) {
        clipboard_.setSystemClipboard(clipboard);
    }
    // What is added to its content reaches the system's clipboard when it is let go.
    std::shared_ptr<AM::Copy::Session> startCopySession();
    std::shared_ptr<AM::Paste::Session> startPasteSession();
    // The types that the system's clipboard offers as formats of their own.
    std::set<AM_Clipboard::Type> queryClipboard();
    // Adds an item for each file whose type is known.
    void makeClipboardItems(std::span<const std::filesystem::path> files,
                            AM_Clipboard::Clipboard& content) const;

    // From a control's mouseDown(): the press becomes a drag once the pointer has gone far enough.
    AM_DragDrop::Session& offerDragItems(AM_Clipboard::Initiator& initiator);
    AM_DragDrop::SessionCore& getDragCore() { return dragCore_; }
    AM_DragDrop::Session& getDragSession() { return dragSession_; }
    // From the window, which has put content, pointer and keys into the core.
    void dragEntered();
    // What a drop would do: one of AM_Clipboard::Operation.
    uint32_t dragOver();
    bool performDrop();
    void dragExited();
    // The editor's own drag is over, at that point of the window.
    void dragEnded(vec2 point);
    bool isArchiveInstallRunning() const;
    // Deletes the one before; a receiver may so delete itself from inside its timer call.
    void setArchiveReceiver(std::unique_ptr<iArchiveReceiver> receiver);

private:
    AM_ViewControl* findDropControl() const;
    AM_DragDrop::Receiver* getReceiver() const;
    void leaveReceiver();

    AM_ViewMan& viewMan_;
    AM_Clipboard::Exchange clipboard_;
    std::weak_ptr<AM::Copy::Session> copySession_;
    AM_DragDrop::SessionCore dragCore_;
    AM_DragDrop::Session dragSession_{dragCore_};
    AM_ControlRef<> pressed_;  // whose press has become the drag
    AM_ControlRef<> receiver_;
    std::unique_ptr<iArchiveReceiver> archiveReceiver_;
};
