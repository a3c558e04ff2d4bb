// The editor as an AAX host puts it into its view container.
#pragma once

#include "AM_AAX/AM_AAX_Object.h"
#include "AM_AAX/AM_AAX_ViewInterface.h"
#include "AM_View/editor/AM_Editor.h"
#include "Platform/AM_EventLoop.h"
#include "Platform/LibraryHold.h"

#include <memory>
#include <thread>

// Its instance may live in another process, so it has an event loop and a thread of its own.
class AM_AAX_EffectGUI final : public AAX_IEffectGUI,
                               private AM_AAX_Data::Editor,
                               private AM_AAX_Object {
public:
    AAX_Result CreateViewContainer(AAX_IEffectAccess& effect,
                                   AAX_IViewContainer& container) override;
    void DeleteViewContainer() override;
    void Release() override;
    AAX_Result GetViewSize(AAX_Point& size) const override;
    AAX_Result ParameterUpdated(AAX_CParamID id) override;

    // Null while there is no container.
    AM_View_Interface* getViewInterface() const { return view_.get(); }

private:
    ~AM_AAX_EffectGUI() = default;

    void disconnectAudioMan() override { DeleteViewContainer(); }
    bool open(AAX_IViewContainer& container);
    void startTicks();
    void stopTicks();
    AM_AudioMan* getEngine() const { return view_ ? view_->getAudioMan() : nullptr; }

    LibraryHold libraryHold_;
    AM_EventLoop loop_;
    AAX_IEffectAccess* effect_ = nullptr;
    std::unique_ptr<AM_AAX_ViewInterface> view_;
    std::unique_ptr<AM_Editor> editor_;
    std::jthread ticks_;
};
