// Four rows of eight switches, each row a mask in one parameter, with the running cell lit.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

#include <array>
#include <bitset>

// Four buttons, its listeners, choose whether the mouse edits all rows or only one.
class AM_View_SegmentSelector : public AM_ViewControl {
public:
    static const AM_ControlType type;
    static constexpr int numRows = 4;
    static constexpr int numColumns = 8;
    enum Port { firstMaskPort, firstMeterPort = numRows };
    enum ColourSlot { backgroundColour, borderColour, selectFrameColour, firstRowColour };
    enum GraphicSlot { backgroundGraphic, firstRowGraphic };

    struct Cell {
        int row;
        int column;

        bool operator==(const Cell&) const = default;
    };

    AM_View_SegmentSelector(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // All of the cell, and the part of it that is drawn.
    AM_Rect getCellRect(Cell cell) const { return placeCell(cell, getBounds()); }
    AM_Rect getHandleRect(Cell cell) const;

    void setParameterValue(int port, const AM_PortValue& value) override;
    void setListener(int listener, AM_Port* port) override;
    void listenerValueChanged(int listener, const AM_PortValue& value) override;
    AM_Properties getPropertyDescriptions() override;
    void timer() override;
    void draw(AM_Context& context) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override { mouseDrag(point); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int, unsigned) override {}
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2, vec2 point) override { hover(findCellAt(point)); }
    void mouseLeave(vec2, vec2) override { hover(std::nullopt); }
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;

private:
    enum class Layout { rows, twoByTwo };
    enum class HandleShape { square, circle };

    struct Row {
        std::bitset<numColumns> isOn;
        std::array<float, numColumns> brightness{};
        int meterPosition = -1;
    };

    bool isOn(Cell cell) const { return rows_[cell.row].isOn[cell.column]; }
    void switchCell(Cell cell, bool on);
    void validateRowSelect();
    float getTargetBrightness(Cell cell) const;
    bool updateFades();

    AM_Rect placeCell(Cell cell, const AM_Rect& area) const;
    void drawRowFocus(AM_Context& context) const;
    void drawCell(AM_Context& context, Cell cell) const;
    void drawHandle(AM_Context& context, const AM_Rect& rect, bool asFrame) const;

    std::optional<Cell> findCellAt(vec2 point) const;
    void hover(std::optional<Cell> cell);

    std::array<Row, numRows> rows_;
    bool allRows_ = true;
    int selectedRow_ = 0;  // may be -1 while all rows are edited
    std::optional<Cell> hoveredCell_;
    bool hasKeys_ = false;
    bool paintValue_ = false;
    bool isUpdatingListeners_ = false;

    Layout layout_;
    HandleShape handleShape_;
    vec2 handleSize_;  // these three in percent
    vec2 handleOffset_;
    vec2 pinch_;
    float mouseOverInset_;  // only kept for the skin
    float valueHigh_;
    float valueLow_;
    float softFade_;  // the brightness that a cell loses in a tick
};
