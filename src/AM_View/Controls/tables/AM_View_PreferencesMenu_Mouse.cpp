// Scrolling and folding the preferences page, and choosing a value.
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/Controls/tables/AM_View_PreferencesMenu.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPreferences.h"

// Returns true just for the press that starts a scroll drag. Content to the left of the bar and
// the bar's arrows act at once and return false.
bool AM_View_PreferencesMenu::mouseDown(vec2 point, unsigned modifiers) {
    constexpr float shortestStep = 10.0f;
    constexpr float stepsPerTravel = 5.0f;
    const TableScrollBar bar = getScrollBar();
    if (point.x < bar.getBounds().x) {
        // Rows that are scrolled out of the pane still have bounds, so the point must lie in the
        // visible area first.
        if (getContentClip().contains(point))
            pressContent(point, modifiers);
        return false;
    }
    const TableScrollBar::Part part = bar.findPart(point.y);
    if (part == TableScrollBar::Part::track) {
        scrollGrabOffset_ = bar.getGrabOffset(point.y);
        return true;
    }
    // An arrow moves by a fifth of the travel, but at least by 10. A travel of 200 gives 40, and
    // one of 30 gives 10 instead of 6.
    const float step = std::max(shortestStep, bar.getTravel() / stepsPerTravel);
    scrollTo(scrollPosition_ + (part == TableScrollBar::Part::up ? -step : step));
    return false;
}

void AM_View_PreferencesMenu::pressContent(vec2 point, unsigned modifiers) {
    for (Group& group : groups_) {
        if (showExpandButtons_ && getExpandButtonBounds(group).contains(point)) {
            group.isExpanded = !group.isExpanded;
            updateInfoLabel();
            layout();
            // The groups below have just moved, so going on could match the same point a second
            // time.
            return;
        }
        for (const Row& row : group.rows) {
            // The rows of a folded group hold old positions and must not be hit. The negative
            // inset accepts a press one pixel outside the value too.
            if (group.isExpanded && getValueBounds(row).inset(-1.0f).contains(point)) {
                showValueMenu(*row.entry, point, modifiers);
                return;
            }
        }
    }
}

void AM_View_PreferencesMenu::mouseDrag(vec2 point) {
    // The offset keeps the handle at the spot where it was gripped. With an offset of 5 and the
    // pointer at 80, the handle's top goes to 75.
    if (scrollGrabOffset_)
        scrollTo(getScrollBar().getPositionForHandleTop(point.y - *scrollGrabOffset_));
}

// Quick clicks on an arrow all count.
void AM_View_PreferencesMenu::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

void AM_View_PreferencesMenu::mouseWheel(int step, unsigned) {
    // A positive step scrolls towards the top. The distance is cut to whole pixels, so one step at
    // a speed of 30.5 moves by 30.
    scrollTo(scrollPosition_ - std::trunc(static_cast<float>(step) * scrollSpeed_));
}

void AM_View_PreferencesMenu::showValueMenu(const AM_PreferenceEntry& entry, vec2 point,
                                            unsigned modifiers) {
    namespace Known = AM_EditorPreferences;
    // Only the default size can be too large for the screen. Other preferences get -1 here, and a
    // negative position leaves the choice enabled.
    const auto fitsScreen = [&](const std::string& value) {
        const int size = entry.stored.key == Known::defaultSize.key
                             ? AM_ViewNames::positionOf(Known::sizeNames, value)
                             : -1;
        return size < 0 || viewMan().fitsScreen(Known::scaleOfSize(size));
    };
    AM_Menu::Menu menu;
    for (const std::string& value : entry.choices) {
        // The menu shows the display name, while the check mark and the action use the stored
        // value. The action copies the value but refers to the entry, which must live until the
        // menu is done.
        addChoice(menu, arrangement_.getValueDisplayName(entry.stored.key, value),
                  [this, &entry, value] { choose(entry, value); })
            .setChecked(value == entry.stored.value)
            .setEnabled(fitsScreen(value));
    }
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void AM_View_PreferencesMenu::choose(const AM_PreferenceEntry& entry, const std::string& value) {
    namespace Known = AM_EditorPreferences;
    // The names belong to a copy of the stored preference, not to the entry itself.
    const auto [section, key, formerValue, id, wasChanged] = entry.stored;
    AM_ViewMan& manager = viewMan();
    // The gamma goes to the options as a position in the list of names and is not stored from
    // here.
    if (key == Known::graphicsGamma.key) {
        manager.options().setGraphicsGamma(AM_ViewNames::positionOf(Known::gammaNames, value));
        return;
    }
    if (key == "DefaultSkin") {
        // Other editors keep their skins. This one changes on its next tick, which deletes the
        // page.
        manager.preferences().setPreference(section, key, value, id, entry.type,
                                            AM_PreferenceUpdate::store);
        manager.options().preferenceChanged(key, value);
        return;
    }
    manager.preferences().setPreference(section, key, value, id, entry.type);
    // Stored first, then applied. The name is looked up for each key that gets here, but the scale
    // changes only for the default size and a name that is known.
    if (const int size = AM_ViewNames::positionOf(Known::sizeNames, value);
        key == Known::defaultSize.key && size >= 0)
        manager.setScale(Known::scaleOfSize(size));
    if (key == "WireTransparency" || key == "WireWeight")
        sendMessage(AM_TYPE_ViewControl, AM_Message_WireStyleChanged{});
    manager.painter().invalidateRect();
}
