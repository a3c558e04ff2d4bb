// Tells any number of listeners whether some gate is open, such as a key being held.
#pragma once

#include <vector>

class IGateSubscriber {
public:
    virtual ~IGateSubscriber() = default;
    virtual void gateStateChanged(bool gate) = 0;  // on the audio thread
};

// Subscribe while the module graph is built. Subscribers outlive the publisher or unsubscribe.
class IGatePublisher {
public:
    virtual ~IGatePublisher() = default;
    virtual void subscribeForGateStateChanges(IGateSubscriber* subscriber) = 0;
    virtual void unsubscribeFromGateStateChanges(IGateSubscriber* subscriber) = 0;
};

// An LFO whose cycle a key may start afresh.
class IRestartableCycle {
public:
    virtual ~IRestartableCycle() = default;
    virtual void restart() = 0;  // on the audio thread
};

class GatePublisher : public IGatePublisher {
public:
    void subscribeForGateStateChanges(IGateSubscriber* subscriber) override;
    void unsubscribeFromGateStateChanges(IGateSubscriber* subscriber) override;

    // Tells every subscriber, in the order of subscription, whether or not the state is new.
    void publishGateState(bool gate);

private:
    std::vector<IGateSubscriber*> subscribers_;
};
