// The manager's locale, its described dialogs, and the life of all its questions to the user.
#include "AM_Files/AM_FileArchive.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/dialogs/AM_DialogDescription.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"

namespace {

// A skin gives menus and dialogs its own tint by a colour of this name.
constexpr std::string_view accentColourName = "Accent";

// Yields an empty description when the locale has no reader or the entry can't be loaded;
// showDialog() recognises that by the missing root.
AM_Dialog::Description readDialog(AM_Locale& locale, const std::string& name,
                                  const AM_Dialog::Values& inputs) {
    const auto reader = locale.getReader();
    if (!reader)
        return {};
    const std::filesystem::path entry = "dialogs/" + name + ".json";
    // The entry is looked up before it is loaded; a failure of either step ends in the same trace.
    const auto file = reader->findEntry(entry) ? reader->loadFile(entry) : std::nullopt;
    if (!file) {
        AM_STD::traceFormat("ERROR(showDialog): Can't find '{}' in dialogs '{}'.", entry,
                            reader->getPath());
        return {};
    }
    const auto translate = [&](const std::string& key) { return locale.getString(key); };
    return AM_Dialog::parseDescription(file->text(), name, translate, inputs);
}

}  // namespace

// Runs the question on the spot if the modal can wait here and returns its answer; otherwise the
// modal takes the question over.
bool AM_ViewPrompts::askInHandler(std::function<bool()> question) {
    return modal.canWait() ? question() : modal.ask(std::move(question), false);
}

AM_Modal& AM_ViewMan::getModal() {
    return prompts_->modal;
}

AM_Locale& AM_ViewMan::getLocale() {
    return prompts_->locale;
}

void AM_ViewMan::initializeLocale() {
    // The report is copied into the deferred task, as the reference passed in need not live until
    // that task runs.
    const auto showReport = [this](const std::string& report) {
        defer([this, report] {
            showDialog("AM_Locale.report", {AM_Dialog::makeTextProperty("Report", report)});
        });
    };
    AM_Locale& locale = getLocale();
    // Assigned in place, so references from getLocale() stay valid and see the new locale.
    locale = AM_Locale({productNames(getProcessDescription()),
                        [this] { return static_cast<int64_t>(getMouseDownCount()); }, showReport});
    locale.selectLanguage("en");
    if (locale.getReader())
        return;
    // Without a reader there are no described dialogs to read, so this one is a plain message box
    // with its text written out here.
    defer([] {
        AM_Dialog::messageBox(
            nullptr, "Installation Error!",
            "Could not find Locale files.\n Please reinstall or contact Tolvane support.",
            AM_Dialog::Button::ok, AM_Dialog::Icon::error);
    });
}

// Ends all questions, then takes the prompter from the modal before destroying it, or the modal
// would keep a dangling pointer. With a null display it stops there, and showDialog() then finds
// no prompter.
void AM_ViewMan::attachPrompts(AM_Display* display) {
    cancelPrompts();
    getModal().setPrompter(nullptr);
    prompts_->windows.reset();
    if (!display)
        return;
    // A function, not a value: each call reads the window, origin, scale and accent as they are
    // then.
    const auto lookAround = [this] {
        AM_Prompt::Surroundings surroundings{.editor = getPlatformWindow(),
                                             .origin = viewToWindow({}).position(),
                                             .scale = getScale(),
                                             .fontFolder = getPath(AM_PathKind::fonts)};
        if (const AM_Colour* accent = findColour(accentColourName))
            surroundings.accent = accent->getRGBA().toPacked();
        return surroundings;
    };
    prompts_->windows = std::make_unique<AM_WindowPrompter>(
        AM_Prompt::Services{*display, getModal(), getLocale(), [this] { return getTime(); }},
        lookAround);
    getModal().setPrompter(prompts_->windows.get());
    AM_Dialogs::setProvider(&AM_Dialog::engineDialogs());
}

void AM_ViewMan::tickPrompts() {
    // Comes before the look at the field, since a resumed handler may open or close a text input.
    getModal().resume();
    const AM_Dialog::Field* field = isTextInputOpen() ? prompts_->textInput->field.get() : nullptr;
    if (!field || field->getState() == AM_Dialog::Field::State::typing)
        return;
    // Read out before the abort, which may take the field with it.
    const bool cancelled = field->getState() == AM_Dialog::Field::State::cancelled;
    getModal().run([this, cancelled] { abortTextInput(cancelled); });
}

void AM_ViewMan::cancelPrompts() {
    getModal().cancelAll();
    cancelTextInput();
    getModal().cancelAll();  // what the input's control has asked on hearing of its end
    endMenu();
}

bool AM_ViewMan::isModalWindowActive() const {
    return prompts_->modal.isWaiting() || isTextInputOpen();
}

// Everything is captured by value because the question may run after this call has returned. The
// callback isn't called when the description or the prompter is missing.
void AM_ViewMan::showDialog(const std::string& name, const AM_Dialog::Values& inputs,
                            AM_Dialog::ResultCallback callback) {
    prompts_->askInHandler([this, name, inputs, callback] {
        try {
            AM_Dialog::Description description = readDialog(getLocale(), name, inputs);
            AM_Prompter* prompter = getModal().getPrompter();
            if (!description.root || !prompter)
                return false;
            const auto result = prompter->runDialog(std::move(description));
            // A dialog that ends without a result still reports, with an empty one. The callback
            // runs inside the try, so its standard exceptions are traced here, too.
            if (callback)
                callback(result.value_or(AM_Dialog::Result{}));
            return true;
        } catch (const std::exception& error) {
            AM_STD::traceFormat("Error: while displaying dialog '{}' '{}'", name, error.what());
            return false;
        }
    });
}
