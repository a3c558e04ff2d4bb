/*
 * Makes edits of controls undoable by comparing snapshots. A ControlSettings is taken of each
 * control before and after an edit; SettingsUndo drops the controls that are unchanged and later
 * writes back just the differences. editSettings() wraps an edit in such snapshots of the whole
 * skin, while pushSettingsUndo() has to be called before the change, as its snapshot is taken at
 * once. Restoring runs in passes over all controls: names, then the tree, then everything else.
 * Controls made during an edit get a CreationUndo, which is a deletion run backwards. Controls are
 * held through AM_ControlRef and tested before use, since they may be deleted in the meantime.
 */
#include "AM_View/core/AM_SkinEdits.h"

#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_MessageBox.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_ScriptOutput.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AudioModulesFrame/formats/AM_ScriptLine.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

#include <map>
#include <set>
#include <sstream>

namespace {

using OwnRecords = std::map<std::pair<std::string, int>, std::vector<std::string>>;

// Just one of the three members is filled, depending on the kind of the row. The others keep their
// defaults, so comparing all of them is still right.
struct PropertyValue {
    std::string text;
    bool isOn = false;  // a switch may have no word for "off"
    AM_ControlRef<> control;

    bool operator==(const PropertyValue&) const = default;
};

// Names a port by its owner and number instead of its address, so that the owner can be tested
// before the port is looked up again. An empty owner means that the slot listens to nothing.
struct ListenedPort {
    AM_ControlRef<> owner;
    int number = 0;

    bool operator==(const ListenedPort&) const = default;
};

// Calls visit(key, row); rows of one name and id are views of one member, and the first stands for
// all. Only links to controls are apart: each takes another type.
template <typename Visit>
void forEachProperty(AM_ViewControl& control, Visit visit) {
    std::set<std::string> seen;
    for (const AM_View_Property& row : control.getPropertyDescriptions()) {
        // A row "size" with id 2 gets the key "size/2". A second link to a control of that name
        // and id becomes "size/2/", and a third adds another slash. The keys match between two
        // snapshots as long as the rows come in the same order.
        std::string key = std::string(row.name) + '/' + std::to_string(row.use.id);
        while (row.kind == AM_View_Property::Kind::control && seen.contains(key))
            key += '/';
        if (seen.insert(key).second)
            visit(key, row);
    }
}

std::string writeRecords(AM_ViewControl& control) {
    std::ostringstream records;
    // Both parts are needed: what the control writes about itself and its property records. The
    // text serves for comparison as well as for reading single records back.
    control.outputControl(records);
    control.outputProperties(records);
    return std::move(records).str();
}

// All that the GUI editor changes about a control, but for a deletion.
struct ControlSettings {
    explicit ControlSettings(AM_ViewControl& control);
    bool operator==(const ControlSettings&) const = default;

    std::string name;
    std::string caption;  // a binding rewrites it
    uint32_t layerMask;
    int numLayers;
    bool isLocked;
    AM_Rect bounds;
    std::vector<AM_ControlRef<>> children;
    std::vector<const AM_GuiObject*> colours;
    std::vector<const AM_GuiObject*> graphics;
    std::vector<const ParamInfo*> parameters;
    std::vector<const AM_ValueToString::Converter*> converters;
    std::vector<ListenedPort> listeners;
    std::map<std::string, PropertyValue> properties;
    std::string script;  // with what only the control itself can write
};

ControlSettings::ControlSettings(AM_ViewControl& control)
    : name(control.getName()),
      caption(control.getLabelText().value_or("")),
      layerMask(control.getLayerMask()),
      numLayers(control.getNumLayers()),
      isLocked(control.hasState(ControlState::locked)),
      bounds(control.getBounds()) {
    // Kept in sibling order, so a mere change of order already makes two snapshots differ.
    for (AM_ViewControl& child : control.subControls())
        children.emplace_back(&child);
    for (int slot = 0; slot < control.getNumColours(); ++slot)
        colours.push_back(control.getColour(slot));
    for (int slot = 0; slot < control.getNumGraphics(); ++slot)
        graphics.push_back(control.getGraphic(slot));
    for (const AM_Port& port : control.getPorts()) {
        // Only a bound port shows, and stores, its converter.
        const bool isOwnText =
            !port.parameter || !port.converter || port.converter->key() == "generic";
        // The list follows the order of getPorts(), and restoreSettings() uses the index as the
        // port number, so the two must agree.
        parameters.push_back(port.parameter);
        converters.push_back(isOwnText ? nullptr : port.converter);
    }
    for (int slot = 0; slot < control.getNumListeners(); ++slot) {
        // Empty slots are stored too; otherwise the index would no longer be the slot number.
        const AM_Port* port = control.getListenedPort(slot);
        listeners.push_back(port ? ListenedPort{port->owner, port->number} : ListenedPort{});
    }
    forEachProperty(control, [&](const std::string& key, const AM_View_Property& row) {
        if (row.kind == AM_View_Property::Kind::control)
            properties[key].control = static_cast<AM_ViewControl*>(row.getControl());
        else if (row.kind == AM_View_Property::Kind::yesNo)
            properties[key].isOn = row.getNumber() != 0.0;
        else
            properties[key].text = row.toText();
    });
    script = writeRecords(control);
}

// What neither slots nor properties hold, such as the font and the names of layers.
OwnRecords readOwnRecords(AM_ViewControl& control, std::string_view script) {
    const AM_Properties rows = control.getPropertyDescriptions();
    OwnRecords records;
    AM_ScriptLine line;
    // The loop has no step of its own: tokenize() moves position on to the next line.
    for (int32_t position = 0; position < std::ssize(script);) {
        line.reset();
        line.tokenize(position, script);
        if (line.word(0) != std::string_view("PROPERTY"))
            continue;
        const std::string_view name = line.getAttribute(ScriptAttribute::propertyName);
        // Called for its effect: it leaves the id in integers(), where the next line picks it up.
        line.getAttribute(ScriptAttribute::propertyId);
        const int id = line.integers()[0];
        // Slots are restored through their own lists. A "graphics" record whose id lies beyond the
        // control's slots is in no such list, so it is kept here.
        const bool isSlot = name == "colours" || name == "prototype" ||
                            (name == "graphics" && id < control.getNumGraphics());
        if (!isSlot && !rows.find(name))
            records[{std::string(name), id}].emplace_back(
                line.getAttribute(ScriptAttribute::propertyValue));
    }
    return records;
}

// Calls restore(index, value) for the elements in which the two lists differ.
template <typename Value, typename Restore>
void forEachDifference(const std::vector<Value>& wanted, const std::vector<Value>& present,
                       Restore restore) {
    // When one list is longer, its extra elements are left alone, since they have no counterpart
    // to compare with.
    for (std::size_t index = 0; index < std::min(wanted.size(), present.size()); ++index) {
        if (wanted[index] != present[index])
            restore(static_cast<int>(index), wanted[index]);
    }
}

// Brings back those that have moved elsewhere, and the order of all.
void restoreChildren(AM_ViewControl& parent, const ControlSettings& wanted) {
    // Only the control that should have the child acts. If X went from P to Q, undo finds X in the
    // wanted list of P and fetches it from Q; the wanted list of Q lacks X, and nothing needs to
    // be removed there. Taking each child out and adding it in the recorded order also rebuilds
    // the order of the siblings.
    for (AM_ViewControl* child : wanted.children) {
        // The last test keeps the tree free of loops: a child that now contains the parent can't
        // be put below it.
        if (!child || !child->getParent() || parent.isInside(*child))  // deleted, or moved since
            continue;
        if (child->getParent() == &parent) {
            child->unlink();
            parent.add(child);
        } else {
            // The mask is read before the child leaves its old parent and set again after the
            // insertion, so the move doesn't change the layers it appears on.
            const uint32_t layers = child->getLayerMask();
            parent.addSubControl(child->detach(), layers, false).setLayerMask(layers);
        }
    }
}

void restoreProperties(AM_ViewControl& control, const ControlSettings& wanted,
                       const ControlSettings& present) {
    forEachProperty(control, [&](const std::string& key, const AM_View_Property& row) {
        // The rows are those the control has now. A row that the wanted snapshot doesn't know is
        // left as it is; one that is missing from the present snapshot is written, as there is
        // nothing to show that it already fits.
        const auto value = wanted.properties.find(key);
        const auto other = present.properties.find(key);
        if (value == wanted.properties.end() ||
            (other != present.properties.end() && other->second == value->second))
            return;
        if (row.kind == AM_View_Property::Kind::control)
            row.setControl(value->second.control);
        else if (row.kind == AM_View_Property::Kind::yesNo)
            row.setNumber(value->second.isOn);
        else
            row.fromText(value->second.text);
        // Told after each value, since writing through the row alone doesn't inform the control.
        control.propertyChanged(row.name);
    });
}

void restoreOwnRecords(AM_ViewControl& control, const ControlSettings& wanted) {
    // Written afresh instead of taken from the snapshot, because the steps before this one have
    // already changed the control.
    const std::string present = writeRecords(control);
    if (wanted.script == present)
        return;
    OwnRecords records = readOwnRecords(control, wanted.script);
    OwnRecords others = readOwnRecords(control, present);
    for (const auto& [key, values] : others) {
        // One value replaces another; a list, such as a button's actions, begins anew.
        const std::vector<std::string>& kept = records[key];
        // With one wanted value and two present ones, the record is emptied here and the one value
        // written below. With one on each side the new value simply replaces the old. Layers are
        // not emptied this way; surplus ones have been removed in restoreSettings().
        if (kept != values && (kept.size() != 1 || values.size() != 1) && key.first != "layer")
            control.setProperty(key.first, key.second, key.first == "font" ? emptySlotName : "");
    }
    for (const auto& [key, values] : records) {
        // Equal lists were not emptied above either, so they can be skipped. Writing them again
        // could double the entries of a list.
        if (values == others[key])
            continue;
        for (const std::string& value : values)
            control.setProperty(key.first, key.second, value);
    }
}

// Differences are taken between the two snapshots, not from the control itself, so what has
// changed since by other means stays unless a step here touches it.
void restoreSettings(AM_ViewControl& control, const ControlSettings& wanted,
                     const ControlSettings& present) {
    if (wanted.layerMask != present.layerMask)
        control.setLayerMask(wanted.layerMask);
    // Only surplus layers are handled at this point, before the records with the names of layers
    // are written.
    if (wanted.numLayers < present.numLayers)
        control.removeLayersFrom(wanted.numLayers);
    if (wanted.isLocked != present.isLocked)
        control.setStateBits(ControlState::locked, wanted.isLocked);
    // As records, which reach neither the selection nor clones.
    forEachDifference(wanted.colours, present.colours, [&](int slot, const AM_GuiObject* colour) {
        control.setProperty("colours", slot, colour ? colour->getName() : "");
    });
    forEachDifference(wanted.graphics, present.graphics,
                      [&](int slot, const AM_GuiObject* graphic) {
                          control.setProperty("graphics", slot, graphic ? graphic->getName() : "");
                      });
    forEachDifference(wanted.parameters, present.parameters, [&](int port, const ParamInfo* bound) {
        control.connectParameterPort(port, bound);
        // Has to follow the connection, which rewrites the caption.
        control.setLabelText(wanted.caption);
    });
    forEachDifference(wanted.converters, present.converters, [&](int port, const auto* converter) {
        // Comes after the parameters, so that a converter set while connecting a port can't
        // replace the recorded one. Null stands for the converters that the snapshot left out.
        control.getPort(port)->converter = converter;
    });
    forEachDifference(wanted.listeners, present.listeners, [&](int slot, const ListenedPort& port) {
        // The port is looked up again through its owner; if that has been deleted, the slot is
        // cleared.
        control.setListener(slot, port.owner ? port.owner->getPort(port.number) : nullptr);
    });
    restoreProperties(control, wanted, present);
    restoreOwnRecords(control, wanted);
    // The bounds come last, so a size that a property or record has changed on the way gives way
    // to the recorded one.
    if (wanted.bounds != present.bounds)
        restoreBounds(control, wanted.bounds);
    control.invalidate();
}

// Holds the settings of a set of controls before and after one edit. Both directions use the same
// restore(), with the two snapshots swapped.
class SettingsUndo : public AM_UndoObject {
public:
    SettingsUndo(AM_ViewMan& viewMan, const std::vector<AM_ViewControl*>& controls)
        : AM_UndoObject("Change Control"), viewMan_(viewMan) {
        for (AM_ViewControl* control : controls)
            changes_.emplace_back(*control);
    }

    bool captureAfter() override {
        // Controls that were deleted or are unchanged are dropped for good, so a snapshot of the
        // whole skin shrinks to those the edit has touched. False means that nothing is left to
        // undo.
        std::erase_if(changes_, [](Change& change) {
            if (change.control)
                change.after.emplace(*change.control);
            // The order of the test matters: for a deleted control no snapshot may have been
            // taken, and after must not be read.
            return !change.control || *change.after == change.before;
        });
        return !changes_.empty();
    }
    void undo() override { restore(true); }
    void redo() override { restore(false); }

private:
    struct Change {
        explicit Change(AM_ViewControl& changed) : control(&changed), before(changed) {}

        AM_ControlRef<> control;
        ControlSettings before;
        std::optional<ControlSettings> after;
    };

    // Names first, since records name other controls, and then the tree.
    void restore(bool isUndo) {
        // While this option is on, a change would spread to clones and overwrite what their own
        // records restore. It is off for all three passes and gets its old value back at the end.
        bool& follows = viewMan_.editing().getEditorOptions().geometryBroadcast;
        const bool followed = std::exchange(follows, false);  // each clone has its own record
        // Hands each surviving control its wanted and its present snapshot. Each pass covers all
        // controls before the next begins, so a later pass can rely on the names and parents of
        // every control in the record.
        const auto forEachChange = [&](auto apply) {
            for (const Change& change : changes_) {
                if (change.control && change.after)
                    apply(*change.control, isUndo ? change.before : *change.after,
                          isUndo ? *change.after : change.before);
            }
        };
        using Settings = const ControlSettings&;
        forEachChange([](AM_ViewControl& control, Settings wanted, Settings present) {
            if (wanted.name != present.name)
                control.setName(wanted.name);
        });
        forEachChange([&](AM_ViewControl& control, Settings wanted, Settings present) {
            if (wanted.children != present.children)
                restoreChildren(control, wanted);
        });
        forEachChange(restoreSettings);
        // Links between selected controls may no longer fit once children have moved, so the
        // selection is chained anew.
        viewMan_.selection().rechain();
        follows = followed;
    }

    AM_ViewMan& viewMan_;
    std::vector<Change> changes_;
};

// A deletion, the other way round.
class CreationUndo : public AM_UndoObject {
public:
    // The deletion record is made while the control exists, right after its creation. getName()
    // can be used here because the base class is set up before the member.
    explicit CreationUndo(AM_ViewControl& control)
        : AM_UndoObject("create control"), deletion_(getName(), control) {}

    bool captureAfter() override { return true; }
    // Undoing a creation deletes the control, and redoing it takes that deletion back.
    void undo() override { deletion_.redo(); }
    void redo() override { deletion_.undo(); }

private:
    AM_ViewControl_DeleteUndo deletion_;
};

// The control and its subtree, but for what code has built.
void listSkin(AM_ViewControl& control, std::vector<AM_ViewControl*>& list) {
    // Parents come before their children in the list. A child that isn't shown is left out with
    // all that lies below it, but the control passed in is listed without that test.
    list.push_back(&control);
    for (AM_ViewControl& child : control.subControls()) {
        if (child.isShown())
            listSkin(child, list);
    }
}

std::vector<AM_ViewControl*> listSkin(const AM_ViewMan& viewMan) {
    std::vector<AM_ViewControl*> list;
    // Without a root view the list stays empty, and the callers simply have nothing to compare.
    if (AM_RootView* root = viewMan.tree().getRootView())
        listSkin(*root, list);
    return list;
}

// The edit has made them without an undo record.
void pushNewControls(const AM_ViewMan& viewMan, const std::vector<AM_ViewControl*>& before) {
    const std::set<const AM_ViewControl*> known(before.begin(), before.end());
    for (AM_ViewControl* control : listSkin(viewMan)) {
        // A new control is recorded only if its parent existed before. A new group with two
        // buttons thus gives one record, for the group, which brings its contents along.
        if (!known.contains(control) && known.contains(control->getParentControl()))
            pushCreationUndo(*control);
    }
}

}  // namespace

void pushSettingsUndo(AM_ViewControl& control) {
    AM_ViewMan& viewMan = control.viewMan();
    std::vector<AM_ViewControl*> controls{&control};
    AM_ViewControl* first = viewMan.selection().getFocusedControl();
    // A selected control stands for the whole selection, since the coming change may reach all of
    // it; otherwise it is recorded alone.
    if (control.isSelected() && first)
        controls = first->getSelectionFromHere();
    viewMan.history().addUndoObject(std::make_unique<SettingsUndo>(viewMan, controls));
}

// Runs the edit and leaves exactly one finished step in the history, whether or not the edit
// records something itself. Menu entries that bind parameters use this path.
void editSettings(AM_ViewControl& control, const std::function<void()>& edit) {
    AM_ViewMan& viewMan = control.viewMan();
    AM_ViewUndo& history = viewMan.history();
    // The edit may delete the control, so it is watched through a reference that can be tested
    // afterwards.
    const AM_ControlRef<> edited(&control);
    // A group left open by an earlier gesture is closed first; otherwise this edit would be undone
    // together with it.
    if (history.getUndoHistory().isGroupOpen())
        history.commitUndoStep();
    // Together with the last step, this shows after the edit whether it has added an undo record
    // of its own. Both values have to be read before the edit runs.
    const bool joinsStep = history.getUndoHistory().hasPendingStep();
    const AM_UndoObject* const lastStep = history.getUndoHistory().getUndoStep();
    // The whole skin is listed, because an edit of one control may also change others, such as
    // clones.
    const std::vector<AM_ViewControl*> controls = listSkin(viewMan);
    auto undo = std::make_unique<SettingsUndo>(viewMan, controls);
    edit();
    // If the edit has recorded itself or has deleted the control, the snapshot is discarded;
    // adding it would undo the same change twice.
    if (edited && history.getUndoHistory().getUndoStep() == lastStep &&
        history.getUndoHistory().hasPendingStep() == joinsStep) {
        // The record for changed settings goes in before those for new controls, and all of them
        // end up in the step that is committed below.
        history.addUndoObject(std::move(undo));
        pushNewControls(viewMan, controls);
    }
    history.commitUndoStep();
    if (!edited)
        return;
    edited->invalidate();
    edited->addInspectorRiders();
}

// Must be called once the control is in the tree with its contents, because the record is made
// from its present state.
void pushCreationUndo(AM_ViewControl& control) {
    control.viewMan().history().addUndoObject(std::make_unique<CreationUndo>(control));
}

bool checkNewName(AM_ViewMan& viewMan, std::string_view name, bool isTaken, std::size_t shortest) {
    // With a minimum of 3, "ab" is refused and "abc" passes if it is free. Whether a name is taken
    // is for the caller to find out.
    if (name.size() >= shortest && !isTaken)
        return true;
    AM_Locale& locale = viewMan.prompts().getLocale();
    // A name that is both taken and too short is reported as taken. The message tells the user
    // that the old name stays, so the caller must not apply the new one when this returns false.
    const std::string reason =
        isTaken ? locale.getString("'{name}' is taken.", {{"name", std::string(name)}})
                : locale.getString("A name needs {count} letters.",
                                   {{"count", std::to_string(shortest)}});
    AM_Dialog::messageBox(&locale, AM_Dialog::key("The name stays as it was"), reason);
    return false;
}
