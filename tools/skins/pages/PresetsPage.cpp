// The page Presets, and the two panes that go with it: a preset's tags, and a module's presets.
// The editor finds the controls whose names begin with "_" by those names.
#include "pages/Pages.h"

#include <fmt/format.h>

namespace {

constexpr Box listIconBox{0, 0, rowHeight - 2, rowHeight - 2};
constexpr double thumbWidth = 4;
constexpr std::string_view tagPane = "TagPane";

constexpr Icon starIcon{"star",
                        "M0 -5L1.47 -1.52L5.23 -1.2L2.38 1.27L3.23 4.95L0 3L-3.23 4.95"
                        "L-2.38 1.27L-5.23 -1.2L-1.47 -1.52Z"};
constexpr Icon folderIcon{"files", "M-6 -4.5H-2L-.5 -2.5H6V4.5H-6Z"};
constexpr Icon tagIcon{"tag", "M-5 -5H0L6 1L1 6L-5 0ZM-2.4 -2.2H-2"};
constexpr Icon bankIcon{"bank", "M-6 -2L0 -5L6 -2L0 1ZM-6 2L0 5L6 2"};
constexpr Icon authorIcon{
    "author", "M-2.5 -3A2.5 2.5 0 1 0 2.5 -3A2.5 2.5 0 1 0 -2.5 -3M-5 5.5Q-5 2 0 2Q5 2 5 5.5"};
constexpr Icon searchIcon{"search", "M-6 -1.5A4.5 4.5 0 1 0 3 -1.5A4.5 4.5 0 1 0 -6 -1.5M2 2L6 6"};
constexpr Icon historyIcon{"history",
                           "M-5.5 0A5.5 5.5 0 1 0 5.5 0A5.5 5.5 0 1 0 -5.5 0M0 -3V0L2 1.5"};
constexpr Icon junkIcon{"junk", "M-5 0A5 5 0 1 0 5 0A5 5 0 1 0 -5 0M-3.5 3.5L3.5 -3.5"};
constexpr Icon noneIcon{"none", "M-4 0H4"};
constexpr Icon moreIcon{"more", "M-5.5 -.5H-4.5V.5H-5.5ZM-.5 -.5H.5V.5H-.5ZM4.5 -.5H5.5V.5H4.5Z"};
constexpr Icon foldedIcon{"folded", "M-1.5 -3.5L2 0L-1.5 3.5"};
constexpr Icon editIcon{"edit", "M-5 5L-4.3 1.8L2.5 -5L5 -2.5L-1.8 4.3Z"};

constexpr std::pair<const char*, Icon> folderIcons[] = {{"BrowserIcon-FileFolder", folderIcon},
                                                        {"BrowserIcon-TagsFolder", tagIcon},
                                                        {"BrowserIcon-AuthorFolder", authorIcon},
                                                        {"BrowserIcon-BankFolder", bankIcon},
                                                        {"BrowserIcon-FavFolder", starIcon},
                                                        {"BrowserIcon-SearchFolder", historyIcon},
                                                        {"BrowserIcon-SavedSearch", searchIcon},
                                                        {"BrowserIcon-UntaggedFolder", noneIcon},
                                                        {"JunkIcon", junkIcon}};

// The same in all editions.
constexpr Colour favouriteColours[] = {{"Favourite 1", 0xF5CD6B}, {"Favourite 2", 0xFF8A6B},
                                       {"Favourite 3", 0xF794C4}, {"Favourite 4", 0xB7A0FF},
                                       {"Favourite 5", 0x66BDFF}, {"Favourite 6", 0x5FDDB7},
                                       {"Favourite 7", 0xC2E462}, {"Favourite 8", 0xC3CBD8}};

Picture listIcon(std::string name, const Icon& icon) {
    return Picture(std::move(name), listIconBox)
        .icon(icon, listIconBox.centre(), Palette::muted, 1.3);
}

void addBrowserIcons(Script& script) {
    for (const auto& [name, icon] : folderIcons)
        script.add(listIcon(name, icon));
    int set = 0;
    for (const Colour colour : favouriteColours) {
        script.define(colour);
        script.add(Picture(fmt::format("FavIcon-{}", ++set), listIconBox)
                       .solidIcon(starIcon, listIconBox.centre(), colour));
    }
}

// ---- Stacks: the page makes room for what comes and goes ----

enum class Stretch { none, across, down, both };

Control stretch(Control control, Stretch way) {
    if (way == Stretch::across || way == Stretch::both)
        control.set({{"Resize Type H", "Flexible"}});
    if (way == Stretch::down || way == Stretch::both)
        control.set({{"Resize Type V", "Flexible"}});
    return control;
}

Panel addStack(Panel& parent, std::string_view name, const Box& box, Stretch way, double margin,
               const std::function<void(Control&)>& describe = {}) {
    Control stack = stretch(parent.control("Layout-Stack", name, box), way);
    stack.set({{"align (non orientation)", "min"}, {"margin H", margin}});
    if (describe)
        describe(stack);
    return {parent.script(), stack.name(), box, parent.hue()};
}

Panel addLine(Panel& parent, std::string_view name, const Box& box) {
    return addStack(parent, name, box, Stretch::across, 8, [](Control& stack) {
        stack.set({{"orientation", "horizontal"}, {"spacing", 8}});
    });
}

Panel addStackedPanel(Panel& parent, std::string_view name, const Box& box) {
    const std::string shape = parent.script().addShape(
        "stacked panel", "rounded rect",
        {{"border", 0.0}, {"radius", 0.08}, {"colour", panelGradient.name}});
    return addStack(parent, name, box, Stretch::both, 8,
                    [&](Control& stack) { stack.graphic(0, shape); });
}

void addGap(Panel& stack, const Box& box) {
    stack.control("Layout-Spacer", "Gap", box);
}

void addFootRule(Panel& stack, const Box& box) {
    Panel line = addLine(stack, "Foot rule", box);
    stretch(line.control("Layout-Spacer", "Line", box), Stretch::across).colour(0, Palette::line);
}

// ---- Widgets ----

Control addLiveLabel(Panel& panel, std::string_view name, const Box& box, const TextStyle& style) {
    Control label = panel.control("Label", name, box);
    setTextStyle(label.colour(1, style.colour), style);
    return label;
}

void addViewTab(Panel& head, std::string_view name, const Box& box, std::string_view text) {
    head.control("Button On-Off", name, box)
        .picture(2, Picture(pictureName("view tab", box), box)
                        .fill(Outline::rounded(box.local(), cornerRadius), Palette::on)
                        .fill(litBar(box.local()), head.hue().full))
        .picture(3, plate(box, Palette::raised));
    head.label(box, text, {Palette::text});
}

// Its icon is `lit` while it is on.
Control addSquareButton(Panel& panel, std::string_view name, Point corner, const Icon& icon,
                        Colour ground, Colour lit) {
    const Box box{corner.x, corner.y, rowHeight, rowHeight};
    const auto face = [&](Colour colour) {
        Picture picture(fmt::format("{} {} {}", icon.name, ground.name, colour.name), box);
        if (!ground.name.empty())
            picture.fill(Outline::rounded(box.local(), cornerRadius), ground);
        return picture.icon(icon, box.local().centre(), colour);
    };
    return panel.control("Button On-Off", name, box)
        .picture(2, face(lit))
        .picture(3, face(Palette::soft));
}

Control addCommandButton(Panel& panel, std::string_view name, Point corner, const Icon& icon,
                         std::string_view command, Colour ground = {}) {
    Control button = addSquareButton(panel, name, corner, icon, ground, Palette::soft);
    setCommand(button, command);
    return button;
}

Control addRowView(Panel& panel, std::string_view type, std::string_view name, const Box& box) {
    return stretch(panel.control(type, name, box), Stretch::both)
        .set({{"font", "Inter-Regular"},
              {"Line Height", rowHeight},
              {"Scroll Thumb Width", thumbWidth}})
        .colour(1, Palette::soft)
        .colour(2, Palette::on)
        .colour(3, panel.hue().full)
        .colour(5, Palette::dim);
}

void addFolderTree(Panel& panel, std::string_view name, const Box& box) {
    const auto triangle = [](const Icon& icon) {
        return Picture(std::string(icon.name), listIconBox)
            .solidIcon(icon, {10, 11}, Palette::muted);
    };
    addRowView(panel, "PresetManager", name, box)
        .set({{"Text Size", 12}, {"Scrollbar Width", 8}, {"Text Distance to Icon", 19}})
        .colour(6, Palette::raised)
        .picture(1, triangle({"branch open", "M-3 -1.6H3L0 2.2Z"}))
        .picture(2, triangle({"branch closed", "M-1.6 -3V3L2.2 0Z"}));
}

void addPresetList(Panel& panel, std::string_view name, const Box& box) {
    addRowView(panel, "PresetSelector", name, box)
        .set({{"Font Size", 12}, {"Icon Position", "right"}, {"Column Gap", 8}})
        .colour(10, Palette::muted)
        .colour(14, Palette::raised)
        .colour(15, Palette::line);
}

// The tag filter or the inspector: 200 wide, and a scroll bar.
Control addSections(Panel& panel, std::string_view type, std::string_view name, const Box& box,
                    int triangleSlot) {
    return stretch(panel.control(type, name, box), Stretch::down)
        .set({{"font", "Inter-Regular"},
              {"header font", "Inter-Medium"},
              {"layout line height", 20},
              {"scrollbar width", box.width - 200},
              {"header font size", 12},
              {"header upper case", "NO"},
              {"header triangle position", "right"},
              {"tag item height", 22},
              {"tag corner radius", 11},
              {"tag text marginH", 8},
              {"tag font size", 11},
              {"tag font v offset", -1.5}})
        .colour(3, Palette::text)
        .picture(triangleSlot, listIcon("section open", Icons::down))
        .picture(triangleSlot + 1, listIcon("section closed", foldedIcon));
}

void addTagFilter(Panel& panel, const Box& box) {
    const Hue& hue = panel.hue();
    Control filter = addSections(panel, "TagFilter", "_TagFilterView", box, 4);
    filter.set({{"favourites as icons", "YES"}}).picture(3, listIcon("remove tag", Icons::cross));
    const std::pair<int, Colour> colours[] = {
        {6, Palette::line},                                               // separators
        {7, Palette::raised}, {19, Palette::raised}, {9, Palette::soft},  // off
        {10, hue.full},       {12, Palette::ground},                      // on
        {20, hue.tint},       {21, hue.full},        {22, hue.full},      // open categories
        {18, Palette::dim}};
    for (const auto& [slot, colour] : colours)
        filter.colour(slot, colour);
}

// ---- The three panels ----

void writeLibraryPanel(Panel& browser) {
    Panel panel = addStackedPanel(browser, "_PresetManagerStack", {8, 64, 232, 544});
    Panel head = panel.pane("Library head", {16, 64, 216, 72});
    head.title({24, 72}, "Library");
    addViewTab(head, "_DirectoryButton", {24, 104, 96, rowHeight}, "Folders");
    addViewTab(head, "_SearchButton", {128, 104, 96, rowHeight}, "Tags");

    Panel root = addLine(panel, "_DisplayRootStack", {16, 136, 216, rowHeight});
    stretch(addLiveLabel(root, "_DisplayPathLabel", {24, 136, 168, rowHeight},
                         {panel.hue().full, Align::left, 12}),
            Stretch::across);
    addCommandButton(root, "_ClearFolderButton", {200, 136}, Icons::cross, "cleF")
        .set({{"PushOnly", "Yes", 1}, {"help", "Show all folders again"}});

    const Box view{16, 136, 224, 432};
    Panel tree = addStack(panel, "_PresetManagerFrameStack", view, Stretch::down, 0);
    addFolderTree(tree, "_PresetManagerView", view);
    Panel filter = addStack(panel, "_TagFilterFrameStack", view, Stretch::down, 8);
    addTagFilter(filter, {24, 136, 210, 432});

    addFootRule(panel, {16, 568, 216, 1});
    Panel foot = panel.pane("Library foot", {16, 569, 216, 39});
    Control indicator =
        foot.control("StateButton", "_DatabaseUpdateIndicator", {24, 576, 200, rowHeight});
    setTextStyle(indicator, captionStyle);
}

void writeSearchLine(Panel& panel) {
    Panel line = addLine(panel, "Search line", {256, 104, 688, rowHeight});
    const Box box{264, 104, 400, rowHeight};
    Panel field = line.pane("Search field", {box.x, box.y, box.width + 8, box.height});
    field.decoration({box.x, box.y},
                     Picture("search field", box)
                         .draw(Outline::rounded(box.local().inset(0.5), cornerRadius),
                               {Palette::well, Palette::line})
                         .icon(searchIcon, {14, 12}, Palette::muted, 1.3));
    Control input = field.control("TextInput", "_SearchTextInput", {294, 104, 370, rowHeight});
    setTextStyle(input, fieldStyle);
    input.set({{"empty string replace", "Search by name, author or #tag"}})
        .colour(2, Palette::text)
        .colour(3, Palette::muted)
        .colour(4, Palette::muted)
        .colour(5, Palette::muted);

    addCommandButton(line, "_FolderUpButton", {680, 104}, Icons::up, "folU", Palette::raised)
        .set({{"PushOnly", "Yes", 1}, {"help", "To the folder above"}});
    stretch(addLiveLabel(line, "_ShownFolderLabel", {712, 104, 160, rowHeight},
                         {Palette::soft, Align::left, 12}),
            Stretch::across);
    // On while junk is hidden, which is the usual case; lit is what stands out.
    const Box square{880, 104, rowHeight, rowHeight};
    addCommandButton(line, "_ShowJunkButton", {square.x, square.y}, junkIcon, "tgsj",
                     Palette::raised)
        .set({{"help", "Show or hide junk"}})
        .picture(3, Picture("junk shown", square)
                        .fill(Outline::rounded(square.local(), cornerRadius), Palette::on)
                        .icon(junkIcon, square.local().centre(), panel.hue().full));
    addSquareButton(line, "_ViewMenuButtonPS", {912, 104}, moreIcon, Palette::raised,
                    Palette::soft);
}

// The frame's columns leave gaps of 6; the margin makes them 8.
void writePresetsPanel(Panel& browser) {
    Panel column = addStack(browser, "_PresetSelectorStack", {246, 64, 708, 544}, Stretch::none, 2);
    Panel panel = addStackedPanel(column, "Presets panel", {248, 64, 704, 544});
    panel.pane("Presets head", {256, 64, 216, 40}).title({264, 72}, "Presets");
    writeSearchLine(panel);
    addGap(panel, {256, 128, 8, 8});
    addPresetList(panel, "_PresetSelectorView", {256, 136, 688, 432});
    addFootRule(panel, {256, 568, 688, 1});

    Panel foot = panel.pane("Presets foot", {256, 569, 688, 39});
    const Box restore{264, 576, 72, rowHeight};
    foot.pushButton(restore, "_RestoreButton");
    foot.label(restore, "Restore", {Palette::text});
    addLiveLabel(foot, "_RestoreLabel", {344, 576, 264, rowHeight}, captionStyle);
    foot.slider(foot.caption({{624, 576}, 56, 112}, "Random"), "main:RnDm");
    foot.value({796, 580, 40, lineHeight}, "main:RnDm", Align::right);
    const Box randomize{848, 576, 88, rowHeight};
    Control button = foot.pushButton(randomize, "Randomize");
    setCommand(button, "rndm");
    foot.label(randomize, "Randomize", {Palette::text});
}

void writeDetailsPanel(Panel& browser) {
    Panel panel = addStackedPanel(browser, "_PresetInspectorStack", {960, 64, 232, 544});
    Panel head = panel.pane("Details head", {968, 64, 216, 42});
    head.title({976, 72}, "Details");
    addSquareButton(head, "Edit tags", {1096, 72}, editIcon, {}, panel.hue().full)
        .set({{"help", "Tag this sound"}})
        .opens(tagPane);
    const Box tagsSwitch{1124, 72, rowHeight, rowHeight};
    addCommandButton(head, "_ShowTagInspectorButton", {tagsSwitch.x, tagsSwitch.y}, tagIcon, "tgti")
        .set({{"help", "Show or hide tags"}})
        .picture(3, Picture("tags hidden", tagsSwitch)
                        .icon(tagIcon, tagsSwitch.local().centre(), Palette::dim));
    addSquareButton(head, "_ViewMenuButtonPI", {1152, 72}, moreIcon, {}, Palette::soft);

    Panel body = addStack(panel, "Details", {968, 106, 224, 494}, Stretch::down, 8);
    Control inspector =
        addSections(body, "PresetInspector", "_PresetInspectorView", {976, 106, 210, 494}, 1);
    inspector.set({{"content font size", 12}})
        .colour(6, Palette::raised)
        .colour(8, Palette::soft)
        .colour(10, Palette::text)
        .colour(12, Palette::muted)
        .colour(14, Palette::soft)
        .colour(17, Palette::dim)
        .colour(18, Palette::line);
    const std::pair<std::string_view, std::string_view> ports[] = {
        {"Name", "PFile"},        {"Path", "PFold"},        {"Author", "MetaA"},
        {"Description", "MetaD"}, {"Usage", "MetaH"},       {"Category", "MetaCat"},
        {"Features", "MetaF"},    {"Character", "MetaCha"}, {"Bank", "MetaB"}};
    for (const auto& [port, parameter] : ports)
        inspector.bind(port, fmt::format("PCore:{}", parameter));
    addGap(panel, {968, 600, 8, 8});
}

// ---- The panes that float over any page ----

Panel addFloatingPane(Panel& pages, std::string_view name, const Box& box) {
    Panel pane = pages.pane(name, box, [&](Control& control) {
        control.set({{"hideOnInit", "YES"}})
            .picture(0, Picture(pictureName("floating", box), box)
                            .draw(Outline::rounded(box.local().inset(0.5), 8),
                                  {Palette::lane, Palette::rim}));
    });
    addSquareButton(pane, fmt::format("Close {}", name), {box.right() - 36, box.y + 8},
                    Icons::cross, {}, Palette::soft)
        .opens(name);
    return pane;
}

void addTagger(Panel& pane, std::string_view title, const Box& box, std::string_view parameter) {
    pane.captionAbove(box, title);
    Control tagger = pane.control("PresetTagger", fmt::format("{} tagger", title), box);
    setTextStyle(tagger, {});
    tagger.set({{"Rows", box.height / rowHeight}, {"ArrowWidth", 12}})
        .colour(0, Palette::panelBottom)
        .colour(1, Palette::track)
        .colour(2, Palette::soft)
        .colour(3, pane.hue().full)
        .colour(4, Palette::ground)
        .bind("Tags", parameter);
}

void writeTagPane(Panel& pages) {
    Panel pane = addFloatingPane(pages, tagPane, {248, 312, 704, 296});
    addLiveLabel(pane, "_TaggedPresets", {264, 320, 400, rowHeight},
                 {pane.hue().full, Align::left, 13, Weight::medium});
    addTagger(pane, "Categories", {264, 376, 228, 216}, "PCore:MetaCat");
    addTagger(pane, "Features", {508, 376, 212, 216}, "PCore:MetaF");
    addTagger(pane, "Character", {736, 376, 200, 216}, "PCore:MetaCha");
}

void writeModulePresetsPane(Panel& pages) {
    Panel pane = addFloatingPane(pages, modulePresetsPane, {368, 144, 464, 344});
    addLiveLabel(pane, "_PresetType", {384, 152, 400, rowHeight},
                 {pane.hue().full, Align::left, 13, Weight::medium});
    addFolderTree(pane, "_PresetFolders", {376, 184, 176, 264});
    pane.rule({556, 184}, 264);
    addPresetList(pane, "_ModulePresets", {564, 184, 264, 264});
    pane.label({384, 454, 432, rowHeight}, "Right-click what opened this list for its menu.",
               captionStyle);
}

}  // namespace

void writePresetsPage(Panel& page, const Design&) {
    addBrowserIcons(page.script());
    const Box box{8, 64, 1184, 544};
    Control frame = page.control("PresetBrowser", "Preset browser", box);
    // The library and the details take one column each, and the presets the rest.
    frame.set({{"columns", 5}, {"spacing", 6}})
        .colour(4, Palette::muted)
        .colour(8, Palette::text)
        .colour(9, page.hue().tint);
    Panel browser(page.script(), frame.name(), box, page.hue());
    writeLibraryPanel(browser);
    writePresetsPanel(browser);
    writeDetailsPanel(browser);
}

void writePresetPanes(Panel& pages) {
    writeTagPane(pages);
    writeModulePresetsPane(pages);
}
