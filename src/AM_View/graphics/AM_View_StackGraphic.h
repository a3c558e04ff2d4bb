// A graphic that is composed of layers, and the two graphics that adjust the layers beneath them.
#pragma once

#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/graphics/AM_View_StackElement.h"

// Owns its layers, whose places are relative to the rectangle that it is painted into.
class AM_View_StackGraphic : public AM_Graphic, private iView_StackController {
public:
    static constexpr std::string_view typeName = "stack";

    // Named "Stack 1", or by the first number that the editor's graphics leave free.
    AM_View_StackGraphic(iView_Owner* owner, int themeIndex);
    std::string_view getTypeName() const override { return typeName; }

    // Null while it is empty.
    AM_View_StackElement* getRootElement() const { return root_.get(); }
    void setRootElement(std::unique_ptr<AM_View_StackElement> root);
    // The area that it is composed for.
    void setWorkbenchRect(const AM_Rect& rect);
    // Depth first.
    std::vector<AM_View_StackElement*> getSelectedElements() const;
    // Null unless exactly one is selected.
    AM_View_StackElement* getSelectedElement() const;
    // In front of the selected one, else on top of all. It becomes the only selected one.
    void addElement(std::unique_ptr<AM_View_StackElement> element);
    // Not itself, nor a stack that holds it, nor more than anybody could wait for.
    bool mayHold(const AM_Graphic& graphic) const;

    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void writeRecordPass2(std::ostream& script) override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;

private:
    void StackHasChanged() override { announceChange(); }
    // With those of the stacks among them; stops counting beyond the limit.
    int countLayers(int limit) const;
    // Stacks that it shows may have grown since it was read.
    bool isTooLarge();
    bool isPartOf(const AM_Graphic& graphic) const;
    void beginElement(std::string_view kind, int id, std::string_view name);
    void readParent(std::string_view name);

    std::unique_ptr<AM_View_StackElement> root_;
    bool wasTooLarge_ = false;

    // While records are read
    int lastId_ = 0;
    AM_View_StackElement* current_ = nullptr;
    AM_ViewNode* lastPlaced_ = nullptr;
    std::unique_ptr<AM_View_StackElement> unplaced_;  // the current one, until it names its parent
};

// Changes the whole picture that it is painted into.
class AM_View_StackAdjustment : public AM_Graphic {
protected:
    AM_View_StackAdjustment(iView_Owner* owner, int themeIndex, std::string_view displayName);
};

class AM_View_StackBlur : public AM_View_StackAdjustment {
public:
    static constexpr std::string_view typeName = "blur";

    AM_View_StackBlur(iView_Owner* owner, int themeIndex)
        : AM_View_StackAdjustment(owner, themeIndex, "Blur") {}
    std::string_view getTypeName() const override { return typeName; }
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;
    AM_Properties getPropertyDescriptions() override;

private:
    float blur_ = 0.0f;  // percent
};

class AM_View_StackHSV : public AM_View_StackAdjustment {
public:
    static constexpr std::string_view typeName = "hsv";

    AM_View_StackHSV(iView_Owner* owner, int themeIndex)
        : AM_View_StackAdjustment(owner, themeIndex, "HSV") {}
    std::string_view getTypeName() const override { return typeName; }
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;
    // Without the base's, which bear the same names and change nothing here.
    AM_Properties getPropertyDescriptions() override;

private:
    AM_HSV shift_;  // degrees and percent
};
