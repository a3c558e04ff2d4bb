// The editor's end of the text messages between it and the engine.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/engine/AM_InterCom.h"

namespace {

bool fitsComField(std::string_view text, const char* field) {
    // The limit is inclusive: 32 characters pass, 33 are traced and refused.
    constexpr size_t longest = 32;
    if (text.size() > longest)
        AM_STD::trace(
            "this %s string will explode in your face (32 chars max). will return instead.. it's "
            "for your own good. trust me.",
            field);
    return text.size() <= longest;
}

}  // namespace

void AM_View_Interface::sendCom(std::string_view addressees, std::string_view subject,
                                std::string_view body) {
    // The subject is tested first, so an overlong one ends the call before the addressees are
    // looked at. The body has no limit here.
    if (!fitsComField(subject, "subject") || !fitsComField(addressees, "addressee"))
        return;
    if (const ParamInfo* const mailbox = findParameterByName("iCom", "iMSG"))
        setStringParameter(*mailbox, AM_InterComMessage::format(addressees, subject, body));
    else
        AM_STD::trace("CAN'T FIND iCom:iMSG");
}

void AM_View_Interface::receiveComs() {
    if (!isLive())
        return;
    for (const std::string& text : takeMessages())
        deliverCom(text);
}

void AM_View_Interface::deliverCom(std::string_view text) {
    const AM_InterComMessage message = AM_InterComMessage::parse(text);
    // Has to come after the message: locals are destroyed in reverse order, so both pointers are
    // cleared, on every way out, while the strings they point into still exist.
    struct Delivery {
        AM_View_Interface& owner;
        ~Delivery() { owner.comSubject_ = owner.comBody_ = nullptr; }
    } const delivery{*this};
    comSubject_ = message.command.c_str();
    comBody_ = message.value.c_str();

    const uint32_t typeMask = message.getTypeMask();
    // The manager's bit takes the message for the manager alone: other type bits in the same mask
    // are then not served. With a mask of 0 only the names below count.
    if ((typeMask & AM_TYPE_ViewMan) != 0) {
        viewMan_->receiveCom(message.command, message.value);
    } else if (typeMask != 0) {
        viewMan_->sendMessage(typeMask, AM_Message_InterComCommand{comSubject_, comBody_});
    }
    // Names are served in addition to the types; one without a control is skipped.
    for (const std::string& name : message.getNames()) {
        if (AM_ViewControl* const control = viewMan_->tree().findControl(name))
            control->receiveCom(message.command, message.value);
    }
}
