// One group's tags as a grid of cells: a click gives the current preset a tag, or takes it away;
// where several are chosen in the list, all of them.
#pragma once

#include "AM_View/core/AM_FontControl.h"
#include "soundsets/nks/AM_Tags_Vocabulary.h"

#include <filesystem>

class ModulePresetList;

// Categories stand in one column, and the sub-categories of the open one in a second. The cells are
// copies, so that the tag description may go at any time.
class AM_View_PresetTagger : public AM_FontControl {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        backgroundColour,
        borderColour,
        textColour,
        selectedBackColour,
        selectedTextColour
    };

    AM_View_PresetTagger(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // "Categories" at first; a port chooses the group of its parameter.
    void setTagGroup(std::string_view name);
    // Of the first cell with that text; nothing when none is shown.
    std::optional<AM_Rect> findCell(std::string_view text) const;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override { mouseDown(point, modifiers); }
    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

private:
    using TagID = AM_Tags::TagID;
    enum class Grid { columns, pairs, twoLevels };
    struct Cell {
        TagID tag;
        std::string text;
        std::vector<Cell> subCells = {};
    };

    using Paths = std::vector<std::filesystem::path>;

    void readPresetTags();
    void updateTitle();
    std::size_t countChosenPresets() const;
    std::vector<TagID> findCommonTags(const AM_Tags::TagGroup& group) const;
    bool hasTag(TagID tag) const;
    bool hasSubTag(const Cell& cell) const;
    const Cell* getOpenCell() const;
    int countRows() const;
    AM_Rect cellRect(int index, bool isSubCell) const;
    // Calls visit(cell, rect, isSubCell) for all that are shown.
    template <typename Visit>
    void forEachCell(const Visit& visit) const;
    void drawCell(AM_Context& context, const Cell& cell, const AM_Rect& rect) const;

    void pressCell(const Cell& cell);
    void pressSubCell(const Cell& category, const Cell& cell);
    void storeTags(const std::vector<TagID>& before);
    void storeTagsOfSound(ModulePresetList& list, const std::vector<TagID>& before,
                          const std::vector<TagID>& taken, const std::vector<TagID>& given);
    void keepForSaver(const ModulePresetList& list, const std::vector<TagID>& before);

    float arrowWidth_;
    int rows_;

    std::string groupName_;
    Grid grid_ = Grid::columns;
    std::vector<Cell> cells_;
    std::optional<std::size_t> openIndex_;
    std::string tagNames_;  // as the parameter has them
    std::vector<TagID> presetTags_;
    bool hasSeveral_ = false;
};
