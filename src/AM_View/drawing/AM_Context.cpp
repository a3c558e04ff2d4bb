// The context's surface, clip, paint and guests, and the filling and stroking of paths.
#include "AM_View/drawing/AM_Context.h"

#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_PolygonRasterizer.h"
#include "AM_View/geometry/AM_LineOutliner.h"
#include "AM_View/geometry/AM_PathThinning.h"
#include "AM_View/geometry/UnoSpline_Segment.h"

AM_Context::AM_Context()
    : paint_(1),
      rasterizer_(std::make_unique<AM_PolygonRasterizer>()),
      outliner_(std::make_unique<AM_LineOutliner>()) {}

AM_Context::~AM_Context() = default;

void AM_Context::beginDraw() {
    clipStack_.clear();
    clip_ = wholeSurface();
}

void AM_Context::setPixelSize(int width, int height) {
    width_ = std::clamp(width, 0, maximumSide);
    height_ = std::clamp(height, 0, maximumSide);
    pixels_.assign(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_), 0);
    clip_ = wholeSurface();
}

void AM_Context::setScaleAndSize(float scale, float width, float height) {
    if (scale > 0.0f && std::isfinite(scale)) {
        scale_ = scale;
    }
    if (width != 0.0f && height != 0.0f) {
        setPixelSize(AM_PixelRect::truncate(std::ceil(width)),
                     AM_PixelRect::truncate(std::ceil(height)));
    }
    clip_ = wholeSurface();
}

AM_PixelRect AM_Context::toWholePixels(const AM_Rect& rect) const {
    const auto round = [](float value) { return AM_PixelRect::truncate(std::floor(value + 0.5f)); };
    const AM_Rect device = toDevice(rect);
    return {round(device.x), round(device.y), round(device.width), round(device.height)};
}

AM_Rect AM_Context::wholeSurface() const {
    return {0.0f, 0.0f, static_cast<float>(width_) / scale_, static_cast<float>(height_) / scale_};
}

AM_PixelRect AM_Context::getDeviceClip() const {
    // An edge that lies on a pixel's border but for rounding must not take in the next pixel.
    constexpr float roundingError = 0.004f;
    if (clip_.isEmpty()) {
        return {};
    }
    return AM_PixelRect::enclosing(clip_.scaled(scale_).inset(roundingError))
        .intersected({0, 0, width_, height_});
}

void AM_Context::intersectClipRect(const AM_Rect& rect) {
    clip_ = clip_.intersected(rect.translated(offset()));
}

void AM_Context::pushClip() {
    clipStack_.push_back(clip_);
}

void AM_Context::popClip() {
    if (clipStack_.empty()) {
        clip_ = wholeSurface();
        return;
    }
    clip_ = clipStack_.back();
    clipStack_.pop_back();
}

void AM_Context::setColour(const AM_RGBA& colour) {
    paint_.assign(1, {colour, 0.0f});
}

void AM_Context::setColourObject(const AM_Colour* colour, float opacity) {
    if (!colour) {
        return setColour(AM_RGBA{}.faded(opacity));
    }
    colour->getStops(paint_);
    for (AM_GradientStop& stop : paint_) {
        stop.colour.alpha *= opacity;
    }
}

void AM_Context::setGradient(std::span<const AM_GradientStop> stops) {
    paint_.assign(stops.begin(), stops.end());
    paint_.resize(std::max<std::size_t>(paint_.size(), 1));
}

void AM_Context::setColourAt(const AM_Colour* colour, float location, float opacity) {
    setColourObject(colour, opacity);
    setColour(interpolateStops(paint_, location));
}

void AM_Context::setTint(const AM_Colour* tint) {
    tint_ = tint ? tint->getRGBA() : AM_RGBA{}.faded(0.0f);
}

AM_RGBA AM_Context::getTintedColour(const AM_Colour& colour) const {
    return colour.getRGBA().tinted(tint_);
}

bool AM_Context::isPaintInvisible() const {
    return paint_.size() == 1 && !(getColour().alpha > 0.0f);
}

void AM_Context::fillPath(AM_PathView path) {
    fillPolygon(path);
}

void AM_Context::fillPolygon(AM_PathView points, iView_Shader* shader) {
    if (points.size() < 3 || (!shader && isPaintInvisible())) {
        return;
    }
    loadDevicePath(points);
    simplifyPolygons(devicePath_, tolerance_);
    pointsDropped_ += std::ssize(points) - std::ssize(devicePath_);
    rasterizeDevicePath(shader);
}

void AM_Context::loadDevicePath(AM_PathView path, vec2 shift) {
    devicePath_.clear();
    for (const vec2 point : path) {
        devicePath_.push_back(point == pathSeparator ? point : toDevice(point + shift));
    }
}

void AM_Context::rasterizeDevicePath(iView_Shader* shader) {
    pointsDrawn_ += std::ssize(devicePath_);
    rasterizer_->fill({.target = getPixels(),
                       .clip = getDeviceClip(),
                       .paint = paint_,
                       .shader = shader,
                       .shaderScale = 1.0f / scale_,
                       .shaderOffset = -offset()},
                      devicePath_);
}

void AM_Context::strokePath(AM_PathView path, float width, bool isClosed) {
    if (width != 0.0f && !isPaintInvisible()) {
        outlineStroke(path, width, isClosed, outlinePath_);
        fillFinished(outlinePath_);
    }
}

// The outline is not thinned again: its two sides would move apart, and its width waver.
void AM_Context::outlineStroke(AM_PathView path, float width, bool isClosed, AM_Path& outline) {
    strokePath_.assign(path.begin(), path.end());
    reducePoints(strokePath_, tolerance_ / scale_);
    pointsDropped_ += std::ssize(path) - std::ssize(strokePath_);
    outliner_->outlineLines(strokePath_, outline, width, isClosed);
}

void AM_Context::fillFinished(AM_PathView polygon, vec2 offset) {
    if (!isPaintInvisible()) {
        loadDevicePath(polygon, offset);
        rasterizeDevicePath(nullptr);
    }
}

void AM_Context::drawPolylineWithColour(AM_PathView points, float width, bool isClosed,
                                        const AM_Colour* colour) {
    paint_.swap(otherPaint_);
    setColourObject(colour);
    strokePath(points, width, isClosed);
    paint_.swap(otherPaint_);
}

AM_Path& AM_Context::getPointBuffer() {
    pointBuffer_.clear();
    return pointBuffer_;
}

std::vector<UnoSpline::Segment>& AM_Context::getSegmentBuffer() {
    segmentBuffer_.clear();
    return segmentBuffer_;
}

void AM_Context::addLight(iView_SceneObject& light) {
    if (lights_.size() < maximumLights) {
        lights_.push_back(&light);
        light.prepareAsLight();
    }
}

void AM_Context::addPrimitive(iView_SceneObject& primitive) {
    if (primitives_.size() < maximumPrimitives) {
        primitives_.push_back(&primitive);
        primitive.prepareAsPrimitive();
    }
}

int64_t AM_Context::getPaintedPixelCount() const {
    return rasterizer_->getPixelsDrawn();
}

void AM_Context::resetPaintedPixelCount() {
    rasterizer_->resetPixelsDrawn();
}
