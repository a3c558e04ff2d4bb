#include "AM_View/Controls/instrument/AM_View_KeyboardBase.h"

#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPointer.h"

namespace {

constexpr AM_PortKinds keyboardValue = PortKind::integer | PortKind::continuous;
constexpr AM_PortDescriptor keyboardPorts[] = {
    {"KeyMeter", keyboardValue | PortKind::meter},
    {"VelMeter", keyboardValue | PortKind::meter},
    {"InternalKey", keyboardValue},
    {"InternalVel", keyboardValue},
    {"KeyPressed", PortKind::bytes},
    {"QuantizeBits", keyboardValue},
    {"ParameterMode", keyboardValue},
};
constexpr std::string_view keyboardColours[] = {"Background", "Border", "Value", "Quantize"};
constexpr std::string_view keyboardGraphics[] = {"KeyboardBackground",
                                                 "KeyboardValue",
                                                 "KeyboardHandle",
                                                 "key_wp",
                                                 "key_cp",
                                                 "key_csp",
                                                 "key_dp",
                                                 "key_dsp",
                                                 "key_ep",
                                                 "key_fp",
                                                 "key_fsp",
                                                 "key_gp",
                                                 "key_gsp",
                                                 "key_ap",
                                                 "key_asp",
                                                 "key_hp"};

constexpr float softestPlayedVelocity = 0.5f;

}  // namespace

AM_View_KeyboardBase::AM_View_KeyboardBase(AM_ViewMan& viewMan, const AM_Rect& bounds,
                                           const AM_ControlType& type, Scales scales)
    : AM_ViewControl(viewMan, bounds, type) {
    AM_ControlSlots slots{.ports = keyboardPorts,
                          .colours = keyboardColours,
                          .graphics = keyboardGraphics,
                          .flags = ControlFlag::timer};
    if (scales == Scales::none) {
        slots.ports = slots.ports.first(quantizePort);
        slots.colours = slots.colours.first(quantizeColour);
    }
    setupPortsAndResources(slots);
}

// The controls around it may be half gone, so none of them must hear of the release now. Those of
// a closing editor hear nothing any more.
AM_View_KeyboardBase::~AM_View_KeyboardBase() {
    if (hasPlayed_ && ownVelocity_ > softestPlayedVelocity && !isParameterMode())
        releaseAfterEnd(*this, velocityPort, 0.0f);
}

AM_Graphic* AM_View_KeyboardBase::getKeyGraphic(int note, const AM_KeyLayout& layout) const {
    return getGraphic(note == layout.topNote() ? topKeyGraphic
                                               : keyGraphics + note % AM_KeyLayout::numSemitones);
}

// ---- The engine's keys ----

void AM_View_KeyboardBase::setParameterValue(int port, const AM_PortValue& value) {
    if (port == keyMeterPort) {
        meterNote_ = AM_PixelRect::truncate(value.number());
    } else if (port == velocityMeterPort) {
        meterVelocity_ = value.number();
        storeNoteVelocity(meterNote_, meterVelocity_);
    } else if (port == keyPort) {
        ownNote_ = AM_PixelRect::truncate(value.number());
    } else if (port == velocityPort) {
        ownVelocity_ = value.number();
        storeNoteVelocity(ownNote_, ownVelocity_);
    }
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_KeyboardBase::timer() {
    if (isVisible())
        followEngine();
}

void AM_View_KeyboardBase::followEngine() {
    const AM_PortValue key = getParameterValuePointer(keyMeterPort);
    const bool isNewKey = key && AM_PixelRect::truncate(key.number()) != meterNote_;
    if (isNewKey)
        setParameterValue(keyMeterPort, key);
    const AM_PortValue velocity = getParameterValuePointer(velocityMeterPort);
    if (velocity && (isNewKey || velocity.number() != meterVelocity_))
        setParameterValue(velocityMeterPort, velocity);

    const auto keys = getParameterValuePointer(pressedPort).as<decltype(sounding_)>();
    if (keys && std::exchange(sounding_, *keys) != *keys)
        invalidate();
}

bool AM_View_KeyboardBase::isSounding(int note) const {
    return (sounding_[static_cast<std::size_t>(note / 8)] >> note % 8 & 1) != 0;
}

float AM_View_KeyboardBase::getNoteVelocity(int note) const {
    return noteVelocities_[static_cast<std::size_t>(note)];
}

void AM_View_KeyboardBase::storeNoteVelocity(int note, float velocity) {
    if (note >= 0 && note < numNotes)
        noteVelocities_[static_cast<std::size_t>(note)] = velocity / topVelocity;
}

// ---- Playing ----

bool AM_View_KeyboardBase::isParameterMode() const {
    return getPortValuePointer(parameterModePort).number() > 0.0f;
}

void AM_View_KeyboardBase::sendNote(int note, float velocity) {
    // A parameter that keeps its value tells nobody of the press.
    if (isParameterMode() && velocity > 0.0f && velocity == ownVelocity_)
        velocity += velocity < topVelocity ? 1.0f : -1.0f;
    hasPlayed_ = true;
    sendParameterValue(keyPort, static_cast<float>(note));
    sendParameterValue(velocityPort, velocity);
}

void AM_View_KeyboardBase::releaseOwnNote() {
    if (ownVelocity_ > softestPlayedVelocity)
        sendNote(ownNote_, 0.0f);
}

void AM_View_KeyboardBase::mouseDoubleClick(vec2 point, unsigned modifiers) {
    viewMan().focus().setActiveControl(this, true);
    if (trackMouseDown(point, modifiers))
        viewMan().pointer().setTracking(true);
}

// ---- The GUI editor ----

void AM_View_KeyboardBase::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    addMenuAction(
        *this, "vertical", [] {}, AM_Menu::Flag::checkable);
}
