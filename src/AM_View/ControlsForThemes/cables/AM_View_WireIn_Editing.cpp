// Pulling, dropping and recolouring the cable of a destination plug, and its menus.
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/ControlsForThemes/cables/AM_View_WireIn.h"
#include "AM_View/ControlsForThemes/cables/AM_WireEdit.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"

namespace {

// A quarter of a second; a longer press on the plug leaves the colour alone.
constexpr int64_t longestWireClick = 250'000'000;  // nanoseconds
constexpr std::size_t mostPlainSources = 21;       // in a menu without groups

}  // namespace

// ---- The mouse ----

bool AM_View_WireIn::mouseDown(vec2 point, unsigned modifiers) {
    if (!getParamInfo())
        return false;
    if (modifiers & AM_Modifier::secondary) {
        showMenu(point, modifiers);
        return false;
    }
    pressTime_ = viewMan().clock().getTime();
    // Shift counts only on a plug that has a source; without one, any press pulls a new cable.
    drag_ = !source_                         ? Drag::looseEnd
            : modifiers & AM_Modifier::shift ? Drag::clone
                                             : Drag::pluggedEnd;
    // The source plug runs this gesture. cloneSource_ stays set so that the drag, the release and
    // a cancel can be passed on to it.
    if (drag_ == Drag::clone) {
        cloneSource_ = source_;
        return cloneSource_->mouseDown(point, modifiers);
    }
    if (drag_ == Drag::looseEnd)
        setColourIndex(takeNextColourIndex());
    // Sets pointer_ before the cable is drawn, which would otherwise reach for the place of the
    // last drag.
    mouseDrag(point);
    return true;
}

void AM_View_WireIn::mouseDrag(vec2 point) {
    pointer_ = point;
    if (cloneSource_)
        cloneSource_->mouseDrag(point);
    updateWire();
}

// A clone released over this plug matches no branch, so cancelTracking() calls it off at the
// source. A plugged end let go over its own plug after 250 ms or more just returns there.
void AM_View_WireIn::mouseUp(vec2 point) {
    AM_ViewControl* target = viewMan().tree().findControlAt(point);
    const bool isOnItself = getBounds().contains(point);
    if (cloneSource_ && !isOnItself)
        cloneSource_->mouseUp(point);
    else if (drag_ == Drag::looseEnd)
        dropLooseEnd(target);
    else if (drag_ == Drag::pluggedEnd && !isOnItself)
        dropPluggedEnd(target);
    else if (drag_ == Drag::pluggedEnd &&
             viewMan().clock().getTime() - pressTime_ < longestWireClick)
        takeAnotherColour();
    // Comes last, since the branches above still need drag_ and cloneSource_.
    cancelTracking();
}

void AM_View_WireIn::cancelTracking() {
    // Emptied before the call, so a cancel that comes back here does not reach the source twice.
    if (AM_View_WireOut* source = std::exchange(cloneSource_, {}))
        source->cancelTracking();
    drag_ = Drag::none;
    updateWire();
}

// On a source plug it connects, on another destination plug with a source it chains. Anywhere
// else, null included, nothing is edited and the loose cable goes away with the drag.
void AM_View_WireIn::dropLooseEnd(AM_ViewControl* target) {
    auto* plug = dynamic_cast<AM_View_WireIn*>(target);
    if (dynamic_cast<AM_View_WireOut*>(target))
        AM_WireEdit(*this).connect(*this, target->getName());
    else if (plug && plug != this && plug->getSource())
        AM_WireEdit(*this).chain(*this, *plug);
}

// Moves to a destination plug whose source differs, an unplugged one included. Empty space, a
// source plug or a plug with the same source unplugs the cable.
void AM_View_WireIn::dropPluggedEnd(AM_ViewControl* target) {
    AM_WireEdit edit(*this);
    auto* plug = dynamic_cast<AM_View_WireIn*>(target);
    if (plug && source_ && plug->getSource() != getSource())
        edit.move(*this, *plug);
    else
        edit.unplug(*this);
}

// A chain has the colour of its head.
void AM_View_WireIn::takeAnotherColour() {
    if (!source_ || getProxy())
        return;
    const int next = takeNextColourIndex();
    // If the colour dealt is the present one, the next deal is taken, so that a click shows a
    // change.
    AM_WireEdit(*this).recolour(*this, next != getColourIndex() ? next : takeNextColourIndex());
}

void AM_View_WireIn::mouseDoubleClick(vec2, unsigned) {
    if (source_)
        AM_WireEdit(*this).unplug(*this);
}

// ---- The menu ----

void AM_View_WireIn::showMenu(vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    buildSourceMenu(menu);
    addStyleItems(menu, weightPreference, static_cast<int>(getStyle().weight));
    addStyleItems(menu, transparencyPreference, static_cast<int>(getStyle().transparency));
    menu.addSeparator();
    buildMidiLearnActions(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
}

// Uses the grouped list if there is one, else up to 21 plain names. With more names and no list,
// the menu gets no sources.
void AM_View_WireIn::buildSourceMenu(AM_Menu::Menu& menu) {
    lastSourceMenuPlug_ = this;
    const auto add = [&](std::string_view name, float value) {
        const auto choose = [this, value] {
            if (value != getValue())
                AM_WireEdit(*this).connect(*this, value);
        };
        // The action holds this plug's pointer and may be chosen after the plug is gone, hence
        // whileAlive(). Choosing the checked source edits nothing.
        menu.addAction(name, AM_Menu::verbatim, whileAlive(*this, choose))
            .setChecked(value == getValue());
    };
    if (const ValueNameList* list = getValueNameList(wirePort)) {
        // An entry named "default" stands for the parameter's default, not for its own value.
        for (const auto& [value, name] : list->items) {
            if (name == AM_Menu::separatorText)
                menu.addSeparator();
            else
                add(name,
                    name == "default" ? getParamInfo()->defaultValue : static_cast<float>(value));
        }
    } else if (sourceNames_.size() <= mostPlainSources) {
        // Counts along with the names: from a minimum of 0, the third name gets 2.
        float value = getMinValue();
        for (const ValueName& name : sourceNames_)
            add(name.text, value++);
    }
}

void AM_View_WireIn::addStyleItems(AM_Menu::Menu& menu, const PreferenceDescriptor& preference,
                                   int current) {
    menu.addSeparator();
    for (const ValueName& name : preference.choices) {
        // Holds the preference and the name by reference, so both must outlive the menu.
        const auto choose = [&manager = viewMan(), &preference, &name] {
            manager.preferences().setPreference(preference.section, preference.key, name.text,
                                                preference.id, preference.type);
            // Sent after the preference is stored, because each destination plug reads it again on
            // this message.
            manager.sendMessage(AM_TYPE_ViewControl, AM_Message_WireStyleChanged{});
        };
        // Compares the place in the list with the style's number, so the choices must keep the
        // order of the style's enumerators.
        menu.addAction(name.text, whileAlive(*this, choose))
            .setChecked(&name - preference.choices.data() == current);
    }
}

// ---- The GUI editor ----

std::vector<std::string> AM_View_WireIn::listSourcesWithoutPlug() const {
    std::vector<std::string> sources;
    float value = getMinValue();
    for (const ValueName& name : sourceNames_) {
        // Zero is the unplugged value and needs no plug. The count stands in the first condition,
        // so it moves on for every name.
        if (value++ != 0.0f && !viewMan().tree().findControl(nameOfSourcePlug(name.text)))
            sources.emplace_back(name.text);
    }
    return sources;
}

void AM_View_WireIn::cloneSourcePlugs() {
    for (const std::string& source : listSourcesWithoutPlug()) {
        // Without a source there is no plug to copy. The name given to the copy is the one that
        // findSource() looks for.
        if (AM_ViewControl* plug = source_ ? source_->clone() : nullptr) {
            plug->setName(nameOfSourcePlug(source));
            plug->setLabelText(source);
        }
    }
}

void AM_View_WireIn::buildEditMenu() {
    AM_View_WirePlug::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    if (source_)
        addMenuAction(*this, "Create WireSource clones", [this] { cloneSourcePlugs(); });
}
