// The parameters of a dial's snapshots: selected, copied, interpolated, and linked by the skin.
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/ControlsForThemes/pads/AM_View_SnapshotDial.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"

// ---- Snapshots ----

void AM_View_SnapshotDial::selectSnapshot(int snapshot) {
    // The new index is stored before the comparison, so choosing the present snapshot again sends
    // no messages and doesn't repaint.
    if (std::exchange(selected_, snapshot) == snapshot)
        return;
    for (const Link& link : links_) {
        // The offset is the distance from the link's first parameter to its counterpart in this
        // snapshot: a stride of 8 and snapshot 3 give 24. Links without a first parameter, and
        // negative offsets, are passed over.
        if (const int offset = link.stride() * snapshot; link.first >= 0 && offset >= 0)
            sendMessage(AM_TYPE_ViewControl, AM_Message_InstanceSwitched{link.first, offset});
    }
    invalidate();
}

// Null when the link has no parameter in that snapshot. Callers must test the result, since a link
// may be incomplete or reach past the parameters that exist.
const ParamInfo* AM_View_SnapshotDial::findParameter(const Link& link, int snapshot) const {
    const int index = link.first + snapshot * link.stride();
    const ParamInfo* parameter =
        link.first > 0 && index > 0 ? viewInterface().getParamInfo(index) : nullptr;
    // The comparison relies on the order of ParamKind: kinds declared after meter are treated as
    // absent, so they are neither copied, pasted nor interpolated.
    return parameter && parameter->kind <= ParamKind::meter ? parameter : nullptr;
}

float AM_View_SnapshotDial::read(const ParamInfo& parameter) const {
    return viewInterface().getParameterValue(parameter.ParamID);
}

// The values are kept in the links themselves, one for each. A link that has no parameter here
// loses an earlier copy, so a later paste can't mix values of two snapshots.
void AM_View_SnapshotDial::copySnapshot(int snapshot) {
    for (Link& link : links_) {
        const ParamInfo* parameter = findParameter(link, snapshot);
        link.copied = parameter ? std::optional(read(*parameter)) : std::nullopt;
    }
    hasCopy_ = true;
}

void AM_View_SnapshotDial::pasteSnapshot(int snapshot) {
    for (const Link& link : links_) {
        // Links without a copied value, such as one added after the copy, leave the target as it
        // is.
        if (const ParamInfo* parameter = link.copied ? findParameter(link, snapshot) : nullptr)
            writeParameterWithUndo(viewMan(), *parameter, *link.copied);
    }
}

void AM_View_SnapshotDial::interpolateSnapshots(int start, int end) {
    const int count = countSnapshots();
    // The way runs forward and wraps at the last snapshot. With 8 snapshots, start 6 and end 1
    // give (1 - 6 + 8) % 8 = 3, so 7 and 0 are filled with shares of 1/3 and 2/3. The count is the
    // divisor and mustn't be zero.
    const int span = (end - start + count) % count;
    // This only reports; for a span of 0 or 1 the loop over the steps below has nothing to do.
    if (span < 2)
        AM_STD::trace("two adjacent steps, nothing to interpolate");
    for (const Link& link : links_) {
        const ParamInfo* from = findParameter(link, start);
        const ParamInfo* to = findParameter(link, end);
        for (int step = 1; from && to && step < span; ++step) {
            const float share = static_cast<float>(step) / static_cast<float>(span);
            if (const ParamInfo* between = findParameter(link, (start + step) % count))
                writeParameterWithUndo(viewMan(), *between,
                                       std::lerp(read(*from), read(*to), share));
        }
    }
}

// ---- Scripts ----

void AM_View_SnapshotDial::setProperty(std::string_view name, int id, std::string_view value) {
    // A negative id turns into a huge index here and so fails the test against maximumLinks.
    const auto index = static_cast<std::size_t>(id);
    const std::size_t colon = value.find(':');
    if ((name == "s_parameter" || name == "s_offset") && index < maximumLinks &&
        (colon != value.npos || value.empty())) {
        // The value has the form "module:parameter", as writeLinkRecord() writes it. For an empty
        // value colon is npos, and npos + 1 wraps to 0, so both substr() calls stay within range.
        const ParamInfo* parameter =
            viewInterface().findParameterByName(value.substr(0, colon), value.substr(colon + 1));
        // The two records of a link come separately and perhaps out of order, so the list grows to
        // the highest index seen. A name that isn't found stores -1, which marks that half as
        // unset.
        links_.resize(std::max(links_.size(), index + 1));
        (name == "s_parameter" ? links_[index].first : links_[index].second) =
            parameter ? parameter->ParamID : -1;
    }
    // The base class gets every property, also those handled above.
    AM_ViewControl::setProperty(name, id, value);
}

void AM_View_SnapshotDial::outputOwnRecords(std::ostream& script) {
    // The id counts written links only. If the second of three links is unset, the third is
    // written with id 1, which closes the gap when the script is read. Both records of a link
    // share one id.
    for (int id = 0; const Link& link : links_) {
        if (link.first < 0)
            continue;
        writeLinkRecord(script, "s_parameter", id, link.first);
        if (link.second > 0)
            writeLinkRecord(script, "s_offset", id, link.second);
        ++id;
    }
}

void AM_View_SnapshotDial::writeLinkRecord(std::ostream& script, std::string_view name, int id,
                                           int index) const {
    // Both lookups are dereferenced at once, so the index has to be that of an existing parameter.
    const ParamInfo& parameter = *viewInterface().getParamInfo(index);
    const ModuleInfo& module = *viewInterface().getModuleInfo(parameter.moduleID);
    writeProperty(script, name, id, AM_STD::toText("%s:%s", module.shortName, parameter.shortName));
}

void AM_View_SnapshotDial::copySettingsTo(AM_ViewControl& clone) {
    // The clone must be a dial of this class, as the cast doesn't check it.
    static_cast<AM_View_SnapshotDial&>(clone).links_ = links_;
}

// ---- The GUI editor ----

void AM_View_SnapshotDial::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    addParameterMenu();
    // Unset links go before the submenus are built, because the loop below asks for the parameter
    // of each link and uses the answer without a test.
    std::erase_if(links_, [](const Link& link) { return link.first < 0; });
    if (links_.empty())
        return;
    const int removals = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Remove SnapShotParam");
    const int aliases = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Set AliasParam");
    for (const Link& link : links_) {
        // The action keeps the parameter's index instead of a reference to the link, since links_
        // may have changed by the time the entry is chosen.
        const auto remove = [this, first = link.first] {
            std::erase_if(links_, [first](const Link& each) { return each.first == first; });
        };
        const char* name = viewInterface().getParamInfo(link.first)->getDisplayName();
        addMenuAction(*this, name, remove, 0, removals);
        addAliasEntries(viewMan().menus().addSubMenu(aliases, name), link);
    }
}

void AM_View_SnapshotDial::addParameterMenu() {
    const AM_View_Interface& engine = viewInterface();
    const int modules = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Add SnapShotParam");
    int moduleId = -1;
    int menu = modules;
    for (int index = 0; index < engine.getNumParameters(); ++index) {
        const ParamInfo& parameter = *engine.getParamInfo(index);
        // Skipped before the module is looked at, so a module whose parameters are all hidden gets
        // no submenu.
        if (parameter.hasFlag(ParamFlag::hidden))
            continue;
        if (std::exchange(moduleId, parameter.moduleID) != moduleId)
            menu = viewMan().menus().addSubMenu(modules,
                                                engine.getModuleInfo(moduleId)->getDisplayName());
        addMenuAction(
            *this, parameter.getDisplayName(), [this, index] { addLink(index); }, 0, menu);
    }
}

// The first parameter identifies a link for removal and for setAlias(), so it may occur only once;
// a duplicate is ignored without a message.
void AM_View_SnapshotDial::addLink(int first) {
    if (links_.size() == maximumLinks)
        AM_STD::trace("ALERT! Trying to assign more than %d snapshot parameters", maximumLinks);
    else if (std::ranges::count(links_, first, &Link::first) == 0)
        links_.push_back({first});
}

void AM_View_SnapshotDial::addAliasEntries(int menu, const Link& link) {
    constexpr int farthestAlias = 64;
    // With link.first 100 and 120 parameters, the entries run from 100 to 119 instead of up to
    // 164.
    const int last = std::min(link.first + farthestAlias, viewInterface().getNumParameters() - 1);
    for (int index = link.first; index <= last; ++index)
        addMenuAction(
            *this, viewInterface().getParamInfo(index)->getDisplayName(),
            [this, first = link.first, index] { setAlias(first, index); },
            AM_Menu::checkMark(index == link.second), menu);
}

// The links of a dial usually share one or two strides.
void AM_View_SnapshotDial::setAlias(int first, int second) {
    // Collects the two largest different strides of the other links. Strides of 8, 8 and 4 give 8
    // and 4, as an equal one matches neither branch; -1 means that there is none.
    int largest = -1;
    int secondLargest = -1;
    for (Link& link : links_) {
        if (link.first == first)
            link.second = second;
        else if (link.second > 0 && link.stride() > largest)
            secondLargest = std::exchange(largest, link.stride());
        else if (link.second > 0 && link.stride() < largest)
            secondLargest = std::max(secondLargest, link.stride());
    }
    const int stride = second - first;
    AM_STD::trace("Largest common offsets: %d %d", largest, secondLargest);
    AM_STD::trace("Offset assigned now: %d", stride);
    // The alias is already stored at this point; the check merely warns. With 8 and 4 found, a new
    // stride of 5 is reported, while the first alias of a dial has nothing to be compared with.
    if (largest > 0 && stride != largest && stride != secondLargest)
        AM_STD::trace(
            "WARNING! Snapshot offset seems off... is %d, should be %d or %d (if latter is -1 then "
            "that may be okay...)",
            stride, largest, secondLargest);
}
