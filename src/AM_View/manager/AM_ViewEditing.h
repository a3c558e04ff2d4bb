// The GUI editor's mode, its options, and what was picked last in its menus and labs.
#pragma once

#include "AM_View/core/AM_ControlRef.h"
#include "Platform/AM_Geometry.h"

#include <cstdint>

class AM_Colour;
class AM_Graphic;
class AM_ViewMan;

class AM_ViewEditing {
public:
    struct EditorOptions {
        bool geometryBroadcast = false;  // copies follow their masters ("construction history")
        bool showBounds = true;          // and their edges resize them ("live scale")
        bool firstClick = true;          // a first click only selects
        bool cloning = false;            // a clone is being made with Alt held
        int32_t cloneCount = 0;          // a position in AM_ViewNames::cloneModes
    };

    explicit AM_ViewEditing(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    EditorOptions& getEditorOptions() { return options_; }
    bool isGeometryBroadcast() const { return options_.geometryBroadcast; }
    bool isShowBounds() const { return options_.showBounds; }
    bool isFirstClickEnabled() const { return options_.firstClick; }
    bool isCloning() const { return options_.cloning; }
    int32_t getCloneCount() const { return options_.cloneCount; }
    void setGeometryBroadcast(bool on) { options_.geometryBroadcast = on; }
    void setShowBounds(bool on) { options_.showBounds = on; }
    void setFirstClickEnabled(bool on) { options_.firstClick = on; }
    void setCloneCount(int32_t count) { options_.cloneCount = count; }

    // Whether the editor was opened with its tools, and whether the skin is being edited now.
    bool isEditorReady() const { return isReady_; }
    bool isEditMode() const { return isEditMode_; }
    void setEditMode(bool on);
    void setEditorReady(bool ready) { isReady_ = isEditMode_ = ready; }
    // A new skin's controls are in edit mode where the editor has its tools.
    void followNewSkin() { isEditMode_ = isReady_; }

    // The correction that brings a dragged point onto the grid; true when an axis snapped.
    bool snapToGrid(vec2 point, vec2& correction) const;

    // What the edit menus copy style, size and layout from.
    void setTemplateControl(AM_ViewControl* control);
    AM_ViewControl* getTemplateControl() const { return templateControl_; }
    // What was picked last in a menu or a lab.
    void setCurrentColour(AM_Colour* colour) { currentColour_ = colour; }
    AM_Colour* getCurrentColour() const { return currentColour_; }
    void setCurrentGraphic(AM_Graphic* graphic) { currentGraphic_ = graphic; }
    AM_Graphic* getCurrentGraphic() const { return currentGraphic_; }

private:
    AM_ViewMan& viewMan_;
    AM_ControlRef<> templateControl_;
    AM_Colour* currentColour_ = nullptr;
    AM_Graphic* currentGraphic_ = nullptr;
    EditorOptions options_;
    bool isReady_ = false;
    bool isEditMode_ = false;
};
