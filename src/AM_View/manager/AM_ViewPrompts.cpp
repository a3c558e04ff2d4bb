#include "AM_View/manager/AM_ViewPrompts.h"

#include "AM_Files/AM_FileArchive.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/dialogs/AM_DialogDescription.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/prompts/AM_WindowPrompter.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"

namespace {

// A skin gives menus and dialogs its own tint by a colour of this name.
constexpr std::string_view accentColourName = "Accent";

AM_Dialog::Description readDialog(AM_Locale& locale, const std::string& name,
                                  const AM_Dialog::Values& inputs) {
    const auto reader = locale.getReader();
    if (!reader)
        return {};
    const std::filesystem::path entry = "dialogs/" + name + ".json";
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

AM_ViewPrompts::AM_ViewPrompts(AM_ViewMan& viewMan)
    : viewMan_(viewMan),
      locale_(std::make_unique<AM_Locale>()),
      modal_(std::make_unique<AM_Modal>()) {}

AM_ViewPrompts::~AM_ViewPrompts() = default;

bool AM_ViewPrompts::askInHandler(std::function<bool()> question) {
    return modal_->canWait() ? question() : modal_->ask(std::move(question), false);
}

void AM_ViewPrompts::initializeLocale() {
    const auto showReport = [this](const std::string& report) {
        viewMan_.tasks().defer([this, report] {
            showDialog("AM_Locale.report", {AM_Dialog::makeTextProperty("Report", report)});
        });
    };
    *locale_ =
        AM_Locale({productNames(viewMan_.getProcessDescription()),
                   [this] { return static_cast<int64_t>(viewMan_.pointer().getMouseDownCount()); },
                   showReport});
    locale_->selectLanguage("en");
    // If the whole data folder is missing, the engine asks where it is.
    if (locale_->getReader() || findMissingDataFolder(viewMan_.getProcessDescription().productName))
        return;
    viewMan_.tasks().defer([] {
        AM_Dialog::messageBox(
            nullptr, "Installation Error!",
            "Could not find Locale files.\nPlease run ./install in Vantor's source folder.",
            AM_Dialog::Button::ok, AM_Dialog::Icon::error);
    });
}

void AM_ViewPrompts::attachPrompts(AM_Display* display) {
    cancelPrompts();
    modal_->setPrompter(nullptr);
    windows_.reset();
    if (!display)
        return;
    const auto lookAround = [this] {
        AM_Prompt::Surroundings surroundings{
            .editor = viewMan_.getPlatformWindow(),
            .origin = viewMan_.viewToWindow({}).position(),
            .scale = viewMan_.getScale(),
            .fontFolder = viewMan_.paths().getPath(AM_PathKind::fonts)};
        if (const AM_Colour* accent = viewMan_.resources().findColour(accentColourName))
            surroundings.accent = accent->getRGBA().toPacked();
        return surroundings;
    };
    windows_ = std::make_unique<AM_WindowPrompter>(
        AM_Prompt::Services{*display, *modal_, *locale_,
                            [this] { return viewMan_.clock().getTime(); }},
        lookAround);
    modal_->setPrompter(windows_.get());
    AM_Dialogs::setProvider(&AM_Dialog::engineDialogs());
}

void AM_ViewPrompts::tickPrompts() {
    modal_->resume();
    viewMan_.textInput().tick();
}

void AM_ViewPrompts::cancelPrompts() {
    modal_->cancelAll();
    viewMan_.textInput().cancelTextInput();
    modal_->cancelAll();  // what the input's control has asked on hearing of its end
    viewMan_.menus().endMenu();
}

bool AM_ViewPrompts::isModalWindowActive() const {
    return modal_->isWaiting() || viewMan_.textInput().isTextInputModal();
}

void AM_ViewPrompts::refocus() {
    if (windows_)
        windows_->refocus();
}

std::string AM_ViewPrompts::describeMissingDataFolder() const {
    const auto folder = findMissingDataFolder(viewMan_.getProcessDescription().productName);
    return folder ? "Couldn't find " + folder->string() +
                        ". If it is on a disk that isn't connected, connect the disk and try again."
                  : "";
}

void AM_ViewPrompts::showDialog(const std::string& name, const AM_Dialog::Values& inputs,
                                AM_Dialog::ResultCallback callback) {
    askInHandler([this, name, inputs, callback] {
        try {
            AM_Dialog::Description description = readDialog(*locale_, name, inputs);
            AM_Prompter* prompter = modal_->getPrompter();
            // The dialogs lie in it too.
            if (const std::string why = description.root ? "" : describeMissingDataFolder();
                !why.empty())
                AM_Dialog::messageBox(nullptr, missingDataFolder, why, AM_Dialog::Button::ok,
                                      AM_Dialog::Icon::error);
            if (!description.root || !prompter)
                return false;
            const auto result = prompter->runDialog(std::move(description));
            if (callback)
                callback(result.value_or(AM_Dialog::Result{}));
            return true;
        } catch (const std::exception& error) {
            AM_STD::traceFormat("Error: while displaying dialog '{}' '{}'", name, error.what());
            return false;
        }
    });
}
