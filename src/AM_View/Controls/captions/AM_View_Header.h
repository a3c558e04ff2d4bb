// A title bar whose triangle folds away the control below it.
#pragma once

#include "AM_Files/AM_UserData.h"
#include "AM_View/Controls/captions/AM_CaptionControl.h"
#include "AM_View/Controls/common/AM_View_Delegates.h"

// The first child is the content: it lies under the title, as wide as the header, and is hidden
// while that is folded. The header's height follows. setText() sets the title.
class AM_View_Header : public AM_CaptionControl,
                       public AM_Layout::ILayouter,
                       public AM_UserDataMixIn {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        backgroundColour,
        disabledBackgroundColour,
        textColour,
        disabledTextColour,
        triangleColour,
        lineColour,
    };
    enum GraphicSlot { backgroundGraphic, disabledGraphic, openGraphic, foldedGraphic };
    enum class TrianglePosition { none, left, right };

    AM_View_Header(AM_ViewMan& viewMan, const AM_Rect& bounds);

    AM_DelegateRef<AM_EnflateListener> enflateListener;
    AM_DelegateRef<AM_View_MenuDelegate> menuDelegate;  // asked first about secondary clicks
    AM_DelegateRef<AM_View_KeyDelegate> keyDelegate;

    void clearText() { setText({}); }
    void setTitleHeight(float height) { titleHeight_ = height; }
    void setTrianglePosition(TrianglePosition position) { trianglePosition_ = position; }
    bool isFolded() const { return isFolded_; }
    // A change is told to the listener and to the layouts around the header.
    void setFolded(bool folded);

    void layoutTree(AM_Context& context, const AM_Rect& clip) override;
    void layout() override;

    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool isValueEditableByText() const override { return keyDelegate != nullptr; }
    void drawRecursive(AM_Context& context, const AM_Rect& clip,
                       AM_DrawPasses passes = {}) override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void addContextMenuItems(AM_Menu::Menu& menu) override;

private:
    enum class RenderStyle { none, underline };  // kept for the skins that name it

    void arrangeContent();
    void showContent();
    AM_Rect getTitleRect() const;
    std::optional<AM_Rect> getTriangleRect() const;

    float titleHeight_ = 16.0f;
    bool isFolded_ = false;
    RenderStyle renderStyle_ = RenderStyle::none;
    TrianglePosition trianglePosition_ = TrianglePosition::none;
};
