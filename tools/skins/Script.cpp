// The records of the skin language.
#include "Script.h"

#include <fmt/format.h>
#include <stdexcept>

namespace {

constexpr size_t longestName = 31;
constexpr size_t longestPictureName = 26;  // the extension counts too
constexpr size_t mostColouredShapes = 48;  // of a picture

std::string propertyRecord(std::string_view owner, const Property& property) {
    if (property.value.find_first_of("'=\t") != std::string::npos ||
        property.value.find("//") != std::string::npos)
        throw std::runtime_error("a skin can't hold the text " + property.value);
    return fmt::format("{} name='{}' id='{}' value='{}'\n", owner, property.name, property.id,
                       property.value);
}

std::string graphicRecord(std::string_view graphic, const Property& property) {
    return propertyRecord(fmt::format("GR_PROPERTY graphic='{}'", graphic), property);
}

// Ties the shapes to the skin's colours: so the editions share their pictures, and a theme can
// colour them anew.
std::string colourRecords(const Picture& picture) {
    std::string records;
    int slot = 0;
    const size_t count = std::min(picture.paints().size(), mostColouredShapes);
    for (const Paint& paint : std::span(picture.paints()).first(count)) {
        for (const Colour colour : {paint.stroke, paint.fill}) {
            if (!colour.name.empty())
                records += graphicRecord(picture.name(), {"colour", colour.name, slot});
            ++slot;
        }
    }
    return records;
}

}  // namespace

Property::Property(std::string_view propertyName, std::string_view text, int slot)
    : name(propertyName), value(text), id(slot) {}

Property::Property(std::string_view propertyName, double number, int slot)
    : Property(propertyName, fmt::format("{:.4g}", number), slot) {}

Control& Control::set(std::initializer_list<Property> properties) {
    for (const Property& property : properties)
        script_.controls_ += propertyRecord(fmt::format("PROPERTY control='{}'", name_), property);
    return *this;
}

Control& Control::colour(int slot, Colour colour) {
    return set({{"colours", colour.name, slot}});
}

Control& Control::graphic(int slot, std::string_view graphicName) {
    return set({{"graphics", graphicName, slot}});
}

Control& Control::picture(int slot, const Picture& picture) {
    return graphic(slot, script_.add(picture));
}

Control& Control::bind(std::string_view port, std::string_view parameter) {
    const size_t colon = parameter.find(':');
    script_.controls_ +=
        fmt::format("PARAMETER control='{}' port='{}' module='{}' parameter='{}'\n", name_, port,
                    parameter.substr(0, colon), parameter.substr(colon + 1));
    return *this;
}

Control& Control::listensTo(std::string_view listener, std::string_view source,
                            std::string_view port) {
    script_.controls_ += fmt::format("LISTENER control='{}' port='{}' listento='{}' extport='{}'\n",
                                     name_, listener, source, port);
    return *this;
}

Control& Control::opens(std::string_view pane) {
    script_.links_ +=
        propertyRecord(fmt::format("PROPERTY control='{}'", name_), {"clientpane", pane, 1});
    return *this;
}

void Script::define(Colour colour) {
    colours_ += fmt::format("COLOUR name='{}' rgba='{:06X}{:02X}'\n", colour.name, colour.rgb,
                            colour.opacity);
}

void Script::define(const Hue& hue) {
    for (const Colour colour : {hue.full, hue.tint, hue.shade})
        define(colour);
}

void Script::defineGradient(std::string_view name, Colour first, Colour last) {
    define(Colour{name, first.rgb});
    colours_ += fmt::format(
        "COL_ELEMENT name='{0} end' parent='{0}' rgba='{1:06X}FF' location='1'\n", name, last.rgb);
}

std::string Script::add(const Picture& picture) {
    if (picture.name().size() > longestPictureName)
        throw std::runtime_error("too long a name for a picture: " + picture.name());
    const std::string colours = colourRecords(picture);
    const auto [look, isNew] = graphicLooks_.try_emplace(picture.name(), picture.svg() + colours);
    if (isNew) {
        files_.try_emplace("Images/Controls/" + picture.name() + ".svg", picture.svg());
        graphics_ += colours;
    } else if (look->second != picture.svg() + colours) {
        throw std::runtime_error("two pictures are called " + picture.name());
    }
    return picture.name();
}

std::string Script::addShape(const std::string& name, std::string_view type,
                             std::initializer_list<Property> properties) {
    if (graphicLooks_.try_emplace(name).second) {
        graphics_ += fmt::format("GRAPHIC name='{}' path='0' type='{}'\n", name, type);
        for (const Property& property : properties)
            graphics_ += graphicRecord(name, property);
    }
    return name;
}

std::string Script::addFrames(const std::string& name, const std::vector<Picture>& frames) {
    for (const Picture& frame : frames)
        files_.try_emplace("Images/Animations/" + name + "/" + frame.name() + ".svg", frame.svg());
    return name;
}

void Script::addHeading(std::string_view text) {
    controls_ += fmt::format("\n// ---- {} ----\n", text);
}

Control Script::addControl(std::string_view type, std::string_view name, const Box& bounds,
                           std::string_view parent, uint32_t layers) {
    Control control(*this, freeName(name));
    controls_ += fmt::format(
        "\nCONTROL type='{}' name='{}' bounds='{} {} {} {}' parent='{}' layerMask='{:x}'\n", type,
        control.name(), bounds.x, bounds.y, bounds.width, bounds.height, parent, layers);
    return control;
}

std::string Script::freeName(std::string_view wish) {
    for (int number = 1;; ++number) {
        const std::string suffix = number == 1 ? "" : fmt::format(" #{}", number);
        const std::string name = std::string(wish.substr(0, longestName - suffix.size())) + suffix;
        if (controlNames_.insert(name).second)
            return name;
    }
}

void Script::store(const std::string& path, std::string_view title) const {
    files_[path] = fmt::format(
        "// {}\n// To change the look, make a theme of a copy: the guide tells how.\n"
        "\n// ---- Colours ----\n\n{}\n// ---- Graphics ----\n\n{}{}"
        "\n// ---- What opens which pane ----\n\n{}",
        title, colours_, graphics_, controls_, links_);
}
