// The editor's colours and graphics, and what these ask of the editor.
#pragma once

#include "AM_View/drawing/AM_RGBA.h"
#include "AM_View/drawing/iView_Owner.h"

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class AM_GuiObject;

class AM_ViewResources final : public iView_Owner {
public:
    explicit AM_ViewResources(AM_ViewMan& viewMan);
    ~AM_ViewResources();

    AM_Colour& registerColour(std::unique_ptr<AM_Colour> colour);
    AM_Colour* findColour(std::string_view name) override;
    // The first colour; the others are its siblings.
    AM_Colour* getColourRoot() const { return colours_.get(); }

    AM_Graphic& registerGraphic(std::unique_ptr<AM_Graphic> graphic);
    // The current theme's graphic, else that of the product's own skin.
    AM_Graphic* findGraphic(std::string_view name) const override;
    // Whether a skin that is saved with this graphic gets it back: another theme's is out of reach.
    bool isFound(const AM_Graphic& graphic) const;
    AM_Graphic* findGraphicInTheme(std::string_view name, uint32_t theme) const;
    // The first graphic; the others are its siblings.
    AM_Graphic* getGraphicsRoot() const { return graphics_.get(); }
    // Whether the skin shows any, which the preference "Graphics Gamma" needs.
    bool showsBitmaps() const;
    // For the strips of frames that follow the parameter "LED".
    void setLedValue(float value);
    // Whether new controls look for "default" graphics: while a script runs.
    void setDefaultGraphicsOffered(bool offered) { defaultGraphicsOffered_ = offered; }
    bool offersDefaultGraphics() const { return defaultGraphicsOffered_; }

    // The groups by which graphics are listed: "no path", "Shapes", "Controls" and so on.
    static int getNumGraphicPaths();
    static int findGraphicPath(std::string_view name);
    static std::string_view getGraphicPathName(int index);

    // What there is by now is the editor's own; whatever comes later belongs to the skin.
    void beginSkins();
    // After the skin's controls have gone: takes away what belongs to it, and gives the editor's
    // own its first look back.
    void forgetSkin();
    void deleteAll();

    AM_ViewMan* asViewMan() override { return &viewMan_; }
    uint32_t newObjectId() override { return nextObjectId_++; }
    // Skins store the number, so that names stay unique.
    uint32_t getNextObjectId() const { return nextObjectId_; }
    void setNextObjectId(uint32_t id) { nextObjectId_ = std::max(nextObjectId_, id); }
    int getGraphicsGamma() const override;
    // No picture of this editor is blended although it is opaque.
    bool getForceAlpha() const override { return false; }
    void showShapeParameter(std::string_view label, std::string_view valueText) override;
    void showShapeDetail(std::string_view label, std::string_view valueText) override;

private:
    struct FirstColour {
        AM_Colour* colour;
        std::string name;
        AM_RGBA rgba;
    };

    void retire(AM_GuiObject* first);

    AM_ViewMan& viewMan_;
    std::unique_ptr<AM_Colour> colours_;  // each owns the siblings behind it
    std::unique_ptr<AM_Graphic> graphics_;
    std::vector<FirstColour> ownColours_;
    std::vector<AM_Graphic*> ownGraphics_;
    // What former skins have made: the tools of the GUI editor may still point at it.
    std::vector<std::unique_ptr<AM_GuiObject>> retired_;
    uint32_t nextObjectId_ = 0;
    bool defaultGraphicsOffered_ = false;
};
