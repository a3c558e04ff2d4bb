// Rounded boxes on whole pixels, small signs, and lines of text.
#include "AM_View/prompts/AM_PromptPainter.h"

#include <numbers>

namespace AM_Prompt {

namespace {

// Turns shapes and text given in the editor's units into drawing on one context, with boxes and
// baselines moved to whole pixels of the scaled window. Rectangles pass through onPixels first;
// text passes through use, which sets the font and size that the context then measures and draws
// with. The fonts are looked up once, in the constructor. These file names must keep the order of
// Weight, whose value indexes the loaded fonts.
constexpr const char* fontFiles[] = {"Inter-Regular.otf", "Inter-Medium.otf", "Inter-SemiBold.otf"};
// The box that reports a missing data folder has only the system's copy.
constexpr const char* systemFontFolder = "/usr/share/fonts/opentype/inter";
constexpr float capitalHeight = 0.727f;  // of the font's size
constexpr float signStroke = 1.5f;

// Signs are offsets from their centre, with y growing downwards. A pathSeparator, as in the signs
// further down, ends one stroke and begins the next.
constexpr vec2 checkSign[] = {{-4, 0}, {-1, 3}, {4, -3}};
constexpr vec2 chevronSign[] = {{-1.5f, -3.5f}, {2, 0}, {-1.5f, 3.5f}};
constexpr vec2 folderSign[] = {{-6, -4.5f}, {-2, -4.5f}, {-0.5f, -2.5f}, {6, -2.5f},
                               {6, 4.5f},   {-6, 4.5f},  {-6, -4.5f}};
constexpr vec2 exclamationSign[] = {{0, -5}, {0, 1}, pathSeparator, {0, 4.5f}, {0, 5}};
constexpr vec2 crossSign[] = {
    {-3.5f, -3.5f}, {3.5f, 3.5f}, pathSeparator, {3.5f, -3.5f}, {-3.5f, 3.5f}};
// In the order of Sign.
constexpr AM_PathView signPaths[] = {checkSign, chevronSign, folderSign, exclamationSign,
                                     crossSign};

// Tries the given folder, then the system's, and returns null when neither has the file. The error
// code keeps a folder that can't be examined from throwing; it counts as a miss.
std::unique_ptr<AM_Font> findPromptFont(const Surroundings& surroundings, const char* file) {
    for (const std::filesystem::path& folder :
         {surroundings.fontFolder.value_or(systemFontFolder), {systemFontFolder}}) {
        std::error_code ignored;
        if (std::filesystem::exists(folder / file, ignored))
            return std::make_unique<AM_Font>(folder / file);
    }
    return nullptr;
}

}  // namespace

Painter::Painter(const Surroundings& surroundings)
    : context_(1, 1, surroundings.scale), accent_(surroundings.accent) {
    for (std::size_t weight = 0; weight < fonts_.size(); ++weight)
        fonts_[weight] = findPromptFont(surroundings, fontFiles[weight]);
}

AM_Rect Painter::onPixels(const AM_Rect& rect) const {
    const auto snap = [this](float coordinate) {
        return std::round(coordinate * scale()) / scale();
    };
    const float pixel = 1.0f / scale();
    // Position and size are rounded apart, so boxes of equal size cover equally many pixels
    // wherever they stand. At scale 1.5 a width of 5 is 7.5 pixels and becomes 8, while a width of
    // 0.2 would round to 0 and is raised to 1 pixel.
    return {snap(rect.x), snap(rect.y), std::max(snap(rect.width), pixel),
            std::max(snap(rect.height), pixel)};
}

void Painter::fill(const AM_Rect& rect, Colour colour) {
    context_.setColourRGBA(colour);
    context_.fillRect(onPixels(rect));
}

void Painter::box(const AM_Rect& rect, float radius, Colour colour) {
    constexpr int stepsPerCorner = 8;
    const AM_Rect outer = onPixels(rect);
    // With more than half the shorter side, opposite corner arcs would cross.
    radius = std::min({radius, outer.width * 0.5f, outer.height * 0.5f});
    const AM_Rect inner = outer.inset(radius);
    const vec2 centres[] = {{inner.right(), inner.bottom()},
                            {inner.x, inner.bottom()},
                            {inner.x, inner.y},
                            {inner.right(), inner.y}};
    AM_Path outline;
    // Angle 0 points right and grows towards the bottom, which is why the centres begin at the
    // bottom right. The straight sides come from joining the last point of one arc to the first of
    // the next.
    for (int corner = 0; corner < 4; ++corner) {
        for (int step = 0; step <= stepsPerCorner; ++step) {
            const float quarters = corner + static_cast<float>(step) / stepsPerCorner;
            const float angle = quarters * std::numbers::pi_v<float> / 2.0f;
            outline.push_back(centres[corner] + vec2{std::cos(angle), std::sin(angle)} * radius);
        }
    }
    context_.setColourRGBA(colour);
    context_.fillPath(outline);
}

void Painter::box(const AM_Rect& rect, float radius, Colour colour, Colour border) {
    // Whole pixels, and at least one: scale 1.5 gives 1 pixel, which is 0.67 units, and scale 2
    // gives 2 pixels, which is 1 unit.
    const float thickness = std::max(std::floor(scale()), 1.0f) / scale();
    box(rect, radius, border);
    box(onPixels(rect).inset(thickness), radius - thickness, colour);
}

void Painter::sign(Sign which, vec2 centre, Colour colour) {
    context_.setColourRGBA(colour);
    forEachSubPath(signPaths[static_cast<int>(which)], [&](AM_PathView points) {
        for (std::size_t index = 0; index < points.size(); ++index) {
            // A circle on each point rounds the ends and joints of the strokes. The first point of
            // a sub-path gets no line, so separate strokes stay apart.
            context_.fillCircle(centre + points[index], signStroke * 0.5f);
            if (index > 0)
                context_.drawLine(centre + points[index - 1], centre + points[index], signStroke);
        }
    });
}

void Painter::use(TextStyle style) {
    context_.setFont(fonts_[static_cast<std::size_t>(style.weight)].get());
    context_.setFontSize(style.size);
}

float Painter::measure(std::string_view text, TextStyle style) {
    use(style);
    return context_.measureString(text);
}

std::vector<float> Painter::findCarets(std::string_view text, TextStyle style) {
    use(style);
    return context_.findCarets(text);
}

void Painter::text(std::string_view words, vec2 left, TextStyle style, Colour colour) {
    // A rectangle without height has its centre at left.y. The spare width of one font size keeps
    // the other overload from shortening the words.
    text(words, {left.x, left.y, measure(words, style) + style.size, 0.0f}, style, colour);
}

void Painter::text(std::string_view words, const AM_Rect& rect, TextStyle style, Colour colour,
                   AM_TextAlignment alignment) {
    use(style);
    // The baseline lies half a capital's height below the centre. For size 12 around y = 100 at
    // scale 1 it is 104.36, rounded to 104, so the text's rectangle runs from 92 to 116.
    const float baseline = rect.centre().y + style.size * capitalHeight * 0.5f;
    const float top = std::round(baseline * scale()) / scale() - style.size;
    context_.setColourRGBA(colour);
    context_.drawText(words, {rect.x, top, rect.width, 2.0f * style.size}, alignment);
}

}  // namespace AM_Prompt
