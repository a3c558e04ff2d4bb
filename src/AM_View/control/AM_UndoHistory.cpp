#include "AM_View/core/AM_UndoHistory.h"

#include <algorithm>
#include <utility>

namespace {

// In the order in which they were added.
template <typename Visit>
void forEachUndoRecord(AM_UndoObject& record, const Visit& visit) {
    visit(record);
    for (AM_UndoObject& child : record.children<AM_UndoObject>())
        forEachUndoRecord(child, visit);
}

bool isNoted(AM_UndoObject& step, const void* subject) {
    bool isFound = false;
    forEachUndoRecord(step, [&](const AM_UndoObject& record) {
        isFound |= subject && record.getSubject() == subject;
    });
    return isFound;
}

}  // namespace

void AM_UndoHistory::add(std::unique_ptr<AM_UndoObject> record) {
    if (pending_ && isNoted(*pending_, record->getSubject()))
        return;
    forEachUndoRecord(*record, [](AM_UndoObject& each) { each.prepare(); });
    if (pending_)
        pending_->adopt(std::move(record));
    else
        pending_ = std::move(record);
}

void AM_UndoHistory::commit() {
    isKeyGroupOpen_ = isWheelGroupOpen_ = false;
    std::unique_ptr<AM_UndoObject> step = std::move(pending_);
    if (!step)
        return;
    bool hasChanged = false;
    forEachUndoRecord(*step, [&](AM_UndoObject& record) { hasChanged |= record.captureAfter(); });
    if (!hasChanged)
        return;

    steps_.resize(numDone_);
    steps_.push_back(std::move(step));
    if (steps_.size() > maximumSteps)
        steps_.pop_front();
    numDone_ = steps_.size();
}

// Both keep the step alive: what it sets off may change the history.
void AM_UndoHistory::undo() {
    if (numDone_ == 0)
        return;
    const std::shared_ptr<AM_UndoObject> step = steps_[--numDone_];
    forEachUndoRecord(*step, [](AM_UndoObject& record) {
        record.undo();
        record.setActive(false);
    });
}

void AM_UndoHistory::redo() {
    if (numDone_ == steps_.size())
        return;
    const std::shared_ptr<AM_UndoObject> step = steps_[numDone_++];
    forEachUndoRecord(*step, [](AM_UndoObject& record) {
        record.redo();
        record.setActive(true);
    });
}

void AM_UndoHistory::clear() {
    std::exchange(*this, {});
}

void AM_UndoHistory::forgetSkin() {
    if (isGroupOpen())
        commit();
    pending_.reset();
    const auto isOfSkin = [](const std::shared_ptr<AM_UndoObject>& step) {
        bool belongsToSkin = false;
        forEachUndoRecord(*step,
                          [&](AM_UndoObject& record) { belongsToSkin |= !record.outlivesSkin(); });
        return belongsToSkin;
    };
    const auto firstUndone = steps_.begin() + static_cast<std::ptrdiff_t>(numDone_);
    numDone_ -= static_cast<std::size_t>(std::count_if(steps_.begin(), firstUndone, isOfSkin));
    std::erase_if(steps_, isOfSkin);
}

AM_UndoObject* AM_UndoHistory::getUndoStep() const {
    return numDone_ > 0 ? steps_[numDone_ - 1].get() : nullptr;
}

AM_UndoObject* AM_UndoHistory::getRedoStep() const {
    return numDone_ < steps_.size() ? steps_[numDone_].get() : nullptr;
}
