/*
 * Builds the sections of the tag filter from the tag description and turns presses on its chips
 * into a new selection. buildContent lays out headers, flows and chips; refresh then refills the
 * two flows that depend on the selection and gives the chips their looks. Clicks and the enter key
 * both end in press, which changes selection_, requests a refresh and tells the delegate if the
 * choice itself has changed. A chip holds only a role and an ID, so selection_ remains the one
 * place where the choice is kept.
 */
#include "AM_View/Controls/browser/AM_View_TagFilter.h"

#include "AM_View/Controls/browser/BrowserSupport.h"
#include "AM_View/Controls/captions/AM_View_Header.h"
#include "AM_View/Controls/common/AM_PeerMessages.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "Platform/AM_Input.h"
#include "presets/folders/PresetFavouriteFolders.h"
#include "presets/tags/AM_Tags_Description.h"

namespace {

// The position of a name is its number in ColourSlot: "Tag Separator Line" stands at index 6, "Tag
// Background Off alt" at 19. A name put in between would shift all the later slots, so a new one
// belongs at the end.
constexpr std::string_view tagFilterColours[] = {"Background",
                                                 "Frame",
                                                 "Header Background",
                                                 "Header Text",
                                                 "Header Frame",
                                                 "Header Line",
                                                 "Tag Separator Line",
                                                 "Tag Background Off",
                                                 "Tag Frame Off",
                                                 "Tag Text Off",
                                                 "Tag Background On",
                                                 "Tag Frame On",
                                                 "Tag Text On",
                                                 "Tag Background Delete",
                                                 "Tag Frame Delete",
                                                 "Tag Text Delete",
                                                 "Scrollbar Background",
                                                 "Scrollbar Frame",
                                                 "Scrollbar Handle",
                                                 "Tag Background Off alt",
                                                 "Category Background Off VS",
                                                 "Category Frame VS",
                                                 "Category Text On",
                                                 "Category Background On VS"};
// Here too the position counts: "Tag Delete" is slot 3 and "Triangle Open" slot 4 in GraphicSlot.
constexpr std::string_view tagFilterGraphics[] = {"Background",        "Tag Background Off",
                                                  "Tag Background On", "Tag Delete",
                                                  "Triangle Open",     "Triangle Closed"};

// The first two are also those of a tag.
enum CategoryLook { plainLook, chosenLook, markedLook, openChosenLook, openMarkedLook };

// A flow of the section "Categories" comes and goes with the separator above it.
void showWithSeparator(AM_Layout::LineFlow& flow) {
    // The separator is found as the control just before the flow, so nothing may be added between
    // the two in addCategorySection.
    showInBrowser(flow.getPreviousControl(), flow.getFirstControl() != nullptr);
    showInBrowser(&flow, flow.getFirstControl() != nullptr);
}

// Pairs have no gap; rounded chips need one.
void partFromPartner(TagChip& chip, float gap) {
    // Square chips touch their partner and keep their size.
    if (chip.cornerRadius <= 0.0f)
        return;
    // The gap becomes part of the chip's own width, as the flow puts none inside a pair: a chip 40
    // wide with a gap of 4 grows to 44.
    chip.trailingGap = gap;
    chip.setSize(chip.getBounds().size() + vec2{gap, 0.0f});
}

}  // namespace

// The sender needs no pointer to a filter: the message goes out by control type, and
// receiveMessage picks it up.
void openTagCategory(AM_ViewControl& sender, AM_Tags::GroupID category) {
    sender.sendMessage(AM_TYPE_ViewControl, AM_Message_OpenTagCategory{category});
}

const AM_ControlType AM_View_TagFilter::type =
    AM_ControlType::of<AM_View_TagFilter>("TagFilter", {100, 100});

AM_View_TagFilter::AM_View_TagFilter(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : TagSectionsView(viewMan, bounds, type,
                      {.colours = tagFilterColours, .graphics = tagFilterGraphics},
                      {scrollBarBackgroundColour, separatorColour, openTriangleGraphic}) {
    // Has to wait for this body: while the base is being constructed, a virtual call would not
    // reach ownProperties of this class.
    getPropertyDescriptions().reset();
}

AM_Properties AM_View_TagFilter::ownProperties() {
    return {{"favourites as icons", showsIconsOnly_, false}};
}

// Both lists are sorted because press and showChosenTags compare whole lists: {7, 3} and {3, 7}
// are the same choice and must not count as a change.
void AM_View_TagFilter::setSelection(TagSelection selection) {
    selection_ = std::move(selection);
    std::ranges::sort(selection_.tags);
    std::ranges::sort(selection_.categories);
    requestRefresh();
}

void AM_View_TagFilter::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* wanted = message.as<AM_Message_OpenTagCategory>()) {
        // Only the open category changes, not what is chosen, so the delegate isn't told.
        selection_.openCategory = wanted->category;
        requestRefresh();
    }
    // The base gets the message in either case, also after it was handled here.
    TagSectionsView::receiveMessage(sender, message);
}

void AM_View_TagFilter::buildContent(AM_Layout::Stack& column, const AM_Tags::Description& tags) {
    column.spacing = getLineHeight();
    // Forgets what an earlier build left. Without flows, refresh skips the part for categories;
    // with offeredCategory_ and listedTags_ empty, the next refresh sees a difference and fills
    // the new flows.
    categoriesFlow_ = subCategoriesFlow_ = chosenTagsFlow_ = nullptr;
    offeredCategory_.reset();
    listedTags_.clear();

    // Two levels need a description that displays groups and a group without tags of its own.
    // Otherwise all tags of the categories go into one flow, where none of them can be missed.
    if (const auto* group = tags.findGroupByName(AM_Tags::categoriesGroupName))
        tags.displaysGroups && group->tags.empty() ? addCategorySection(column, tags, *group)
                                                   : addFlatCategorySection(column, tags, *group);
    // The order of the names is that of the sections; a group that the description lacks gets
    // none.
    for (const auto name : {AM_Tags::featuresGroupName, AM_Tags::characterGroupName})
        if (const auto* group = tags.findGroupByName(name))
            addTagSection(column, *group);
    if (const auto* group = tags.findGroupByName(AM_Tags::favouritesGroupName))
        addFavouritesSection(column, tags, *group);
}

AM_View_Header& AM_View_TagFilter::addGroupSection(AM_Layout::Stack& column,
                                                   const AM_Tags::TagGroup& group) {
    AM_View_Header& header =
        addSection(column, group.displayName.empty() ? group.name : group.displayName);
    // Lets keyPressed fold and unfold the section.
    header.keyDelegate = this;
    return header;
}

void AM_View_TagFilter::addTagSection(AM_Layout::Stack& column, const AM_Tags::TagGroup& group) {
    Flow& flow = addFlow(addGroupSection(column, group), group.name);
    const bool isPaired = group.mode == AM_Tags::GroupMode::pairs;
    flow.mode = isPaired ? Flow::Mode::pairs : Flow::Mode::single;
    for (const AM_Tags::Tag& tag : group.tags) {
        // Of two opposites the one with the higher ID is the second: if 8 and 9 belong together, 9
        // gets the other background and 8 the gap behind it. For the gap to fall between them, the
        // group must list 8 first.
        const bool isSecond = isPaired && oppositeOfTag(tag.tagID) < tag.tagID;
        TagChip& chip =
            addFilterChip(flow, TagChip::Role::tag, tag.tagID, tag.name,
                          makeTagLooks(isSecond ? partnerBackgroundColour : offBackgroundColour));
        if (isPaired && !isSecond)
            partFromPartner(chip, flow.itemSpacing);
    }
}

void AM_View_TagFilter::addFavouritesSection(AM_Layout::Stack& column,
                                             const AM_Tags::Description& tags,
                                             const AM_Tags::TagGroup& group) {
    Flow& flow = addFlow(addGroupSection(column, group), group.name);
    // A copy, since the marks are put in another order and the description is const.
    std::vector<AM_Tags::Tag> marks = group.tags;
    // Moves the junk mark to the end and keeps the order of the others: junk, 2, 1 becomes 2, 1,
    // junk.
    std::ranges::stable_partition(
        marks, [](const auto& tag) { return tag.tagID != AM_Presets::junkMark; });
    for (const AM_Tags::Tag& mark : marks) {
        AM_Graphic* icon = loadFavouriteSetIcon(static_cast<std::int32_t>(mark.tagID), viewMan());
        Looks looks = makeTagLooks();
        std::string label = tags.getTagDisplayName(mark.tagID, AM_Tags::NameForm::alternative);
        // A mark without an icon keeps its label even when only icons are wanted, or its chip
        // would show nothing.
        if (icon && showsIconsOnly_) {
            // The order is that of lookOf: first the plain look, here without colours, then the
            // chosen one, which borrows the look of an open, marked category.
            looks = {{}, makeCategoryLooks()[openMarkedLook]};
            label.clear();
            // Holds for the whole flow, so one mark shown as an icon takes the spacing from the
            // others as well.
            flow.itemSpacing = 0.0f;
        }
        for (AM_StateButton::State& look : looks)
            look.graphic = icon;
        addFilterChip(flow, TagChip::Role::tag, mark.tagID, std::move(label), std::move(looks));
    }
}

void AM_View_TagFilter::addFlatCategorySection(AM_Layout::Stack& column,
                                               const AM_Tags::Description& tags,
                                               const AM_Tags::TagGroup& group) {
    Flow& flow = addFlow(addGroupSection(column, group), group.name);
    std::vector<const AM_Tags::TagGroup*> holders = tags.getChildGroups(group.tagGroupID);
    // The group's own tags come last, after those of its child groups.
    holders.push_back(&group);
    // These chips have the role of a tag, though they look like categories: press treats them as
    // tags, and lookOf gives them only the first two of the five looks.
    for (const AM_Tags::TagGroup* holder : holders)
        for (const AM_Tags::Tag& tag : holder->tags)
            addFilterChip(flow, TagChip::Role::tag, tag.tagID,
                          tags.getTagDisplayName(tag.tagID, AM_Tags::NameForm::alternative),
                          makeCategoryLooks());
}

void AM_View_TagFilter::addCategorySection(AM_Layout::Stack& column,
                                           const AM_Tags::Description& tags,
                                           const AM_Tags::TagGroup& group) {
    AM_Layout::Stack& body = addColumn(addGroupSection(column, group));
    // Each of the two lower flows follows its separator directly, as showWithSeparator expects.
    // They stay empty until refresh fills them.
    categoriesFlow_ = &addFlow(body, group.name);
    addSeparator(body);
    subCategoriesFlow_ = &addFlow(body, "SubCategories");
    addSeparator(body);
    chosenTagsFlow_ = &addFlow(body, "SelectedCategoryTags");
    // A pair is a chosen tag and the remover behind it.
    chosenTagsFlow_->mode = Flow::Mode::pairs;
    // The ID of these chips is that of a group, not of a tag; whoever reads it must look at the
    // role first.
    for (const AM_Tags::TagGroup* category : tags.getChildGroups(group.tagGroupID))
        addFilterChip(*categoriesFlow_, TagChip::Role::category, category->tagGroupID,
                      category->name, makeCategoryLooks());
}

TagChip& AM_View_TagFilter::addFilterChip(Flow& flow, TagChip::Role role, std::int64_t id,
                                          std::string label, Looks looks) {
    TagChip& chip = addChip(flow, std::move(label), std::move(looks));
    chip.role = role;
    chip.id = id;
    // A chosen tag only shows its name and answers neither click nor key; the remover next to it
    // does.
    if (role != TagChip::Role::chosenTag) {
        chip.keyDelegate = this;
        chip.onPress = [this](TagChip& pressed, vec2, unsigned modifiers) {
            press(pressed, modifiers);
        };
    }
    return chip;
}

// The order is that of plainLook and chosenLook, as lookOf returns an index into this list.
AM_View_TagFilter::Looks AM_View_TagFilter::makeTagLooks(int offBackground) const {
    return {makeLook(offBackground, offFrameColour, offTextColour),
            makeLook(onBackgroundColour, onFrameColour, onTextColour)};
}

AM_View_TagFilter::Looks AM_View_TagFilter::makeCategoryLooks() const {
    // The text of a chosen chip may be unreadable on another ground.
    const int markedText = getColour(categoryTextColour) ? categoryTextColour : onTextColour;
    // One look for each value of CategoryLook, in the same order. A marked category has the ground
    // of a plain one and differs by its text.
    return {makeLook(offBackgroundColour, offFrameColour, offTextColour),
            makeLook(onBackgroundColour, offFrameColour, onTextColour),
            makeLook(offBackgroundColour, offFrameColour, markedText),
            makeLook(onBackgroundColour, openFrameColour, onTextColour),
            makeLook(openBackgroundColour, openFrameColour, markedText)};
}

void AM_View_TagFilter::refresh(const AM_Tags::Description& tags) {
    // Null when the categories are shown flat or not at all. The flows are filled before the loop
    // below, so that new chips get their look in the same pass.
    if (categoriesFlow_) {
        showOpenCategory(tags);
        showChosenTags(tags);
    }
    forEachControl([&](AM_ViewControl& control) {
        if (auto* chip = dynamic_cast<TagChip*>(&control))
            chip->setCurrentState(lookOf(*chip, tags));
    });
}

int AM_View_TagFilter::lookOf(const TagChip& chip, const AM_Tags::Description& tags) const {
    // A remover has a single look, so it must stay at index 0 although its tag is chosen.
    if (chip.role != TagChip::Role::category)
        return chip.role != TagChip::Role::remover && selection_.hasTag(chip.id) ? chosenLook
                                                                                 : plainLook;
    const bool isOpen = selection_.openCategory == chip.id;
    // A chosen category shows as chosen whether or not some of its tags are chosen too.
    if (selection_.hasCategory(chip.id))
        return isOpen ? openChosenLook : chosenLook;
    const AM_Tags::TagGroup* category = tags.findGroupByID(chip.id);
    const bool hasTags = category && selection_.hasTagOf(*category);
    // Open and with chosen tags gives openMarkedLook; just one of the two, whichever it is, gives
    // markedLook; neither gives plainLook.
    return isOpen && hasTags ? openMarkedLook : isOpen || hasTags ? markedLook : plainLook;
}

void AM_View_TagFilter::showOpenCategory(const AM_Tags::Description& tags) {
    // Refills only when another category is open than at the last refresh; otherwise the chips
    // stay. On closing, the flow is cleared and nothing is added, which hides it below.
    if (std::exchange(offeredCategory_, selection_.openCategory) != selection_.openCategory) {
        clearFlow(*subCategoriesFlow_);
        if (const auto* category =
                offeredCategory_ ? tags.findGroupByID(*offeredCategory_) : nullptr)
            for (const AM_Tags::Tag& tag : category->tags)
                addFilterChip(*subCategoriesFlow_, TagChip::Role::categoryTag, tag.tagID, tag.name,
                              makeTagLooks());
    }
    showWithSeparator(*subCategoriesFlow_);
}

void AM_View_TagFilter::showChosenTags(const AM_Tags::Description& tags) {
    std::vector<AM_Tags::TagID> chosen = selection_.tags;
    // Keeps the tags whose group has a parent, that is those of sub-categories; other tags show on
    // their own chips that they are chosen. A tag unknown to the description isn't listed, but
    // stays in selection_.
    std::erase_if(chosen, [&](AM_Tags::TagID tag) {
        const AM_Tags::TagGroup* group = tags.findGroupOfTag(tag);
        return !group || !group->parentID;
    });
    if (std::exchange(listedTags_, chosen) != chosen) {
        // Must be asked before clearFlow: afterwards the focused chip is no longer in the flow,
        // and nobody could tell that the keys were here.
        const AM_ViewControl* focused = viewMan().focus().getActiveControl();
        const bool hadKeys = focused && focused->isInside(*chosenTagsFlow_);
        clearFlow(*chosenTagsFlow_);
        AM_StateButton::State remover =
            makeLook(deleteBackgroundColour, deleteFrameColour, deleteTextColour);
        remover.graphic = getGraphic(deleteGraphic);
        for (const AM_Tags::TagID tag : chosen) {
            addFilterChip(*chosenTagsFlow_, TagChip::Role::chosenTag, tag,
                          tags.getTagDisplayName(tag, AM_Tags::NameForm::qualified),
                          makeTagLooks());
            // Without a graphic the remover would be an empty chip, so it gets a letter.
            addFilterChip(*chosenTagsFlow_, TagChip::Role::remover, tag, {}, {remover}).label =
                remover.graphic ? "" : "X";
        }
        // The chip that had the keys is gone; the first category takes them, so that the keyboard
        // still works in the filter.
        if (hadKeys)
            viewMan().focus().setActiveControl(categoriesFlow_->getFirstControl());
    }
    showWithSeparator(*chosenTagsFlow_);
}

void AM_View_TagFilter::press(const TagChip& chip, unsigned modifiers) {
    const AM_Tags::Description* tags = getTags();
    const bool isCategory = chip.role == TagChip::Role::category;
    // Only a category chip carries a group ID; for the other roles the group is found through the
    // tag. Without a description, or with an ID it doesn't know, the press does nothing.
    const AM_Tags::TagGroup* group = !tags        ? nullptr
                                     : isCategory ? tags->findGroupByID(chip.id)
                                                  : tags->findGroupOfTag(chip.id);
    if (!group)
        return;
    const TagSelection before = selection_;
    // The modifiers are compared as a whole: alt or control counts only when held alone, and
    // together with shift the press is a plain one.
    if (isCategory)
        selection_.toggleCategory(
            *group, modifiers == AM_Modifier::alt || modifiers == AM_Modifier::control);
    else if (chip.role == TagChip::Role::tag)
        selection_.toggleTag(*group, chip.id);
    else
        selection_.toggleCategoryTag(*group, chip.id);
    requestRefresh();
    // A press may just open or close a category. The chips need a refresh then, but the search
    // stays the same, so the delegate hears only of changed tags or categories.
    if (delegate && (before.tags != selection_.tags || before.categories != selection_.categories))
        delegate->tagSelectionChanged(selection_);
}

bool AM_View_TagFilter::keyPressed(AM_ViewControl& sender, char32_t key, unsigned modifiers) {
    if (auto* header = dynamic_cast<AM_View_Header*>(&sender)) {
        if (key != AM_Key::enter && key != '+' && key != '-')
            return false;
        // Enter toggles the fold, while "+" and "-" set it: "+" on an open section leaves it open.
        header->setFolded(key == AM_Key::enter ? !header->isFolded() : key == '-');
        return true;
    }
    const auto* chip = dynamic_cast<TagChip*>(&sender);
    // Enter acts like a click, with the same modifiers; other keys are left to the caller.
    if (chip && key == AM_Key::enter)
        press(*chip, modifiers);
    return chip && key == AM_Key::enter;
}
