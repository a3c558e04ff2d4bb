// The base of everything that a skin names as a picture: bitmaps, strips, shapes, SVGs, stacks.
#pragma once

#include "AM_View/drawing/AM_GuiObject.h"
#include "AM_View/drawing/AM_RGBA.h"

#include <iosfwd>

class AM_Colour;
class AM_Context;

// A graphic's group in the editor's menus; scripts store the number.
enum class AM_GraphicPath {
    none,
    shapes,
    controls,
    panes,
    animations,
    icons,
    stickers,
    other,
    stacks,
    cursors,
};

// graphic.paint(context, rect, {.value = position, .opacity = 0.5f});
struct AM_PaintOptions {
    float value = 1.0f;  // 0..1: picks a strip's frame, turns a pointer
    float angle = 0.0f;  // degrees, for bitmaps
    float opacity = 1.0f;
    const AM_Colour* colour = nullptr;   // in place of a shape's first colour
    const AM_Colour* colour2 = nullptr;  // and of its second
};

// Its children are graphics too. GUI thread only.
class AM_Graphic : public AM_GuiObject {
public:
    enum class Kind { plain, shape = 2 };
    enum class Adjustment { exposure, offset, gamma, hue, saturation, brightness };

    // The id is the index of the theme that the graphic belongs to.
    AM_Graphic(iView_Owner* owner, int id);

    virtual void paint(AM_Context& context, const AM_Rect& rect,
                       const AM_PaintOptions& options) = 0;
    virtual void drawScaled(AM_Context& context, const AM_Rect& rect, float value = 1.0f) {
        paint(context, rect, {.value = value});
    }

    // As the "GRAPHIC" record spells it.
    virtual std::string_view getTypeName() const { return "no type"; }
    virtual Kind getKind() const { return Kind::plain; }
    int getId() const { return id_; }
    AM_GraphicPath getPath() const { return path_; }
    void setPath(AM_GraphicPath path) { path_ = path; }

    // A bitmap loads its file to answer.
    virtual float getWidth() { return size_.x; }
    virtual float getHeight() { return size_.y; }
    virtual void setWidth(float width) { size_.x = width; }
    virtual void setHeight(float height) { size_.y = height; }
    bool isScalable() const { return isScalable_; }
    void setScalable(bool isScalable) { isScalable_ = isScalable; }
    // False only if painting is known to cover the whole rectangle opaquely.
    virtual bool hasAlpha() const { return true; }
    virtual int getFrameCount() const { return 1; }

    // A control uses the graphic; the first use acquires the children.
    virtual void acquire();
    int getUseCount() const { return useCount_; }
    // For a picture from a file: forgets what a skin has set, and the controls that used it.
    virtual void restore();

    // The tree. What is no graphic is refused, and stays the caller's.
    void add(AM_Tree* child) override;
    using AM_Tree::findChild;
    // Depth first through this graphic, its subtree and the siblings behind it. Older skins know a
    // picture by the first 30 or 31 bytes of its name.
    AM_Graphic* findChild(std::string_view name, int id);
    // Nothing is cut off, since only the end may tell one file from the next.
    void nameAfterFile(std::string_view name);
    // An SVG picture has its extension in its name; skins may leave it out, as with bitmaps.
    bool answersTo(std::string_view name) const;

    // Makes the graphic and its subtree anew from their sources, on request also the siblings
    // behind it. True when anything has changed.
    bool invalidate(bool withSiblings = false);
    // The level of the LED strips among this graphic and the siblings behind it.
    void setLevel(float level);

    // Adjustments. The graphic's own add to those of all its ancestors.
    float& ownAdjustment(Adjustment which);
    float getAdjustment(Adjustment which) const;
    AM_Adjustments getAdjustments() const;
    bool hasAdjustments() const;

    // Scripts
    AM_Properties getPropertyDescriptions() override;
    virtual void setProperty(std::string_view name, int id, std::string_view value);
    virtual void writeRecord(std::ostream& script);
    // For records that refer to other graphics.
    virtual void writeRecordPass2(std::ostream& /*script*/) {}
    void receiveMessage(AM_Object* sender, AM_Message message) override;

protected:
    // This graphic's share of invalidate() and of setLevel().
    virtual bool rebuild() { return false; }
    virtual void takeLevel(float /*level*/) {}

    // Has the controls that show this graphic repaint.
    void announceChange();
    void writeProperty(std::ostream& script, std::string_view name, int id,
                       std::string_view value) const;
    void writeProperty(std::ostream& script, std::string_view name, int id, float value) const;

private:
    int id_;
    AM_GraphicPath path_ = AM_GraphicPath::none;
    vec2 size_{256.0f, 256.0f};
    bool isScalable_ = true;
    int useCount_ = 0;
    AM_Adjustments adjustments_;
};
