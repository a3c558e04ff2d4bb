// The base of graphics whose pixels come from a file.
#pragma once

#include "AM_View/graphics/AM_Graphic.h"

// Bitmaps are found in the skin's folders, so scripts hold no records of them.
class AM_PngGraphic : public AM_Graphic {
public:
    // Named after the file, without its extension.
    AM_PngGraphic(iView_Owner* owner, std::string_view fileName, int id);

    std::string_view getTypeName() const override { return "png"; }
    void writeRecord(std::ostream&) override {}

    const std::string& getFileName() const { return fileName_; }
    // Among this graphic and the siblings behind it.
    AM_PngGraphic* findByFileName(std::string_view fileName);

    virtual bool isImageLoaded() const = 0;
    // Tries to load a missing image, also after a failure; true when it is there.
    virtual bool loadImage() = 0;

    // Applies the graphic's adjustments and a gamma to premultiplied pixels; answers whether any
    // of them is not opaque.
    bool adjustPixels(std::span<AM_Pixel> pixels, float displayGamma) const;

private:
    std::string fileName_;
};
