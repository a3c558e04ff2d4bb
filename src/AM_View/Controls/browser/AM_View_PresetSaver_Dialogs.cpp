// The dialogs that ask for a preset's name and texts, and what follows their "Save".
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/browser/AM_View_PresetSaver.h"
#include "AM_View/Controls/browser/BrowserSupport.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PatchTexts.h"
#include "presets/lists/PresetSaving.h"

namespace {

struct SaveDialogField {
    const char* tag;
    std::string_view parameter;  // of "PCore"
};
constexpr SaveDialogField saveDialogFields[] = {
    {"Author", "MetaA"}, {"Description", "MetaD"}, {"Usage", "MetaH"}};

std::string sanitizeDialogText(std::string text) {
    std::erase_if(text, [](unsigned char code) {
        const bool isIllegal =
            (code < ' ' && code != '\t' && code != '\n' && code != '\r') || code == 0x7F;
        if (isIllegal)
            AM_STD::trace("illegal code %d. ignored because it's < 32", int{code});
        return isIllegal;
    });
    return std::string(AM_STD::trim(text));
}

bool saveWithTexts(ModulePresetList& list, const std::string& name, const AM_Dialog::Result& result,
                   PresetSaving::SoundToSave& sound) {
    sound.texts.clear();
    for (const SaveDialogField& field : saveDialogFields)
        if (result.values.contains(field.tag + std::string("Text")))
            sound.texts.emplace_back(field.parameter, sanitizeDialogText(result.text(field.tag)));
    if (!list.saving().savePatch(name, {}, sound))
        return false;
    if (result.values.contains("AuthorText"))
        list.getViewMan().preferences().setAuthor(sanitizeDialogText(result.text("Author")));
    return true;
}

}  // namespace

void AM_View_PresetSaver::askAndSave(const std::string& dialog, AM_Dialog::Values values,
                                     std::string_view name, const SaveAction& save) {
    const ModulePresetList& list = *getList();
    values.insert(AM_Dialog::makeTextProperty("Name", list.saving().proposeSaveName(name)));
    values.insert(AM_Dialog::makeSizeProperty("Name", list.getMaxNameLength()));
    askUntilSaved(dialog, values, save);
}

// What was entered stays in the dialog until it is saved or called off.
void AM_View_PresetSaver::askUntilSaved(const std::string& dialog, const AM_Dialog::Values& values,
                                        const SaveAction& save) {
    viewMan().prompts().showDialog(
        dialog, values,
        [self = AM_ControlRef(this), dialog, values, save](const AM_Dialog::Result& result) {
            ModulePresetList* target = self && result.action == "Save" ? self->getList() : nullptr;
            if (!target)
                return;
            const std::string name = sanitizeDialogText(result.text("Name"));
            if (name.empty())
                target->prompts().tellError("Saving preset failed!",
                                            target->prompts().text("Please enter a name."));
            else if (save(*target, name, result))
                return;
            AM_Dialog::Values entered = result.values;
            entered.insert(values.begin(), values.end());
            if (self)
                self->askUntilSaved(dialog, entered, save);
        });
}

// A file of the host's own format has no room for texts.
void AM_View_PresetSaver::openSavePatchDialog() {
    ModulePresetList* list = getList();
    if (!list)
        return;
    const auto sound = std::make_shared<PresetSaving::SoundToSave>(list->saving().noteSound());
    if (!list->saving().awaitLibrary(*sound))
        return;
    const SaveAction save = [sound](auto& target, const auto& name, const auto& result) {
        return saveWithTexts(target, name, result, *sound);
    };
    list->texts().updatePatchMeta();
    if (viewInterface().getPresetFormat() == AM_PresetFormat::host)
        return askAndSave("AM_View_PresetSaver.saveNativePatch", {},
                          list->current().getCurrentName(), save);
    AM_Dialog::Values values;
    for (const SaveDialogField& field : saveDialogFields) {
        const ParamInfo* parameter = viewInterface().findParameterByName("PCore", field.parameter);
        const std::string text = readCoreText(viewMan(), field.parameter);
        const auto size = static_cast<std::size_t>(parameter ? parameter->maxValue : 0.0f);
        values.insert(AM_Dialog::makeTextProperty(field.tag, text));
        // A loaded text may be longer than the parameter's size.
        values.insert(AM_Dialog::makeSizeProperty(field.tag, std::max(size, text.size() + 1)));
    }
    askAndSave("AM_View_PresetSaver.saveQPFPatch", std::move(values),
               list->current().getCurrentName(), save);
}

void AM_View_PresetSaver::openModulePresetDialog() {
    const ModulePresetList* list = getList();
    if (!list)
        return;
    // Most modules have no parameter that keeps the name.
    const ParamInfo* parameter = getParamInfo(presetPort);
    const CurrentPreset::Identity& current = list->current().getCurrentPreset();
    const std::string name = parameter ? viewInterface().getStringParameter(parameter->ParamID)
                             : current.isKnown ? current.name
                                               : nameOwner();
    const std::string title =
        list->prompts().text("{moduleName} settings", {{"moduleName", nameOwner()}});
    askAndSave("AM_View_PresetSaver.saveModule", {AM_Dialog::makeTextProperty("Title", title)},
               name,
               [module = list->saving().noteSound()](auto& target, const auto& chosen, auto&) {
                   return target.saving().saveModulePreset(chosen, module);
               });
}
