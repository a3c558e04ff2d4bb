// A pane of a skin, and the widgets that can be put on it. Places are those in the whole editor,
// parameters are named as in "Filter:Cutoff", and widgets take the panel's hue.
#pragma once

#include "Script.h"

inline constexpr double rowHeight = 24;   // of switches, toggles and drop-downs
inline constexpr double lineHeight = 16;  // of captions and values
inline constexpr double cornerRadius = 6;

// The editor draws letters a little bolder than their font.
enum class Weight { regular, medium, semiBold };
enum class Align { left, centre, right };

struct TextStyle {
    Colour colour = Palette::soft;
    Align align = Align::centre;
    double size = 11;
    Weight weight = Weight::regular;
};

// What a row of controls is about.
inline constexpr TextStyle captionStyle{Palette::muted, Align::left};
inline constexpr TextStyle fieldStyle{Palette::text, Align::left, 12};

enum class Sweep { fromLeft, fromTop, inSteps };
// How a value is written.
enum class Reading { none, tenths, hundredths, byName };

struct Knob {
    Point corner;
    double size;
    std::string parameter;
    std::string caption = {};  // below it; without one there is no value either
    Sweep sweep = Sweep::fromLeft;
    Reading reading = Reading::tenths;
};

struct Fader {
    std::string parameter;
    std::string caption;
    std::string namedBy = {};  // a parameter whose value's name is the caption
};

// One of a row of controls, each with its caption at the left.
struct Row {
    Point corner;
    double captionWidth;
    double width;  // of the control
};

class Panel {
public:
    using Names = std::vector<std::string>;

    Panel(Script& script, std::string name, const Box& box, const Hue& hue)
        : script_(script), name_(std::move(name)), box_(box), hue_(hue) {}

    // ---- Panes ----

    // The same pane, for children on other layers or of another hue.
    Panel onLayers(uint32_t layers) const;
    Panel withHue(const Hue& hue) const;
    // `describe` adds to the block of the new pane.
    Panel pane(std::string_view name, const Box& box,
               const std::function<void(Control&)>& describe = {});
    // A rounded pane with a title.
    Panel panel(std::string_view title, const Box& box, const Hue& hue);
    Control control(std::string_view type, std::string_view name, const Box& box);

    // ---- What is only looked at; clicks pass through ----

    void label(const Box& box, std::string_view text, const TextStyle& style = {});
    void title(Point corner, std::string_view text);
    // Gives the place of the control.
    Box caption(const Row& row, std::string_view text, Colour colour = Palette::muted);
    void captionAbove(const Box& control, std::string_view text, Colour colour = Palette::muted);
    void decoration(Point corner, const Picture& picture);
    void rule(Point top, double height);
    // An arrow in the gap between two panels.
    void flowMark(Point centre);

    // ---- What shows a value ----

    void value(const Box& box, std::string_view parameter, Align align = Align::centre,
               Reading reading = Reading::tenths, Colour colour = Palette::muted);
    void lamp(Point centre, std::string_view parameter);
    // In the corner of the title's line.
    void titleLamp(std::string_view parameter);
    // Dims what has been added below the title while an effect of the grid is off, or another
    // switch.
    void dimWhileOff(const std::string& module, std::string_view otherSwitch = {});
    // `share` bends the position of the value into the length of the bar.
    void meter(const Box& box, std::string_view parameter, double (*share)(double) = nullptr);
    void captionedMeter(const Row& row, std::string_view parameter, std::string_view text);
    // A picture that moves with a parameter, in a well.
    void illustration(Point corner, std::string_view parameter, const Picture& ground,
                      const Picture& figure);

    // ---- What is dragged ----

    void knob(const Knob& knob);
    void knobs(std::initializer_list<Knob> knobs);
    // Side by side, with captions and values below the box.
    void faders(const Box& box, const std::vector<Fader>& faders);
    // Lies down; its bar begins at the position `origin`.
    void slider(const Box& box, std::string_view parameter, double origin = 0);

    // ---- What is clicked ----

    // Has a cell for each value of the parameter, in their order.
    void cells(const Box& box, std::string_view parameter, const Names& names);
    // The same without names.
    void blankCells(const Box& box, std::string_view parameter, size_t count);
    void toggle(const Box& box, std::string_view parameter, std::string_view text);
    void tile(const Box& box, std::string_view parameter, const Icon& icon, std::string_view text);
    // The title's lamp, for an effect of the grid.
    void effectSwitch(const std::string& module);
    // Springs back. Give it a parameter or a command, then its text.
    Control pushButton(const Box& box, std::string_view name);
    Control iconButton(const Box& box, std::string_view name, const Icon& icon);
    Control dropDown(const Box& box, std::string_view parameter, const Icon& mark = Icons::down);
    // Offers the files of a module, and names the one that is loaded.
    void fileDropDown(const Box& box, std::string_view parameter);
    // The same as an icon; says what the files are for by a parameter or the property "module".
    Control fileButton(const Box& box, std::string_view name);

    Script& script() const { return script_; }
    const std::string& name() const { return name_; }
    const Box& box() const { return box_; }
    const Hue& hue() const { return hue_; }

private:
    Control field(std::string_view type, const Box& box, std::string_view name, const Icon& mark);

    Script& script_;
    std::string name_;
    Box box_;
    Hue hue_;
    uint32_t layers_ = 1;
};

// Font, size and alignment for any control that writes.
void setTextStyle(Control& control, const TextStyle& style);
// Makes a button run one of the editor's commands, such as "undo".
void setCommand(Control& button, std::string_view code);
// The shape of panels; it takes the colour of its pane.
std::string panelShape(Script& script);
// A plain rounded area.
Picture plate(const Box& size, Colour colour, double radius = cornerRadius);
// The short bar at the foot of what is switched on.
std::string litBar(const Box& raisedArea, double width = 24);

// Lists the files of the module whose saver was clicked.
inline constexpr std::string_view modulePresetsPane = "Module presets";
inline constexpr Colour panelGradient{"Panel"};
