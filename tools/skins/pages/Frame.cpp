// What holds a skin together: colours, the top bar, and the panes of the pages.
#include "pages/Pages.h"

#include <fmt/format.h>

namespace {

constexpr Box tabsBox{168, 16, 288, 32};
constexpr double barRadius = 8;

// Also those that a theme adds, but for a 32nd: a music program that is still open after an update
// may hold an older library, which takes all bits for the first page, and hides the tabs elsewhere.
constexpr uint32_t allPages = 0x7FFFFFFF;

// The editor finds these panes by their names.
constexpr std::string_view presetsPane = "PresetBrowserOVL";
constexpr std::string_view settingsPane = "preferencesPane";

void defineColours(Script& script) {
    for (const Colour grey : Palette::greys)
        script.define(grey);
    for (const Hue& hue : Palette::hues)
        script.define(hue);
    script.defineGradient(panelGradient.name, Palette::panelTop, Palette::panelBottom);
}

// Colours and pictures that the editor finds by their names.
void defineWellKnown(Script& script) {
    script.define(Colour{"ModMatrixBeamOver", Palette::sky.full.rgb});
    script.define(Colour{"ModMatrixBeamOut", Palette::muted.rgb});
    script.define(Colour{"CC select", Palette::sky.full.rgb});

    const Box lock{0, 0, 14, 7};
    script.add(Picture("Lock", lock)
                   .fill(Outline::rounded(lock, 2.5), Palette::gold.full)
                   .fill(Outline::rounded({4.4, 3, 5.2, 3.2}, 0.6), Palette::ground)
                   .stroke("M5.6 3V2.6A1.4 1.4 0 0 1 8.4 2.6V3", Palette::ground, 0.9));
}

void writeTabNames(Panel& pane, const Design& design) {
    double index = 0;
    for (const Page& page : design.pages) {
        pane.label(tabsBox.column(index++, double(design.pages.size())), page.name,
                   {Palette::text, Align::centre, 13});
    }
}

void writeTabs(Panel& pages, const Design& design) {
    const auto count = double(design.pages.size());
    const auto raised = [&](double position) {
        return tabsBox.local().column(position * (count - 1), count).inset(2);
    };
    const auto plateAt = [&](double position) {
        return Outline::rounded(raised(position), cornerRadius);
    };
    const auto barAt = [&](double position) { return litBar(raised(position)); };

    pages.script().addHeading("Tabs");
    pages.control("LayerSelector", "Tabs", tabsBox)
        .set({{"clientpane", pages.name()}})
        .picture(0, plate(tabsBox, Palette::panelBottom, barRadius))
        .picture(1, Picture(pictureName("tab", raised(0)), tabsBox)
                        .morph(plateAt, {Palette::on})
                        .morph(barAt, {design.accent.full}))
        .bind("integer", "LayMem:LayMem1");
    writeTabNames(pages, design);
}

Panel writeGround(Panel& parent, std::string_view name, const Box& box) {
    return parent.pane(name, box, [](Control& pane) { pane.colour(0, Palette::ground); });
}

// As a child of the pages it closes whenever a tab is clicked. It hides which tab is chosen.
void writeOverlay(Panel& pages, std::string_view name, const Page& page, const Design& design) {
    Panel overlay = pages.pane(name, pages.box(), [](Control& pane) {
        pane.set({{"hideOnInit", "YES"}, {"clickThrough", "YES"}});
    });
    overlay.decoration({tabsBox.x, tabsBox.y}, plate(tabsBox, Palette::panelBottom, barRadius));
    writeTabNames(overlay, design);
    Panel content = writeGround(overlay, std::string(page.name) + " page", pageBox);
    page.write(content, design);
}

void writePages(Panel& editor, const Design& design) {
    Panel pages = editor.pane("Pages", {0, 0, pageBox.width, pageBox.bottom()}, [&](Control& pane) {
        int layer = 0;
        for (const Page& page : design.pages)
            pane.set({{"layer", page.name, layer++}});
    });
    Panel everyPage = pages.onLayers(allPages);
    writeTabs(everyPage, design);
    uint32_t layer = 1;
    for (const Page& page : design.pages) {
        Panel content = pages.onLayers(layer).pane(std::string(page.name) + " page", pageBox);
        page.write(content, design);
        layer <<= 1;
    }

    writeOverlay(everyPage, settingsPane, {"Settings", writeSettingsPage}, design);
    writeOverlay(everyPage, presetsPane, {"Presets", writePresetsPage}, design);
    writePresetPanes(everyPage);
}

void writeLogo(Panel& bar, const Design& design) {
    constexpr double width = 3.4;
    constexpr Point corners[] = {{4, 7}, {12, 25}, {20, 7}};
    std::string ends;
    for (const Point corner : corners)
        ends += Outline::circle(corner, width / 2);
    bar.decoration(
        {14, 16},
        Picture("logo", {0, 0, 24, 32})
            .stroke(Outline::through(corners), design.accent.full, width)
            .fill(ends, design.accent.full)
            .fill(Outline::rounded({12 - width / 2, 5.3, width, 7.4}, width / 2), Palette::text));
    const size_t dash = design.name.find('-');
    bar.label({44, 16, 68, 32}, design.name.substr(0, dash),
              {Palette::text, Align::left, 20, Weight::semiBold});
    bar.label({110, 16, 48, 32}, design.name.substr(dash),
              {design.accent.full, Align::left, 20, Weight::semiBold});
    Control help = bar.control("Button On-Off", "Help", {14, 16, 144, 32});
    help.set({{"PushOnly", "Yes", 1}, {"help", "User guide and soundsets"}});
    setCommand(help, "_web");
}

Picture barSwitch(const Panel& bar, const Box& box, const Icon& icon, bool isOn) {
    Picture picture(pictureName(icon.name, box, isOn ? "on" : "off"), box);
    picture.fill(Outline::rounded(box.local(), cornerRadius), isOn ? Palette::on : Palette::raised);
    if (isOn)
        picture.fill(litBar(box.local(), 16), bar.hue().full);
    return picture.icon(icon, box.local().centre(), isOn ? bar.hue().full : Palette::soft);
}

void writeOverlayButton(Panel& bar, const Box& box, std::string_view name, const Icon& icon,
                        std::string_view pane) {
    bar.control("Button On-Off", name, box)
        .set({{"clientpane", pane, 1},
              {"rivalpane", pane == presetsPane ? settingsPane : presetsPane, 1}})
        .picture(2, barSwitch(bar, box, icon, true))
        .picture(3, barSwitch(bar, box, icon, false));
}

// Values can be typed while it is on; then it also frames the control that gets them.
void writeKeySwitch(Panel& bar, const Box& box) {
    bar.control("KeyFocusViz", "Type values", box)
        .set({{"Speed", 25}, {"Excess", 3}, {"Frame", 1.5}, {"Corner", 8}})
        .colour(4, bar.hue().full)
        .picture(2, barSwitch(bar, box, Icons::typing, false))
        .picture(3, barSwitch(bar, box, Icons::typing, true));
}

void writePresetDisplay(Panel& bar, const Design& design) {
    bar.decoration({520, 16}, plate({0, 0, 272, 32}, Palette::panelBottom, barRadius));
    Control previous = bar.iconButton({520, 16, 32, 32}, "Previous preset", Icons::previous);
    setCommand(previous, "pvpr");
    Control next = bar.iconButton({760, 16, 32, 32}, "Next preset", Icons::next);
    setCommand(next, "nepr");

    Control display = bar.control("InfoDisplay", "Preset name", {552, 16, 208, 32});
    setTextStyle(display, {.weight = Weight::medium});
    display.colour(2, Palette::text)
        .colour(3, design.accent.full)
        .colour(4, Palette::track)
        .set({{"infodisplaytype", "1"},
              {"bigFontScale", 1.37},
              {"topOffset", 0.05},
              {"bottomOffset", 0.47},
              {"bigOffset", 0.19}});

    const Box save{800, 16, 56, 32};
    bar.decoration({save.x, save.y}, plate(save, Palette::raised));
    bar.control("PresetSaver", "Save", save);
    bar.label(save, "Save", {Palette::text, Align::centre, 12});
}

// The editor gives the button its highlight while there is a step to take.
void writeHistoryButton(Panel& bar, const Box& box, const std::string& action, std::string_view key,
                        const Icon& icon) {
    const Point centre = box.local().centre();
    bar.script().add(Picture(action + "Highlight", box).icon(icon, centre, Palette::soft));
    bar.decoration({box.x, box.y}, Picture(action + " idle", box).icon(icon, centre, Palette::dim));
    Control button = bar.iconButton(box, action + "Button", icon);
    setCommand(button, icon.name);
    button.set({{"help", fmt::format("{} ({})", action, key)}});
}

// The meter's parameter spans -100 to +6 dB; the bar begins at -52 dB.
double audibleShare(double position) {
    constexpr double start = 0.45;
    return std::max(position - start, 0.0) / (1 - start);
}

void writeTopBar(Panel& editor, const Design& design) {
    editor.script().addHeading("Top bar");
    writeLogo(editor, design);
    writeOverlayButton(editor, {480, 16, 32, 32}, "Browse presets", Icons::list, presetsPane);
    writePresetDisplay(editor, design);
    writeHistoryButton(editor, {872, 16, 32, 32}, "Undo", "Alt-Z", Icons::undo);
    writeHistoryButton(editor, {904, 16, 32, 32}, "Redo", "Alt-Shift-Z", Icons::redo);
    writeKeySwitch(editor, {944, 16, 32, 32});
    editor.knob({{992, 8}, 48, "main:CcOp"});
    editor.label({1048, 16, 48, 16}, "Output", {.align = Align::left});
    editor.value({1096, 16, 40, 16}, "main:CcOp", Align::right);
    editor.meter({1048, 41, 88, 6}, "PCore:outPeak", audibleShare);
    writeOverlayButton(editor, {1152, 16, 32, 32}, "Settings", Icons::settings, settingsPane);
}

// The editor begins with the first of these files. Through them it offers the skin beside the
// user's themes, and opens with the one that was chosen.
void writeSkinChoice(Files& files, const std::string& edition, const std::string& skin) {
    files["Scripts/" + edition + ".txt"] =
        "ALTERNATIVE filename='" + skin + "' name='Standard'\nINCLUDE filename='default'\n";
    files["Scripts/" + edition + "default.txt"] = "INCLUDE filename='" + skin + "'\n";
}

}  // namespace

void writeSkin(Files& files, const Design& design) {
    Script script(files);
    script.define(design.accent);
    defineColours(script);
    defineWellKnown(script);

    Panel root(script, "root", editorBox, design.accent);
    Panel editor = writeGround(root, "MainPane", editorBox);
    writePages(editor, design);
    writeTopBar(editor, design);
    writeBottomStrip(editor, design);
    const std::string skin = design.name + " Standard.txt";
    script.store("Scripts/" + skin, "The skin of " + design.name + ".");
    writeSkinChoice(files, design.name, skin);
}

void writePreferencesMenu(Files& files) {
    Script script(files);
    defineColours(script);
    Panel parent(script, "*placeholder*", editorBox, Palette::sky);
    Panel page = writeGround(parent, settingsPane, pageBox);
    writePreferences(page, pageBox.height);
    script.store("Scripts/PreferencesMenu.txt", "The settings, for a skin that has none.");
}
