// The list of listeners to a gate.
#include "ObjectLibrary/MidiModules/keys/GatePublisher.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>

namespace {

bool isSubscriber(const IGateSubscriber* subscriber) {
    if (!subscriber)
        AM_STD::trace("GatePublisher::subscribeForGateStateChanges: why are you passing NULLs?");
    return subscriber != nullptr;
}

}  // namespace

void GatePublisher::subscribeForGateStateChanges(IGateSubscriber* subscriber) {
    if (isSubscriber(subscriber) &&
        std::find(subscribers_.begin(), subscribers_.end(), subscriber) == subscribers_.end())
        subscribers_.push_back(subscriber);
}

void GatePublisher::unsubscribeFromGateStateChanges(IGateSubscriber* subscriber) {
    if (isSubscriber(subscriber))
        std::erase(subscribers_, subscriber);
}

void GatePublisher::publishGateState(bool gate) {
    for (IGateSubscriber* subscriber : subscribers_)
        subscriber->gateStateChanged(gate);
}
