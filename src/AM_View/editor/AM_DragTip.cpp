// Lays out and paints the tip of a drag, in the look of the menus.
#include "AM_View/editor/AM_DragTip.h"

#include "AM_View/graphics/AM_Graphic.h"

namespace {

constexpr float tipLineSpacing = 1.5f;  // of the font size
constexpr vec2 tipPadding{8.0f, 4.0f};
constexpr float widestTipText = 420.0f;
constexpr vec2 tipOffset{18.0f, 24.0f};  // from the pointer, in pixels: clear of the cursor

}  // namespace

void AM_DragTip::setImage(const AM_Clipboard::DragImageStyle& style,
                          const AM_Prompt::Surroundings& surroundings) {
    painter_.emplace(surroundings);
    style_ = style;
    style_.icon = nullptr;
    if (!(style_.fontSize > 0.0f))
        style_.fontSize = AM_Prompt::bodyText.size;
    message_.clear();
    isPictureStale_ = true;

    icon_.reset();
    if (style.icon) {
        const int side = AM_PixelRect::truncate(lineHeight() * surroundings.scale);
        icon_ = std::make_unique<AM_AGG_Context>(side, side, surroundings.scale);
        style.icon->drawScaled(*icon_, AM_Rect{0.0f, 0.0f, lineHeight(), lineHeight()}.inset(2.0f));
    }
}

void AM_DragTip::setMessage(std::string message) {
    isPictureStale_ |= message != message_;
    message_ = std::move(message);
}

void AM_DragTip::moveTo(vec2 pointer) {
    if (style_.label.empty() && message_.empty())
        return hide();
    if (isPictureStale_)
        paint();
    const AM_PixelRect bounds{AM_PixelRect::truncate(pointer.x + tipOffset.x),
                              AM_PixelRect::truncate(pointer.y + tipOffset.y),
                              painter_->context().getWidth(), painter_->context().getHeight()};
    const bool isNew = !window_;
    if (isNew)
        window_ = display_.createTip(bounds, *this);
    if (!window_)
        return;
    window_->moveTo(bounds.x, bounds.y);
    if (isNew || isPictureStale_) {
        window_->resize(bounds.width, bounds.height);
        window_->setCornerRadius(
            AM_PixelRect::truncate(AM_Prompt::controlRadius * painter_->scale()));
        exposed();
    }
    isPictureStale_ = false;
}

float AM_DragTip::lineHeight() const {
    return std::round(style_.fontSize * tipLineSpacing);
}

void AM_DragTip::paint() {
    namespace Palette = AM_Prompt::Palette;
    const AM_Prompt::TextStyle labelType{AM_Prompt::Weight::medium, style_.fontSize};
    const AM_Prompt::TextStyle messageType{AM_Prompt::Weight::regular, style_.fontSize};
    const float indent = icon_ ? lineHeight() + tipPadding.y : 0.0f;
    const float textWidth = std::ceil(std::min(std::max(painter_->measure(style_.label, labelType),
                                                        painter_->measure(message_, messageType)),
                                               widestTipText));
    const float messageTop = style_.label.empty() || message_.empty() ? 0.0f : lineHeight();
    const vec2 size = vec2{indent + textWidth, messageTop + lineHeight()} + tipPadding * 2.0f;

    AM_Context& context = painter_->context();
    const vec2 pixels = size * painter_->scale();
    context.setScaleAndSize(painter_->scale(), std::round(pixels.x), std::round(pixels.y));
    context.beginDraw();
    const AM_Rect whole{0.0f, 0.0f, size.x, size.y};
    const AM_Prompt::Colour frame = style_.frame.value_or(Palette::rim);
    painter_->fill(whole, frame);
    painter_->box(whole, AM_Prompt::controlRadius, style_.background.value_or(Palette::panel),
                  frame);
    if (icon_)
        icon_->drawInto(context, {tipPadding.x, tipPadding.y, lineHeight(), lineHeight()});
    const AM_Rect line{tipPadding.x + indent, tipPadding.y, textWidth, lineHeight()};
    painter_->text(style_.label, line, labelType, Palette::text);
    painter_->text(message_, line.translated({0.0f, messageTop}), messageType, Palette::muted);
}

void AM_DragTip::exposed() {
    const AM_PixelView pixels = painter_->context().getPixels();
    window_->present(pixels, pixels.bounds());
}
