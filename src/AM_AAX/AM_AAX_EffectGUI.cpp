/*
 * Puts the editor into the host's container, takes it out again and passes on parameter changes.
 * Opening builds the view interface, starts the thread that runs the event loop, then builds and
 * attaches the editor; closing stops the thread first and then destroys the editor before the
 * view. The engine is reached through the view interface, so once the view is gone there is no
 * engine to lock or notify either.
 */
#include "AM_AAX/AM_AAX_EffectGUI.h"

#include "AM_AAX/AM_AAX_Identifiers.h"
#include "AM_View/interface/AM_EditorScope.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AudioModulesFrame/basics/HostGuard.h"
#include "Platform/AM_Platform.h"

AAX_Result AM_AAX_EffectGUI::CreateViewContainer(AAX_IEffectAccess& effect,
                                                 AAX_IViewContainer& container) {
    // A second call replaces the editor that is still open. If opening fails midway, the same
    // function takes down whatever had been built.
    DeleteViewContainer();
    effect_ = &effect;
    if (!AM_guardHostCall([&] { return open(container); })) {
        DeleteViewContainer();
        return AAX_ERROR_FAILED;
    }
    AAX_Point size{};
    GetViewSize(size);
    container.SetViewSize(size);
    return AAX_SUCCESS;
}

bool AM_AAX_EffectGUI::open(AAX_IViewContainer& container) {
    view_ =
        std::make_unique<AM_AAX_ViewInterface>(*effect_, container, [this](int width, int height) {
            // The view interface exists before the editor does, so a resize may find no editor
            // yet.
            if (editor_)
                editor_->setSize(width, height);
        });
    if (getEngine()) {
        const AM_AAX_Data::Registration registration{AM_Platform::processId(), this};
        // The pointer means something only in the process whose id goes with it.
        effect_->SetCustomData(AM_AAX_Data::viewInterface, sizeof registration, &registration);
    }
    startTicks();
    const AM_EditorScope scope(getEngine());
    editor_ = std::make_unique<AM_Editor>(*view_, loop_);
    view_->presentPresetChanged();
    editor_->getViewMan().infoLines().presetNameChanged();
    return editor_->attach(container.GetWindow());
}

void AM_AAX_EffectGUI::DeleteViewContainer() {
    if (!view_)
        return;
    AM_guardHostCall([this] {
        // The thread stops first, so that it no longer dispatches events to an editor that is
        // being destroyed. The registration is withdrawn while the view can still name the engine,
        // and the editor goes before the view it was built on.
        stopTicks();
        if (getEngine())
            effect_->SetCustomData(AM_AAX_Data::viewInterface, 0, nullptr);
        const AM_EditorScope scope(getEngine());
        editor_.reset();
        view_.reset();
    });
}

void AM_AAX_EffectGUI::Release() {
    DeleteViewContainer();
    delete this;
}

void AM_AAX_EffectGUI::startTicks() {
    ticks_ = std::jthread([this](std::stop_token stop) {
        constexpr int longestSleep = 500;  // milliseconds
        AM_Platform::nameThread("Vantor editor");
        // Without this empty task, a stop request would be noticed only when the wait ends, up to
        // 500 milliseconds later.
        const std::stop_callback wake(stop, [this] { loop_.post([] {}); });
        while (!stop.stop_requested()) {
            if (loop_.wait(longestSleep))
                loop_.dispatch();
        }
    });
}

// A host may close the editor from within a call that the thread itself has made.
void AM_AAX_EffectGUI::stopTicks() {
    ticks_.request_stop();
    if (ticks_.joinable() && ticks_.get_id() != std::this_thread::get_id())
        ticks_.join();
}

AAX_Result AM_AAX_EffectGUI::GetViewSize(AAX_Point& size) const {
    constexpr AAX_Point whileClosed{300.0f, 300.0f};
    const AM_EditorScope scope(getEngine());
    size = editor_ ? AAX_Point{static_cast<float>(editor_->getHeight()),
                               static_cast<float>(editor_->getWidth())}
                   : whileClosed;
    return AAX_SUCCESS;
}

AAX_Result AM_AAX_EffectGUI::ParameterUpdated(AAX_CParamID id) {
    return AM_guardHostCall([&]() -> AAX_Result {
        const AM_EditorScope scope(getEngine());
        const ParamInfo* const info =
            view_ ? view_->getParamInfo(AM_AAX::readParameterId(id)) : nullptr;
        if (info && info->kind != ParamKind::meter && !info->hasFlag(ParamFlag::presetOnly)) {
            const int index = info->ParamID;
            // The host passes only the id, so the present value is read from the view interface
            // and handed back to it for display.
            view_->extern_setParameter(index, view_->getParameterValuePointer(index));
        }
        return AAX_SUCCESS;
    });
}
