// What the list of presets and the tree of folders share: their list, rows, scroll bar and drags.
#pragma once

#include "AM_View/Controls/browser/RowScroller.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_FontControl.h"
#include "AM_View/core/AM_Layout.h"
#include "AM_View/transfer/AM_DragDrop.h"

class ModulePresetList;

// It holds nothing of the list but its name: ticks go on under menus, dialogs and drags, and may
// rebuild rows and tree. Of the font's settings only the face counts.
class PresetListView : public AM_FontControl,
                       public iKeyList,
                       public AM_Layout::ResizeSetable,
                       public AM_Clipboard::Initiator,
                       public AM_DragDrop::Receiver {
public:
    enum CommonColourSlot {
        backgroundColour,
        textColour,
        hiliteBackColour,
        hiliteTextColour,
        scrollBorderColour,
        scrollBarColour,
    };

    // "Presets" at first.
    const std::string& getListName() const { return listName_; }
    virtual void showList(std::string_view name);
    // Null while the editor has no list of that name.
    ModulePresetList* getList() const;
    int getFirstVisible() const { return scroller_.first(); }

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 /*point*/) override { scroller_.release(); }
    void cancelTracking() override { scroller_.release(); }
    // C copies the selected presets, V pastes into the shown folder, each with Ctrl or Alt.
    bool handleListKey(char32_t key, unsigned modifiers) override;
    // The press under way has changed the rows before it came here: what it was meant for has gone.
    void ignorePress();
    void setFontSize(float size) override { textSize_ = size; }
    void propertyChanged(std::string_view /*name*/) override { invalidate(); }

    void itemsMoved(const std::vector<AM_Clipboard::Path>& paths, bool droppedInside) override;
    std::string getSourceName() override;

protected:
    static constexpr float firstRowOffset = -2.0f;

    PresetListView(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type,
                   std::span<const std::string_view> colours,
                   std::span<const std::string_view> graphics);

    // Those of the text's place under the given names, that of the scroll bar, and the layouts'.
    AM_Properties addCommonProperties(const AM_Properties& own, std::string_view alignmentName,
                                      std::string_view vAlignmentName);

    float getLineHeight() const;
    int countWholeRows() const;
    // The list, while it can be read.
    ModulePresetList* getReadableList() const;
    bool isAboutOwnList(const auto& notice) const { return notice.listName == listName_; }
    void invalidateIf(bool hasChanged);

    void layOutScrollBar(const AM_Rect& strip, bool isVertical);
    // Also gives the context the font.
    void drawGround(AM_Context& context) const;
    void drawName(AM_Context& context, const AM_Colour* colour, std::string_view name,
                  const AM_Rect& rect) const;
    void drawScrollBar(AM_Context& context, int trackSlot) const;

    bool isPressIgnored() const;
    void copyPresets(const std::vector<AM_Clipboard::Path>& files);
    void pasteIntoShownFolder();
    // False while the library is being changed, and for the presets of another kind of module.
    bool isOpenFor(const AM_DragDrop::Session& session);

    RowScroller scroller_;
    float lineHeight_ = 0.0f;
    float textSize_ = 0.0f;

private:
    std::string listName_;
    std::uint64_t ignoredPress_ = 0;  // its number
    AM_TextAlignment textAlignment_{};
    AM_TextVAlignment textVAlignment_{};
    float thumbWidth_ = 0.0f;
};
