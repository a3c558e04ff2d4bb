// The control in which the waveforms or envelopes of a module are drawn and edited.
#pragma once

#include "AM_View/ControlsForThemes/curves/AM_CurveExchange.h"
#include "AM_View/ControlsForThemes/curves/AM_CurveText.h"
#include "AM_View/ControlsForThemes/curves/UNO_Curve_EditController.h"
#include "AM_View/ControlsForThemes/curves/UNO_Curve_MorphController.h"
#include "AM_View/ControlsForThemes/curves/UNO_Shapes_EditController.h"
#include "AM_View/ControlsForThemes/pads/iRangeSliderClient.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_CursorProtocol.h"
#include "AM_View/transfer/AM_DragDrop.h"

class AM_View_SVG;

// A skin binds "Module Descriptor"; the editor binds its other ports to what that names. It keeps
// the curves and the way to the engine, and leaves the editing to the controller of its mode.
class AM_UnorderedSplineEditor : public AM_ViewControl,
                                 public iRangeSliderClient,
                                 public iPaletteClient,
                                 public AM_DragDrop::Receiver,
                                 public AM_CursorProtocol,
                                 private UNO_Edit_ZRM_Handler {
public:
    static const AM_ControlType type;
    enum Port {
        descriptorPort,
        positionsPort,
        preListenPort,
        editCurvePort,
        morphTargetPort,
        firstGuidePort,
        listenSwitchPort = firstGuidePort + ModuleDescriptor::numGuides,
    };

    AM_UnorderedSplineEditor(AM_ViewMan& viewMan, const AM_Rect& bounds);
    ~AM_UnorderedSplineEditor() override;

    // ---- The engine ----

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;
    void buildEditMenu() override;

    // With `notify` the module hears of it.
    void setEditCurveIndex(int index, bool notify);
    int getEditCurveIndex() const { return editCurveIndex_; }
    // They replace the module's curves, at even distances.
    void loadCurveSet(std::span<const UnoSpline::Array> curves);

    // ---- Mouse, keys and drops ----

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override { mouseUp({}); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool isValueEditableByText() const override { return true; }
    std::vector<std::string> getCursorNames() const override;
    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session) override;
    bool performDrop(AM_DragDrop::Session& session) override;

    // ---- The picture ----

    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;
    UNO_ViewMapping getView();

    float getRangeMin() const override { return 0.0f; }
    float getRangeMax() const override { return 1.0f; }
    float getMinimumSpan() const override { return 0.01f; }
    void setVisibleRange(float start, float end) override;

    // ---- The palette ----

    void updateItems() override;
    void executeTool(int id, int value) override;
    bool isToolEnabled(int id, int value) override;

private:
    // The present one, with its view up to date.
    UNO_Curve_BaseController& controller();

    void connectCurveParameters();
    void bindPort(int port, const ParamInfo* parameter);
    void takeCurve(int port, const AM_PortValue& value);
    UnoSpline::Array& curveOfPort(int port);
    void sendCurve(int port, const UnoSpline::Array& curve);
    void sendCurves();
    void applyCurveKind(UnoSpline::Array& curve) const;
    void noteUndo();
    void finishEdit();

    bool showContextMenu(vec2 point, unsigned modifiers, const UNO_Menu& entries);
    void updateInfoLine();

    void updateStyle();
    void drawHint(AM_Context& context) const;

    void buildPalette();
    PaletteItem& itemOf(ToolCode code);
    void updateOwnItem(PaletteItem& item);
    void updateImportItem(PaletteItem& item);
    bool executeOwnTool(ToolCode code, int value);
    void switchController(UNO_Curve_BaseController& next);
    void enterMorphMode();
    void stepEditCurve(int step);
    void refreshIcons();
    void takeShapesOfSkin();
    void makeCurveIcon(UnoSpline::Array curve, ToolCode code, AM_Colour* colour);

    bool pasteScriptText(std::string_view text, UnoSpline::Array& target) override;
    bool pasteWavFile(const std::filesystem::path& file, UnoSpline::Array& target) override;
    bool importWav(UnoSpline::Array& target);
    void importAgain();
    std::vector<UnoSpline::Array> readCurveSet() const;
    void exportWavetable();

    ModuleDescriptor descriptor_;
    Positions positions_{2};
    int editCurveIndex_ = 0;
    bool havePositionsChanged_ = false;
    bool isSending_ = false;

    UNO_Grid_NormalizedAdjustable regularGrid_;
    UNO_Grid_LogarithmicX harmonicGrid_;
    UNO_Workspace workspace_;
    UNO_Curve_EditController editController_{workspace_};
    UNO_Shapes_EditController shapesController_{workspace_};
    UNO_Curve_MorphController morphController_{workspace_};
    UNO_Curve_BaseController* currentController_ = &editController_;

    vec2 topLeftInset_;
    vec2 bottomRightInset_;
    float mouseTravel_ = 0.0f;
    float zoomStart_ = 0.0f;
    float zoomEnd_ = 1.0f;
    vec2 hoverPoint_;
    bool isDragging_ = false;
    bool showsHints_ = false;
    bool preListens_ = false;

    std::map<ToolCode, std::unique_ptr<AM_View_SVG>> icons_;
    std::array<UnoSpline::Array, ModuleDescriptor::numGuides> guidesOfIcons_;
    int iconCountdown_ = 0;
    bool hasShapesOfSkin_ = false;

    ImportSettings importSettings_;
    std::vector<double> importedSamples_;  // of the last recording, with a peak of 1
    uint32_t importedRate_ = 0;
    vec2 importDropPoint_;
    bool showsImport_ = false;
};
