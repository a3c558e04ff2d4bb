/*
 * Runs an editor on the gallery's product and lets a test act on both of its sides. setMeter and
 * setBytes write on the engine's side and then let time pass with render or tick. Reading bytes
 * and handling the state go through the view interface, and undo and redo through the view's
 * history.
 */
#include "support/gallery/GalleryRig.h"

#include "AM_View/manager/AM_ViewUndo.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "support/EditionPlayer.h"

namespace {

RigOptions withGalleryProduct(RigOptions options) {
    // This replaces an extension that the caller has set.
    options.extension = Gallery::makeProduct();
    options.shippedImages = true;
    return options;
}

}  // namespace

GalleryRig::GalleryRig(const std::string& lines, RigOptions options)
    : EditorRig(Skin::page(Gallery::pageWidth, Gallery::pageHeight) + lines,
                withGalleryProduct(std::move(options))) {}

void GalleryRig::setMeter(std::string_view name, float value) {
    const ParamInfo& meter = parameter(name);
    // The value goes straight into the module's memory as a float, with no check of its range, so
    // the name must not be that of a complex parameter.
    AM_AudioObject& module = *player().engine.modules().getModuleByIndex(meter.moduleID);
    *static_cast<float*>(module.getParameterPointer(meter.moduleParamIndex)) = value;
    render(0.01);
}

std::vector<std::byte> GalleryRig::getBytes(std::string_view name) {
    const AM_PortValue value =
        viewInterface().getParameterValuePointer(static_cast<int>(parameter(name).ParamID));
    return {value.bytes().begin(), value.bytes().end()};
}

void GalleryRig::setBytes(std::string_view name, std::span<const std::byte> bytes) {
    player().engine.parameters().setParameterValueComplex(parameter(name).ParamID, bytes.data(),
                                                          static_cast<uint32_t>(bytes.size()));
    tick();
}

std::string GalleryRig::getState() {
    return viewInterface().getModuleStateInfo();
}

void GalleryRig::setState(const std::string& state) {
    run([&] { viewInterface().setModuleStateInfo(state); });
}

void GalleryRig::undo() {
    run([this] { viewMan().history().undo(); });
}

void GalleryRig::redo() {
    run([this] { viewMan().history().redo(); });
}
