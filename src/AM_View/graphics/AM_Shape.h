// The base of graphics that are worked out from a few numbers and colours.
#pragma once

#include "AM_View/geometry/AM_Path.h"
#include "AM_View/graphics/AM_Graphic.h"

#include <array>

// Its colours are guests from the editor's colour tree. Its parameters are the rows of
// getPropertyDescriptions(), unless it has some in getOwnParameters().
class AM_Shape : public AM_Graphic {
public:
    static constexpr int maximumColours = 96;
    static constexpr uint32_t typeFlag = 0x400000;  // selects shapes in a broadcast

    Kind getKind() const override { return Kind::shape; }

    virtual int getNumColours() const = 0;
    // Null for a slot that is empty or not in use.
    AM_Colour* getColour(int index) const {
        return hasColourSlot(index) ? colours_[index] : nullptr;
    }
    void setColour(int index, AM_Colour* colour);
    // Whether the shape paints that part even while the slot is empty.
    virtual bool isColourMarked(int /*index*/) const { return false; }
    virtual std::string colourName(int index) const;

    AM_Properties getParameters();
    int getNumParameters() { return getParameters().size(); }
    virtual std::string_view getParameterName(int index);
    // -1 when there is none of that name.
    int findParameter(std::string_view name);
    // Moves it by so many steps and shows it on an information line.
    void editParameter(int index, float steps);

    // Takes size, colours and parameters of a shape of the same type.
    void copySettingsFrom(AM_Shape& source);

    // Appends the shape's polygon for a value, if it is a single polygon.
    virtual void buildGeometry(AM_Path& /*points*/, const AM_Rect& /*rect*/,
                               float /*value*/) const {}
    // Fills that polygon with the first colour.
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;

    void restore() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void writeRecord(std::ostream& script) override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;

protected:
    // With a display name the shape is named after it and its object id.
    AM_Shape(iView_Owner* owner, int themeIndex, std::string_view displayName = {});

    // Floats that are written even at their defaults, and whose editing repaints the controls.
    virtual AM_Properties getOwnParameters() { return {}; }

    // Each gives the context a colour to draw with, or answers false. The options' two colours
    // replace those of slots 0 and 1.
    bool useColour(AM_Context& context, int slot, const AM_PaintOptions& options) const;
    bool useColourAt(AM_Context& context, int slot, float location,
                     const AM_PaintOptions& options) const;
    const AM_Colour* chooseColour(int slot, const AM_PaintOptions& options) const;

private:
    bool hasColourSlot(int index) const {
        return index >= 0 && index < std::min(getNumColours(), maximumColours);
    }

    std::array<AM_Colour*, maximumColours> colours_{};
};
