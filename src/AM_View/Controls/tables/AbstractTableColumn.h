// The columns of tables: texts, icons, and numbers as sliders or in figures.
#pragma once

#include "AM_View/Controls/tables/AM_ViewControl_Element.h"
#include "AM_View/Controls/tables/TableCell.h"
#include "AudioModulesFrame/basics/AM_Types.h"

class AbstractTableColumn : public AM_ViewControl_Element {
public:
    AbstractTableColumn(AM_View_AbstractTableControl& table, Names names,
                        AM_TextAlignment alignment, Interaction interaction)
        : AM_ViewControl_Element(table, names, std::move(interaction)), alignment_(alignment) {}

    std::string_view getHeaderText() const { return caption_; }
    AM_TextAlignment getHeaderAlignment() const { return alignment_; }
    AM_Properties getPropertyDescriptions() override;

    virtual void drawCell(AM_Context& context, int row, const AM_Rect& cell,
                          const TableCellColours& colours) = 0;

private:
    const AM_TextAlignment alignment_;
};

// The name of one of several values, centred.
class GenericTableColumn_Enum : public AbstractTableColumn {
public:
    using Namer = std::function<ValueName(int row)>;

    GenericTableColumn_Enum(AM_View_AbstractTableControl& table, Names names, Namer nameValue,
                            Interaction interaction);
    void drawCell(AM_Context& context, int row, const AM_Rect& cell,
                  const TableCellColours& colours) override;

private:
    Namer nameValue_;
};

// A square icon that acts when it is clicked. It adds a slot for its graphic to the table.
class GenericTableColumn_Trigger : public AbstractTableColumn {
public:
    GenericTableColumn_Trigger(AM_View_AbstractTableControl& table, Names names,
                               std::string_view graphicName,
                               TriggerColumnInteraction::Action action);
    float getWidth() const override;
    void drawCell(AM_Context& context, int row, const AM_Rect& cell,
                  const TableCellColours& colours) override;

private:
    const int graphicSlot_;
};

class GenericTableColumn_FloatValueDisplay : public AbstractTableColumn {
public:
    GenericTableColumn_FloatValueDisplay(AM_View_AbstractTableControl& table, Names names,
                                         std::unique_ptr<DragFloatValueInteraction> interaction);
    void drawCell(AM_Context& context, int row, const AM_Rect& cell,
                  const TableCellColours& colours) override;

protected:
    DragFloatValueInteraction::Value getValue(int row) const;
};

// A bar from the left or, for a bipolar value, from the middle, with a marker at its end.
class GenericTableColumn_FloatValueSlider : public GenericTableColumn_FloatValueDisplay {
public:
    GenericTableColumn_FloatValueSlider(AM_View_AbstractTableControl& table, Names names,
                                        std::unique_ptr<DragFloatValueInteraction> interaction);
    AM_Properties getPropertyDescriptions() override;
    void drawCell(AM_Context& context, int row, const AM_Rect& cell,
                  const TableCellColours& colours) override;

private:
    static constexpr float defaultBarShrink = 5.0f;

    void drawValue(AM_Context& context, const AM_Rect& lane,
                   const DragFloatValueInteraction::Value& value) const;

    // In the order of the table's slots.
    const int unipolarGraphic_;
    const int bipolarGraphic_;
    const int neutralMarkerColour_;
    const int markerColour_;
    const int barColour_;

    float barShrink_ = defaultBarShrink;
    float barOffset_ = 0.0f;
};
