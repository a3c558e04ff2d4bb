// The floating tools of the GUI editor. The editor finds them, and their fields, by their names.
#include "pages/Pages.h"

#include <fmt/format.h>

namespace {

// Names that begin like this are kept out of the lists of the skin that is being edited.
namespace Tool {
// writeWorkshop() defines these eight from a list of its own, so a colour added here has to be
// added there as well.
constexpr Colour ground{"*i*Ground", Palette::panelTop.rgb};
constexpr Colour well{"*i*Well", Palette::well.rgb};
constexpr Colour raised{"*i*Raised", Palette::raised.rgb};
constexpr Colour rim{"*i*Rim", Palette::rim.rgb};
constexpr Colour lit{"*i*Lit", Palette::sky.tint.rgb};
constexpr Colour accent{"*i*Accent", Palette::sky.full.rgb};
constexpr Colour muted{"*i*Muted", Palette::muted.rgb};
constexpr Colour text{"*i*Text", Palette::text.rgb};
}  // namespace Tool

constexpr double toolRow = 20;  // the inspector's pitch
constexpr double toolMargin = 12;
constexpr double toolTitleHeight = 32;
constexpr double fieldCaptionWidth = 120;

constexpr Icon eyeIcon{"eye", "M-7 0Q0 -8 7 0Q0 8 -7 0M-1 0H1"};
constexpr Icon hiddenIcon{"empty", "M-7 0Q0 7 7 0"};
constexpr Icon itemIcon{"GUI_ItemIcon", "M-6 -5H6V5H-6V-5M-6 -1H6"};

// From the first slot on.
Control withColours(Control control, std::initializer_list<Colour> colours) {
    // The position in the list is the slot, so none can be left out: Palette::invisible holds the
    // place of one that should not be seen.
    int slot = 0;
    for (const Colour colour : colours)
        control.colour(slot++, colour);
    return control;
}

// Places in it count from its own corner.
class ToolPane {
public:
    // The script is held by reference and must outlive the pane. The name is copied, so a
    // temporary string will do.
    ToolPane(Script& script, std::string_view name) : script_(script), name_(name) {}

    static ToolPane open(Script& script, std::string_view name, std::string_view title,
                         const Box& box) {
        script.addHeading(title);
        withColours(script.addControl("Pane", name, box, "editRootControl", 1),
                    {Tool::ground, Tool::rim})
            .set({{"movable", "YES"}, {"hideOnInit", "YES"}, {"disableStandardMenu", "YES"}});
        ToolPane pane(script, name);
        pane.label({toolMargin, 6, 200, toolRow}, title, {Tool::accent, Align::left, 13});
        return pane;
    }

    // The box is passed on unchanged because it already counts from the parent's corner;
    // Panel::control() has to subtract its pane's corner first. The parent is tied by name alone.
    Control add(std::string_view type, std::string_view name, const Box& box,
                std::initializer_list<Colour> colours = {}, uint32_t layers = 1) {
        return withColours(script_.addControl(type, name, box, name_, layers), colours);
    }

    // Adds nothing to the script: it only makes a control's name the parent of what is added next.
    // Adding the control under that name is up to the caller.
    ToolPane inside(std::string_view child) const { return {script_, child}; }

    // The colour of the text goes into slot 1, after an invisible slot 0. clickThrough lets a
    // label lie over a button or a fold without taking its clicks. Labels share one name unless
    // the caller passes another.
    void label(const Box& box, std::string_view text,
               const TextStyle& style = {Tool::muted, Align::left},
               std::string_view name = "*i*Label") {
        Control label = add("Label", name, box, {Palette::invisible, style.colour});
        label.set({{"labeltext", text}, {"clickThrough", "YES"}});
        setTextStyle(label, style);
    }

    // The box includes the caption, which the editor rewrites when it binds the field.
    void field(std::string_view name, const Box& box, std::string_view caption,
               double captionWidth = fieldCaptionWidth) {
        // The value gives up one pixel above and below, which leaves a gap of 2 between stacked
        // fields. A row of {12, 32, 200, 20} with a caption of 100 puts the value at {112, 33,
        // 100, 18}.
        const Box value{box.x + captionWidth, box.y + 1, box.width - captionWidth, box.height - 2};
        Control field =
            add("EditMenus", name, value, {Tool::well, Tool::raised, Tool::text, Tool::lit});
        // setTextStyle() writes font, size and alignment but no colour; the colour of the text is
        // among those passed to add() above.
        setTextStyle(field, {Tool::text});
        // The caption is a child of the field, so it lies at a negative x: with a width of 100 it
        // runs from 100 to 4 left of the value.
        inside(name).label({-captionWidth, 0, captionWidth - 4, value.height}, caption);
    }

    // The text serves as the control's name and as its label. setCommand() turns the command into
    // hexadecimal: "xfrm" becomes 7866726D.
    void commandButton(const Box& box, std::string_view text, std::string_view command) {
        Control button = pushButton(fmt::format("*i*{}", text), box);
        setCommand(button, command);
        label(box, text, {Tool::text});
    }

    Control pushButton(std::string_view name, const Box& box) {
        return add("Button On-Off", name, box,
                   {Tool::raised, Tool::rim, Palette::invisible, Tool::lit, Palette::invisible})
            .set({{"PushOnly", "Yes", 1}});
    }

    // Two buttons, for a lab that listens to them: see listenTo().
    void steppers(Point corner) {
        // Both names start with the pane's own, and listenTo() builds them again in the same way,
        // so the two must change together. The pair is 28 + 4 + 28 = 60 wide, which is why callers
        // place it 60 left of their view's right edge.
        const Box box{corner.x, corner.y, 28, toolRow};
        pushButton(name_ + "Prev", box);
        label(box, "<", {Tool::text});
        pushButton(name_ + "Next", box.moved(box.width + 4, 0));
        label(box.moved(box.width + 4, 0), ">", {Tool::text});
    }

    // One under the other, each for the lab's listener of that name: see listenTo().
    void sliders(Point corner, std::span<const std::string_view> listeners) {
        constexpr double captionWidth = 76;
        Box box{corner.x + captionWidth, corner.y + 4, 140, toolRow - 8};
        for (const std::string_view listener : listeners) {
            add("Slider", name_ + std::string(listener), box,
                {Tool::well, Tool::raised, Tool::accent});
            label({corner.x, box.y - 4, captionWidth, toolRow}, listener);
            box = box.moved(0, toolRow);
        }
    }

    // Ties the view to the buttons and sliders of this pane by names such as
    // "*i*GraphicsLabGamma". Give it the same listeners as sliders(), or it would name sliders
    // that don't exist or miss some that do.
    void listenTo(Control lab, std::span<const std::string_view> listeners) const {
        lab.listensTo("Prev Graphic", name_ + "Prev", "Button Value")
            .listensTo("Next Graphic", name_ + "Next", "Button Value");
        for (const std::string_view listener : listeners)
            lab.listensTo(listener, name_ + std::string(listener), "Slider Value");
    }

private:
    Script& script_;
    std::string name_;
};

// The editor clones the first row as often as a control needs it.
void writeInspector(Script& script) {
    struct List {
        std::string_view title, rider, container, firstRow;
        // Empty for a list without one; its field then takes that room as well.
        std::string_view swatch = {};
    };
    constexpr List lists[] = {
        {"Parameters", "*i*ParamsRider", "*i*CtrlParams", "*i*CtrlParam0"},
        {"Colours", "*i*ColoursRider", "*i*CtrlColours", "*i*CtrlColour0", "*i*Ctrl_Co1"},
        {"Graphics", "*i*GraphicsRider", "*i*CtrlGraphics", "*i*CtrlGraphic0"},
        {"Properties", "*i*CtrlRider", "*i*CtrlProps", "*i*CtrlName"}};
    constexpr Box line{0, 0, 320, toolRow};
    constexpr Box rackBox{4, toolTitleHeight, line.width + 16, 620};

    ToolPane inspector = ToolPane::open(script, "*i*Inspector", "Inspector",
                                        {1216, 8, rackBox.right() + 4, rackBox.bottom() + 4});
    inspector.add("Rack", "*i*InspectorRack", rackBox,
                  {Tool::ground, Palette::invisible, Tool::well, Tool::rim});
    // A bit of its own for each rider, 1, 2, 4 and 8 in the order of the lists, so no two share a
    // layer.
    uint32_t unit = 1;
    for (const List& list : lists) {
        inspector.inside("*i*InspectorRack")
            .add("Pane", list.rider, {0, 0, line.width, 2 * toolRow}, {}, unit)
            .set({{"disableStandardMenu", "YES"}});
        unit <<= 1;
        ToolPane rider = inspector.inside(list.rider);
        rider.add("CollPane", list.container, line.moved(0, toolRow))
            .set({{"layer", "+", 0}, {"layer", "-", 1}, {"disableStandardMenu", "YES"}});
        // The fold lies in the title's line under the label that follows, which lets clicks
        // through to it. clientpane has to name the container added above.
        rider
            .add("LayerSelector", "*i*Fold", line.inset(1),
                 {Tool::raised, Palette::invisible, Palette::invisible, Tool::raised,
                  Palette::invisible})
            .set({{"skipselected", "yes", 1}, {"clientpane", list.container}});
        rider.label(line.moved(8, 0), list.title, {Tool::text, Align::left});

        ToolPane rows = inspector.inside(list.container);
        // Past an indent of 8 the field gets 312 of the 320, or 292 with a swatch, which then
        // fills 300 to 320.
        const double width = line.width - 8 - (list.swatch.empty() ? 0 : toolRow);
        rows.field(list.firstRow, {8, 0, width, toolRow}, "");
        if (!list.swatch.empty())
            rows.add("ColourView", list.swatch, Box{8 + width, 0, toolRow, toolRow}.inset(1),
                     {Palette::invisible});
    }
}

void writeTransformTools(Script& script) {
    constexpr std::pair<std::string_view, std::string_view> fields[] = {
        {"*i*GridMenu", "Grid px"},     {"*i*GridSwitch", "show Grid"},
        {"*i*CloneMode", "Clone mode"}, {"*i*CloneArray", "Array size"},
        {"*i*TF_x", "Move x"},          {"*i*TF_y", "Move y"},
        {"*i*TF_w", "Width %"},         {"*i*TF_h", "Height %"}};
    constexpr std::pair<std::string_view, std::string_view> commands[] = {
        {"Transform", "xfrm"},   {"Make array", "xarr"}, {"Align left", "alnl"},
        {"Align right", "alnr"}, {"Align top", "alnt"},  {"Align bottom", "alnb"}};

    ToolPane tools = ToolPane::open(script, "*i*XFormTools", "Transform", {1216, 676, 224, 288});
    Box row{toolMargin, toolTitleHeight, 200, toolRow};
    for (const auto& [name, caption] : fields) {
        tools.field(name, row, caption, row.width / 2);
        row = row.moved(0, toolRow);
    }
    // The last field ends at 192. The row grows by 2 at both sides to make up for the buttons'
    // inset of 2, so their outer edges line up with the fields at 12 and 212. Three lines of 26
    // from 198 on end at 276, in a pane of 288.
    row = {row.x - 2, row.y + 6, row.width + 4, 26};
    int index = 0;
    for (const auto& [text, command] : commands) {
        const auto [line, column] = std::div(index++, 2);
        tools.commandButton(row.moved(0, line * row.height).column(column, 2).inset(2), text,
                            command);
    }
}

// The view clones the slider for each component, and sizes the lab.
void writeColourLab(Script& script) {
    constexpr Box viewBox{toolMargin, toolTitleHeight, 96, 96};
    ToolPane lab = ToolPane::open(script, "*i*GradientLab", "Colours", {1320, 16, 710, 570});
    // The y is one less than the view's because field() moves the value down by one, so it starts
    // level with the view at 32. With no caption width the value runs from 112 to 246, just short
    // of the palette at 252.
    lab.field("*i*ColSlider_1_1", {viewBox.right() + 4, viewBox.y - 1, 134, toolRow - 2}, "", 0);
    lab.add("ColourView", "*i*ColourLabView", viewBox, {Palette::invisible})
        .set({{"MainEditor", "YES"}});
    // Counted from the view at {12, 32}, this lands at {92, 6}: in the line of the tool's title.
    lab.inside("*i*ColourLabView").label({80, -26, 300, toolRow}, "", {Tool::text, Align::left});
    lab.add("Palette", "*i*ColPalette", {252, viewBox.y, 445, 524},
            {Tool::ground, Palette::invisible, Tool::raised, Tool::well, Tool::lit, Tool::muted,
             Tool::text, Tool::accent})
        .set({{"Heading Height", toolRow},
              {"Label Font Size", 9},
              {"Label Inset Y", 3},
              {"Default Cell Span X", 4},
              {"Default Cell Span Y", 2},
              {"Cell Width", 13},
              {"Cell Height", 12},
              {"Margin X", 0.0},
              {"Margin Y", 0.0},
              {"client", "*i*ColourLabView"}});
}

void writeShapeLab(Script& script) {
    // Sixteen columns in 352 make cells of 22, as wide as high, and the last one ends at 612 like
    // the view. The sliders end at 228, clear of the first at 260.
    constexpr int numSwatches = 16;
    constexpr std::string_view listeners[] = {"Value", "Width", "Height"};
    constexpr Box viewBox{toolMargin, toolTitleHeight, 600, 300};
    ToolPane lab = ToolPane::open(script, "editShapeLabPane", "Shapes", {1400, 560, 624, 412});
    lab.steppers({viewBox.right() - 60, 6});
    lab.sliders({viewBox.x, viewBox.bottom() + 8}, listeners);
    // Slots count from 0 but names from 1: *i*Col_Co1 to *i*Col_Co16.
    for (int slot = 0; slot < numSwatches; ++slot)
        lab.add("ColourView", fmt::format("*i*Col_Co{}", slot + 1),
                Box{260, viewBox.bottom() + 10, 352, 22}.column(slot, numSwatches).inset(1),
                {Palette::invisible});
    lab.listenTo(lab.add("ShapeEditView", "*i*ShapeView", viewBox, {Tool::well}), listeners);
    lab.inside("*i*ShapeView").label({80, -26, 300, toolRow}, "", {Tool::text, Align::left});
}

void writeGraphicsLab(Script& script) {
    // The order is that of the sliders from top to bottom. Eight rows of 20 from 256 on end at
    // 416, so a ninth would run past the pane's 428.
    constexpr std::string_view listeners[] = {"Background", "Value", "Exposure",   "Offset",
                                              "Gamma",      "Hue",   "Saturation", "Brightness"};
    constexpr Box viewBox{toolMargin, toolTitleHeight, 216, 216};
    const Box benchBox{viewBox.right() + toolMargin, viewBox.y, 360, 384};
    ToolPane lab = ToolPane::open(script, "*i*GraphicsLab", "Graphics", {1216, 120, 820, 428});
    lab.steppers({viewBox.right() - 60, 6});
    lab.sliders({viewBox.x, viewBox.bottom() + 8}, listeners);
    lab.listenTo(
        lab.add("CompositeView", "*i*GraphicView", viewBox, {Tool::well, Tool::text, Tool::accent}),
        listeners);
    // The other labs start this text 80 from the view's left edge. Here the view is only 216 wide
    // and the steppers stand at 168 to 228, so the text starts past them at 240.
    lab.inside("*i*GraphicView")
        .label({viewBox.width + toolMargin, -26, 300, toolRow}, "", {Tool::text, Align::left});
    lab.add("NodeView", "*i*StackNodes", {benchBox.right() + 8, benchBox.y, 200, benchBox.height},
            {Tool::well, Tool::rim, Tool::text, Tool::raised, Tool::lit});
    lab.add("GraphicControl", "*i*StackBench", benchBox, {Tool::well})
        .set({{"clientNodeView", "*i*StackNodes"}});
}

void writeTreeView(Script& script) {
    ToolPane::open(script, "*i*TreeViewPane", "Controls", {1576, 8, 344, 468})
        .add("TreeGraph", "*i*TreeView", {toolMargin, toolTitleHeight, 320, 424},
             {Tool::well, Tool::rim, Tool::text, Tool::raised, Tool::lit});
}

void writeCursorLab(Script& script) {
    constexpr std::pair<std::string_view, std::string_view> texts[] = {
        {"editCursorNameContent", "Name"}, {"editCursorGfxContent", "Graphic"}};
    constexpr std::pair<std::string_view, std::string_view> fields[] = {
        {"editCursorHotspotX", "Hotspot x"},
        {"editCursorHotspotY", "Hotspot y"},
        {"editCursorCustomWidth", "Width"},
        {"editCursorCustomHeight", "Height"}};
    constexpr Box listBox{toolMargin, toolTitleHeight, 360, 320};
    const Box detailBox{listBox.right() + toolMargin, listBox.y, 192, 104};
    constexpr double captionWidth = 64;

    ToolPane lab = ToolPane::open(script, "editCursorViewPane", "Cursors", {1440, 600, 588, 364});
    Box row{detailBox.x, detailBox.bottom() + 8, detailBox.width, toolRow};
    for (const auto& [name, caption] : texts) {
        lab.label(row, caption);
        // Starts out empty, and has a name of its own in place of the labels' shared one so that
        // the editor can find it.
        lab.label({row.x + captionWidth, row.y, row.width - captionWidth, row.height}, "",
                  {Tool::text, Align::left}, name);
        row = row.moved(0, toolRow);
    }
    for (const auto& [name, caption] : fields) {
        lab.field(name, row, caption, captionWidth);
        row = row.moved(0, toolRow);
    }
    lab.add("CursorsDetailView", "editCursorDetailView", detailBox,
            {Tool::well, Tool::rim, Tool::text, Tool::muted, Tool::rim, Tool::text, Tool::well});
    lab.add("CursorsListView", "editCursorListView", listBox,
            {Tool::well, Tool::lit, Tool::raised, Tool::accent, Tool::text, Tool::text, Tool::muted,
             Tool::muted, Tool::rim, Tool::rim, Tool::well, Tool::rim});
}

void writeInfoPane(Script& script) {
    // Kept in a variable because setTextStyle() takes a reference that can't bind to a temporary.
    Control display =
        ToolPane::open(script, "editInfoPane", "Display", {8, 736, 424, 100})
            .add("InfoDisplay", "*i*InfoDisplay", {toolMargin, toolTitleHeight, 400, 56},
                 {Tool::well, Tool::raised, Tool::text});
    display.set({{"channel", "YES"}});
    setTextStyle(display, {Tool::text});
}

}  // namespace

void writeWorkshop(Files& files) {
    constexpr Box iconBox{0, 0, 20, 20};
    for (const Icon& icon : {eyeIcon, hiddenIcon, itemIcon})
        files[fmt::format("Images/Icons/{}.svg", icon.name)] =
            Picture(std::string(icon.name), iconBox)
                .icon(icon, iconBox.centre(), Tool::muted)
                .svg();

    // Order matters: the colours are defined first, then come the tools that use them, and store()
    // is last so that what it stores holds them all.
    Script script(files);
    for (const Colour colour : {Tool::ground, Tool::well, Tool::raised, Tool::rim, Tool::lit,
                                Tool::accent, Tool::muted, Tool::text})
        script.define(colour);
    // The writers need one signature, void(Script&), for the list to have a type. Their order is
    // that of the tools in the script.
    for (const auto write : {writeInspector, writeTransformTools, writeColourLab, writeShapeLab,
                             writeGraphicsLab, writeTreeView, writeCursorLab, writeInfoPane})
        write(script);
    script.store("Scripts/EditorSetup.txt", "The tools of the GUI editor");
}
