// A PNG file of a skin, loaded on demand, with copies at the sizes at which it is drawn.
#pragma once

#include "AM_View/graphics/AM_PixelMapCache.h"
#include "AM_View/graphics/AM_PngGraphic.h"

class AM_AGG_Graphic : public AM_PngGraphic {
public:
    AM_AGG_Graphic(iView_Owner* owner, std::filesystem::path file, int id);
    ~AM_AGG_Graphic() override;

    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;
    void drawScaled(AM_Context& context, const AM_Rect& rect, float value = 1.0f) override;
    float getWidth() override;
    float getHeight() override;
    bool hasAlpha() const override;

    bool isImageLoaded() const override { return picture_ != nullptr; }
    bool loadImage() override;
    // Loads the file unless that has failed before; null without pixels.
    const AM_PixelMap* getPixelMap();
    void freePixels();
    // The display gamma that the owner's preference "Graphics Gamma" stands for.
    float getGamma() const;

    void receiveMessage(AM_Object* sender, AM_Message message) override;

protected:
    bool rebuild() override;

private:
    void takePicture(std::shared_ptr<const AM_PixelMap> picture);
    void takeOrRequestPicture(AM_ImageRequests& requests);
    const AM_Context& getScaledCopy(int width, int height);

    std::filesystem::path file_;
    std::shared_ptr<const AM_PixelMap> picture_;
    bool hasFailed_ = false;
    bool wasRequested_ = false;
    std::vector<std::unique_ptr<AM_Context>> scaledCopies_;  // the oldest first
};
