// What colours, graphics and shapes need of the editor that they belong to.
#pragma once

#include <cstdint>
#include <string_view>

class AM_Colour;
class AM_Graphic;
class AM_ViewMan;

// AM_ViewMan is the one implementation that ships. GUI thread only.
class iView_Owner {
public:
    virtual AM_ViewMan* asViewMan() = 0;
    virtual uint32_t newObjectId() = 0;
    // Searches the whole colour tree; null when there is none of that name.
    virtual AM_Colour* findColour(std::string_view name) = 0;
    // The same among the graphics; an owner without any answers null.
    virtual AM_Graphic* findGraphic(std::string_view /*name*/) const { return nullptr; }
    // The index of the preference "Graphics Gamma".
    virtual int getGraphicsGamma() const = 0;
    // Whether opaque pictures are blended like transparent ones.
    virtual bool getForceAlpha() const = 0;
    // Shows an edited parameter of a shape on information line 0, which no control owns then.
    virtual void showShapeParameter(std::string_view label, std::string_view valueText) = 0;
    // The same on information line 1, without bringing it to the front.
    virtual void showShapeDetail(std::string_view label, std::string_view valueText) = 0;

protected:
    ~iView_Owner() = default;
};
