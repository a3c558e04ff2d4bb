// All tags of the library as chips: those that are chosen narrow the search.
#pragma once

#include "AM_View/Controls/browser/TagSectionsView.h"
#include "AM_View/Controls/browser/TagSelection.h"

// The selection handed over is the filter's own object, so a receiver that needs it later should
// copy it.
class AM_TagFilterDelegate : public AM_View_Delegate {
public:
    // After a click; not after setSelection.
    virtual void tagSelectionChanged(const TagSelection& selection) = 0;
};

// Has the editor's tag filters offer the tags of that category.
void openTagCategory(AM_ViewControl& sender, AM_Tags::GroupID category);

// Keeps the selection and shows it on chips made from the tag description. It is also the key
// delegate of its headers and of the chips that can be pressed.
class AM_View_TagFilter : public TagSectionsView, public AM_View_KeyDelegate {
public:
    static const AM_ControlType type;
    // Indices into tagFilterColours. The first entry and partnerBackgroundColour have explicit
    // numbers because the names before them, 0 to 5 and 17 to 18, aren't listed here.
    enum ColourSlot {
        separatorColour = 6,
        offBackgroundColour,
        offFrameColour,
        offTextColour,
        onBackgroundColour,
        onFrameColour,
        onTextColour,
        deleteBackgroundColour,
        deleteFrameColour,
        deleteTextColour,
        scrollBarBackgroundColour,
        partnerBackgroundColour = 19,
        openBackgroundColour,
        openFrameColour,
        categoryTextColour,
    };
    // Indices into tagFilterGraphics.
    enum GraphicSlot { deleteGraphic = 3, openTriangleGraphic };

    AM_View_TagFilter(AM_ViewMan& viewMan, const AM_Rect& bounds);

    AM_DelegateRef<AM_TagFilterDelegate> delegate;

    const TagSelection& getSelection() const { return selection_; }
    void setSelection(TagSelection selection);

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    bool keyPressed(AM_ViewControl& sender, char32_t key, unsigned modifiers) override;

private:
    using Flow = AM_Layout::LineFlow;
    using Looks = std::vector<AM_StateButton::State>;

    AM_Properties ownProperties() override;
    void buildContent(AM_Layout::Stack& column, const AM_Tags::Description& tags) override;
    AM_View_Header& addGroupSection(AM_Layout::Stack& column, const AM_Tags::TagGroup& group);
    void addTagSection(AM_Layout::Stack& column, const AM_Tags::TagGroup& group);
    void addFavouritesSection(AM_Layout::Stack& column, const AM_Tags::Description& tags,
                              const AM_Tags::TagGroup& group);
    void addFlatCategorySection(AM_Layout::Stack& column, const AM_Tags::Description& tags,
                                const AM_Tags::TagGroup& group);
    void addCategorySection(AM_Layout::Stack& column, const AM_Tags::Description& tags,
                            const AM_Tags::TagGroup& group);
    TagChip& addFilterChip(Flow& flow, TagChip::Role role, std::int64_t id, std::string label,
                           Looks looks);
    // Another background is passed only for the second tag of a pair.
    Looks makeTagLooks(int offBackground = offBackgroundColour) const;
    Looks makeCategoryLooks() const;

    void refresh(const AM_Tags::Description& tags) override;
    void showOpenCategory(const AM_Tags::Description& tags);
    void showChosenTags(const AM_Tags::Description& tags);
    int lookOf(const TagChip& chip, const AM_Tags::Description& tags) const;
    void press(const TagChip& chip, unsigned modifiers);

    // Read while the favourites are built, so a new value shows only once the content is built
    // again.
    bool showsIconsOnly_;
    // Its lists must stay sorted, as they are compared as a whole.
    TagSelection selection_;

    // All three are set together by addCategorySection and are null in the flat layout, so a test
    // of this one is enough.
    AM_ControlRef<Flow> categoriesFlow_;
    AM_ControlRef<Flow> subCategoriesFlow_;
    AM_ControlRef<Flow> chosenTagsFlow_;
    // What the last two hold.
    std::optional<AM_Tags::GroupID> offeredCategory_;
    // Only tags of sub-categories, so it may be shorter than the list in the selection.
    std::vector<AM_Tags::TagID> listedTags_;
};
