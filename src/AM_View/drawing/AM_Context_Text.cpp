// Fitting texts into a width: shortening and wrapping.
#include "AM_Files/AM_String.h"
#include "AM_View/drawing/AM_Context.h"

namespace {

constexpr float toleratedOverhang = 8.0f;  // device pixels
constexpr int mostWrappedLines = 2000;

thread_local float sharedFontSize = 9.0f;

void dropFirstCharacter(std::string_view& text) {
    do {
        text.remove_prefix(1);
    } while (!text.empty() && (text.front() & 0xC0) == 0x80);
}

// Takes as many words off the text as fit the width, at least one, and the break behind them.
std::string_view takeWrappedLine(AM_Context& context, std::string_view& text, float width) {
    const auto findBreak = [&](std::size_t from) {
        return std::min(text.find_first_of(" \n\r", from), text.size());
    };
    std::size_t end = findBreak(0);
    while (end < text.size() && text[end] == ' ') {
        const std::size_t next = findBreak(end + 1);
        if (context.measureString(text.substr(0, next)) > width) {
            break;
        }
        end = next;
    }

    const std::string_view line = text.substr(0, end);
    text.remove_prefix(end);
    const bool isPair = text.starts_with("\r\n") || text.starts_with("\n\r");
    text.remove_prefix(std::min<std::size_t>(isPair ? 2 : 1, text.size()));
    return line;
}

}  // namespace

void AM_Context::setFontSize(float size) {
    sharedFontSize = size;
}

float AM_Context::getFontSize() const {
    return sharedFontSize;
}

bool AM_Context::fitsWidth(std::string_view text, float maximumWidth) {
    return measureText(text) - toleratedOverhang <= maximumWidth;
}

std::string AM_Context::abbreviateText(std::string_view text, float maximumWidth) {
    std::string shortened(text);
    // The bytes of some scripts are wider than those of others, so one cut may not do.
    for (auto length = static_cast<int>(text.size()); length > 0;) {
        const float width = measureText(shortened) - toleratedOverhang;
        if (width <= maximumWidth) {
            break;
        }
        const float share = maximumWidth > 0.0f ? maximumWidth / width : 0.0f;
        length = std::min(static_cast<int>(static_cast<float>(length) * share), length - 1);
        shortened = AM_STD::abbreviateMiddle(text, length);
    }
    return shortened;
}

std::string AM_Context::abbreviateTextStart(std::string_view text, float maximumWidth) {
    std::string shortened(text);
    while (!text.empty() && !fitsWidth(shortened, maximumWidth)) {
        dropFirstCharacter(text);
        shortened.assign("...").append(text);
    }
    return shortened;
}

void AM_Context::drawTextInside(std::string_view text, const AM_Rect& rect,
                                AM_TextAlignment alignment, bool centreVertically) {
    std::string shortened;
    if (const float width = rect.width * scale_ - toleratedOverhang; !fitsWidth(text, width)) {
        text = shortened = abbreviateText(text, width);
    }
    drawText(text, rect, alignment, centreVertically);
}

float AM_Context::drawWrappedText(std::string_view text, const AM_Rect& rect,
                                  AM_TextAlignment alignment, float lineHeight) {
    const AM_ClipScope clip(*this, rect);
    const float limit = rect.bottom() - lineHeight * 0.5f;
    float y = rect.y;
    for (int count = 0; !text.empty() && count < mostWrappedLines; ++count) {
        const std::string_view line = takeWrappedLine(*this, text, rect.width);
        if (y < limit) {
            drawText(line, {rect.x, y, rect.width, rect.bottom() - y}, alignment);
        }
        y += lineHeight;
        if (y > limit) {
            break;
        }
    }
    return y - rect.y;
}
