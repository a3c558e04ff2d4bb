#include "AM_VST3/AM_VST3_RunLoop.h"

#include "AudioModulesFrame/basics/HostGuard.h"
#include "Platform/AM_EventLoop.h"

void AM_VST3_RunLoop::start(Steinberg::FUnknown* host) {
    if (hostLoop_)
        return;
    Steinberg::FUnknownPtr<Steinberg::Linux::IRunLoop> loop(host);
    const int descriptor = engine_.getEventLoop().descriptor();
    if (loop && loop->registerEventHandler(this, descriptor) == Steinberg::kResultOk) {
        hostLoop_ = loop;
        engine_.stopOwnDispatcher();
    } else {
        engine_.startOwnDispatcher();
    }
}

void AM_VST3_RunLoop::startForEditor(Steinberg::FUnknown* frame) {
    if (hostLoop_)
        return;
    start(frame);
    isOfEditor_ = hostLoop_ != nullptr;
}

void AM_VST3_RunLoop::stopForEditor() {
    if (!isOfEditor_)
        return;
    stop();
    engine_.startOwnDispatcher();
}

void AM_VST3_RunLoop::stop() {
    isOfEditor_ = false;
    if (hostLoop_)
        hostLoop_->unregisterEventHandler(this);
    hostLoop_ = nullptr;
    engine_.stopOwnDispatcher();
}

void AM_VST3_RunLoop::onFDIsSet(Steinberg::Linux::FileDescriptor) {
    const Steinberg::IPtr<AM_VST3_RunLoop> keeper(this);  // the host may end the instance meanwhile
    if (hostLoop_)
        AM_guardHostCall([this] { engine_.getEventLoop().dispatch(); });
    if (hostLoop_)
        AM_guardHostCall(served_);
}
