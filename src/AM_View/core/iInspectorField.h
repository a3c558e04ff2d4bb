// What the inspector asks of its rows, whose class it doesn't know.
#pragma once

class AM_View_Property;
class AM_ViewControl;

// Each names the field after what it shows. A null control unbinds it.
class iInspectorField {
public:
    virtual void bindColour(AM_ViewControl* control, int slot) = 0;
    virtual void bindGraphic(AM_ViewControl* control, int slot) = 0;
    virtual void bindPort(AM_ViewControl* control, int port) = 0;
    virtual void bindName(AM_ViewControl& control) = 0;
    // One of the control's own rows.
    virtual void bindProperty(AM_ViewControl& control, const AM_View_Property& property) = 0;

protected:
    ~iInspectorField() = default;
};
