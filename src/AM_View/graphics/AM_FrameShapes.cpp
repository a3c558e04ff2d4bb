// Painting rounded and captioned rectangles.
#include "AM_View/graphics/AM_FrameShapes.h"

#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_RectHelpers.h"

namespace {

constexpr float widestFrameBorder = 25.0f;
constexpr float largestFrameRadius = 100.0f;

enum CaptionSlot { bodySlot, captionSlot, borderSlot, lowerBorderSlot };

}  // namespace

AM_RoundRect::AM_RoundRect(iView_Owner* owner, int themeIndex, std::string_view displayName)
    : AM_Shape(owner, themeIndex, displayName) {
    getOwnParameters().reset();
}

AM_Properties AM_RoundRect::getOwnParameters() {
    return {{"border", border_, 0, 1, 0.1f, 0.01f}, {"radius", radius_, 0, 1, 0.1f, 0.01f}};
}

AM_RoundRect::Frame AM_RoundRect::fitFrame(const AM_Rect& rect) const {
    const auto fit = [&](float length) {
        return std::max(std::min({length, rect.width * 0.5f, rect.height * 0.5f}), 0.0f);
    };
    const float width = fit(border_ * widestFrameBorder);
    return {rect.inset(width * 0.5f), fit(radius_ * largestFrameRadius) - width * 0.5f, width};
}

void AM_RoundRect::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) {
    const Frame frame = fitFrame(rect);
    AM_Path& outline = context.getPointBuffer();
    makeRoundRectPolygon(outline, frame.rect, frame.radius);

    if (useColour(context, 0, options)) {
        if (frame.radius + frame.width * 0.5f >= 1.0f) {
            context.fillPolygon(outline);
        } else {
            context.fillRect(rect.inset(frame.width));
        }
    }
    if (useColour(context, 1, options)) {
        context.drawPolyline(outline, frame.width, true);
    }
}

AM_CaptionRect::AM_CaptionRect(iView_Owner* owner, int themeIndex)
    : AM_RoundRect(owner, themeIndex, "Captioned Rect") {
    getOwnParameters().reset();
}

AM_Properties AM_CaptionRect::getOwnParameters() {
    return AM_RoundRect::getOwnParameters() + AM_Properties{{"caption", caption_, 5, 100, 12, 1}};
}

void AM_CaptionRect::paint(AM_Context& context, const AM_Rect& rect,
                           const AM_PaintOptions& options) {
    const AM_PaintOptions colours{.colour = options.colour, .colour2 = options.colour2};
    const Frame frame = fitFrame(rect);
    if (frame.radius >= smallestCornerRadius) {
        paintRounded(context, frame, colours);
    } else {
        paintSquare(context, frame, colours);
    }
}

void AM_CaptionRect::paintRounded(AM_Context& context, const Frame& frame,
                                  const AM_PaintOptions& options) {
    makeRoundRectPolygon(outline_, frame.rect, frame.radius);
    const auto lowerHalf = outline_.begin() + std::ssize(outline_) / 2;
    const float belowCorners = std::max(caption_ - frame.radius, 1.0f);
    const float y =
        frame.rect.y + std::min(frame.radius + belowCorners, frame.rect.height - frame.radius);
    const vec2 left{frame.rect.x, y};
    const vec2 right{frame.rect.right(), y};

    if (useColour(context, captionSlot, options)) {
        AM_Path& band = context.getPointBuffer();
        band.assign(outline_.begin(), lowerHalf);
        band.insert(band.end(), {right, left});
        context.fillPolygon(band);
    }
    if (useColour(context, bodySlot, options)) {
        AM_Path& body = context.getPointBuffer();
        body.assign(lowerHalf, outline_.end());
        body.insert(body.end(), {left, right});
        context.fillPolygon(body);
    }
    std::ranges::rotate(outline_, outline_.end() - std::ssize(outline_) / 8);
    paintBorder(context, outline_, frame.width);
}

void AM_CaptionRect::paintSquare(AM_Context& context, const Frame& frame,
                                 const AM_PaintOptions& options) const {
    const AM_Rect inner = frame.rect.inset(frame.width * 0.5f);
    const float bandHeight = std::min(inner.height, caption_);
    if (useColour(context, captionSlot, options)) {
        context.fillRect({inner.x, inner.y, inner.width, bandHeight});
    }
    if (useColour(context, bodySlot, options)) {
        context.fillRect({inner.x, inner.y + bandHeight, inner.width, inner.height - bandHeight});
    }
    const AM_Rect& rect = frame.rect;
    AM_Path& outline = context.getPointBuffer();
    outline = {{rect.x, rect.bottom()},
               rect.position(),
               {rect.right(), rect.y},
               {rect.right(), rect.bottom()}};
    paintBorder(context, outline, frame.width);
}

// The outline runs clockwise from the lower left corner.
void AM_CaptionRect::paintBorder(AM_Context& context, AM_Path& outline, float width) const {
    if (!useColour(context, borderSlot, {})) {
        return;
    }
    if (!getColour(lowerBorderSlot)) {
        return context.drawPolyline(outline, width, true);
    }
    const std::size_t half = outline.size() / 2;
    outline.push_back(outline.front());
    context.drawPolyline(AM_PathView(outline).first(half + 1), width, false);
    useColour(context, lowerBorderSlot, {});
    context.drawPolyline(AM_PathView(outline).subspan(half), width, false);
}
