// The state of a drag, and its description.
#include "AM_View/transfer/AM_DragDrop.h"

#include <utility>

namespace AM_DragDrop {

// Not through {fmt}: the message may hold names of the user's, with braces of their own.
std::string DropDescription::text() const {
    const std::string mark = placeholder.empty() ? "%1" : "{" + placeholder + "}";
    std::string shown = message;
    for (std::size_t at = shown.find(mark); at != shown.npos;
         at = placeholder.empty() ? shown.npos : shown.find(mark, at + insertText.size()))
        shown.replace(at, mark.size(), insertText);
    return shown;
}

void SessionCore::offer(AM_Clipboard::Initiator& initiator) {
    reset();
    content.setInitiator(initiator);
    state = State::pending;
}

void SessionCore::reset() {
    content.clear();
    state = State::idle;
    keptAnswer = {};
    droppedInside_ = false;
    resetDescription();
}

void SessionCore::setDescription(DropDescription description) {
    descriptionChanged_ |= description.message != shown_.message ||
                           (!shown_.message.empty() && description.insertText != shown_.insertText);
    shown_ = std::move(description);
}

void SessionCore::resetDescription() {
    descriptionChanged_ |= !shown_.message.empty();
    shown_ = {};
}

bool SessionCore::takeDescriptionChange() {
    return std::exchange(descriptionChanged_, false);
}

void Receiver::dragOver(Session& session) {
    session.core().requestedDescription = {};
}

DropDescription Receiver::getDropDescription(Session& session) {
    return session.core().requestedDescription;
}

void Receiver::dragLeave(Session&) {}

}  // namespace AM_DragDrop
