/*
 * Packs the visible pixels of a drawn picture into horizontal runs and later blends them into
 * another context. createPixelRuns() appends to two lists, the runs and their pixels end to end.
 * drawInto() walks both in step, so their order must match.
 */
#include "AM_View/ControlsForThemes/cables/AM_ViewCompressedImageData.h"

#include "AM_View/drawing/AM_Context.h"
#include "AM_View/drawing/AM_PixelMath.h"

void AM_ViewCompressedImageData::createPixelRuns(AM_Context& context) {
    const auto isVisible = [](AM_Pixel pixel) { return AM_PixelMath::alphaOf(pixel) > 0; };
    const AM_PixelView picture = context.getPixels();
    for (int y = 0; y < picture.height; ++y) {
        const AM_Pixel* const row = picture.row(y);
        const AM_Pixel* const end = row + picture.width;
        for (const AM_Pixel* first = std::find_if(row, end, isVisible); first != end;) {
            const AM_Pixel* const last = std::find_if_not(first, end, isVisible);
            // A row with the alphas 0, 9, 9, 0, 5 gives the runs {1, y, 2} and {4, y, 1}, and
            // three pixels.
            runs_.push_back({static_cast<int>(first - row), y, static_cast<int>(last - first)});
            pixels_.insert(pixels_.end(), first, last);
            first = std::find_if(last, end, isVisible);
        }
    }
}

void AM_ViewCompressedImageData::drawInto(AM_Context& context, vec2 corner) const {
    const AM_PixelView target = context.getPixels();
    const AM_PixelRect clip =
        context.toWholePixels(context.getClipRect()).intersected(target.bounds());
    const AM_PixelRect origin = context.toWholePixels({corner.x, corner.y, 0.0f, 0.0f});
    const AM_Pixel* source = pixels_.data();
    for (const AM_ViewPixelRun& run : runs_) {
        const AM_PixelRect placed{origin.x + run.x, origin.y + run.y, run.length, 1};
        const AM_PixelRect shown = placed.intersected(clip);
        for (int x = shown.x; x < shown.right() && shown.height > 0; ++x)
            blendPixel(target.at(x, shown.y), source[x - placed.x], AM_BlendMode::normal);
        // Also for a run that the clip hides, or the next one would be drawn with this one's
        // pixels.
        source += run.length;
    }
}
