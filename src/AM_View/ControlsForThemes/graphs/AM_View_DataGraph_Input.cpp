// The data graph's mouse and menu, and what is dropped on it: scope sources and samples.
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/ControlsForThemes/graphs/AM_View_DataGraph.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "Platform/AM_Input.h"

namespace {

// Turns mouse and drop events into changes of the graph's analysis and parameters. A press decides
// whether pins are set or removed, and the drag that follows keeps to that choice; moving the
// pointer shifts the hover point on graphs that are large enough. A module request passes through
// acceptsModule, findScopeSource and chooseScopeSourcePort, in that order, before a source number
// is written. Dropped samples end up as text in the sample path port.
constexpr vec2 smallestHoverSize{800.0f, 500.0f};
// The source ports must form one run that ends just before wheelPort, as the loops below count on
// it.
constexpr int numScopeSources = AM_View_DataGraph::wheelPort - AM_View_DataGraph::scopeSourcePorts;
constexpr uint32_t scopeSourceFlag = 0x10000;  // of a parameter that a scope can show
constexpr std::size_t longestSamplePath = 510;

std::vector<std::filesystem::path> findDraggedSamples(AM_DragDrop::Session& session) {
    return session.content().getCompatiblePaths(
        {.kind = AM_Clipboard::Kind::file, .types = {AM_Clipboard::Type::wavAudio}});
}

}  // namespace

// ---- The mouse ----

bool AM_View_DataGraph::canHover() const {
    return paths_.hasFrequencyCurves && getBounds().width >= smallestHoverSize.x &&
           getBounds().height >= smallestHoverSize.y;
}

bool AM_View_DataGraph::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        showMenu(point, modifiers);
        return false;
    }
    if (!paths_.hasFrequencyCurves)
        return false;
    // Whether this press hit a pin settles the mode until the next press. The drag handler then
    // runs for the same point, so that a click without movement also sets or removes a pin.
    removesPins_ = analysis_.removePinsAt(point - getBounds().position());
    mouseDrag(point);
    return true;
}

void AM_View_DataGraph::mouseDrag(vec2 point) {
    const vec2 own = point - getBounds().position();
    if (removesPins_) {
        analysis_.removePinsAt(own);
    } else {
        // The order matters: addPin takes no point and relies on the one just found. canHover is
        // not asked, so small graphs can be pinned too.
        analysis_.findHoverPoint(own);
        analysis_.addPin();
    }
    redraw();
}

void AM_View_DataGraph::mouseWheel(int step, unsigned) {
    const ParamInfo* parameter = getParamInfo(wheelPort);
    if (!parameter)
        return;
    // Only the sign of the step counts: from 5, a step of 3 gives 6 if the range allows it. Undo
    // is pushed before the write so that it can still see the old value.
    pushParameterUndo(wheelPort);
    writeParameterValue(
        wheelPort,
        AM_ValueRange::of(*parameter).clamp(getValue(wheelPort) + (step > 0 ? 1.0f : -1.0f)));
}

bool AM_View_DataGraph::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_View_DataGraph::mouseMove(vec2, vec2 point) {
    if (!canHover())
        return;
    const std::optional<vec2> before = analysis_.getHoverPoint();
    analysis_.findHoverPoint(point - getBounds().position());
    if (analysis_.getHoverPoint() != before)
        redraw();
}

void AM_View_DataGraph::mouseLeave(vec2, vec2) {
    // canHover is not asked here, so a hover point that a drag left on a small graph goes as well.
    if (analysis_.getHoverPoint())
        redraw();
    analysis_.clearHoverPoint();
}

void AM_View_DataGraph::showMenu(vec2 point, unsigned modifiers) {
    using enum AM_GraphAnalysis::HoverMode;
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    addModeItems(menu);
    if (canHover()) {
        menu.addSeparator();
        // The menu can outlive the graph, hence whileAlive around actions that capture this. The
        // mode is captured by value because the loop variable is gone when the action runs.
        for (const auto mode : {peaks, closest})
            menu.addAction(mode == peaks ? "Hover Peaks" : "Hover Closest",
                           whileAlive(*this, [this, mode] { analysis_.hoverMode = mode; }))
                .setChecked(analysis_.hoverMode == mode);
    }
    if (paths_.hasFrequencyCurves) {
        // As they are now: the pointer leaves its peak on the way into the menu.
        const auto copyPeaks = [this, text = analysis_.describePeaks()] {
            if (!text.empty())
                AM_Clipboard::copyTextToClipboard(
                    viewMan().transfers().startCopySession()->content(), text);
        };
        menu.addSeparator();
        menu.addAction("Copy Peaks", AM_Menu::verbatim, whileAlive(*this, copyPeaks));
    }
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

// ---- Scope sources ----

bool AM_View_DataGraph::acceptsModule(const AM_ModuleRequest& request) {
    const bool canBeShown = request.kind == AM_ModuleRequest::Kind::source ||
                            (request.kind == AM_ModuleRequest::Kind::matrixSlot &&
                             request.parameter && request.parameter->hasFlag(scopeSourceFlag));
    // At least one source port must have a parameter. findScopeSource dereferences its search
    // result on the strength of this.
    return canBeShown && std::ranges::any_of(getPorts().subspan(scopeSourcePorts, numScopeSources),
                                             &AM_Port::parameter);
}

// -1 for none.
int AM_View_DataGraph::findScopeSource(const AM_ModuleRequest& request) const {
    const AM_View_Interface& engine = viewInterface();
    if (request.kind == AM_ModuleRequest::Kind::source)
        return engine.findModulatorIndex(
            request.name, request.index >= 0 ? std::optional(request.index) : std::nullopt);

    const AM_Port& port = *std::ranges::find_if(
        getPorts().subspan(scopeSourcePorts, numScopeSources), &AM_Port::parameter);
    // Value names are compared with the two short names joined by a colon, in the manner of
    // Env:Rate. The position found is later written as the parameter's value.
    const std::string wanted =
        std::string(engine.getModuleInfo(request.parameter->moduleID)->shortName) + ":" +
        request.parameter->shortName;
    const std::vector<ValueName> names =
        engine.buildValueNameList(*port.parameter, AM_ValueToString::OwnNames);
    const auto found =
        std::ranges::find_if(names, [&](const ValueName& name) { return wanted == name.text; });
    return found != names.end() ? static_cast<int>(found - names.begin()) : -1;
}

// The first free one; when all are taken, each in its turn.
std::optional<int> AM_View_DataGraph::chooseScopeSourcePort() {
    for (int port = scopeSourcePorts; port < wheelPort; ++port) {
        // A value of exactly 0 marks a port as free. Finding one also sets the turn back to the
        // first port, so replacement starts there once all are taken.
        if (getParamInfo(port) && getValue(port) == 0.0f) {
            nextScopeSource_ = 0;
            return port;
        }
    }
    // Makes one round at most and skips ports without a parameter. With three ports and the turn
    // at 2, the third is tried and the turn wraps to 0.
    for (int attempt = 0; attempt < numScopeSources; ++attempt) {
        const int port = scopeSourcePorts + nextScopeSource_;
        nextScopeSource_ = (nextScopeSource_ + 1) % numScopeSources;
        if (getParamInfo(port))
            return port;
    }
    return std::nullopt;
}

void AM_View_DataGraph::selectModule(const AM_ModuleRequest& request) {
    // The test comes first because findScopeSource dereferences pointers that it does not check. A
    // port is chosen only for a source that was found, since choosing can move the turn.
    const int source = acceptsModule(request) ? findScopeSource(request) : -1;
    if (const std::optional<int> port = source >= 0 ? chooseScopeSourcePort() : std::nullopt)
        writeParameterValue(*port, static_cast<float>(source));
    else
        AM_GraphControl::selectModule(request);
}

// ---- Samples ----

AM_DragDrop::DropDescription AM_View_DataGraph::getDropDescription(AM_DragDrop::Session& session) {
    AM_DragDrop::DropDescription description;
    if (getParamInfo(samplePathPort) && !findDraggedSamples(session).empty()) {
        description.count = 1;
        description.message = viewMan().prompts().getLocale().getString("Load Sample");
        description.operation = AM_DragDrop::Operation::copy;
    }
    return description;
}

bool AM_View_DataGraph::performDrop(AM_DragDrop::Session& session) {
    const ParamInfo* parameter = getParamInfo(samplePathPort);
    if (!parameter || viewMan().transfers().isArchiveInstallRunning() ||
        viewMan().getViewInterface().isPresetScanRunning())
        return false;
    // The smaller limit wins: a maximum of 256 leaves room for 255, one of 1024 for 510. Raising
    // the maximum to at least 1 keeps the unsigned subtraction from wrapping, and a maximum of 0
    // leaves no room at all.
    const std::size_t room = std::min(
        longestSamplePath, static_cast<std::size_t>(std::max(parameter->maxValue, 1.0f)) - 1);
    bool hasTaken = false;
    for (const std::filesystem::path& file : findDraggedSamples(session)) {
        // What is left of a path that is cut may name another file.
        if (file.native().size() > room) {
            AM_STD::trace("Error: %s refuses a path that is too long: %s", getName(), file);
            continue;
        }
        // Undo is pushed before the first write only, so a drop of several files stays one step.
        if (!std::exchange(hasTaken, true))
            pushParameterUndo(samplePathPort);
        writeParameterValue(samplePathPort, AM_PortValue::text(file.native()));
    }
    viewMan().history().commitUndoStep();
    return hasTaken;
}
