// A named colour of a skin, or a gradient: a colour whose children are its further stops.
#pragma once

#include "AM_View/drawing/AM_GuiObject.h"
#include "AM_View/drawing/AM_RGBA.h"

#include <iosfwd>
#include <vector>

// Mere arithmetic needs no object: see AM_RGBA.
class AM_Colour : public AM_GuiObject {
public:
    // A free-standing colour named "plain colour", for members and temporaries.
    explicit AM_Colour(const AM_RGBA& rgba = {});
    // Opaque black. An empty name is replaced by "Colour n", the name "GRADIENT" by "Gradient n".
    AM_Colour(iView_Owner* owner, std::string_view name);
    // From 0xRRGGBBAA. An empty name is replaced by "Colour n".
    AM_Colour(iView_Owner* owner, std::string_view name, uint32_t rgba);
    // A duplicate with all stops, each named "Copy of ...".
    AM_Colour(const AM_Colour& source, iView_Owner* owner);

    // The colour itself
    const AM_RGBA& getRGBA() const { return rgba_; }
    float getRed() const { return rgba_.red; }
    float getGreen() const { return rgba_.green; }
    float getBlue() const { return rgba_.blue; }
    float getAlpha() const { return rgba_.alpha; }
    void setRGBA(const AM_RGBA& rgba) { rgba_ = rgba; }
    void setRGBA(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) {
        rgba_ = AM_RGBA::fromBytes(red, green, blue, alpha);
    }
    void setRGBAFloat(float red, float green, float blue, float alpha) {
        rgba_ = {red, green, blue, alpha};
    }
    void setPackedRGBA(uint32_t rgba) { rgba_ = AM_RGBA::fromPacked(rgba); }
    void setFromPremultipliedARGB(AM_Pixel pixel) { rgba_ = AM_RGBA::fromPixel(pixel); }
    AM_Pixel getPremultipliedARGB() const { return rgba_.toPixel(); }
    // Takes RRGGBBAA, RRGGBB, RGBA or RGB; any other count of digits changes nothing.
    void setFromHexString(std::string_view text);
    // The premultiplied pixel's bytes: blue, green, red, alpha.
    std::string toHexString() const;
    void unpremultiply();
    void tint(const AM_Colour& tint) { rgba_ = rgba_.tinted(tint.rgba_); }

    // Hue, saturation and value are kept beside the channels and follow them only on request.
    AM_HSV& hsv() { return hsv_; }
    const AM_HSV& hsv() const { return hsv_; }
    void rgbToHsv() { hsv_ = rgba_.toHsv(); }
    void hsvToRgb() { rgba_ = AM_RGBA::fromHsv(hsv_, rgba_.alpha); }
    void shiftHsv(float hue, float saturation, float value) {
        hsv_ = hsv_.shifted({hue, saturation, value});
    }

    // The gradient. Element 0 is the colour itself, the others are its children.
    bool isGradient() const { return getFirstChild() != nullptr; }
    int getNumElements() const { return static_cast<int>(countChildren()) + 1; }
    AM_Colour* getElement(int index);
    const AM_Colour* getElement(int index) const;
    // Makes the colour a stop of this one.
    AM_Colour& addStop(std::unique_ptr<AM_Colour> stop);
    void getStops(std::vector<AM_GradientStop>& stops) const;
    float getLocation() const { return location_; }
    void setLocation(float location) { location_ = location; }
    // Whether it is written as "COL_ELEMENT".
    bool isElement() const { return isElement_; }
    void setElement(bool isElement) { isElement_ = isElement; }

    AM_RGBA getColourAtLocation(float location, float opacity = 1.0f) const;
    AM_Pixel getPixelAtLocation(float location) const {
        return getColourAtLocation(location).toPixel();
    }

    // The colour with all its stops
    // Copies the channels, on request also those of the stops; never names or locations.
    void assign(const AM_Colour& source, bool withElements);
    void multiplyAlpha(float factor);
    void applyAdjustments(const AM_Adjustments& adjustments);
    // Whether anything shows through the colour or a stop, on request also the next sibling.
    bool hasTransparency(bool withSiblings = false) const;

    // Scripts. A shown gradient answers AM_Message_OutputRecord for itself and its stops.
    void writeRecord(std::ostream& script) const;
    void receiveMessage(AM_Object* sender, AM_Message message) override;

private:
    bool isStop() const { return isElement_ && getParent(); }
    void makeUniqueName(std::string_view base, int number);
    void writeShownRecords(std::ostream& script) const;

    AM_RGBA rgba_;
    AM_HSV hsv_;
    float location_ = 0.0f;
    bool isElement_ = false;
};
