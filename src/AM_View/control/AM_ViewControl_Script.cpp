// The records of a setup script that describe a control: written, and applied.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_ScriptOutput.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

namespace {

constexpr std::size_t shortestPrototypeName = 3;

std::string_view nameInScript(const AM_GuiObject* resource) {
    return resource ? resource->getName() : emptySlotName;
}

void writeParameterRecord(std::ostream& script, const AM_Port& port) {
    const AM_View_Interface& engine = port.owner->viewInterface();
    const ParamInfo* parameter =
        engine.getParamInfo(port.parameter->ParamID - port.parameterOffset);
    const ModuleInfo* module = parameter ? engine.getModuleInfo(parameter->moduleID) : nullptr;
    if (!module)
        return;
    printRecord(script, "\nPARAMETER control='%s' port='%s' module='%s' parameter='%s'",
                port.owner->getName(), port.descriptor->name, module->shortName,
                parameter->shortName);
    // The generic one reads back as none.
    if (port.converter && port.converter->key() != "generic")
        printRecord(script, " valuestring='%s'", port.converter->key());
}

}  // namespace

void AM_ViewControl::writeProperty(std::ostream& script, std::string_view name, int id,
                                   std::string_view value) const {
    printRecord(script, "\nPROPERTY control='%s' name='%s' id='%d' value='%s'", getName(), name, id,
                value);
}

void AM_ViewControl::outputControlTree(std::ostream& script) {
    if (!isShown())
        return;
    outputControl(script);
    for (AM_ViewControl& child : subControls())
        child.outputControlTree(script);
}

void AM_ViewControl::outputPropertiesTree(std::ostream& script) {
    if (!isShown())
        return;
    outputProperties(script);
    for (AM_ViewControl& child : subControls())
        child.outputPropertiesTree(script);
}

void AM_ViewControl::outputControl(std::ostream& script) {
    if (getTypeName().empty()) {
        AM_STD::trace("# unspecified control %s", getName());
        return;
    }
    printRecord(script, "\n\nCONTROL type='%s' name='%s' bounds='%.2f %.2f %.2f %.2f'",
                getTypeName(), getName(), getRelativeX(), getRelativeY(), bounds_.width,
                bounds_.height);
    if (getParent())
        printRecord(script, " parent='%s'", getParent()->getName());
    printRecord(script, " layerMask='%x'", layerMask_);

    for (int slot = 0; slot < getNumColours(); ++slot)
        writeProperty(script, "colours", slot, nameInScript(getColour(slot)));
    for (int slot = 0; slot < getNumGraphics(); ++slot)
        writeProperty(script, "graphics", slot, nameInScript(getGraphic(slot)));
    for (const AM_Port& port : ports_) {
        if (port.parameter)
            writeParameterRecord(script, port);
    }
    outputOwnRecords(script);
    outputRows(script, true);
}

void AM_ViewControl::outputProperties(std::ostream& script) {
    if (prototype_)
        writeProperty(script, "prototype", 0, prototype_->getName());
    for (int listener = 0; listener < getNumListeners(); ++listener) {
        if (const AM_Port* port = getListenedPort(listener))
            printRecord(script, "\nLISTENER control='%s' port='%s' listento='%s' extport='%s'",
                        getName(), getListenerDescriptor(listener)->name, port->owner->getName(),
                        port->descriptor->name);
    }
    outputRows(script, false);
}

// What the inspector shows stands first.
void AM_ViewControl::outputRows(std::ostream& script, bool early) {
    const AM_Properties rows = getPropertyDescriptions();
    for (const bool isInspected : {true, false}) {
        for (const AM_View_Property& row : rows) {
            const auto* named = static_cast<const AM_ViewControl*>(row.getControl());
            if (row.use.inspected == isInspected && row.use.early == early && row.isWritten() &&
                !(named && named->isDisposed()))
                writeProperty(script, row.name, row.use.id, row.toText());
        }
    }
}

void AM_ViewControl::setProperty(std::string_view name, int id, std::string_view value) {
    using Kind = AM_View_Property::Kind;
    const bool namesResource = !value.empty() && value != emptySlotName;
    if (name == "colours") {
        storeColour(namesResource ? viewMan_.resources().findColour(value) : nullptr, id);
        return;
    }
    if (name == "graphics") {
        storeGraphic(namesResource ? viewMan_.resources().findGraphic(value) : nullptr, id);
        return;
    }
    const AM_Properties properties = getPropertyDescriptions();
    if (const AM_View_Property* row = properties.findControl(name, id)) {
        row->setControl(findWantedControl(name, value));
        propertyChanged(name);
        return;
    }
    const std::optional<Kind> kind = properties.read(name, value);
    if (kind == Kind::integer || kind == Kind::yesNo)
        return;
    if (name == "prototype" && isEditMode() && readPrototype(value))
        return;
    propertyChanged(name);
}

AM_ViewControl* AM_ViewControl::findWantedControl(std::string_view record,
                                                  std::string_view name) const {
    AM_ViewControl* control = viewMan_.tree().findControl(name);
    if (!control)
        AM_STD::trace("WOOOPS... %s wants %s %s, but it doesn't exist...\n", getName(), record,
                      name);
    return control;
}

bool AM_ViewControl::readPrototype(std::string_view name) {
    if (name.size() < shortestPrototypeName) {
        AM_STD::trace("ERROR: Control '%s' Property 'prototype' has of size %d", getName(),
                      name.size());
        return false;
    }
    AM_ViewControl* prototype = viewMan_.tree().findControl(name);
    if (prototype)
        setPrototype(prototype);
    return prototype != nullptr;
}

void AM_ViewControl::connectParameter(std::string_view portName, std::string_view module,
                                      std::string_view parameterName, std::string_view converter) {
    AM_Port* port = findPort(portName);
    if (!port) {
        AM_STD::trace("AM_ViewControl::connectParameter wrong port!");
        return;
    }
    const ParamInfo* parameter = viewInterface().findParameterByName(module, parameterName);
    if (!parameter) {
        AM_STD::trace("AM_ViewControl::connectParameter no target -> '%s' '%s'!!!", module,
                      parameterName);
        return;
    }
    port->converter =
        converter.empty() ? nullptr : viewMan_.registry().findValueToString(converter);
    connectParameterPort(port->number, parameter);
}
