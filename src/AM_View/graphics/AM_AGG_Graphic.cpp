// Loading a bitmap, and drawing it through copies of the right size.
#include "AM_View/graphics/AM_AGG_Graphic.h"

#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/drawing/AM_GuiMessages.h"

namespace {

// Holds one picture, shared through AM_PixelMapCache and looked up by file and gamma, and draws it
// directly or through copies already scaled to the target size. The picture arrives when a load
// message finds it in the cache, or at the latest when a size query or a paint calls getPixelMap.
// Plain painting goes through drawScaled, which takes its copies from getScaledCopy. freePixels
// drops picture, copies and load state together, so that rebuild starts afresh.
constexpr std::size_t mostScaledCopies = 16;
constexpr int64_t mostPixelsOfCopy = 1 << 24;

// By the index of the preference.
constexpr float displayGammas[] = {2.6f, 2.4f, 2.2f, 2.05f, 1.9f};
constexpr float usualDisplayGamma = 2.2f;

}  // namespace

AM_AGG_Graphic::AM_AGG_Graphic(iView_Owner* owner, std::filesystem::path file, int id)
    : AM_PngGraphic(owner, file.filename().native(), id), file_(std::move(file)) {}

AM_AGG_Graphic::~AM_AGG_Graphic() = default;

float AM_AGG_Graphic::getGamma() const {
    // Without an owner the -1 turns into a huge index, which fails the range check and gives the
    // usual gamma.
    const auto index = static_cast<std::size_t>(getOwner() ? getOwner()->getGraphicsGamma() : -1);
    return index < std::size(displayGammas) ? displayGammas[index] : usualDisplayGamma;
}

bool AM_AGG_Graphic::loadImage() {
    if (!picture_) {
        takePicture(AM_PixelMapCache::load({file_, getGamma()}));
        hasFailed_ = !picture_;
    }
    return isImageLoaded();
}

void AM_AGG_Graphic::takePicture(std::shared_ptr<const AM_PixelMap> picture) {
    picture_ = std::move(picture);
    if (picture_) {
        setWidth(static_cast<float>(picture_->width));
        setHeight(static_cast<float>(picture_->height));
    }
}

void AM_AGG_Graphic::takeOrRequestPicture(AM_ImageRequests& requests) {
    const AM_ImageRequest request{file_, getGamma()};
    takePicture(AM_PixelMapCache::find(request));
    // When the list is full wasRequested_ stays false, so a later message can ask again. Once set,
    // it keeps the same picture from being queued twice.
    if (!picture_ && !wasRequested_ && requests.requests.size() < AM_ImageRequests::maximum) {
        requests.requests.push_back(request);
        wasRequested_ = true;
    }
}

const AM_PixelMap* AM_AGG_Graphic::getPixelMap() {
    // A failed load is remembered until freePixels, or every paint and size query would try the
    // file again.
    if (!hasFailed_) {
        loadImage();
    }
    return picture_.get();
}

void AM_AGG_Graphic::freePixels() {
    picture_.reset();
    scaledCopies_.clear();
    hasFailed_ = wasRequested_ = false;
}

bool AM_AGG_Graphic::rebuild() {
    // Read before freePixels clears it. A picture that wasn't loaded stays that way until it is
    // needed.
    const bool wasLoaded = isImageLoaded();
    freePixels();
    if (wasLoaded) {
        loadImage();
        announceChange();
    }
    return wasLoaded;
}

float AM_AGG_Graphic::getWidth() {
    return getPixelMap() ? static_cast<float>(picture_->width) : AM_Graphic::getWidth();
}

float AM_AGG_Graphic::getHeight() {
    return getPixelMap() ? static_cast<float>(picture_->height) : AM_Graphic::getHeight();
}

bool AM_AGG_Graphic::hasAlpha() const {
    // Counts as transparent until the picture is there to tell.
    return !picture_ || picture_->hasAlpha || (getOwner() && getOwner()->getForceAlpha());
}

void AM_AGG_Graphic::paint(AM_Context& context, const AM_Rect& rect,
                           const AM_PaintOptions& options) {
    // The scaled copies are made upright and opaque, so a turned or faded picture is drawn from
    // the original each time.
    if (options.opacity == 1.0f && options.angle == 0.0f) {
        drawScaled(context, rect);
    } else if (const AM_PixelMap* picture = getPixelMap()) {
        context.drawGraphic(*picture, rect, options.angle, options.opacity);
    }
}

void AM_AGG_Graphic::drawScaled(AM_Context& context, const AM_Rect& rect, float /*value*/) {
    const AM_PixelMap* picture = getPixelMap();
    if (!picture || rect.isEmpty()) {
        return;
    }
    const AM_PixelRect place = context.toWholePixels(rect);
    // Resampling would blur the whole picture for the sake of one row.
    const bool hasOwnSize =
        place.width == picture->width && std::abs(place.height - picture->height) <= 1;
    // Widened before multiplying, since the product of two large sides can overflow an int. 4096 x
    // 4096 is exactly the limit and still gets a copy.
    const bool isHuge = int64_t{place.width} * place.height > mostPixelsOfCopy ||
                        std::max(place.width, place.height) > AM_Context::maximumSide;
    if (hasOwnSize || isHuge) {
        context.drawGraphicFitted(*picture, rect);
    } else if (!place.isEmpty()) {
        getScaledCopy(place.width, place.height).compositeInto(context, place.toRect());
    }
}

const AM_Context& AM_AGG_Graphic::getScaledCopy(int width, int height) {
    for (const auto& copy : scaledCopies_) {
        if (copy->getWidth() == width && copy->getHeight() == height) {
            return *copy;
        }
    }
    // Drops the copy that was made first, however recently it was used. The returned reference
    // therefore holds only until a later call makes room or the copies are cleared.
    if (scaledCopies_.size() == mostScaledCopies) {
        scaledCopies_.erase(scaledCopies_.begin());
    }
    auto copy = std::make_unique<AM_AGG_Context>(width, height);
    // Relies on the caller having checked that picture_ is loaded, as drawScaled does.
    copy->drawGraphicAt(*picture_, copy->getClipRect());
    return *scaledCopies_.emplace_back(std::move(copy));
}

void AM_AGG_Graphic::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_ViewInitialized>()) {
        scaledCopies_.clear();
    } else if (const auto* wanted = message.as<AM_Message_LoadImages>();
               wanted && getUseCount() > 0 && !picture_) {
        takeOrRequestPicture(wanted->requests);
    }
    AM_PngGraphic::receiveMessage(sender, message);
}
