// The surface on which every control, shape and graphic draws.
#pragma once

#include "AM_View/drawing/AM_Blending.h"
#include "AM_View/drawing/AM_RGBA.h"
#include "AM_View/geometry/AM_Path.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class AM_Colour;
class AM_Font;
class AM_LineOutliner;
class AM_PolygonRasterizer;
struct AM_PixelMap;
namespace UnoSpline {
struct Segment;
}

enum class AM_TextAlignment { left, centre, right };

// Colours a fill pixel by pixel.
class iView_Shader {
public:
    // The colour starts as the context's. The point is the pixel's middle in logical units.
    virtual void shade(vec2 point, AM_RGBA& colour) = 0;

protected:
    ~iView_Shader() = default;
};

// What takes part in lit drawing: it hears when a context has taken it for the frame.
class iView_SceneObject {
public:
    virtual void prepareAsLight() {}
    virtual void prepareAsPrimitive() {}

protected:
    ~iView_SceneObject() = default;
};

// Owns premultiplied pixels. All operations, the clip's too, take logical units:
// device pixel = (point + origin) * scale. One thread at a time uses a context. It keeps no
// pointer to a colour or a font, so these may go once they were set.
class AM_Context {
public:
    static constexpr int maximumSide = 16384;  // pixels
    static constexpr std::size_t maximumLights = 32;
    static constexpr std::size_t maximumPrimitives = 256;

    AM_Context(const AM_Context&) = delete;
    AM_Context& operator=(const AM_Context&) = delete;
    virtual ~AM_Context();

    const std::string& getName() const { return name_; }
    void setName(std::string_view name) { name_ = name; }

    // The surface
    // Starts a frame: the clip stack is emptied and the clip is the whole surface.
    void beginDraw();
    // Shows that part of the pixels in the context's window, if it has one.
    virtual void flushToWindow(const AM_Rect& rect) = 0;
    // Clears the pixels and resets the clip.
    void setPixelSize(int width, int height);
    // The size is in device pixels; with a width or a height of 0 the pixels stay.
    void setScaleAndSize(float scale, float width, float height);
    float getScale() const { return scale_; }
    // The clip stays where it is on the surface.
    void setOrigin(float x, float y) { origin_ = {x, y}; }
    vec2 getOrigin() const { return origin_; }
    int getWidth() const { return width_; }
    int getHeight() const { return height_; }
    AM_PixelView getPixels() { return {pixels_.data(), width_, height_, width_}; }
    // Transparent black outside the surface.
    AM_Pixel getPixel(int x, int y) const;
    vec2 toDevice(vec2 point) const { return (point + offset()) * scale_; }
    AM_Rect toDevice(const AM_Rect& rect) const { return rect.translated(offset()).scaled(scale_); }
    // In device pixels, position and size each rounded.
    AM_PixelRect toWholePixels(const AM_Rect& rect) const;

    // The clip; AM_ClipScope pushes and pops it
    AM_Rect getClipRect() const { return clip_.translated(-offset()); }
    void setClipRect(const AM_Rect& rect) { clip_ = rect.translated(offset()); }
    void intersectClipRect(const AM_Rect& rect);
    void pushClip();
    // With nothing pushed the clip becomes the whole surface.
    void popClip();

    // The paint
    void setColour(const AM_RGBA& colour);
    void setColour(float red, float green, float blue, float alpha) {
        setColour({red, green, blue, alpha});
    }
    // From 0xRRGGBBAA.
    void setColourRGBA(uint32_t rgba) { setColour(AM_RGBA::fromPacked(rgba)); }
    // Null is black. A gradient runs from the top to the bottom of each filled shape.
    void setColourObject(const AM_Colour* colour, float opacity = 1.0f);
    // The same from plain stops; one is a plain colour, none is black.
    void setGradient(std::span<const AM_GradientStop> stops);
    // The plain colour that a gradient has at one location.
    void setColourAt(const AM_Colour* colour, float location, float opacity);
    // Of a gradient, its own colour.
    const AM_RGBA& getColour() const { return paint_.front().colour; }
    // Null for none.
    void setTint(const AM_Colour* tint);
    AM_RGBA getTintedColour(const AM_Colour& colour) const;

    // Paths. Sub-paths that are wound against each other leave holes.
    void fillPath(AM_PathView path);
    void fillPolygon(AM_PathView points, iView_Shader* shader = nullptr);
    // Butt ends and mitred joins.
    void strokePath(AM_PathView path, float width, bool isClosed);
    void drawPolyline(AM_PathView points, float width, bool isClosed) {
        strokePath(points, width, isClosed);
    }
    // Leaves the paint as it was.
    void drawPolylineWithColour(AM_PathView points, float width, bool isClosed,
                                const AM_Colour* colour);
    // An empty list with storage that is kept, for building a path without allocating.
    AM_Path& getPointBuffer();
    // How far simplified paths may stray, in device pixels.
    float getTolerance() const { return tolerance_; }
    void setTolerance(float tolerance) { tolerance_ = tolerance; }

    // Shapes. Angles are in degrees; 0 points up and they grow clockwise.
    void drawLine(vec2 from, vec2 to, float width);
    void fillRect(const AM_Rect& rect);
    // The line is centred on the rectangle's edges.
    void frameRect(const AM_Rect& rect, float width);
    void fillCircle(vec2 centre, float radius);
    void strokeCircle(vec2 centre, float radius, float width);
    void fillRingSector(vec2 centre, float innerRadius, float outerRadius, float startDegrees,
                        float endDegrees);
    void fillSplineArray(const std::vector<UnoSpline::Segment>& segments);
    void strokeSplineArray(const std::vector<UnoSpline::Segment>& segments, float width,
                           bool isClosed);
    // An empty list with storage that is kept, like the point buffer.
    std::vector<UnoSpline::Segment>& getSegmentBuffer();

    // Finished polygons are flattened, thinned and outlined for the present scale and tolerance.
    // Whoever keeps one can fill it again at any offset, for the cost of its pixels alone.
    void finishFill(const std::vector<UnoSpline::Segment>& segments, AM_Path& polygon);
    void finishStroke(const std::vector<UnoSpline::Segment>& segments, float width, bool isClosed,
                      AM_Path& polygon);
    void fillFinished(AM_PathView polygon, vec2 offset = {});

    // Text, in UTF-8
    // Null is the default face.
    virtual void setFont(const AM_Font* font) = 0;
    // All contexts of a thread share the size: set it before measuring or drawing.
    void setFontSize(float size);
    float getFontSize() const;
    float getScaledFontSize() const { return std::floor(scale_ * getFontSize()); }
    void setTextAntialiasing(bool isOn) { isTextAntialiased_ = isOn; }
    bool getTextAntialiasing() const { return isTextAntialiased_; }
    // The width in device pixels, and in logical units.
    virtual float measureText(std::string_view text) = 0;
    float measureString(std::string_view text) { return measureText(text) / scale_; }
    // One line, shortened if it is too wide. The baseline lies one font size below the top, or at
    // (height + size) / 2.
    virtual void drawText(std::string_view text, const AM_Rect& rect, AM_TextAlignment alignment,
                          bool centreVertically = false) = 0;
    // The same where a clip ends with the rectangle: the text never exceeds its width.
    void drawTextInside(std::string_view text, const AM_Rect& rect, AM_TextAlignment alignment,
                        bool centreVertically = false);
    // Breaks lines at blanks and line ends; answers the height of the lines that it went through.
    float drawWrappedText(std::string_view text, const AM_Rect& rect, AM_TextAlignment alignment,
                          float lineHeight);
    // With "..." in the middle or at the start. The width is in device pixels, and a text may
    // exceed it by 8.
    bool fitsWidth(std::string_view text, float maximumWidth);
    std::string abbreviateText(std::string_view text, float maximumWidth);
    std::string abbreviateTextStart(std::string_view text, float maximumWidth);

    // Pictures; controls draw them through AM_Graphic
    // Resampled, turned anticlockwise about its centre by an angle in degrees, and faded.
    virtual void drawGraphic(const AM_PixelMap& picture, const AM_Rect& rect, float angle,
                             float opacity) = 0;
    // On whole pixels, and without resampling if the sizes differ by a pixel at most.
    virtual void drawGraphicFitted(const AM_PixelMap& picture, const AM_Rect& rect) = 0;

    // Compositing
    // How other contexts are laid over this one. `selected` changes nothing.
    void setBlendMode(AM_BlendMode mode);
    AM_BlendMode getBlendMode() const { return blendMode_; }
    // Lays this context's pixels over a rectangle, given in the destination's logical units.
    void drawInto(AM_Context& destination, const AM_Rect& rect,
                  AM_BlendMode mode = AM_BlendMode::selected) const;
    // The same with the rectangle in the destination's device pixels.
    void compositeInto(AM_Context& destination, const AM_Rect& deviceRect,
                       AM_BlendMode mode = AM_BlendMode::selected) const;
    void clearPixels();
    void applyOpacity(float opacity);
    // These two work on the area that both contexts have, from the top left corner.
    void maskWithAlpha(const AM_Context& mask, float amount, bool invert);
    void alphaToGrey(const AM_Context& source);

    // Filters, over the whole surface
    // Blue, green and red each become the length of the three.
    void normalizePixels();
    void alphaFromBlue();
    struct BlurStrengths {  // each 0..1
        float leftToRight = 0.0f;
        float rightToLeft = 0.0f;
        float topToBottom = 0.0f;
        float bottomToTop = 0.0f;
    };
    void directionalBlur(const BlurStrengths& strengths);
    // The strengths move from start to end along each direction.
    void directionalBlurRamp(const BlurStrengths& start, const BlurStrengths& end);
    // Axes: below 1/3 both, below 2/3 only vertically, else only horizontally.
    void recursiveBlur(float strength, float axes);
    void applyGaussianBlur(float radius);
    void recursiveSharpen(float strength);
    void adjustBrightnessContrast(float brightness, float contrast);
    void applyGamma(float gamma);
    // The same seed gives the same noise.
    void addNoise(float amount, float seed);
    void addRandomNoise(float amount);
    void colourize(float hue, float saturation);
    void adjustHueSaturationValue(float hue, float saturation, float value);

    // Lit drawing: guests for one frame. Those beyond the maximum are ignored.
    void addLight(iView_SceneObject& light);
    std::span<iView_SceneObject* const> getLights() const { return lights_; }
    void clearLights() { lights_.clear(); }
    void addPrimitive(iView_SceneObject& primitive);
    std::span<iView_SceneObject* const> getPrimitives() const { return primitives_; }
    void clearPrimitives() { primitives_.clear(); }

    // Running totals, for the editor's statistics
    int64_t getPointsDrawn() const { return pointsDrawn_; }
    int64_t getPointsDropped() const { return pointsDropped_; }
    int64_t getPaintedPixelCount() const;
    void resetPaintedPixelCount();

protected:
    AM_Context();

    // The pixels that the clip touches.
    AM_PixelRect getDeviceClip() const;

    vec2 viewOrigin_;  // the logical point at the surface's top left corner

private:
    vec2 offset() const { return origin_ - viewOrigin_; }
    AM_Rect wholeSurface() const;
    bool isPaintInvisible() const;
    void outlineStroke(AM_PathView path, float width, bool isClosed, AM_Path& outline);
    void loadDevicePath(AM_PathView path, vec2 shift = {});
    void rasterizeDevicePath(iView_Shader* shader);

    std::string name_ = "Context";
    std::vector<AM_Pixel> pixels_;
    int width_ = 0;
    int height_ = 0;
    float scale_ = 1.0f;
    vec2 origin_;
    AM_Rect clip_;  // with the origin added, like those on the stack
    std::vector<AM_Rect> clipStack_;

    std::vector<AM_GradientStop> paint_;  // a plain colour is one stop
    std::vector<AM_GradientStop> otherPaint_;
    AM_RGBA tint_{0.0f, 0.0f, 0.0f, 0.0f};
    AM_BlendMode blendMode_ = AM_BlendMode::normal;
    bool isTextAntialiased_ = true;

    std::unique_ptr<AM_PolygonRasterizer> rasterizer_;
    std::unique_ptr<AM_LineOutliner> outliner_;
    std::vector<UnoSpline::Segment> segmentBuffer_;
    AM_Path pointBuffer_;
    AM_Path shapePath_;
    AM_Path strokePath_;
    AM_Path outlinePath_;
    AM_Path devicePath_;
    float tolerance_ = 0.125f;
    int64_t pointsDrawn_ = 0;
    int64_t pointsDropped_ = 0;

    std::vector<iView_SceneObject*> lights_;
    std::vector<iView_SceneObject*> primitives_;
};

// Narrows the clip to a rectangle for as long as it lives.
class AM_ClipScope {
public:
    AM_ClipScope(AM_Context& context, const AM_Rect& rect) : context_(context) {
        context_.pushClip();
        context_.intersectClipRect(rect);
    }
    ~AM_ClipScope() { context_.popClip(); }
    AM_ClipScope(const AM_ClipScope&) = delete;
    AM_ClipScope& operator=(const AM_ClipScope&) = delete;

private:
    AM_Context& context_;
};
