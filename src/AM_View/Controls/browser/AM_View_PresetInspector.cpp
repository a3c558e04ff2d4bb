// The inspector's rows and sections, and what they show.
#include "AM_View/Controls/browser/AM_View_PresetInspector.h"

#include "AM_View/Controls/browser/BrowserSupport.h"
#include "AM_View/Controls/captions/AM_View_Header.h"
#include "AM_View/Controls/captions/AM_View_Label.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"
#include "presets/basics/PresetMessages.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/ShownPresets.h"

namespace {

constexpr AM_PortDescriptor inspectorPorts[] = {
    {"Name", PortKind::text},        {"Path", PortKind::text},      {"Author", PortKind::text},
    {"Description", PortKind::text}, {"Usage", PortKind::text},     {"Category", PortKind::text},
    {"Features", PortKind::text},    {"Character", PortKind::text}, {"Bank", PortKind::text}};
constexpr std::string_view inspectorColours[] = {"Background",        "Frame",
                                                 "Header Background", "Header Text",
                                                 "Header Frame",      "Header Line",
                                                 "Tag Background",    "Tag Frame",
                                                 "Tag Text",          "Name Background",
                                                 "Name Text",         "Path Background",
                                                 "Path Text",         "Author Background",
                                                 "Author Text",       "Scrollbar Background",
                                                 "Scrollbar Frame",   "Scrollbar Handle",
                                                 "Separator Line"};
constexpr std::string_view inspectorGraphics[] = {"Background", "Triangle Open", "Triangle Closed"};

}  // namespace

const AM_ControlType AM_View_PresetInspector::type =
    AM_ControlType::of<AM_View_PresetInspector>("PresetInspector", {100, 100});

AM_View_PresetInspector::AM_View_PresetInspector(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : TagSectionsView(
          viewMan, bounds, type,
          {.ports = inspectorPorts, .colours = inspectorColours, .graphics = inspectorGraphics},
          {scrollBarBackgroundColour, separatorColour, openTriangleGraphic}) {
    getPropertyDescriptions().reset();
}

AM_Properties AM_View_PresetInspector::ownProperties() {
    return {{"content font size", contentFontSize_, 0, 99, 10, 1}};
}

void AM_View_PresetInspector::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_PresetChanged, AM_Message_PresetListReady,
                   AM_Message_SelectionChanged, AM_Message_TagInspectorToggled>())
        requestRefresh();
    TagSectionsView::receiveMessage(sender, message);
}

void AM_View_PresetInspector::setParameterValue(int port, const AM_PortValue& value) {
    requestRefresh();
    TagSectionsView::setParameterValue(port, value);
}

void AM_View_PresetInspector::buildContent(AM_Layout::Stack& column,
                                           const AM_Tags::Description& tags) {
    name_ = &addLabel(column, "Name", nameBackgroundColour);
    name_->setFont(getHeaderFont());
    path_ = &addLabel(column, "Path", pathBackgroundColour);
    bank_ = &addLabel(column, "Bank", authorBackgroundColour);
    author_ = &addLabel(column, "Author", authorBackgroundColour);
    description_ = &addTextSection(column, "Description");
    usage_ = &addTextSection(column, "Usage");
    for (TagSection& section : sections_) {
        section = {section.group, section.parameter};
        if (!tags.findGroupByName(section.group))
            continue;
        addSeparator(column);
        AM_View_Header& header =
            addSection(column, viewMan().prompts().getLocale().getString(section.group));
        header.menuDelegate = this;
        section.header = &header;
        section.flow = &addFlow(header, section.group);
    }
}

AM_View_Label& AM_View_PresetInspector::addLabel(AM_ViewControl& parent, std::string_view name,
                                                 int groundSlot) {
    auto& label = addRow<AM_View_Label>(parent);
    label.setName(name);
    label.setLabelText("");  // else an empty description would show the text it was made with
    label.setColour(getColour(groundSlot), AM_View_Label::backgroundColour);
    label.setColour(getColour(groundSlot + 1), AM_View_Label::textColour);
    label.setFont(getFont());
    label.setFontSize(limitedSize(contentFontSize_, 0.0f, 99.0f));
    label.setFontAlignment(AM_TextAlignment::left);
    label.setFontVAlignment(AM_TextVAlignment::centre);
    return label;
}

AM_View_Label& AM_View_PresetInspector::addTextSection(AM_Layout::Stack& column,
                                                       std::string_view name) {
    addSeparator(column);
    AM_View_Label& text =
        addLabel(addSection(column, viewMan().prompts().getLocale().getString(name)), name,
                 authorBackgroundColour);
    text.setLabelText("");  // stands in for a long text that is empty
    text.setMultiLine(getLineHeight());
    return text;
}

void AM_View_PresetInspector::fitContent(AM_Context& context, float width) {
    for (AM_View_Label* text : {description_, usage_}) {
        text->setSize({width, 0.0f});
        text->setSize(
            {width, static_cast<float>(text->layoutTextLines(context).size()) * getLineHeight()});
    }
}

void AM_View_PresetInspector::refresh(const AM_Tags::Description& tags) {
    const ModulePresetList& list = *getList();
    const bool isSingle = list.shown().countSelected() <= 1;
    const bool isInLibrary = list.current().getCurrentID().has_value();
    // Files of other formats carry no texts.
    const bool hasTexts =
        isSingle && (!isInLibrary || list.current().getCurrentExtension() == ".qpf");

    name_->setLabelText(isSingle ? list.current().getCurrentName() : "[Multiple Selection]");
    path_->setLabelText(!isSingle     ? ""
                        : isInLibrary ? spellFolder(list.current().getCurrentPreset().folder)
                                      : "[Loaded]");
    showTexts(list, hasTexts);
    for (const TagSection& section : sections_) {
        if (!section.header)
            continue;
        showTags(section, tags, hasTexts ? readCoreText(viewMan(), section.parameter) : "",
                 isInLibrary);
        showInBrowser(section.header, list.isTagInspectorShown());
        showInBrowser(section.header->getPreviousControl(), list.isTagInspectorShown());
    }
}

void AM_View_PresetInspector::showTexts(const ModulePresetList& list, bool hasTexts) {
    const auto read = [&](std::string_view parameter, std::string_view standIn = {}) {
        const std::string text = hasTexts ? readCoreText(viewMan(), parameter) : "";
        return text.empty() ? std::string(standIn) : text;
    };
    showInBrowser(bank_, hasTexts);
    showInBrowser(author_, hasTexts);
    bank_->setLabelText(
        list.prompts().text("in {bank}", {{"bank", read("MetaB", AM_Presets::noBankName)}}));
    author_->setLabelText(
        list.prompts().text("by {author}", {{"author", read("MetaA", AM_Presets::noAuthorName)}}));
    description_->setLongText(read("MetaD"));
    usage_->setLongText(read("MetaH"));
}

void AM_View_PresetInspector::showTags(const TagSection& section, const AM_Tags::Description& tags,
                                       std::string_view names, bool isInLibrary) {
    clearFlow(*section.flow);
    const AM_Tags::TagGroup* group = tags.findGroupByName(section.group);
    if (!group)
        return;
    using enum AM_Tags::NameForm;
    const bool isFlattened = !tags.displaysGroups && section.group == AM_Tags::categoriesGroupName;
    const int ground = isInLibrary ? int{tagBackgroundColour} : headerBackgroundColour;
    for (const TagID tag : tags.buildTagList(names, *group)) {
        TagChip& chip = addChip(*section.flow,
                                tags.getTagDisplayName(tag, isFlattened ? alternative : qualified),
                                {makeLook(ground, tagFrameColour, tagTextColour)});
        chip.id = tag;
        chip.onPress = [this, name = section.group](TagChip& pressed, vec2 point,
                                                    unsigned modifiers) {
            if (modifiers & AM_Modifier::secondary)
                showTagMenu(name, &pressed, point, modifiers);
        };
    }
}
