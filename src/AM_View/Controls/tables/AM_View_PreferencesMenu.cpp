// What the preferences page lists, and its records in a skin.
#include "AM_View/Controls/tables/AM_View_PreferencesMenu.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "presets/lists/PresetBrowserPreferences.h"

namespace {

// Builds the list of the preferences page and reads and writes its skin records. isListed()
// filters the entries, addRow() sorts them into the groups that the skin arranges, and
// buildGroups() runs both, then sorts, marks and lays out the result. Rows point to the entries
// instead of copying them, so the timer can compare the live value with the painted one. Reading a
// record only marks the groups as stale; they are rebuilt at a later tick or when the page is
// shown.
constexpr std::string_view preferencesColours[] = {
    "Background",           "Border",           "Text",
    "BackgroundScrollPane", "BorderScrollPane", "ScrollbarBG",
    "ScrollbarHandle",      "HeaderTextColour", "HeaderColour",
    "PropertyNameColour"};
constexpr std::string_view preferencesGraphics[] = {"ScrollUp", "ScrollDown", "Expand"};

// They are set elsewhere, or by nobody.
constexpr std::string_view unlistedPreferences[] = {"LayerSelector",
                                                    "KeyControl",
                                                    "NKS Colour Fit",
                                                    "NKS Auto Map",
                                                    "PrefixParamNamesWithModule",
                                                    "ShortModuleName",
                                                    "Auto Tag Features"};

// A skin may have a control of this name for the latency advice. Without it, neither the advice
// nor the star at the row appears.
constexpr std::string_view infoLabelName = "PreferencesMenuInfo";
constexpr std::string_view baseLatencyKey = "BaseLatencyBuffer16";
constexpr std::string_view baseLatencyAdvice =
    "* We recommend leaving the 'Base Latency' setting at '16 samples' unless your host supports "
    "regular buffer sizes. Setting 'Base Latency' to 'off' may cause audio distortion.\n";

bool isUnlistedPreference(std::string_view key) {
    // Keys from the preset browser's list are left out as well. Only the key is compared, so an
    // equal key in another section is left out too.
    return std::ranges::count(unlistedPreferences, key) > 0 ||
           std::ranges::count(makePresetBrowserPreferenceList(), key, &PreferenceDescriptor::key) >
               0;
}

bool isBaseLatencyRow(const AM_View_PreferencesMenu::Row& row) {
    // Compares the key, because the row's name is the skin's wording and may get a star in front.
    return row.entry->stored.key == baseLatencyKey;
}

}  // namespace

const AM_ControlType AM_View_PreferencesMenu::type =
    AM_ControlType::of<AM_View_PreferencesMenu>("PreferencesMenu", {430, 12});

AM_View_PreferencesMenu::AM_View_PreferencesMenu(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : TableFontControl(viewMan, bounds, type) {
    // Puts the page's fields at their defaults before layout() runs.
    pageProperties().reset();
    setupPortsAndResources({.colours = preferencesColours,
                            .graphics = preferencesGraphics,
                            .flags = ControlFlag::timer});
    AM_View_PreferencesMenu::layout();
}

// ---- The list ----

bool AM_View_PreferencesMenu::isListed(const AM_PreferenceEntry& entry) const {
    // The names are bound by position, so they must follow the order of the members of the stored
    // preference.
    const auto& [section, key, value, id, isChanged] = entry.stored;
    if (arrangement_.isGroupIgnored(section) || arrangement_.isPreferenceIgnored(key) ||
        isUnlistedPreference(key) ||
        (key == "Number Of Threads" && viewInterface().usesHostThreadPool()) ||
        (key == AM_EditorPreferences::graphicsGamma.key && !viewMan().resources().showsBitmaps()))
        return false;
    // Without choices there is nothing to pick, so the entry is left out with a trace. Entries
    // that were filtered out above don't get this far and leave none.
    if (entry.choices.empty())
        AM_STD::trace(
            "preference %s for control %s will not be shown in menu because there are no values "
            "defined",
            key, section);
    return !entry.choices.empty();
}

// A section that the skin has put nowhere is a group of its own.
void AM_View_PreferencesMenu::addRow(const AM_PreferenceEntry& entry) {
    const std::string& section = entry.stored.section;
    const Row row{&entry, std::string(arrangement_.getDisplayName(entry.stored.key))};
    const std::vector<PreferencesArrangement::Group>& arranged = arrangement_.getGroups();
    bool isPlaced = false;
    // The arranged groups come first and in the arrangement's order, so one index serves both
    // lists. With three arranged groups, index 3 is the first that a section made for itself, and
    // it is matched by name. The loop doesn't stop at a match: a section named in two arranged
    // groups is listed in both.
    for (std::size_t index = 0; index < groups_.size(); ++index) {
        if (index < arranged.size() ? std::ranges::count(arranged[index].sections, section) > 0
                                    : groups_[index].name == section) {
            groups_[index].rows.push_back(row);
            isPlaced = true;
        }
    }
    if (!isPlaced)
        groups_.push_back({section, {row}});
}

void AM_View_PreferencesMenu::buildGroups() {
    areGroupsStale_ = false;
    groups_.clear();
    // Added even though they are still empty, because addRow() relies on their positions.
    for (const PreferencesArrangement::Group& group : arrangement_.getGroups())
        groups_.push_back({group.name});
    // Without a preferences view the list stays empty, and the label and layout are still brought
    // up to date.
    if (const AM_PreferencesView* preferences = viewMan().preferences().getPreferencesView()) {
        for (const AM_PreferenceEntry* entry : preferences->getPreferences()) {
            if (isListed(*entry))
                addRow(*entry);
        }
    }
    // Only now may empty groups go; removing them earlier would shift the positions that addRow()
    // uses.
    std::erase_if(groups_, [](const Group& group) { return group.rows.empty(); });

    const bool hasInfoLabel = viewMan().tree().findControl(infoLabelName) != nullptr;
    for (Group& group : groups_) {
        // Sorted by the displayed name; rows with equal names keep the order of the entries.
        std::ranges::stable_sort(group.rows, {}, &Row::name);
        for (Row& row : group.rows) {
            // The star is added after sorting, as it comes before the letters and would otherwise
            // pull the row to the top.
            if (hasInfoLabel && isBaseLatencyRow(row))
                row.name.insert(0, "* ");
        }
    }
    updateInfoLabel();
    layout();
}

void AM_View_PreferencesMenu::updateInfoLabel() {
    // The advice shows only while the latency row is in an expanded group; otherwise the label is
    // emptied.
    const bool showsAdvice = std::ranges::any_of(groups_, [](const Group& group) {
        return group.isExpanded && std::ranges::any_of(group.rows, isBaseLatencyRow);
    });
    if (AM_ViewControl* label = viewMan().tree().findControl(infoLabelName))
        label->setLabelText(showsAdvice ? baseLatencyAdvice : "");
}

std::string_view AM_View_PreferencesMenu::getValueText(const Row& row) const {
    const AM_StoredPreference& stored = row.entry->stored;
    // A stored value that isn't among the choices shows as a prompt, not as if it could be picked
    // from the menu.
    if (std::ranges::count(row.entry->choices, stored.value) == 0)
        return "-select-";
    return arrangement_.getValueDisplayName(stored.key, stored.value);
}

// The engine and other editors set preferences too.
void AM_View_PreferencesMenu::timer() {
    if (!isVisible())
        return;
    // Rebuilding here, not at each record, lets a skin with many records cause a single rebuild.
    if (areGroupsStale_)
        buildGroups();
    for (Group& group : groups_) {
        for (Row& row : group.rows) {
            // Remembers what was painted, so a repaint is asked for only after a change. While the
            // page is hidden nothing is compared, and a difference is noticed once it is visible
            // again.
            if (row.paintedValue != row.entry->stored.value) {
                row.paintedValue = row.entry->stored.value;
                invalidate();
            }
        }
    }
}

void AM_View_PreferencesMenu::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    // Read before the base call changes it, so that the lines below can tell a real change from a
    // repeated request.
    const bool wasVisible = isVisible(false);
    TableFontControl::setVisibleForLayer(visible, layers, asked);
    // Overlays are suspended or released only when the visibility has really changed, which keeps
    // the two calls in pairs.
    if (isVisible(false) != wasVisible)
        suspendOverlays(suspendedOverlays_, visible, viewMan());
    // Rebuilds when the page comes into view, or when records have made the groups stale while it
    // was showing.
    if (isVisible(false) && (!wasVisible || areGroupsStale_))
        buildGroups();
}

void AM_View_PreferencesMenu::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_TextEdited>())
        invalidate();
    else if (message.is<AM_Message_ViewInitialized>())  // only now all preferences are declared
        buildGroups();
    TableFontControl::receiveMessage(sender, message);
}

// ---- Records ----

AM_Properties AM_View_PreferencesMenu::pageProperties() {
    // The names are those of the skin's records, so a renamed entry would no longer pick up its
    // value from existing skins. The constructor resets the fields through the same list.
    return {
        {"headerWidth", headerWidth_, 1, 400, 200, 1},
        {"headerFontSize", headerFontSize_, 10, 50, 10, 1},
        {"headerHeight", headerHeight_, 10, 70, 15, 1},
        {"padding", padding_, 1, 30, 1},
        {"headerTextVOffset", headerTextVOffset_, -30, 30, 0},
        {"nameTextAlignment", nameTextAlignment_, 0, 2, 0},
        {"headerTextAlignment", headerTextAlignment_, 0, 2, 0},
        {"valueTextAlignment", valueTextAlignment_, 0, 2, 0},
        {"gapYRow", gapYRow_, 1, 50, 5, 1},
        {"gapXColumn", gapXColumn_, 1, 100, 10, 1},
        {"rowHeightFactor", rowHeightFactor_, 1, 10, 1.2f, 0.1f},
        {"propertyNameOffsetX", propertyNameOffsetX_, 1, 300, 10, 1},
        {"valueWidth", valueWidth_, 1, 300, 100, 1},
        {"propertyNameWidth", propertyNameWidth_, 1, 300, 100, 1},
        {"scrollbarOffsetX", scrollbarOffsetX_, 0, 100, 0, 1},
        {"scrollbarWidth", scrollbarWidth_, 1, 100, 15, 1},
        {"expandButtonSizeFactor", expandButtonSizeFactor_, 0.1f, 1, 1, 0.1f},
        {"scrollSpeed", scrollSpeed_, 1, 100, 10, 1},
        {"showExpandButtons", showExpandButtons_, false},
        {"HLUnderscoreLength", underscoreLength_, 0, 300, 0, 1},
        {"HLUnderscoreOffsetY", underscoreOffsetY_, -50, 50, 0, 1},
        {"HLUnderscoreWidth", underscoreWidth_, 1, 10, 2, 0.1f},
    };
}

AM_Properties AM_View_PreferencesMenu::getPropertyDescriptions() {
    return TableFontControl::getPropertyDescriptions() + pageProperties();
}

void AM_View_PreferencesMenu::setProperty(std::string_view name, int id, std::string_view value) {
    // Set for any record, including those of the base class, so a change of the arrangement can't
    // be missed.
    areGroupsStale_ = true;
    if (name == "showExpandButtons" && value == "1")  // skins spell it as a number too
        value = "YES";
    // The arrangement gets the record first; only what it doesn't recognise goes to the base
    // class.
    if (!arrangement_.read(name, value))
        TableFontControl::setProperty(name, id, value);
}

void AM_View_PreferencesMenu::outputProperties(std::ostream& script) {
    TableFontControl::outputProperties(script);
    // Writes the arrangement's records after those of the base class, under the names that
    // setProperty() hands back to read().
    arrangement_.write([&](std::string_view name, const std::string& value) {
        writeProperty(script, name, 0, value);
    });
}

void AM_View_PreferencesMenu::copySettingsTo(AM_ViewControl& clone) {
    TableFontControl::copySettingsTo(clone);
    auto& copy = static_cast<AM_View_PreferencesMenu&>(clone);
    // The arrangement isn't among the described properties, so it is copied by itself.
    copy.arrangement_ = arrangement_;
    // Must follow the copied arrangement, which decides the groups. The clone builds its own rows
    // and doesn't take over those of this page.
    copy.buildGroups();
}
