// The panel from which modules are put into the grid, by a click or by a drag.
#pragma once

#include "AM_View/Controls/captions/AM_View_Header.h"
#include "AM_View/Controls/containers/AM_Layout_Box.h"
#include "AM_View/core/AM_TimerClient.h"
#include "AM_View/transfer/AM_Clipboard.h"
#include "AudioModulesFrame/stock/AM_GridStructure.h"

struct ModuleInfo;
namespace AM_StateButton {
class Control;
}

// It slides in and out within its parent, which it shows and hides. Its sections are built once.
class AM_View_ModuleSelector : public AM_ViewControl,
                               public AM_Layout::ResizeSetable,
                               public AM_EnflateListener,
                               public AM_LayoutClient,
                               public AM_View_MouseDelegate,
                               public AM_Clipboard::Initiator {
public:
    static const AM_ControlType type;
    enum class OpenMode { closed, pick, drag };

    class Delegate : public AM_View_Delegate {
    public:
        static constexpr int noModule = -1;
        virtual void moduleChosen(int moduleId) = 0;
    };

    AM_View_ModuleSelector(AM_ViewMan& viewMan, const AM_Rect& bounds);
    ~AM_View_ModuleSelector() override;

    AM_DelegateRef<Delegate> delegate;

    void open(OpenMode mode);
    void close();
    // Closed from the moment that it starts to slide out.
    OpenMode getOpenMode() const { return mode_; }

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void layoutPass() override;
    void enflateChanged(AM_View_Header&) override { relayoutContent(*this); }
    void draw(AM_Context& context) override;
    void drawRecursive(AM_Context& context, const AM_Rect& clip,
                       AM_DrawPasses passes = {}) override;
    AM_Properties getPropertyDescriptions() override;

    // Between the modules, and on them.
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override { mouseDown(point, modifiers); }
    bool mouseDown(AM_ViewControl& sender, vec2 point, unsigned modifiers) override;
    void mouseUp(AM_ViewControl& sender, vec2 point) override;
    using AM_View_MouseDelegate::mouseDoubleClick;
    using AM_ViewControl::mouseUp;

    void dragStarted(AM_Clipboard::Clipboard& content) override;
    uint32_t allowedOperations() override;
    std::string getSourceName() override;
    AM_Clipboard::DragImageStyle getDragImageStyle(const AM_Clipboard::Item& item) override;

private:
    struct Item {
        const ModuleInfo* module;
        AM_ControlRef<AM_StateButton::Control> button;
    };

    void buildContent();
    // Of the modules of that group; a negative one stands for all that have none.
    void addSection(AM_ViewControl& stack, std::string name, int group);
    void addItem(AM_ViewControl& flow, const ModuleInfo& module);
    void refreshItems();
    const Item* findItem(const AM_ViewControl& button) const;
    void choose(int moduleId);
    void showPresetMenu(const ModuleInfo& module, vec2 point, unsigned modifiers);

    GridStructure structure_;
    std::vector<std::string> sectionNames_;
    std::vector<Item> items_;
    OpenMode mode_ = OpenMode::closed;
    bool hasContent_ = false;
    bool needsRefresh_ = false;
    const ModuleInfo* pressedModule_ = nullptr;
    vec2 pressPoint_;

    struct Look {
        float lineHeight;
        float itemSpacing;
        float itemHeight;
        vec2 textMargin;
        float itemFontSize;
        float itemFontOffset;
        AM_Layout::Align lineAlign;
        AM_TextAlignment headerAlignment;
        AM_View_Header::TrianglePosition trianglePosition;
        float headerFontSize;
        float headerFontOffset;
        // Only kept for the skins that name them.
        float separatorLineSize;
        float headerLineSize;
        float contentFontSize;
    };
    Look look_{};
};

// Into the module of the list, as part of the undo step that is being gathered.
class ModulePresetList;
void loadModulePreset(ModulePresetList& list, const std::filesystem::path& file);
