/*
 * Links the clipboard and the drag session to the controls of the window. A drag over the window
 * passes through dragEntered() and dragOver(), then ends in performDrop() or dragExited(), while
 * receiver_ remembers the control under the pointer. An archive receiver, where there is one, is
 * addressed in place of that control. The editor's own drag starts in offerDragItems(), which
 * remembers the active control so that dragEnded() can abandon its press.
 */
#include "AM_View/manager/AM_ViewTransfers.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/iArchiveReceiver.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AudioModulesFrame/formats/AM_Parser.h"

#include <utility>

AM_ViewTransfers::AM_ViewTransfers(AM_ViewMan& viewMan) : viewMan_(viewMan) {}
// Defined here because the header only declares iArchiveReceiver, and the unique_ptr needs the
// complete type to delete it.
AM_ViewTransfers::~AM_ViewTransfers() = default;

std::shared_ptr<AM::Copy::Session> AM_ViewTransfers::startCopySession() {
    std::shared_ptr<AM::Copy::Session> session = copySession_.lock();
    // The strong pointer has to take the new session first, as the weak one alone would let it
    // expire at once. Later calls share the session for as long as someone holds it.
    if (!session)
        copySession_ = session = clipboard_.startCopySession();
    return session;
}

std::shared_ptr<AM::Paste::Session> AM_ViewTransfers::startPasteSession() {
    return clipboard_.startPasteSession();
}

std::set<AM_Clipboard::Type> AM_ViewTransfers::queryClipboard() {
    return clipboard_.queryClipboard();
}

void AM_ViewTransfers::makeClipboardItems(std::span<const std::filesystem::path> files,
                                          AM_Clipboard::Clipboard& content) const {
    using AM_Clipboard::Type;
    for (const std::filesystem::path& file : files) {
        const auto [type, product, section] =
            AM_Parser::determinteTypeFromFile(file, viewMan_.getProductKey());
        if (type == Type::none)
            continue;
        AM_Clipboard::Item& item = content.addItem(AM_Clipboard::Item::fromPath(file, type));
        if (!product.empty())
            item.addText(product, Type::subProduct);
        if (!section.empty())
            item.addText(section, Type::shortModuleType);
    }
}

AM_DragDrop::Session& AM_ViewTransfers::offerDragItems(AM_Clipboard::Initiator& initiator) {
    pressed_ = viewMan_.focus().getActiveControl();
    dragCore_.offer(initiator);
    return dragSession_;
}

void AM_ViewTransfers::dragEntered() {
    // An installation that is under way keeps its receiver, which refuses further drops.
    if (!isArchiveInstallRunning())
        archiveReceiver_ = viewMan_.createArchiveReceiver(dragSession_);
    viewMan_.pointer().setTracking(true);
}

// While a modal window is up no control gets the drop, though an archive receiver may still take
// it.
AM_ViewControl* AM_ViewTransfers::findDropControl() const {
    return viewMan_.prompts().isModalWindowActive()
               ? nullptr
               : viewMan_.tree().findControlAt(dragCore_.pointer);
}

uint32_t AM_ViewTransfers::dragOver() {
    AM_ViewControl* control = findDropControl();
    // Runs only when the pointer has come to another control; over the same one just the
    // description below is renewed. The old receiver has to be left before receiver_ changes,
    // because leaveReceiver() reaches it through that reference.
    if (!archiveReceiver_ && control != receiver_) {
        leaveReceiver();
        receiver_ = control;
        viewMan_.focus().activate(control);
        if (AM_DragDrop::Receiver* receiver = getReceiver())
            receiver->dragOver(dragSession_);
    }
    if (AM_DragDrop::Receiver* receiver = getReceiver())
        dragCore_.setDescription(receiver->getDropDescription(dragSession_));
    else
        dragCore_.resetDescription();
    return dragCore_.description().operation;
}

bool AM_ViewTransfers::performDrop() {
    // Looked up again, as the pointer may have moved since the last dragOver().
    receiver_ = findDropControl();
    viewMan_.pointer().setTracking(false);
    // Closes a step that is still open, so that the changes of the drop don't join it but form a
    // step of their own, committed below.
    if (viewMan_.history().getUndoHistory().isGroupOpen())  // no press has ended a run of keys
        viewMan_.history().commitUndoStep();
    AM_DragDrop::Receiver* receiver = getReceiver();
    const bool isTaken = receiver && receiver->performDrop(dragSession_);
    // Reset without a dragLeave() call, since the drop itself has ended the visit.
    receiver_.reset();
    viewMan_.history().commitUndoStep();
    return isTaken;
}

void AM_ViewTransfers::dragExited() {
    leaveReceiver();
    viewMan_.pointer().setTracking(false);
}

void AM_ViewTransfers::dragEnded(vec2 point) {
    // The press gets no release, which would make it a click.
    if (AM_ViewControl* pressed = std::exchange(pressed_, {}))
        pressed->abandonPress();
    AM_ViewPointer& pointer = viewMan_.pointer();
    pointer.setTracking(false);
    viewMan_.focus().activate(nullptr);
    pointer.handleMouseMove(point);

    // Another instance may have taken the files.
    AM_Clipboard::Initiator* initiator = dragSession_.initiator();
    if (!initiator)
        return;
    // The source is found by its name. If no module has that name, there is no list to check.
    if (iPresetList* list = viewMan_.getViewInterface().findModule(initiator->getSourceName()))
        list->checkSharedDatabase();
}

bool AM_ViewTransfers::isArchiveInstallRunning() const {
    return archiveReceiver_ && archiveReceiver_->isJobRunning();
}

void AM_ViewTransfers::setArchiveReceiver(std::unique_ptr<iArchiveReceiver> receiver) {
    archiveReceiver_ = std::move(receiver);
}

AM_DragDrop::Receiver* AM_ViewTransfers::getReceiver() const {
    // The cast gives null both for an empty reference and for a control that isn't a receiver, so
    // callers have to test the result.
    return archiveReceiver_ ? archiveReceiver_.get()
                            : dynamic_cast<AM_DragDrop::Receiver*>(receiver_.get());
}

// Has no effect on archiveReceiver_, which is told of the leave but stays in place and goes on
// answering for the controls.
void AM_ViewTransfers::leaveReceiver() {
    if (AM_DragDrop::Receiver* left = getReceiver())
        left->dragLeave(dragSession_);
    receiver_.reset();
    dragCore_.resetDescription();
}
