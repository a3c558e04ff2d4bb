// Turns the outlines of SVG elements into cubic paths.
#pragma once

#include "AM_View/svg/AM_SvgDocument.h"

class AM_SvgScanner;

class AM_SvgPathBuilder {
public:
    // The "d" attribute, up to its first damaged command.
    void addPathData(std::string_view data);
    // The "points" attribute.
    void addPolyline(std::string_view points, bool isClosed);
    void addLine(vec2 from, vec2 to);
    void addRect(const AM_Rect& rect, vec2 radii);
    void addEllipse(vec2 centre, vec2 radii);

    // Those that have a segment.
    std::vector<AM_SvgPath> takePaths();

private:
    bool addCommand(char command, AM_SvgScanner& scanner);
    bool addArcCommand(AM_SvgScanner& scanner, vec2 base);
    void moveTo(vec2 point);
    void lineTo(vec2 point);
    void cubicTo(vec2 control1, vec2 control2, vec2 end);
    void quadraticTo(vec2 control, vec2 end);
    void arcTo(vec2 radii, float degrees, bool isLarge, bool isClockwise, vec2 end);
    void close();

    std::vector<AM_SvgPath> paths_;
    vec2 position_;
    // What the smooth commands mirror: the position itself unless a curve of their kind ended
    // there.
    vec2 cubicControl_;
    vec2 quadraticControl_;
};
