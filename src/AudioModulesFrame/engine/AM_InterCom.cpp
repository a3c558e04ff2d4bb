// The ring of messages to the editor, and the delivery of those that come from it.
#include "AudioModulesFrame/engine/AM_InterCom.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"

#include <algorithm>
#include <atomic>

namespace {

// These are indices into the table below, so both must keep the same order: 0 for text from the
// editor, 1 for text to it, 2 for the meter.
enum Parameter : uint32_t { fromEditor, toEditor, numWaiting };

constexpr uint32_t textFlags = ParamFlag::byteData | ParamFlag::hidden | ParamFlag::notifiesModule;
constexpr ParamInfo parameters[] = {
    {"iMSG", "intercom MSG", ComplexType::text, AM_InterComObject::slotSize - 1, 1, textFlags},
    {"iMSGt", "MSG transmit", ComplexType::text, AM_InterComObject::slotSize - 1, 1, textFlags},
    {"MSGqd", "messages queued", ParamKind::meter, 0, AM_InterComObject::ringSize, 0},
};

// Returns 0 for a name that isn't a type, which the callers take as the name of a single module.
uint32_t findTypeFlag(std::string_view name) {
    const auto type =
        std::find_if(interComTypes.begin(), interComTypes.end(),
                     [&](const AM_InterComType& candidate) { return name == candidate.name; });
    return type == interComTypes.end() ? 0 : type->typeFlag;
}

}  // namespace

AM_InterComObject::AM_InterComObject(AM_AudioMan* owner) : AM_AudioObject(owner, "iCom") {
    addTypeFlags(AM_TYPE_AudioProxy | AM_TYPE_AudioMetaProcess);
    setParameterTable<parameters, numWaiting>();
    setNumChannels(0);
}

std::mutex& AM_InterComObject::getLock() {
    // One mutex for the objects of all instances, not one for each.
    static std::mutex lock;
    return lock;
}

void* AM_InterComObject::getParameterPointer(uint32_t index) {
    // Only the meter is a plain number in memory. The two texts go through setParameterComplex and
    // getParameterData.
    return index == numWaiting ? &numWaiting_ : nullptr;
}

// ---- to the editor -----------------------------------------------------------------------------

void AM_InterComObject::queueMessage(std::string_view addressees, std::string_view command,
                                     std::string_view value) {
    // Formatted before the lock is taken, to hold the lock briefly.
    const std::string text = AM_InterComMessage::format(addressees, command, value);
    const std::lock_guard guard(getLock());
    // At most ringSize - 1 messages wait. When one more comes, the oldest is dropped, so the
    // editor gets the latest ones.
    if (messages_.size() == ringSize - 1) {
        AM_STD::trace("Too many messages queued");
        messages_.pop_front();
    }
    // Cut by one character less than a slot, which leaves room for the terminating zero.
    messages_.push_back(text.substr(0, slotSize - 1));
    showNumWaiting();
}

std::vector<std::string> AM_InterComObject::takeMessages() {
    const std::lock_guard guard(getLock());
    // The strings are moved, not copied; clear then removes the emptied ones, and the meter is set
    // while the lock still holds.
    std::vector<std::string> taken(std::make_move_iterator(messages_.begin()),
                                   std::make_move_iterator(messages_.end()));
    messages_.clear();
    showNumWaiting();
    return taken;
}

std::span<const std::byte> AM_InterComObject::getParameterData(uint32_t index) {
    if (index != toEditor || messages_.empty())
        return {};
    // Each call takes one message out of the queue. It moves to a member because the returned span
    // points into it, and so the span holds until the next message is taken.
    takenMessage_ = std::move(messages_.front());
    messages_.pop_front();
    showNumWaiting();
    // The extra byte is the terminating zero, which the receiver gets as part of the data.
    return std::as_bytes(std::span(takenMessage_.c_str(), takenMessage_.size() + 1));
}

// Meters are read on the audio thread.
void AM_InterComObject::showNumWaiting() {
    // The variable is a plain float because its address is handed out as a parameter pointer,
    // hence the atomic access from outside. Relaxed order is enough, as no other data depends on
    // the number.
    std::atomic_ref(numWaiting_)
        .store(static_cast<float>(messages_.size()), std::memory_order_relaxed);
}

// ---- from the editor ---------------------------------------------------------------------------

void AM_InterComObject::setParameterComplex(uint32_t index, const void* data, uint32_t size) {
    if (index != fromEditor || !data)
        return;
    // The data may lack a terminating zero, so the length is limited first and then cut at a zero
    // if there is one: 100 bytes with a zero at position 12 give 12 characters.
    const std::string_view text(static_cast<const char*>(data), std::min<uint32_t>(size, slotSize));
    deliver(AM_InterComMessage::parse(text.substr(0, text.find('\0'))));
}

// All types are served by one broadcast, before the modules that are named.
void AM_InterComObject::deliver(const AM_InterComMessage& message) {
    // The mask is 0 when no addressee is a type, and then nothing is broadcast. The pointers in
    // the message refer to strings that live as long as `message`.
    if (const uint32_t typeMask = message.getTypeMask()) {
        sendMessage(typeMask,
                    AM_Message_InterComCommand{message.command.c_str(), message.value.c_str()});
    }
    for (const std::string& name : message.getNames())
        deliverTo(name, message);
}

void AM_InterComObject::deliverTo(const std::string& addressee, const AM_InterComMessage& message) {
    AM_AudioMan& manager = *getOwner();
    // Modules are searched first, so "Preferences" reaches the shared preferences only if no
    // module has that name.
    if (AM_AudioObject* const module = manager.modules().findModule(addressee.c_str())) {
        module->receiveCom(message.command.c_str(), message.value.c_str());
    } else if (addressee == "Preferences") {
        AM_InstanceRecord* const record = manager.getInstanceRecord();
        if (record && record->preferences)
            record->preferences->receiveCom(message.command, message.value, this,
                                            manager.parameters());
    } else {
        AM_STD::trace("AM_InterComObject::setParameterComplex addressee not found for name: \"%s\"",
                      addressee);
    }
}

// ---- the text ----------------------------------------------------------------------------------

uint32_t AM_InterComMessage::getTypeMask() const {
    uint32_t typeMask = 0;
    for (const std::string& addressee : addressees)
        typeMask |= findTypeFlag(addressee);
    return typeMask;
}

std::vector<std::string> AM_InterComMessage::getNames() const {
    std::vector<std::string> names = addressees;
    // Removes each name with a flag other than 0. Together with getTypeMask this sends every
    // addressee one way, by broadcast or by name.
    std::erase_if(names, findTypeFlag);
    return names;
}

// Nothing is escaped. The value comes last because parse takes all that follows its marker as it
// stands, so a value with markers in it survives the way there and back.
std::string AM_InterComMessage::format(std::string_view addressees, std::string_view command,
                                       std::string_view value) {
    std::string text;
    text.append("\\@").append(addressees);
    text.append("\\#").append(command);
    text.append("\\+").append(value);
    return text;
}

// Reads the text once, with `field` pointing to the string that gets the next character.
// "\@A,B\#CMD\+x,y" gives the addressees A and B, the command CMD and the value "x,y". Text before
// the first marker goes to the value, until a value marker replaces it.
AM_InterComMessage AM_InterComMessage::parse(std::string_view text) {
    AM_InterComMessage message;
    std::string ignored;
    std::string* field = &message.value;
    bool readsAddressees = false;
    const auto beginAddressee = [&] {
        const bool hasRoom = message.addressees.size() < AM_InterComObject::maximumAddressees;
        // Adding an addressee may move the earlier ones in memory, so `field` is set anew each
        // time. Addressees beyond the maximum are read into `ignored` and dropped.
        field = hasRoom ? &message.addressees.emplace_back() : &ignored;
    };
    for (size_t i = 0; i < text.size(); ++i) {
        // A backslash before some other character, or at the very end, is no marker and is kept as
        // ordinary text.
        const char marker = text[i] == '\\' && i + 1 < text.size() ? text[i + 1] : '\0';
        if (marker == '@') {
            beginAddressee();
            readsAddressees = true;
        } else if (marker == '#') {
            // A second command marker starts afresh, so the last command counts.
            message.command.clear();
            field = &message.command;
            readsAddressees = false;
        } else if (marker == '+') {
            // The value may come from anywhere: markers within it are its own text.
            message.value = text.substr(i + 2);
            break;
        } else if (text[i] == ',' && readsAddressees) {
            // Commas separate addressees only; in a command they are ordinary characters.
            beginAddressee();
            continue;
        } else {
            // Names and commands stop growing at the maximum length and lose the rest, while the
            // value has no limit here.
            if (field == &message.value || field->size() < AM_InterComObject::maximumNameLength)
                field->push_back(text[i]);
            continue;
        }
        ++i;  // a marker has two characters
    }
    return message;
}
