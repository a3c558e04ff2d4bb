// What the controls share in which a designer looks at the skin's graphics.
#pragma once

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/panes/AM_OffscreenPicture.h"

class AM_LabControl : public AM_ViewControl {
public:
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void boundsChanged() override { invalidate(); }

protected:
    using AM_ViewControl::AM_ViewControl;

    // The skin has changed: a graphic without a host has gone with the former one.
    virtual void dropFormerGraphics() {}
    using GraphicTest = bool (*)(AM_Graphic& graphic);

    // An empty picture over the control's bounds; null when they hold no pixel.
    AM_Context* beginPicture(const AM_Context& model);
    const AM_OffscreenPicture& getPicture() const { return picture_; }

    // After an edit: the graphic is made anew, and all that show it repaint.
    void publishEdit(AM_Graphic& graphic);

    // The editor's graphics that menus offer and that pass the test, by name.
    std::vector<AM_Graphic*> listGraphics(GraphicTest test) const;
    // The next or the previous of them, in a circle; null when there is none.
    AM_Graphic* stepGraphic(const AM_Graphic* current, bool forwards, GraphicTest test) const;

    // One of equal cells side by side, and the one under a point.
    static AM_Rect getCell(const AM_Rect& strip, int index, int count);
    static std::optional<int> findCell(const AM_Rect& strip, int count, vec2 point);
    // The words are those for a yes/no row.
    static std::string describeValue(const AM_View_Property& row, std::string_view yes,
                                     std::string_view no);

private:
    AM_OffscreenPicture picture_;
};
