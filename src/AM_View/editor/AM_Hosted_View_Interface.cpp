#include "AM_View/editor/AM_Hosted_View_Interface.h"

#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"

#include <cmath>

AM_Hosted_View_Interface::~AM_Hosted_View_Interface() {
    close();
}

void AM_Hosted_View_Interface::open() {
    const AM_EditorScope scope(getAudioMan());
    if (loadsWhenMeasured_ != countLoads())
        build();
    loadsWhenMeasured_.reset();
}

AM_EditorSize AM_Hosted_View_Interface::getSizeToOpen() {
    const AM_EditorScope scope(getAudioMan());
    if (!editor_ || (loadsWhenMeasured_ && loadsWhenMeasured_ != countLoads())) {
        build();
        loadsWhenMeasured_ = countLoads();
    }
    return {editor_->getWidth(), editor_->getHeight()};
}

void AM_Hosted_View_Interface::build() {
    close();
    editor_ = std::make_unique<AM_Editor>(*this, getAudioMan()->mainThread().getEventLoop());
    presentPresetChanged();
    editor_->getViewMan().infoLines().presetNameChanged();
}

bool AM_Hosted_View_Interface::attach(AM_NativeWindow parent) {
    bool isShown = false;
    withEditor([&](AM_Editor& editor) { isShown = editor.attach(parent); });
    return isShown;
}

void AM_Hosted_View_Interface::close() {
    const AM_EditorScope scope(getAudioMan());
    editor_.reset();
    loadsWhenMeasured_.reset();
    setViewMan(nullptr);
}

bool AM_Hosted_View_Interface::withEditor(const std::function<void(AM_Editor&)>& use) const {
    const AM_EditorScope scope(getAudioMan());
    if (!editor_)
        return false;
    use(*editor_);
    return true;
}

std::optional<AM_EditorSize> AM_Hosted_View_Interface::getSize() const {
    std::optional<AM_EditorSize> size;
    withEditor([&](AM_Editor& editor) { size = {editor.getWidth(), editor.getHeight()}; });
    return size;
}

bool AM_Hosted_View_Interface::followHostSize(AM_EditorSize size) {
    return size.width > 0 && size.height > 0 &&
           withEditor([&](AM_Editor& editor) { editor.setSize(size.width, size.height); });
}

bool AM_Hosted_View_Interface::handleKey(char32_t key, unsigned modifiers) {
    bool isUsed = false;
    withEditor([&](AM_Editor& editor) { isUsed = editor.handleKey(key, modifiers); });
    return isUsed;
}

void AM_Hosted_View_Interface::requestResize(float width, float height) {
    const AM_EditorSize size{static_cast<int>(std::lround(width)),
                             static_cast<int>(std::lround(height))};
    if (!followHostSize(size))
        return;
    getViewMan()->painter().invalidateRect();
    AM_EditorScope::afterwards([this, size] { askHostForSize(size); });
}
