// Opens and closes sub-menus as pointer and keys ask, and finds the choice.
#include "AM_View/prompts/AM_PromptMenu.h"

namespace AM_Prompt {

namespace {

// Long enough to cross other rows on the way into a sub-menu.
constexpr std::int64_t subMenuDelayMilliseconds = 180;
// A press that opens the menu and ends sooner, or nearer, chooses nothing.
constexpr std::int64_t openingClickMilliseconds = 250;
constexpr float openingClickDistance = 8.0f;
// Without the pointer a menu wouldn't hear the click that dismisses it.
constexpr std::int64_t grabPatienceMilliseconds = 1000;
// Window managers leave the screen without a focus for a moment when they move it.
constexpr std::int64_t focusPatienceMilliseconds = 100;

}  // namespace

// Has its answer at once where there is no shown entry or no window. choice_ is then set directly,
// since finish() needs the root's window. A grab that fails here is tried again in tick().
PopupMenu::PopupMenu(const Services& services, Surroundings surroundings,
                     const AM_Menu::Table& table, vec2 screenPoint, bool alternateMenu)
    : services_(services),
      surroundings_(std::move(surroundings)),
      table_(table),
      alternateMenu_(alternateMenu),
      openingPoint_(screenPoint),
      openingTime_(services.milliseconds()) {
    MenuPane* root = addLevel(AM_Menu::rootMenu, -1);
    if (root)
        root->showAt(services_.display, screenPoint);
    if (root && root->window())
        hasGrab_ = root->window()->grabInput();
    else
        choice_ = 0;
}

MenuPane* PopupMenu::addLevel(int menu, int parentRow) {
    std::vector<int> entries = table_.shownEntries(menu, alternateMenu_);
    if (entries.empty())
        return nullptr;
    // The base is private, so the conversion must happen here: std::make_unique has no access to
    // it.
    AM_WindowClient& client = *this;
    levels_.push_back(
        {std::make_unique<MenuPane>(surroundings_, table_, std::move(entries), client), parentRow});
    return levels_.back().pane.get();
}

std::optional<std::size_t> PopupMenu::levelAt(vec2 point) const {
    // Goes from the deepest pane up, as a sub-menu pushed back into the monitor can overlap its
    // parent.
    for (std::size_t level = levels_.size(); level-- > 0;) {
        if (pane(level).contains(point))
            return level;
    }
    return std::nullopt;
}

void PopupMenu::closeBelow(std::size_t level) {
    levels_.resize(level + 1);
    rest_.reset();
}

void PopupMenu::followHighlight(std::size_t level) {
    rest_.reset();
    // Refers to the pane, not to its Level, so it stays valid while levels_ shrinks and grows
    // below it.
    const MenuPane& parent = pane(level);
    const int row = parent.getHighlight();
    // The sub-menu of this row is open already; opening it anew would lose its highlight and the
    // levels below it.
    if (level + 1 < levels_.size() && levels_[level + 1].parentRow == row)
        return;
    closeBelow(level);
    if (row < 0 || !parent.entry(row).isSubMenu())
        return;
    if (MenuPane* child = addLevel(static_cast<int>(parent.entry(row).id), row))
        child->showBeside(services_.display, parent, row);
}

void PopupMenu::activate(std::size_t level) {
    const int row = pane(level).getHighlight();
    if (row >= 0 && !pane(level).entry(row).isSubMenu())
        finish(pane(level).entryIndex(row));
    else
        followHighlight(level);
}

void PopupMenu::finish(int choice) {
    // The first answer stands, and the input is released once.
    if (choice_)
        return;
    choice_ = choice;
    pane(0).window()->releaseInput();
}

void PopupMenu::hover(vec2 point) {
    const std::optional<std::size_t> under = levelAt(point);
    for (std::size_t level = 0; level < levels_.size(); ++level) {
        const int openRow = level + 1 < levels_.size() ? levels_[level + 1].parentRow : -1;
        // The pane under the pointer lights the row there; the others keep lit the row whose
        // sub-menu is open, which shows the path. With row 3 opened and the pointer on row 1 of
        // its sub-menu, the panes light 3 and 1.
        const int row = level == under ? pane(level).rowAt(point) : openRow;
        // The wait starts again for a new row or a new level, not for movement within a row.
        if (level == under &&
            (row != pane(level).getHighlight() || (rest_ && rest_->level != level)))
            rest_ = Rest{level, services_.milliseconds()};
        pane(level).setHighlight(row);
    }
    if (!under)
        rest_.reset();
}

bool PopupMenu::pressed(vec2 point, unsigned) {
    const std::optional<std::size_t> level = levelAt(point);
    wasPressed_ = true;
    if (!level) {
        finish(0);
    } else if (pane(*level).pressBar(point)) {
        // Scrolling would move the rows away from beside their open sub-menus.
        closeBelow(*level);
    } else {
        // followHighlight() reads the highlight that hover() sets; a press opens the sub-menu
        // without the wait.
        hover(point);
        followHighlight(*level);
    }
    return true;
}

bool PopupMenu::moved(vec2 point, bool) {
    if (!choice_ && !levels_.back().pane->dragBar(point))
        hover(point);
    return true;
}

void PopupMenu::released(vec2 point) {
    // The release of the press that opened the menu can choose if it comes after 250 ms or more
    // and at least 8 units away, which is 16 pixels at a scale of 2. Once the menu has had a press
    // of its own, neither matters.
    const bool isOpeningClick =
        !wasPressed_ &&
        (services_.milliseconds() - openingTime_ < openingClickMilliseconds ||
         (point - openingPoint_).length() < openingClickDistance * surroundings_.scale);
    const std::optional<std::size_t> level = levelAt(point);
    // releaseBar() comes first so that a bar's drag ends whatever the other tests say.
    if (levels_.back().pane->releaseBar() || isOpeningClick || !level)
        return;
    hover(point);
    activate(*level);
}

void PopupMenu::wheel(vec2 point, unsigned, int step) {
    const std::size_t level = levelAt(point).value_or(levels_.size() - 1);
    closeBelow(level);
    pane(level).scroll(step);
    hover(point);
}

void PopupMenu::enterSubMenu(std::size_t level) {
    followHighlight(level);
    if (level + 1 < levels_.size()) {
        pane(level + 1).setHighlight(-1);  // it may have opened under the pointer
        pane(level + 1).followKey(AM_Key::down);
    }
}

bool PopupMenu::key(char32_t code, unsigned) {
    if (choice_)
        return true;
    // A sub-menu that only the pointer has opened isn't entered yet.
    std::size_t level = levels_.size() - 1;
    if (level > 0 && pane(level).getHighlight() < 0)
        --level;
    const int row = pane(level).getHighlight();
    const bool isOnSubMenu = row >= 0 && pane(level).entry(row).isSubMenu();
    const bool chooses = code == AM_Key::enter || code == ' ';

    if (code == AM_Key::escape && levels_.size() == 1) {
        finish(0);
    } else if (code == AM_Key::escape || code == AM_Key::left) {
        // With three levels this leaves two. The max keeps the root for Left at a single level,
        // where 1 - 2 would wrap round to a huge index.
        closeBelow(std::max<std::size_t>(levels_.size(), 2) - 2);
    } else if (isOnSubMenu && (chooses || code == AM_Key::right)) {
        enterSubMenu(level);
    } else if (chooses) {
        activate(level);
    } else {
        closeBelow(level);
        pane(level).followKey(code);
    }
    return true;
}

// The user may have gone to a program whose clicks we never hear of.
void PopupMenu::focusChanged(bool hasFocus) {
    focusLossTime_ = hasFocus ? std::nullopt : std::optional(services_.milliseconds());
}

void PopupMenu::tick() {
    // Must come first: a menu without entries has no pane(0).
    if (choice_)
        return;
    const std::int64_t now = services_.milliseconds();
    for (const Level& level : levels_)
        level.pane->followFonts();
    // followHighlight() clears rest_, so this happens once for a rest.
    if (rest_ && now - rest_->since >= subMenuDelayMilliseconds)
        followHighlight(rest_->level);
    if (!hasGrab_)
        hasGrab_ = pane(0).window()->grabInput();
    if ((!hasGrab_ && now - openingTime_ > grabPatienceMilliseconds) ||
        (focusLossTime_ && now - *focusLossTime_ >= focusPatienceMilliseconds))
        finish(0);
}

void PopupMenu::setCovered(bool covered) {
    if (covered)
        finish(0);
}

}  // namespace AM_Prompt
