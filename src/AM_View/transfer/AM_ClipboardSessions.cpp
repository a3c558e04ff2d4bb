// Commits copies, and refreshes the editor's content before a paste.
#include "AM_View/transfer/AM_ClipboardSessions.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/transfer/AM_ClipboardFormats.h"

AM::Copy::Session::~Session() {
    if (content_.isEmpty())
        return;
    try {
        exchange_.commit(std::move(content_));
    } catch (const std::exception& error) {
        AM_STD::trace(
            "ERROR[CopySession::writeToSystemClipboard]: adding items to Data Object "
            "failed. %s",
            error.what());
    }
}

namespace AM_Clipboard {

void Exchange::setSystemClipboard(AM_SystemClipboard* system) {
    system_ = system;
    seenChangeCount_.reset();
}

std::shared_ptr<AM::Copy::Session> Exchange::startCopySession() {
    return std::make_shared<AM::Copy::Session>(*this);
}

void Exchange::commit(Clipboard content) {
    content_ = std::move(content);
    if (!system_)
        return;
    if (!system_->write(addItemsToDataObject(content_, Transfer::copy)))
        AM_STD::trace(
            "ERROR[CopySession::writeToSystemClipboard]: set Data Object to Clipboard failed.");
    seenChangeCount_ = system_->changeCount();
}

std::shared_ptr<AM::Paste::Session> Exchange::startPasteSession() {
    const std::optional<std::uint64_t> count =
        system_ ? std::optional(system_->changeCount()) : std::nullopt;
    if (count != seenChangeCount_) {
        readItemsFromDataObject(system_->read(chooseReadableFormats), content_);
        // An owner that gave nothing may only have been busy.
        seenChangeCount_ = content_.isEmpty() ? std::nullopt : count;
    }
    return std::make_shared<AM::Paste::Session>(content_);
}

std::set<Type> Exchange::queryClipboard() {
    std::set<Type> types;
    if (system_) {
        for (const std::string& format : system_->formats())
            if (const std::optional<Type> type = typeOfFormat(format))
                types.insert(*type);
    } else {
        for (const Item& item : content_.items())
            for (const Representation& representation : item.representations())
                types.insert(representation.type);
    }
    return types;
}

}  // namespace AM_Clipboard
