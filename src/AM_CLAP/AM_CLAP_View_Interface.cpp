/*
 * Embeds the plug-in editor in the X11 window of a CLAP host and carries its edits and size
 * requests back to that host. A host first calls create, which opens the editor, and then
 * setParent, which attaches it to the window. Edits take the other way: the calls built by
 * makeClapCalls mark the parameter change and ask the host for a flush. Work on the open editor
 * goes through withEditor, and the rest is left to the base class.
 */
#include "AM_CLAP/AM_CLAP_View_Interface.h"

#include "AM_CLAP/AM_CLAP_Dispatcher.h"
#include "AM_CLAP/AM_CLAP_Host.h"
#include "AM_CLAP/AM_CLAP_ParameterChanges.h"
#include "AM_View/core/AM_ControlMessages.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"

namespace {

// The scales that a host may ask for; the editor's picture grows with the square.
constexpr double smallestHostScale = 0.5;
constexpr double largestHostScale = 4.0;

// The engine has the value already; the host gets it with the next block or flush.
AM_HostCalls makeClapCalls(AM_CLAP_Host& host, AM_CLAP_ParameterChanges& changes) {
    using Changes = AM_CLAP_ParameterChanges;
    // Turns one marking method into a callback. The callback holds references to the host and the
    // changes, so both must outlive the view that stores it.
    const auto tell = [&](void (Changes::*mark)(AM_HostIndex)) {
        return [&host, &changes, mark](const ParamInfo& info, auto...) {
            (changes.*mark)(info.publishedIndex);
            // Comes after the mark, so that a flush that follows at once finds it.
            host.requestFlush();
        };
    };
    return {tell(&Changes::beginGesture), tell(&Changes::changedByUser),
            tell(&Changes::endGesture)};
}

}  // namespace

AM_CLAP_View_Interface::AM_CLAP_View_Interface(AM_AudioMan& engine, AM_CLAP_Host& host,
                                               AM_CLAP_ParameterChanges& changes,
                                               AM_CLAP_Dispatcher& dispatcher)
    : AM_Hosted_View_Interface(engine, makeClapCalls(host, changes)),
      host_(host),
      dispatcher_(dispatcher) {}

bool AM_CLAP_View_Interface::isApiSupported(const char* api, bool isFloating) const {
    // The null check comes first, because a string_view can't be built from null.
    return api && std::string_view(api) == Clap::windowApiX11 && !isFloating;
}

bool AM_CLAP_View_Interface::create(const char* api, bool isFloating) {
    if (!isApiSupported(api, isFloating) || !getAudioMan()->isEngaged())
        return false;
    open();
    dispatcher_.watchClosely();
    return true;
}

bool AM_CLAP_View_Interface::setParent(const Clap::Window* window) {
    return window && attach(window->xcbWindow);
}

// A scale that the user has chosen stays.
bool AM_CLAP_View_Interface::setScale(double scale) {
    // The negated form also refuses NaN, for which both comparisons are false; 0.5 and 4.0
    // themselves pass.
    if (!(scale >= smallestHostScale && scale <= largestHostScale))
        return false;
    withEditor([scale](AM_Editor& editor) {
        // A current scale of 1.0 counts as not chosen: a host's 2.0 then goes through, while an
        // editor at 1.5 keeps its own and the host still gets true.
        if (editor.getViewMan().getScale() == 1.0f && scale != 1.0)
            editor.getViewMan().setScale(static_cast<float>(scale));
    });
    return true;
}

bool AM_CLAP_View_Interface::tellSize(uint32_t* width, uint32_t* height) const {
    if (!width || !height)
        return false;
    const AM_EditorSize size = getSize().value_or(sizeWhileClosed);
    *width = static_cast<uint32_t>(size.width);
    *height = static_cast<uint32_t>(size.height);
    return true;
}

bool AM_CLAP_View_Interface::setSize(uint32_t width, uint32_t height) {
    return followHostSize({static_cast<int>(width), static_cast<int>(height)});
}

void AM_CLAP_View_Interface::requestResize(float width, float height) {
    AM_Hosted_View_Interface::requestResize(width, height);
    withEditor(
        [](AM_Editor& editor) { editor.getViewMan().sendMessage(0, AM_Message_SizeChanged{}); });
}

void AM_CLAP_View_Interface::askHostForSize(AM_EditorSize size) {
    host_.requestResize(static_cast<uint32_t>(size.width), static_cast<uint32_t>(size.height));
}
