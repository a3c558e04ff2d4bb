/*
 * Translates between the plugs' chains and colours and the two texts that the boss's parameters
 * hold. The constructor gives each plug a key of three characters, made from names, by which the
 * texts refer to it. Writing starts from the registered plugs, reading looks the keys up again.
 * Both sides depend on getting the same keys, so a changed hash or order of plugs can make stored
 * entries miss their plugs.
 */
#include "AM_View/ControlsForThemes/cables/AM_WireRegistry.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/ControlsForThemes/cables/AM_View_WireIn.h"
#include "AM_View/core/AM_View_Interface.h"

namespace {

constexpr std::size_t mostWireColours = 128;
constexpr std::size_t longestWireSequence = 10000;

uint32_t hashWireNames(const AM_View_WireIn& plug) {
    const ParamInfo* parameter = plug.getParamInfo();
    // Such plugs all start from hash 0, the key "000".
    if (!parameter)
        return 0;
    const ModuleInfo* module = plug.viewInterface().getModuleInfo(parameter->moduleID);
    uint32_t hash = 0;
    for (const char letter : std::string(parameter->longName) + (module ? module->longName : ""))
        hash = hash * 37 + static_cast<uint32_t>(static_cast<signed char>(letter));
    return hash;
}

std::string makeWireKey(uint32_t hash) {
    constexpr std::string_view digits =
        "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    constexpr std::size_t base = digits.size();
    // The lowest digit comes first: 3687 is 29, 59 and 0 in base 62, which makes "tX0".
    return {digits[hash % base], digits[hash / base % base], digits[hash / (base * base) % base]};
}

}  // namespace

AM_WireRegistry::AM_WireRegistry(AM_View_WireIn& boss) : boss_(boss) {
    for (AM_View_WireIn* plug : AM_View_WireIn::collectPlugs(boss)) {
        uint32_t hash = hashWireNames(*plug);
        // When a key is taken, the later plug moves on to the next free one: after "000" comes
        // "100". So keys can depend on the order in which the plugs are collected.
        while (findRegisteredWire(makeWireKey(hash)))
            ++hash;
        entries_.push_back({makeWireKey(hash), plug});
    }
}

AM_View_WireIn* AM_WireRegistry::findRegisteredWire(std::string_view key) const {
    const auto found = std::ranges::find(entries_, key, &Entry::key);
    return found != entries_.end() ? found->plug : nullptr;
}

AM_BoundedStringMap AM_WireRegistry::readColourMap() const {
    AM_BoundedStringMap colours(mostWireColours);
    colours.fromString(boss_.getParameterValuePointer(AM_View_WireIn::colourPort).text());
    return colours;
}

// ---- Writing ----

std::string AM_WireRegistry::cutToWholeEntries(std::string text, int port) const {
    // The port's maximum limits the text, less one character. Raising it to at least 1 keeps the
    // unsigned room from wrapping below 0.
    const auto room = static_cast<std::size_t>(std::max(boss_.getMaxValue(port), 1.0f)) - 1;
    if (text.size() > room) {
        // With room for 10, "abc>def:ghi>jkl:" becomes "abc>def:". If no colon fits, the text
        // becomes empty, since half an entry couldn't be read back.
        const std::size_t end = room > 0 ? text.rfind(':', room - 1) : std::string::npos;
        text.resize(end != std::string::npos ? end + 1 : 0);
    }
    return text;
}

std::string AM_WireRegistry::makeSequenceText() const {
    std::string text;
    for (const Entry& entry : entries_) {
        // A plug without a proxy matches no entry and adds nothing.
        const auto proxy = std::ranges::find(entries_, entry.plug->getProxy(), &Entry::plug);
        if (proxy != entries_.end())
            text += entry.key + ">" + proxy->key + ":";
    }
    return cutToWholeEntries(std::move(text), AM_View_WireIn::sequencePort);
}

// The colours of plugs that only another skin has are kept.
std::string AM_WireRegistry::makeColourText() const {
    AM_BoundedStringMap colours = readColourMap();
    for (const auto& [key, plug] : entries_) {
        // Value 0 means unplugged, and such a plug gives up its stored colour.
        if (plug->getValue() != 0.0f)
            colours.set(key, std::to_string(plug->getColourIndex()));
        else
            colours.remove(key);
    }
    return cutToWholeEntries(colours.toString(), AM_View_WireIn::colourPort);
}

// ---- Reading ----

void AM_WireRegistry::readChains() const {
    // Cleared first, so chains that the text doesn't name are gone, even when it is too long to be
    // read.
    for (const Entry& entry : entries_)
        entry.plug->setProxy(nullptr);
    std::string_view rest = boss_.getParameterValuePointer(AM_View_WireIn::sequencePort).text();
    if (rest.size() > longestWireSequence) {
        AM_STD::trace("AM_View_WireIn::reSequenceWires exceeds max length of 10kB");
        return;
    }
    // An entry counts only with its closing colon; whatever follows the last one is ignored.
    for (std::size_t end = rest.find(':'); end != rest.npos; end = rest.find(':')) {
        const std::string_view link = rest.substr(0, end);
        rest.remove_prefix(end + 1);
        const std::size_t arrow = link.find('>');
        if (arrow == link.npos)
            continue;
        AM_View_WireIn* plug = findRegisteredWire(link.substr(0, arrow));
        AM_View_WireIn* proxy = findRegisteredWire(link.substr(arrow + 1));
        // A stored chain holds only while both plugs have the same source; the parameters may have
        // changed since it was written.
        if (plug && proxy && plug->getSource() && plug->getSource() == proxy->getSource())
            plug->setProxy(proxy);
    }
}

void AM_WireRegistry::reSequenceWires() const {
    // Without that parameter the present chains stay.
    if (boss_.getParamInfo(AM_View_WireIn::sequencePort))
        readChains();
    const AM_BoundedStringMap colours = readColourMap();
    for (const auto& [key, plug] : entries_) {
        // A plug without a stored colour keeps the one it has.
        if (const std::string* text = colours.find(key)) {
            int32_t index = 0;
            AM_STD::SScanf(*text, "%d", &index);
            plug->setColourIndex(index);
        }
        // All chains are set by now, so no cable is updated with a half-read chain.
        plug->updateWire();
    }
}
