// How the parts of a preset list reach the views and the engine.
#include "presets/lists/PresetListPart.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "presets/lists/LibraryDatabase.h"

AM_Presets::Database* PresetListPart::database() const {
    return list_.library().getDatabase(Access::any);
}

AM_View_Interface& PresetListPart::viewInterface() const {
    return viewMan_.getViewInterface();
}

void PresetListPart::post(AM_Message message) const {
    if (AM_ViewControl* root = viewMan_.tree().getRootControl())
        root->sendMessage(0, message);
}

std::string PresetListPart::getCoreText(std::string_view parameter) const {
    const ParamInfo* info = viewInterface().findParameterByName("PCore", parameter);
    return info ? viewInterface().getStringParameter(info->ParamID) : "";
}

void PresetListPart::setCoreText(std::string_view parameter, std::string_view text) const {
    if (const ParamInfo* info = viewInterface().findParameterByName("PCore", parameter))
        viewInterface().setStringParameter(*info, text);
}
