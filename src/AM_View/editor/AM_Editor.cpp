// Opening and closing an editor.
#include "AM_View/editor/AM_Editor.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/editor/AM_AGG_ViewMan.h"
#include "AM_View/editor/AM_EditorWindow.h"
#include "AM_View/interface/AM_EditorScope.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"

namespace {

constexpr AM_Rect rectBeforeSkin{0.0f, 0.0f, 1200.0f, 600.0f};

// What host and event loop ask of the editor holds its locks, and lets no exception out.
void enterEditor(AM_AudioMan* engine, const std::function<void()>& entry) {
    const AM_EditorScope scope(engine);
    try {
        entry();
    } catch (const std::exception& error) {
        AM_STD::trace("ERROR: the editor failed: %s", error.what());
    } catch (...) {
        AM_STD::trace("ERROR: the editor failed.");
    }
}

void setResourcePaths(AM_ViewMan& viewMan) {
    const auto data =
        getDataFolderPath(FolderKind::data, FolderDomain::common, &viewMan.getProcessDescription());
    if (!data)
        return;
    viewMan.paths().setPath(AM_PathKind::scripts, *data / "Scripts");
    viewMan.paths().setPath(AM_PathKind::images, *data / "Images");
    viewMan.paths().setPath(AM_PathKind::fonts, *data / "Fonts");
}

}  // namespace

AM_Editor::AM_Editor(AM_View_Interface& viewInterface, AM_EventLoop& loop)
    : viewInterface_(viewInterface), loop_(loop) {
    const AM_EditorScope scope(viewInterface_.getAudioMan());
    auto viewMan = std::make_unique<AM_AGG_ViewMan>(viewInterface_);
    viewMan->setProcessDescription(viewInterface_.getPluginInfo());
    setResourcePaths(*viewMan);
    AM_Rect rect = rectBeforeSkin;
    viewMan->initialize(rect);
    width_ = AM_PixelRect::truncate(rect.width);
    height_ = AM_PixelRect::truncate(rect.height);
    viewMan_ = std::move(viewMan);
}

AM_Editor::~AM_Editor() {
    enterEditor(viewInterface_.getAudioMan(), [this] {
        closeWindow();
        viewMan_->beforeDelete();
        viewMan_.reset();
    });
}

void AM_Editor::closeWindow() {
    window_.reset();
    ownDisplay_.reset();
}

bool AM_Editor::attach(AM_NativeWindow parent) {
    AM_AudioMan* const engine = viewInterface_.getAudioMan();
    enterEditor(engine, [&] {
        closeWindow();
        std::string error;
        std::unique_ptr<AM_Display> display =
            AM_Display::open(loop_, std::bind_front(enterEditor, engine), error);
        if (!display)
            AM_STD::trace("ERROR: the editor can't be shown: %s.", error);
        else if (attach(*display, parent))
            ownDisplay_ = std::move(display);
    });
    return window_ != nullptr;
}

bool AM_Editor::attach(AM_Display& display, AM_NativeWindow parent) {
    enterEditor(viewInterface_.getAudioMan(), [&] {
        closeWindow();
        window_ = std::make_unique<AM_EditorWindow>(width_, height_, display, parent, *viewMan_);
    });
    return window_ != nullptr;
}

void AM_Editor::setSize(int width, int height) {
    resize(width, height, &AM_Window::resize);
}

void AM_Editor::setSizeWithWrappers(int width, int height) {
    resize(width, height, &AM_Window::resizeWithWrappers);
}

void AM_Editor::resize(int width, int height, void (AM_Window::*method)(int, int)) {
    enterEditor(viewInterface_.getAudioMan(), [&] {
        width_ = width;
        height_ = height;
        if (window_)
            (window_->getWindow().*method)(width, height);
    });
}

bool AM_Editor::handleKey(char32_t key, unsigned modifiers) {
    bool isUsed = false;
    enterEditor(viewInterface_.getAudioMan(),
                [&] { isUsed = window_ && window_->key(key, modifiers); });
    return isUsed;
}

void AM_Editor::handleWheel(int step) {
    enterEditor(viewInterface_.getAudioMan(), [&] {
        if (window_)
            window_->wheel(window_->getWindow().pointer(), window_->getWindow().modifiers(), step);
    });
}

AM_ViewMan& AM_Editor::getViewMan() {
    return *viewMan_;
}
