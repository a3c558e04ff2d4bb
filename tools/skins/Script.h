// A skin as the editor reads it: colours, then graphics, then one block of records for each
// control.
#pragma once

#include "drawing/Picture.h"

#include <map>
#include <set>

// What the program leaves in the data folder: the text of each file by its path.
using Files = std::map<std::string, std::string>;

struct Property {
    Property(std::string_view propertyName, std::string_view text, int slot = 0);
    Property(std::string_view propertyName, double number, int slot = 0);

    std::string_view name;
    std::string value;
    int id;
};

// Adds records to the block of a control. Nothing else may be added to the script meanwhile.
class Control {
public:
    Control(class Script& script, std::string name) : script_(script), name_(std::move(name)) {}

    Control& set(std::initializer_list<Property> properties);
    Control& colour(int slot, Colour colour);
    Control& graphic(int slot, std::string_view graphicName);
    Control& picture(int slot, const Picture& picture);
    // The parameter as in "Filter:Cutoff".
    Control& bind(std::string_view port, std::string_view parameter);
    // Follows a port of a control that has been added already.
    Control& listensTo(std::string_view listener, std::string_view source, std::string_view port);
    // For a button or a saver. The pane may be added later.
    Control& opens(std::string_view pane);

    const std::string& name() const { return name_; }

private:
    Script& script_;
    std::string name_;
};

// Throws where a name or a value is none that the editor would read back.
class Script {
public:
    explicit Script(Files& files) : files_(files) {}

    void define(Colour colour);
    void define(const Hue& hue);
    // From top to bottom.
    void defineGradient(std::string_view name, Colour first, Colour last);

    // Each gives the name by which controls take the graphic.
    std::string add(const Picture& picture);
    std::string addShape(const std::string& name, std::string_view type,
                         std::initializer_list<Property> properties);
    // A control picks a frame by its value, in the order of their names, or by its name. Frames
    // keep their colours under any theme.
    std::string addFrames(const std::string& name, const std::vector<Picture>& frames);

    void addHeading(std::string_view text);
    // A name that is taken gets a number.
    Control addControl(std::string_view type, std::string_view name, const Box& bounds,
                       std::string_view parent, uint32_t layers);

    void store(const std::string& path, std::string_view title) const;

private:
    friend class Control;

    std::string freeName(std::string_view wish);

    Files& files_;
    std::string colours_;
    std::string graphics_;
    std::string controls_;
    std::string links_;
    std::map<std::string, std::string> graphicLooks_;  // by name
    std::set<std::string> controlNames_;
};
