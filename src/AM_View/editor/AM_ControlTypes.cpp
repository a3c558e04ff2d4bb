#include "AM_View/editor/AM_ControlTypes.h"

#include "AM_View/Controls/browser/AM_View_PresetBrowser.h"
#include "AM_View/Controls/browser/AM_View_PresetInspector.h"
#include "AM_View/Controls/browser/AM_View_PresetManager.h"
#include "AM_View/Controls/browser/AM_View_PresetSaver.h"
#include "AM_View/Controls/browser/AM_View_PresetSelector.h"
#include "AM_View/Controls/browser/AM_View_PresetTagger.h"
#include "AM_View/Controls/browser/AM_View_TagFilter.h"
#include "AM_View/Controls/buttons/AM_KeyFocusVisualizer.h"
#include "AM_View/Controls/buttons/AM_StateButton.h"
#include "AM_View/Controls/buttons/AM_View_Button.h"
#include "AM_View/Controls/buttons/AM_View_GSwitch.h"
#include "AM_View/Controls/buttons/AM_View_Radio.h"
#include "AM_View/Controls/captions/AM_View_Header.h"
#include "AM_View/Controls/captions/AM_View_Label.h"
#include "AM_View/Controls/captions/AM_View_TextInput.h"
#include "AM_View/Controls/captions/AM_View_ValueDisplay.h"
#include "AM_View/Controls/containers/AM_Layout_LineFlow.h"
#include "AM_View/Controls/containers/AM_Layout_Spacer.h"
#include "AM_View/Controls/containers/AM_Layout_Stack.h"
#include "AM_View/Controls/containers/AM_View_ControlLink.h"
#include "AM_View/Controls/containers/AM_View_LayerSelector.h"
#include "AM_View/Controls/containers/AM_View_MidiLearnPane.h"
#include "AM_View/Controls/containers/AM_View_Rack.h"
#include "AM_View/Controls/containers/AM_View_ScrollView.h"
#include "AM_View/Controls/containers/AM_View_StackedRack.h"
#include "AM_View/Controls/grid/AM_View_Grid.h"
#include "AM_View/Controls/grid/AM_View_ModuleSwitch.h"
#include "AM_View/Controls/instrument/AM_View_EQView.h"
#include "AM_View/Controls/instrument/AM_View_InfoDisplay.h"
#include "AM_View/Controls/instrument/AM_View_Keyboard.h"
#include "AM_View/Controls/instrument/AM_View_KeyboardV2.h"
#include "AM_View/Controls/knobs/AM_View_Display.h"
#include "AM_View/Controls/knobs/AM_View_FaderBox.h"
#include "AM_View/Controls/knobs/AM_View_Knob.h"
#include "AM_View/Controls/knobs/AM_View_KnobInt.h"
#include "AM_View/Controls/knobs/AM_View_RadiusDial.h"
#include "AM_View/Controls/knobs/AM_View_Rec_Knob.h"
#include "AM_View/Controls/knobs/AM_View_Slider.h"
#include "AM_View/Controls/knobs/AM_View_XY.h"
#include "AM_View/Controls/labs/AM_CompositeView.h"
#include "AM_View/Controls/labs/AM_ViewGraphicControl.h"
#include "AM_View/Controls/labs/AM_View_ShapeView.h"
#include "AM_View/Controls/modulation/AM_View_ModAssigner.h"
#include "AM_View/Controls/palette/AM_View_Palette.h"
#include "AM_View/Controls/tables/AM_View_MidiAssignMenu.h"
#include "AM_View/Controls/tables/AM_View_ModulationTable.h"
#include "AM_View/Controls/tables/AM_View_PreferencesMenu.h"
#include "AM_View/Controls/values/AM_View_Meter.h"
#include "AM_View/Controls/workshop/AM_Edit_Cursors.h"
#include "AM_View/Controls/workshop/AM_View_ColourView.h"
#include "AM_View/Controls/workshop/AM_View_EditMenus.h"
#include "AM_View/Controls/workshop/AM_View_Hotspot.h"
#include "AM_View/Controls/workshop/AM_View_TreeGraph.h"
#include "AM_View/ControlsForThemes/cables/AM_View_WireIn.h"
#include "AM_View/ControlsForThemes/curves/AM_UnorderedSplineEditor.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiOrder.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiStage.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_Multipoint.h"
#include "AM_View/ControlsForThemes/envelopes/AM_View_SegmentEnvelope.h"
#include "AM_View/ControlsForThemes/filters/AM_ViewPrimitive.h"
#include "AM_View/ControlsForThemes/filters/AM_View_GraphicsPlotter.h"
#include "AM_View/ControlsForThemes/filters/AM_View_Shadow.h"
#include "AM_View/ControlsForThemes/graphs/AM_View_DataGraph.h"
#include "AM_View/ControlsForThemes/graphs/AM_View_GenericEQ_View.h"
#include "AM_View/ControlsForThemes/graphs/AM_View_MultiDataGraph.h"
#include "AM_View/ControlsForThemes/pads/AM_FilePad.h"
#include "AM_View/ControlsForThemes/pads/AM_View_DPad.h"
#include "AM_View/ControlsForThemes/pads/AM_View_EncoderRGB.h"
#include "AM_View/ControlsForThemes/pads/AM_View_MetaRange.h"
#include "AM_View/ControlsForThemes/pads/AM_View_MetaXY.h"
#include "AM_View/ControlsForThemes/pads/AM_View_MultiKnob.h"
#include "AM_View/ControlsForThemes/pads/AM_View_MultiXY.h"
#include "AM_View/ControlsForThemes/pads/AM_View_RangeSlider.h"
#include "AM_View/ControlsForThemes/pads/AM_View_Scale4.h"
#include "AM_View/ControlsForThemes/pads/AM_View_SnapshotDial.h"
#include "AM_View/ControlsForThemes/pads/AM_View_SplineEQ.h"
#include "AM_View/ControlsForThemes/pads/AM_View_Sticker.h"
#include "AM_View/ControlsForThemes/splines/AM_SplineWaveEditor.h"
#include "AM_View/ControlsForThemes/splines/AM_View_UnoSplineSelect.h"
#include "AM_View/ControlsForThemes/steps/AM_View_GenericStep.h"
#include "AM_View/ControlsForThemes/steps/AM_View_SegmentSelector.h"
#include "AM_View/ControlsForThemes/wavetable/AM_View_WavetableSelector.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/panes/AM_View_Surface.h"

std::span<const AM_ControlTableRow> builtInControlTypes() {
    using enum AM_ControlCategory;
    // One line for each type, by category and within it in the order of the menu.
    // clang-format off
    static constexpr AM_ControlTableRow rows[] = {
        // At the top of the menu
        {&AM_View_Button::type, common},
        {&AM_View_Display::type, common},
        {&AM_View_Knob::type, common},
        {&AM_KeyFocusVisualizer::type, common},
        {&AM_View_Label::type, common},
        {&AM_View_LayerSelector::type, common},
        {&AM_View_Meter::type, common},
        {&AM_View_Pane::type, common},
        {&AM_View_KnobInt::type, common},
        {&AM_View_Slider::type, common},

        // Below its separator
        {&AM_View_Grid::type, further},
        {&AM_View_InfoDisplay::type, further},
        {&AM_View_KeyboardV2::type, further},
        {&AM_View_ModuleSelector::type, further},
        {&AM_View_ModuleSwitch::type, further},
        {&AM_View_DPad::Control::type, further},
        {&AM_FilePad::type, further},
        {&AM_View_Groups::Control::type, further},
        {&AM_View_ControlLink::type, further},
        {&AM_View_MidiLearnPane::type, further},
        {&AM_View_ModAssigner::type, further},
        {&AM_View_Rack::type, further},
        {&AM_View_Radio::type, further},
        {&AM_View_RadiusDial::type, further},
        {&AM_View_RangeSlider::type, further},
        {&AM_View_SnapshotDial::type, further},
        {&AM_StateButton::Control::type, further},
        {&AM_View_TextInput::type, further},
        {&AM_View_ValueDisplay::type, further},
        {&AM_View_WireIn::type, further},
        {&AM_View_WireOut::type, further},
        {&AM_View_XY::type, further},
        {&AM_View_ScrollView::type, further},
        {&AM_View_StackedRack::type, further},
        {&AM_View_MidiAssignMenu::type, further},
        {&AM_View_PreferencesMenu::type, further},
        {&AM_View_Palette::type, further},
        {&AM_View_EditMenus::type, further},

        // Browsing
        {&AM_View_PresetBrowser::type, browsing},
        {&AM_View_PresetInspector::type, browsing},
        {&AM_View_PresetManager::type, browsing},
        {&AM_View_PresetSaver::type, browsing},
        {&AM_View_PresetSelector::type, browsing},
        {&AM_View_PresetTagger::type, browsing},
        {&AM_View_TagFilter::type, browsing},
        {&AM_View_WavetableSelector::type, browsing},

        // Curves and Graphs
        {&AM_View_DataGraph::type, curves},
        {&AM_View_EQ6_View::type, curves},
        {&AM_View_EQView::type, curves},
        {&AM_View_GenericEQ_View::type, curves},
        {&AM_View_MultiDataGraph::type, curves},
        {&AM_View_GenericStep::type, curves},
        {&AM_View_MultiOrder::type, curves},
        {&AM_View_Multipoint::type, curves},
        {&AM_View_MultiStage::type, curves},
        {&AM_View_SegmentEnvelope::type, curves},
        {&AM_View_SegmentSelector::type, curves},
        {&AM_View_Scale4::type, curves},
        {&AM_View_SplineEQ::type, curves},
        {&AM_UnorderedSplineEditor::type, curves},
        {&AM_View_UnoSplineSelect::type, curves},

        // Layout
        {&AM_View_Header::type, layout},
        {&AM_Layout::LineFlow::type, layout},
        {&AM_Layout::Spacer::type, layout},
        {&AM_Layout::Stack::type, layout},

        // Other
        {&AM_View_Pane::collapsibleType, other},
        {&AM_View_EncoderRGB::type, other},
        {&AM_View_Keyboard::type, other},
        {&AM_View_MetaXY::type, other},
        {&AM_View_FaderBox::type, other},
        {&AM_View_GSwitch::type, other},
        {&AM_View_ModulationTable::type, other},
        {&AM_View_MultiKnob::type, other},
        {&AM_View_MultiXY::type, other},
        {&AM_View_Rec_Knob::type, other},
        {&AM_View_Pane::roundedType, other},
        {&AM_SplineWaveEditor::type, other},
        {&AM_View_Sticker::type, other},

        // UI Editor
        {&AM_View_MetaRange::type, uiEditor},
        {&AM_View_BumpFilter::type, uiEditor},
        {&AM_CompositeView::type, uiEditor},
        {&AM_ViewGraphicControl::type, uiEditor},
        {&AM_View_GraphicsPlotter::type, uiEditor},
        {&AM_View_NodeView::type, uiEditor},
        {&AM_View_PNoise::type, uiEditor},
        {&AM_View_Shadow::type, uiEditor},
        {&AM_View_ShapeView::type, uiEditor},
        {&AM_View_StandardFilter::type, uiEditor},
        {&AM_View_Surface::type, uiEditor},
        {&AM_View_ColourView::type, uiEditor},
        {&AM_View_Hotspot::type, uiEditor},
        {&AM_View_TreeGraph::type, uiEditor},
        {&AM_Edit_Cursors::ListView::type, uiEditor},
        {&AM_Edit_Cursors::DetailView::type, uiEditor},
        {&AM_ViewLight::type, uiEditor},
        {&AM_ViewPrimitive::type, uiEditor},
    };
    // clang-format on
    return rows;
}
