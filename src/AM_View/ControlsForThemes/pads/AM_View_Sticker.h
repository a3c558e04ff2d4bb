// A note that the user writes and places on a pane; text, picture and place are parameters.
#pragma once

#include "AM_View/core/AM_FontControl.h"

class AM_MultiFrameGraphic;
class AM_AGG_Graphic;

// Its picture is one of the frames of a strip, known by its file's name.
class AM_View_Sticker : public AM_FontControl {
public:
    static const AM_ControlType type;
    enum Port { textPort, imagePort, xPort, yPort };
    enum ColourSlot { textColour };
    enum GraphicSlot { imagesGraphic, missingImageGraphic };

    AM_View_Sticker(AM_ViewMan& viewMan, const AM_Rect& bounds);

    const std::string& getText() const { return text_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    // A movable one appears with its first tick, when it stands in its place.
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;

    void draw(AM_Context& context) override;
    AM_Rect getPaintBounds() const override { return getBounds().united(getTextRect()); }

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void buildEditMenu() override;

private:
    AM_Properties stickerProperties();
    std::size_t getCapacity() const;
    AM_Rect getTextRect() const;
    void takeText(std::string_view text);

    // What the position's parameters count from.
    vec2 getOrigin() const;
    vec2 keepInside(vec2 position) const;

    AM_MultiFrameGraphic* getImages() const;
    AM_AGG_Graphic* getImage(int index) const;
    int countImages() const;
    // -1 when there is none.
    int findImage() const;
    bool chooseImage(int index);
    void showImageMenu(vec2 point, unsigned modifiers);
    void openImageFolder();

    std::string text_;
    std::string imageName_;  // empty: the first that can be loaded

    vec2 textOffset_;
    bool isTextEditable_;
    bool isMovable_;
    bool hasCustomImages_;
    std::string dialogTitle_;

    bool isPositioned_ = false;
    bool waitsToAppear_ = false;
    vec2 positionAtPress_;
};
