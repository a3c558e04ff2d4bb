// The colour slots and parameters that all shapes have.
#include "AM_View/graphics/AM_Shape.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_GuiMessages.h"

AM_Shape::AM_Shape(iView_Owner* owner, int themeIndex, std::string_view displayName)
    : AM_Graphic(owner, themeIndex) {
    addTypeFlags(typeFlag);
    if (!displayName.empty()) {
        setName(AM_STD::toText("%s %d", displayName, getObjectId()));
    }
}

void AM_Shape::setColour(int index, AM_Colour* colour) {
    if (hasColourSlot(index)) {
        colours_[index] = colour;
    }
}

std::string AM_Shape::colourName(int index) const {
    return AM_STD::toText("Colour %d", index);
}

const AM_Colour* AM_Shape::chooseColour(int slot, const AM_PaintOptions& options) const {
    const AM_Colour* replacement = slot == 0   ? options.colour
                                   : slot == 1 ? options.colour2
                                               : nullptr;
    return replacement ? replacement : getColour(slot);
}

bool AM_Shape::useColour(AM_Context& context, int slot, const AM_PaintOptions& options) const {
    const AM_Colour* colour = chooseColour(slot, options);
    if (!colour || !(options.opacity > 0.0f)) {
        return false;
    }
    context.setColourObject(colour, std::min(options.opacity, 1.0f));
    return true;
}

bool AM_Shape::useColourAt(AM_Context& context, int slot, float location,
                           const AM_PaintOptions& options) const {
    const AM_Colour* colour = chooseColour(slot, options);
    if (colour) {
        context.setColourAt(colour, location, std::min(options.opacity, 1.0f));
    }
    return colour != nullptr;
}

void AM_Shape::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) {
    if (useColour(context, 0, options)) {
        AM_Path& points = context.getPointBuffer();
        buildGeometry(points, rect, options.value);
        context.fillPolygon(points);
    }
}

AM_Properties AM_Shape::getParameters() {
    AM_Properties own = getOwnParameters();
    return own.size() > 0 ? own : getPropertyDescriptions();
}

void AM_Shape::copySettingsFrom(AM_Shape& source) {
    setWidth(source.getWidth());
    setHeight(source.getHeight());
    colours_ = source.colours_;
    for (const AM_View_Property& row : source.getPropertyDescriptions() + source.getOwnParameters())
        setProperty(row.name, 0, row.toText());
}

std::string_view AM_Shape::getParameterName(int index) {
    const AM_Properties parameters = getParameters();
    if (index >= 0 && index < parameters.size()) {
        return parameters[index].name;
    }
    return getOwnParameters().size() > 0 ? "huh?" : "none";
}

int AM_Shape::findParameter(std::string_view name) {
    const int count = getNumParameters();
    for (int index = 0; index < count; ++index) {
        if (getParameterName(index) == name) {
            return index;
        }
    }
    return -1;
}

void AM_Shape::editParameter(int index, float steps) {
    const AM_Properties parameters = getParameters();
    if (index < 0 || index >= parameters.size()) {
        return;
    }
    const AM_View_Property& parameter = parameters[index];
    parameter.changeBy(steps);
    if (!getOwner()) {
        return;
    }

    const std::string_view name = getParameterName(index);
    if (getOwnParameters().size() > 0) {
        getOwner()->showShapeDetail("RRParam",
                                    AM_STD::toText("%s: %.2f", name, parameter.getNumber()));
        announceChange();
    } else {
        const bool isReal = parameter.kind == AM_View_Property::Kind::real;
        getOwner()->showShapeParameter(name,
                                       AM_STD::toText(isReal ? "%f" : "%d", parameter.getNumber()));
    }
}

void AM_Shape::restore() {
    colours_ = {};
    getOwnParameters().reset();
    AM_Graphic::restore();
}

void AM_Shape::setProperty(std::string_view name, int id, std::string_view value) {
    AM_Graphic::setProperty(name, id, value);
    if (name == "colour") {
        setColour(id, getOwner() ? getOwner()->findColour(value) : nullptr);
    }
    const AM_Properties own = getOwnParameters();
    if (const AM_View_Property* parameter = own.find(name)) {
        parameter->setNumber(AM_STD::readFiniteNumber(value));
    }
}

void AM_Shape::writeRecord(std::ostream& script) {
    AM_Graphic::writeRecord(script);
    for (int slot = 0; hasColourSlot(slot); ++slot) {
        if (const AM_Colour* colour = colours_[slot]) {
            writeProperty(script, "colour", slot, colour->getName());
        }
    }
    for (const AM_View_Property& parameter : getOwnParameters()) {
        writeProperty(script, parameter.name, 0, parameter.toText());
    }
}

void AM_Shape::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* changed = message.as<AM_Message_ColourChanged>();
        changed && std::ranges::count(colours_, &changed->colour) > 0) {
        announceChange();
    }
    AM_Graphic::receiveMessage(sender, message);
}
