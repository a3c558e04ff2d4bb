/*
 * Carries out changes of cables on the plugs that are collected when the edit begins. Connecting,
 * unplugging, chaining and moving all end in connect() with a value, which writes the parameter
 * and then does the same for the plug's followers, down the chain. The texts for chains and
 * colours are made once, in the destructor, from the state that all calls together have left.
 */
#include "AM_View/ControlsForThemes/cables/AM_WireEdit.h"

#include "AM_View/ControlsForThemes/cables/AM_View_WireIn.h"
#include "AM_View/ControlsForThemes/cables/AM_WireRegistry.h"
#include "AM_View/core/AM_View_Interface.h"

AM_WireEdit::AM_WireEdit(AM_ViewControl& actor) : plugs_(AM_View_WireIn::collectPlugs(actor)) {}

AM_WireEdit::~AM_WireEdit() {
    // Without a boss no texts are stored, but the cables are still updated.
    const auto boss = std::ranges::find_if(plugs_, &AM_View_WireIn::isBoss);
    if (boss != plugs_.end()) {
        const AM_WireRegistry registry(**boss);
        for (const auto& [port, text] :
             {std::pair(AM_View_WireIn::colourPort, registry.makeColourText()),
              std::pair(AM_View_WireIn::sequencePort, registry.makeSequenceText())}) {
            // An unchanged text is not written and so adds nothing to the undo step.
            if (text != (*boss)->getParameterValuePointer(port).text())
                write(**boss, port, AM_PortValue::text(text));
        }
    }
    for (AM_View_WireIn* plug : plugs_)
        plug->updateWire();
}

// Undo restores the records of a step from the first to the last, so each parameter is noted once.
void AM_WireEdit::write(AM_View_WireIn& plug, int port, const AM_PortValue& value) {
    const ParamInfo* parameter = plug.getParamInfo(port);
    if (!parameter)
        return;
    // If a parameter goes from 3 to 0 and on to 5, only the 3 is noted. A second record with 0
    // would be restored last and win.
    if (std::ranges::count(notedParameters_, parameter) == 0) {
        notedParameters_.push_back(parameter);
        // This has to precede the write, while the parameter still has its old value.
        plug.pushParameterUndo(port);
    }
    plug.viewInterface().view_setParameter(parameter->ParamID, value);
}

std::vector<AM_View_WireIn*> AM_WireEdit::findFollowers(const AM_View_WireIn& plug) const {
    std::vector<AM_View_WireIn*> followers = plugs_;
    // Only direct followers; the callers reach the deeper ones by recursion.
    std::erase_if(followers,
                  [&](const AM_View_WireIn* other) { return other->getProxy() != &plug; });
    return followers;
}

void AM_WireEdit::connect(AM_View_WireIn& plug, float value) {
    const std::vector<AM_View_WireIn*> followers = findFollowers(plug);
    plug.setProxy(nullptr);
    write(plug, AM_View_WireIn::wirePort, value);
    // If B follows A and C follows B, connecting A reconnects B, which reconnects C. A follower
    // that can't have the new source is unplugged along with its own followers, and value 0
    // unplugs the whole chain.
    for (AM_View_WireIn* follower : followers) {
        if (plug.getSource() && connect(*follower, plug.getSource()->getName()))
            follower->setProxy(&plug);
        else
            unplug(*follower);
    }
}

bool AM_WireEdit::connect(AM_View_WireIn& plug, std::string_view sourcePlug) {
    const std::optional<float> value = plug.findValueOfSource(sourcePlug);
    if (value)
        connect(plug, *value);
    return value.has_value();
}

void AM_WireEdit::chain(AM_View_WireIn& plug, AM_View_WireIn& proxy) {
    if (!connect(plug, proxy.getSource()->getName()))
        return;
    // Only now, because connect() clears the proxy.
    plug.setProxy(&proxy);
    recolour(plug, proxy.getColourIndex());
}

void AM_WireEdit::move(AM_View_WireIn& from, AM_View_WireIn& to) {
    if (connect(to, from.getSource()->getName())) {
        to.setProxy(from.getProxy());
        // The followers must change over before unplug(), which would otherwise unplug them too.
        // That is what happens when the second plug can't take the source.
        for (AM_View_WireIn* follower : findFollowers(from))
            follower->setProxy(&to);
        recolour(to, from.getColourIndex());
    }
    unplug(from);
}

void AM_WireEdit::recolour(AM_View_WireIn& plug, int colourIndex) {
    plug.setColourIndex(colourIndex);
    if (AM_View_WireOut* source = plug.getSource())
        source->setColourIndex(colourIndex);
    for (AM_View_WireIn* follower : findFollowers(plug))
        recolour(*follower, colourIndex);
}
