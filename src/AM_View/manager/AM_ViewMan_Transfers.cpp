// The editor's clipboard, and which control a drag and its drop go to.
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AudioModulesFrame/formats/AM_Parser.h"

#include <utility>

std::shared_ptr<AM::Copy::Session> AM_ViewMan::startCopySession() {
    std::shared_ptr<AM::Copy::Session> session = transfers_->copySession.lock();
    if (!session)
        transfers_->copySession = session = transfers_->clipboard.startCopySession();
    return session;
}

std::shared_ptr<AM::Paste::Session> AM_ViewMan::startPasteSession() {
    return transfers_->clipboard.startPasteSession();
}

std::set<AM_Clipboard::Type> AM_ViewMan::queryClipboard() {
    return transfers_->clipboard.queryClipboard();
}

void AM_ViewMan::makeClipboardItems(std::span<const path> files,
                                    AM_Clipboard::Clipboard& content) const {
    using AM_Clipboard::Type;
    for (const path& file : files) {
        const auto [type, product, section] =
            AM_Parser::determinteTypeFromFile(file, getProductKey());
        if (type == Type::none)
            continue;
        AM_Clipboard::Item& item = content.addItem(AM_Clipboard::Item::fromPath(file, type));
        if (!product.empty())
            item.addText(product, Type::subProduct);
        if (!section.empty())
            item.addText(section, Type::shortModuleType);
    }
}

AM_DragDrop::Session& AM_ViewMan::offerDragItems(AM_Clipboard::Initiator& initiator) {
    transfers_->pressed = getActiveControl();
    getDragCore().offer(initiator);
    return getDragSession();
}

AM_DragDrop::SessionCore& AM_ViewMan::getDragCore() {
    return transfers_->dragCore;
}

AM_DragDrop::Session& AM_ViewMan::getDragSession() {
    return transfers_->dragSession;
}

void AM_ViewMan::dragEntered() {
    // An installation that is under way keeps its receiver, which refuses further drops.
    if (!isArchiveInstallRunning())
        transfers_->archiveReceiver = createArchiveReceiver(getDragSession());
    setTracking(true);
}

uint32_t AM_ViewMan::dragOver() {
    Transfers& transfers = transfers_.get();
    AM_DragDrop::SessionCore& core = transfers.dragCore;
    AM_ViewControl* control = isModalWindowActive() ? nullptr : findControlAt(core.pointer);
    if (!transfers.archiveReceiver && control != transfers.receiver) {
        transfers.leaveReceiver();
        transfers.receiver = control;
        pointer_->activate(control);
        if (AM_DragDrop::Receiver* receiver = transfers.getReceiver())
            receiver->dragOver(transfers.dragSession);
    }
    if (AM_DragDrop::Receiver* receiver = transfers.getReceiver())
        core.setDescription(receiver->getDropDescription(transfers.dragSession));
    else
        core.resetDescription();
    return core.description().operation;
}

bool AM_ViewMan::performDrop() {
    Transfers& transfers = transfers_.get();
    transfers.receiver =
        isModalWindowActive() ? nullptr : findControlAt(transfers.dragCore.pointer);
    setTracking(false);
    AM_DragDrop::Receiver* receiver = transfers.getReceiver();
    const bool isTaken = receiver && receiver->performDrop(transfers.dragSession);
    transfers.receiver.reset();
    commitUndoStep();
    return isTaken;
}

void AM_ViewMan::dragExited() {
    transfers_->leaveReceiver();
    setTracking(false);
}

void AM_ViewMan::dragEnded(vec2 point) {
    // The press gets no release, which would make it a click.
    if (AM_ViewControl* pressed = std::exchange(transfers_->pressed, {}))
        pressed->abandonPress();
    setTracking(false);
    pointer_->activate(nullptr);
    handleMouseMove(point);

    // Another instance may have taken the files.
    AM_Clipboard::Initiator* initiator = getDragSession().initiator();
    iPresetList* list = initiator ? viewInterface_.findModule(initiator->getSourceName()) : nullptr;
    if (list)
        list->checkSharedDatabase();
}

bool AM_ViewMan::isArchiveInstallRunning() const {
    return transfers_->archiveReceiver && transfers_->archiveReceiver->isJobRunning();
}

void AM_ViewMan::setArchiveReceiver(std::unique_ptr<iArchiveReceiver> receiver) {
    transfers_->archiveReceiver = std::move(receiver);
}

AM_DragDrop::Receiver* AM_ViewMan::Transfers::getReceiver() const {
    return archiveReceiver ? archiveReceiver.get()
                           : dynamic_cast<AM_DragDrop::Receiver*>(receiver.get());
}

void AM_ViewMan::Transfers::leaveReceiver() {
    if (AM_DragDrop::Receiver* left = getReceiver())
        left->dragLeave(dragSession);
    receiver.reset();
    dragCore.resetDescription();
}
