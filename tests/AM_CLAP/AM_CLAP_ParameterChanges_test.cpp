// How the host hears of parameters that the user or the engine has changed.
#include "AM_CLAP/AM_CLAP_ParameterChanges.h"

#include "AudioModulesFrame/engine/AM_EngineHost.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace AM_CLAP_ParameterChanges_test {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr AM_HostIndex cutoff(20);
constexpr AM_HostIndex volume(26);

// A host's list of events with room for a few.
class EventList {
public:
    explicit EventList(size_t room = 1000) : room_(room) {}

    const Clap::OutputEvents record{this, push};
    std::vector<std::string> texts;

private:
    static bool push(const Clap::OutputEvents* events, const Clap::EventHeader* event) {
        auto& list = *static_cast<EventList*>(events->context);
        if (list.texts.size() == list.room_)
            return false;
        if (event->type == Clap::ParameterValue) {
            const auto& change = *reinterpret_cast<const Clap::ParameterEvent*>(event);
            list.texts.push_back(
                std::to_string(change.parameterId) + "=" + std::to_string(int(change.value)) +
                ((event->flags & Clap::eventDontRecord) != 0 ? " unrecorded" : ""));
        } else {
            const auto& gesture = *reinterpret_cast<const Clap::GestureEvent*>(event);
            list.texts.push_back((event->type == Clap::GestureBegin ? "begin " : "end ") +
                                 std::to_string(gesture.parameterId));
        }
        return true;
    }

    const size_t room_;
};

class ParameterChanges : public testing::Test {
protected:
    ParameterChanges() {
        engine.host().setHostName("Vantor Test");
        engine.engage();
        changes.prepare();
        engine.parameters().setParameterValue(engine.parameters().getInternalIndex(volume), 5);
    }

    std::vector<std::string> send(size_t room = 1000) {
        EventList list(room);
        changes.send(list.record, 0);
        return list.texts;
    }
    void setByUser(AM_HostIndex index, float value) {
        engine.parameters().setParameterValue(engine.parameters().getInternalIndex(index), value);
        changes.changedByUser(index);
    }

    Vantor1_AudioMan engine{pluginCode("Xk_1")};
    AM_CLAP_ParameterChanges changes{engine};
};

TEST_F(ParameterChanges, AreSentOnceWithTheNewestValue) {
    setByUser(cutoff, 20);
    setByUser(cutoff, 30);
    changes.changedByEngine(volume);
    changes.changedByEngine(AM_HostIndex());
    EXPECT_TRUE(changes.isWaiting());
    EXPECT_THAT(send(), ElementsAre("20=30", "26=5 unrecorded"));
    EXPECT_FALSE(changes.isWaiting());
    EXPECT_THAT(send(), IsEmpty());
}

TEST_F(ParameterChanges, LieBetweenBeginAndEndOfAGesture) {
    changes.beginGesture(cutoff);
    setByUser(cutoff, 20);
    EXPECT_THAT(send(), ElementsAre("begin 20", "20=20"));
    EXPECT_TRUE(changes.isHeld(cutoff));
    setByUser(cutoff, 30);
    changes.endGesture(cutoff);
    EXPECT_TRUE(changes.isHeld(cutoff)) << "until the host knows";
    EXPECT_THAT(send(), ElementsAre("20=30", "end 20"));
    EXPECT_FALSE(changes.isHeld(cutoff));

    // A click is over before the host has asked.
    changes.beginGesture(cutoff);
    setByUser(cutoff, 40);
    changes.endGesture(cutoff);
    EXPECT_THAT(send(), ElementsAre("begin 20", "20=40", "end 20"));
}

TEST_F(ParameterChanges, ReachAHostThatMisreadsGesturesWithoutThem) {
    engine.host().setHostName("qtractorClapPlugin");
    changes.prepare();
    changes.beginGesture(cutoff);
    setByUser(cutoff, 20);
    EXPECT_THAT(send(), ElementsAre("20=20"));
    EXPECT_TRUE(changes.isHeld(cutoff));
    setByUser(cutoff, 30);
    changes.endGesture(cutoff);
    EXPECT_THAT(send(), ElementsAre("20=30"));
    EXPECT_FALSE(changes.isHeld(cutoff));
    EXPECT_FALSE(changes.isWaiting());
}

TEST_F(ParameterChanges, EndWithoutAValue) {
    changes.beginGesture(AM_HostIndex(3));
    changes.beginGesture(AM_HostIndex(100));
    send();
    changes.endGesture(AM_HostIndex(100));
    changes.endGesture(AM_HostIndex(3));
    EXPECT_THAT(send(), ElementsAre("end 3", "end 100"));
}

TEST_F(ParameterChanges, WaitWhileTheHostsListIsFull) {
    changes.beginGesture(cutoff);
    setByUser(cutoff, 20);
    changes.endGesture(cutoff);
    changes.changedByEngine(volume);
    EXPECT_THAT(send(1), ElementsAre("begin 20"));
    setByUser(cutoff, 30);
    EXPECT_THAT(send(1), ElementsAre("20=30"));
    EXPECT_THAT(send(), ElementsAre("20=30", "end 20", "26=5 unrecorded"));
    EXPECT_FALSE(changes.isWaiting());
}

}  // namespace AM_CLAP_ParameterChanges_test
