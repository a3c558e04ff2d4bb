// The editor as a VST 3 host attaches it to its windows.
#pragma once

#include <base/source/fobject.h>
#include <memory>
#include <pluginterfaces/gui/iplugview.h>
#include <pluginterfaces/gui/iplugviewcontentscalesupport.h>
#include <set>

class AM_View_Interface;
class AM_VST3_RunLoop;
class AM_AudioMan;
struct AM_HostCalls;

// One for each instance, attached and removed many times. Hosts may hold it longer than the
// instance; it then refuses everything. Main thread.
class AM_VST3_ViewInterface final : public Steinberg::FObject,
                                    public Steinberg::IPlugView,
                                    public Steinberg::IPlugViewContentScaleSupport {
public:
    using tresult = Steinberg::tresult;
    using int16 = Steinberg::int16;

    AM_VST3_ViewInterface(AM_AudioMan& engine, AM_VST3_RunLoop& runLoop, AM_HostCalls host);
    ~AM_VST3_ViewInterface() override;

    // Before the engine goes: closes the editor, and ends the ticks that may still call the view.
    void disconnectAudioMan();
    // Null from then on.
    AM_View_Interface* getViewInterface() const;

    tresult PLUGIN_API isPlatformTypeSupported(Steinberg::FIDString type) override;
    tresult PLUGIN_API setFrame(Steinberg::IPlugFrame* frame) override;
    tresult PLUGIN_API attached(void* parent, Steinberg::FIDString type) override;
    tresult PLUGIN_API removed() override;

    tresult PLUGIN_API getSize(Steinberg::ViewRect* rect) override;
    tresult PLUGIN_API onSize(Steinberg::ViewRect* rect) override;
    tresult PLUGIN_API canResize() override { return Steinberg::kResultFalse; }
    tresult PLUGIN_API checkSizeConstraint(Steinberg::ViewRect*) override {
        return Steinberg::kResultOk;
    }
    tresult PLUGIN_API setContentScaleFactor(ScaleFactor) override {
        return Steinberg::kResultFalse;
    }

    // The window hears the wheel itself.
    tresult PLUGIN_API onWheel(float) override { return Steinberg::kResultOk; }
    tresult PLUGIN_API onFocus(Steinberg::TBool) override { return Steinberg::kResultOk; }
    tresult PLUGIN_API onKeyDown(Steinberg::char16 key, int16 keyCode, int16 modifiers) override;
    tresult PLUGIN_API onKeyUp(Steinberg::char16 key, int16 keyCode, int16 modifiers) override;

    DEFINE_INTERFACES
    DEF_INTERFACE(IPlugView)
    DEF_INTERFACE(IPlugViewContentScaleSupport)
    END_DEFINE_INTERFACES(FObject)
    REFCOUNT_METHODS(FObject)

private:
    class Hosted;

    std::unique_ptr<Hosted> hosted_;
    Steinberg::ViewRect rect_;   // as the host has it
    std::set<int> pressedKeys_;  // that the editor has taken, so that their release is claimed too
};
