// A control that notes what the view interface shows and tells it.
#pragma once

#include "AM_STD/AM_Text.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "support/EditionPlayer.h"
#include "support/editor/EditorRig.h"

#include <string>
#include <utility>
#include <vector>

using Notes = std::vector<std::string>;

// Keeps its notes in the order in which things arrive, so a test can compare the whole sequence.
class Probe : public AM_ViewControl {
public:
    Probe(AM_ViewMan& viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
        // All bits are set, so the port accepts numbers as well as texts.
        static constexpr AM_PortDescriptor ports[] = {{"Value", ~AM_PortKinds{0}}};
        setupPortsAndResources({.ports = ports});
    }

    // Numbers are noted with one decimal, so 42 becomes "42.0"; texts are noted as they are.
    void setParameterValue(int port, const AM_PortValue& value) override {
        AM_ViewControl::setParameterValue(port, value);
        notes_.push_back(value.isNumber() ? AM_STD::toText("%.1f", value.number())
                                          : std::string(value.text()));
    }
    void receiveCom(std::string_view subject, std::string_view body) override {
        notes_.push_back(AM_STD::toText("%s: %s", subject, body));
    }
    // The broadcast's text is fetched from the interface, which holds it during delivery. Each
    // message then goes on to the base class, noted or not.
    void receiveMessage(AM_Object* sender, AM_Message message) override {
        if (message.is<AM_Message_InterComCommand>())
            notes_.push_back(AM_STD::toText("to all: %s", viewInterface().getCurrentComBody()));
        if (const auto* source = message.as<AM_Message_SourceInUse>(); source && hearsSources)
            notes_.push_back(AM_STD::toText("%s %d", source->modulator, source->isInUse));
        AM_ViewControl::receiveMessage(sender, message);
    }

    // Hands over the notes and leaves an empty list, so the next call returns what came since.
    Notes take() { return std::exchange(notes_, {}); }

    // Off unless a test asks for it, so that reports about sources don't turn up among other
    // notes.
    bool hearsSources = false;

private:
    Notes notes_;
};

// Connecting may itself cause notes. They are thrown away here, so the caller starts with an empty
// list.
inline Probe& addProbe(EditorRig& rig, int index = -1) {
    Probe& probe = rig.viewMan().tree().getRootControl()->addPart<Probe>({0, 0, 10, 10});
    probe.connectParameterPort(0, rig.viewInterface().getParamInfo(index));
    probe.take();
    return probe;
}

inline AM_ParamIndex indexOf(EditorRig& rig, const std::string& parameter) {
    return rig.parameter(parameter).ParamID;
}
