// A named mouse cursor: one of the system's, or a graphic of the skin.
#pragma once

#include "Platform/AM_Input.h"

#include <memory>
#include <optional>
#include <string>

class AM_Graphic;
class AM_Window;

class AM_ViewCursor {
public:
    // The kinds from 0 up to this are the first shapes of AM_CursorShape.
    static constexpr int numSystemCursors = 12;

    // The graphic is a guest, and is drawn here: in the given size in pixels, else in its own.
    AM_ViewCursor(std::string name, AM_Graphic* graphic, vec2 hotspot,
                  std::optional<vec2> size = {});
    // "Arrow", "DragMove" and so on; an unknown kind has no name and no look.
    static std::unique_ptr<AM_ViewCursor> createSystemCursor(int kind);

    const std::string& getName() const { return name_; }
    // Null for the system's cursors.
    AM_Graphic* getGraphic() const { return graphic_; }
    bool isSystemCursor() const { return shape_.has_value(); }
    vec2 getHotspot() const { return hotspot_; }
    std::optional<vec2> getSize() const { return size_; }

    // Draws the graphic anew in that size. The system's cursors stay as they are.
    void rebuild(std::optional<vec2> size);
    // A cursor without a look leaves the window's as it is.
    void applyTo(AM_Window& window) const;

private:
    std::string name_;
    AM_Graphic* graphic_;
    vec2 hotspot_;
    std::optional<vec2> size_;
    std::optional<AM_CursorShape> shape_;
    AM_CursorImage image_;
};
