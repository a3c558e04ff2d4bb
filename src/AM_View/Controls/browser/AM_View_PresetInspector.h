// What is known of the current preset: name, place, bank, author, texts, and tags to edit.
#pragma once

#include "AM_View/Controls/browser/TagSectionsView.h"
#include "presets/tags/AM_Tags_Description.h"

#include <array>

class AM_View_Label;

// Texts and tags are read from the sound's own parameters; the ports only say when they change.
class AM_View_PresetInspector : public TagSectionsView, public AM_View_MenuDelegate {
public:
    static const AM_ControlType type;
    // Each text's colour follows that of its ground.
    enum ColourSlot {
        tagBackgroundColour = 6,
        tagFrameColour,
        tagTextColour,
        nameBackgroundColour,
        pathBackgroundColour = 11,
        authorBackgroundColour = 13,
        scrollBarBackgroundColour = 15,
        separatorColour = 18,
    };
    enum GraphicSlot { openTriangleGraphic = 1 };

    AM_View_PresetInspector(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    std::optional<bool> contextMenu(AM_ViewControl& sender, vec2 point,
                                    unsigned modifiers) override;

private:
    using TagID = AM_Tags::TagID;

    struct TagSection {
        std::string_view group;
        std::string_view parameter;  // of "PCore", which names the sound's tags
        AM_ControlRef<> header = {};
        AM_ControlRef<AM_Layout::LineFlow> flow = {};
    };

    AM_Properties ownProperties() override;
    void buildContent(AM_Layout::Stack& column, const AM_Tags::Description& tags) override;
    AM_View_Label& addLabel(AM_ViewControl& parent, std::string_view name, int groundSlot);
    AM_View_Label& addTextSection(AM_Layout::Stack& column, std::string_view name);
    void fitContent(AM_Context& context, float width) override;

    void refresh(const AM_Tags::Description& tags) override;
    void showTexts(const ModulePresetList& list, bool hasTexts);
    void showTags(const TagSection& section, const AM_Tags::Description& tags,
                  std::string_view names, bool isInLibrary);

    void showTagMenu(std::string_view group, const TagChip* chip, vec2 point, unsigned modifiers);
    void addTagItems(AM_Menu::Menu& menu, const AM_Tags::TagGroup& group, AM_Tags::NameForm form,
                     const AM_Tags::TagsByGroup& presetTags);
    void setTag(TagID tag, bool isSet);
    void createSearchFromTags();

    float contentFontSize_;
    AM_ControlRef<AM_View_Label> name_, path_, bank_, author_, description_, usage_;
    std::array<TagSection, 3> sections_{{{AM_Tags::categoriesGroupName, "MetaCat"},
                                         {AM_Tags::featuresGroupName, "MetaF"},
                                         {AM_Tags::characterGroupName, "MetaCha"}}};
};
