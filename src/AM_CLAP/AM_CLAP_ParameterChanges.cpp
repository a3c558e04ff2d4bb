#include "AM_CLAP/AM_CLAP_ParameterChanges.h"

#include "AM_CLAP/AM_CLAP_Host.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"

namespace {

bool pushValue(const Clap::OutputEvents& events, uint32_t time, uint32_t index, double value,
               uint32_t flags) {
    Clap::ParameterEvent event{};
    event.header = {sizeof event, time, Clap::coreEventSpace, Clap::ParameterValue, flags};
    event.parameterId = index;
    event.noteId = event.port = event.channel = event.key = -1;
    event.value = value;
    return events.tryPush(&events, &event.header);
}

bool pushGesture(const Clap::OutputEvents& events, uint32_t time, uint32_t index,
                 Clap::EventType type) {
    const Clap::GestureEvent event{{sizeof event, time, Clap::coreEventSpace, type, 0}, index};
    return events.tryPush(&events, &event.header);
}

}  // namespace

bool AM_CLAP_ParameterChanges::isWaiting() const {
    for (size_t word = 0; word < held_.getNumWords(); ++word) {
        if ((byEngine_.peek(word) | byUser_.peek(word) | touched_.peek(word)) != 0 ||
            held_.peek(word) != told_.peek(word))
            return true;
    }
    return false;
}

void AM_CLAP_ParameterChanges::prepare() {
    for (AM_ChangeMap* map : {&byEngine_, &byUser_, &held_, &touched_, &told_})
        *map = AM_ChangeMap(static_cast<size_t>(engine_.parameters().getNumPublishedParameters()));
    sendsGestures_ = !engine_.host().traits().misreadsClapGestures;
}

bool AM_CLAP_ParameterChanges::isPublished(AM_HostIndex index) const {
    return index.isWithin(engine_.parameters().getNumPublishedParameters());
}

void AM_CLAP_ParameterChanges::mark(AM_ChangeMap& map, AM_HostIndex index) {
    if (isPublished(index))
        map.mark(index.number());
}

void AM_CLAP_ParameterChanges::beginGesture(AM_HostIndex index) {
    mark(held_, index);
    mark(touched_, index);
}

void AM_CLAP_ParameterChanges::endGesture(AM_HostIndex index) {
    if (isPublished(index))
        held_.unmark(index.number());
}

bool AM_CLAP_ParameterChanges::isHeld(AM_HostIndex index) const {
    return held_.isMarked(index.number()) || told_.isMarked(index.number());
}

void AM_CLAP_ParameterChanges::send(const Clap::OutputEvents& events, uint32_t time) {
    for (size_t word = 0; word < held_.getNumWords(); ++word) {
        const Due due{touched_.take(word), held_.peek(word), byUser_.take(word),
                      byEngine_.take(word)};
        uint64_t left = due.touched | (due.held ^ told_.peek(word)) | due.byUser | due.byEngine;
        for (; left != 0; left &= left - 1) {
            const auto index = static_cast<uint32_t>(AM_ChangeMap::firstOf(word, left));
            if (sendParameter(events, time, index, due))
                continue;
            // The host's list is full: the rest is for the next time.
            byEngine_.putBack(word, due.byEngine & left);
            byUser_.putBack(word, due.byUser & left);
            touched_.putBack(word, due.touched & left);
            return;
        }
    }
}

// A gesture's begin, the value, the gesture's end, as far as they are due.
bool AM_CLAP_ParameterChanges::sendParameter(const Clap::OutputEvents& events, uint32_t time,
                                             uint32_t index, const Due& due) {
    const uint64_t bit = AM_ChangeMap::bitOf(index);
    if (!told_.isMarked(index) && ((due.held | due.touched) & bit) != 0) {
        if (sendsGestures_ && !pushGesture(events, time, index, Clap::GestureBegin))
            return false;
        told_.mark(index);
    }
    if (((due.byUser | due.byEngine) & bit) != 0) {
        const uint32_t flags = (due.byUser & bit) != 0 ? 0 : Clap::eventDontRecord;
        const float value = engine_.parameters().getParameterValue(
            engine_.parameters().getInternalIndex(AM_HostIndex(index)));
        if (!pushValue(events, time, index, value, flags))
            return false;
    }
    if (told_.isMarked(index) && (due.held & bit) == 0) {
        if (sendsGestures_ && !pushGesture(events, time, index, Clap::GestureEnd))
            return false;
        told_.unmark(index);
    }
    return true;
}
