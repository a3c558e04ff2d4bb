// The layers of a stack graphic: folders, and images that show another graphic.
#pragma once

#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_ViewNode.h"

#include <functional>

class iView_StackController {
public:
    virtual void StackHasChanged() = 0;

protected:
    ~iView_StackController() = default;
};

// Its rectangle is relative to the stack. Of its children the first one lies on top.
class AM_View_StackElement : public AM_ViewNode, public iView_PropertyInterface {
public:
    const char* getName() const override { return name_.c_str(); }
    void rename(std::string_view name) override;
    void nodeChanged() override;
    // Of the root, for the whole tree; it outlives the element.
    void setController(iView_StackController* controller) { controller_ = controller; }

    // This element, then its subtree, depth first.
    void forEachElement(const std::function<void(AM_View_StackElement&)>& visit);

    const AM_Rect& getNodeBounds() const { return bounds_; }
    void setNodeBounds(const AM_Rect& bounds) { bounds_ = bounds; }
    virtual void moveBy(vec2 distance);
    // Never below 1 by 1.
    virtual void resizeBy(vec2 growth);

    // Into a context that has the stack's size.
    virtual void paint(AM_Context& target, float value) = 0;
    AM_Properties getPropertyDescriptions() override;

protected:
    AM_View_StackElement();

    AM_Siblings<AM_View_StackElement> subElements() const {
        return AM_Siblings<AM_View_StackElement>(getFirstChild());
    }
    float getOpacity() const { return opacity_ * 0.01f; }
    AM_BlendMode getBlendMode() const { return blendMode_; }

private:
    std::string name_;
    AM_Rect bounds_{0, 0, 100, 100};
    float opacity_ = 100.0f;  // percent
    AM_BlendMode blendMode_ = AM_BlendMode::normal;
    iView_StackController* controller_ = nullptr;
};

class AM_View_StackFolder : public AM_View_StackElement {
public:
    bool isFolder() const override { return true; }
    bool canRename() const override { return true; }
    // These two reach the children; the folder always covers the stack.
    void moveBy(vec2 distance) override;
    void resizeBy(vec2 growth) override;

    // The children, in a picture of that size in units. The folder's own settings don't count.
    AM_Context& compose(vec2 size, float scale, float value);
    void paint(AM_Context& target, float value) override;

private:
    std::unique_ptr<AM_Context> picture_;
};

class AM_View_StackImage : public AM_View_StackElement {
public:
    // A guest from the editor's graphics; the layer takes its name. With an area, the layer also
    // takes its size and lies in the area's middle.
    void setGraphic(AM_Graphic* graphic, std::optional<vec2> area = {});
    AM_Graphic* getGraphic() const { return graphic_; }

    void paint(AM_Context& target, float value) override;
    // Its own, then its graphic's.
    AM_Properties getPropertyDescriptions() override;

private:
    AM_Graphic* graphic_ = nullptr;
    std::unique_ptr<AM_Context> picture_;  // only for blend modes
};
