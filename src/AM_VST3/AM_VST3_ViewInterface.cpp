#include "AM_VST3/AM_VST3_ViewInterface.h"

#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Trace.h"
#include "AM_VST3/AM_VST3_RunLoop.h"
#include "AM_View/editor/AM_Hosted_View_Interface.h"
#include "AudioModulesFrame/basics/HostGuard.h"

#include <algorithm>
#include <pluginterfaces/base/fstrdefs.h>

namespace {

// The standard's virtual key codes and modifier bits, which the packaged SDK leaves out.
struct ViewKey {
    Steinberg::int16 code;
    char32_t key;
};
constexpr ViewKey viewKeys[] = {
    {4, AM_Key::enter}, {6, AM_Key::escape}, {7, U' '},          {11, AM_Key::left},
    {12, AM_Key::up},   {13, AM_Key::right}, {14, AM_Key::down}, {40, AM_Key::f1},
    {41, AM_Key::f2},   {42, AM_Key::f3},    {43, AM_Key::f4},   {44, AM_Key::f5},
};
constexpr uint8_t codeOfDigitZero = 128;  // the other characters follow it
enum ViewModifier { shiftKey = 1, altKey = 2, controlKey = 4, superKey = 8 };

// 0 when the code names no key that the editor knows; the typed character counts then.
char32_t toEditorKey(Steinberg::int16 code) {
    const auto lowByte = static_cast<uint8_t>(code);
    if (lowByte >= codeOfDigitZero)
        return U'0' + (lowByte - codeOfDigitZero);
    const ViewKey* const known = std::ranges::find(viewKeys, code, &ViewKey::code);
    return known == std::end(viewKeys) ? 0 : known->key;
}

unsigned toEditorModifiers(Steinberg::int16 modifiers) {
    return (modifiers & shiftKey ? AM_Modifier::shift : 0) |
           (modifiers & superKey ? AM_Modifier::secondary : 0) |
           (modifiers & controlKey ? AM_Modifier::control : 0) |
           (modifiers & altKey ? AM_Modifier::alt : 0);
}

Steinberg::ViewRect toViewRect(AM_EditorSize size) {
    return {0, 0, size.width, size.height};
}

Steinberg::tresult okIf(bool condition) {
    return condition ? Steinberg::kResultOk : Steinberg::kResultFalse;
}

}  // namespace

// The part of the view that needs the engine.
class AM_VST3_ViewInterface::Hosted final : public AM_Hosted_View_Interface {
public:
    Hosted(IPlugView& view, AM_AudioMan& engine, AM_VST3_RunLoop& loop, AM_HostCalls host)
        : AM_Hosted_View_Interface(engine, std::move(host)), runLoop(loop), view_(view) {}

    const char* getPresetExtension() const override { return "fxp"; }
    bool supportsNKSFormats() const override { return true; }
    void nativePresetChanged(std::string_view) override { presentPresetChanged(); }

    // Under the lock, since a host without a loop of its own leaves the ticks to our thread.
    Steinberg::IPtr<Steinberg::IPlugFrame> getFrame() const {
        const AM_EditorScope scope(getAudioMan());
        return frame_;
    }
    void setFrame(Steinberg::IPlugFrame* frame) {
        const AM_EditorScope scope(getAudioMan());
        frame_ = frame;
    }

    void askHostForSize(AM_EditorSize size) override {
        Steinberg::ViewRect rect = toViewRect(size);
        if (const auto frame = getFrame())
            frame->resizeView(&view_, &rect);
    }

    AM_VST3_RunLoop& runLoop;

private:
    IPlugView& view_;
    Steinberg::IPtr<Steinberg::IPlugFrame> frame_;
};

AM_VST3_ViewInterface::AM_VST3_ViewInterface(AM_AudioMan& engine, AM_VST3_RunLoop& runLoop,
                                             AM_HostCalls host)
    : hosted_(std::make_unique<Hosted>(*this, engine, runLoop, std::move(host))) {}

AM_VST3_ViewInterface::~AM_VST3_ViewInterface() = default;

void AM_VST3_ViewInterface::disconnectAudioMan() {
    hosted_->close();
    hosted_->runLoop.stop();
    hosted_.reset();
}

AM_View_Interface* AM_VST3_ViewInterface::getViewInterface() const {
    return hosted_.get();
}

// ---- opening and closing -----------------------------------------------------------------------

Steinberg::tresult AM_VST3_ViewInterface::isPlatformTypeSupported(Steinberg::FIDString type) {
    return okIf(Steinberg::FIDStringsEqual(type, Steinberg::kPlatformTypeX11EmbedWindowID));
}

Steinberg::tresult AM_VST3_ViewInterface::setFrame(Steinberg::IPlugFrame* frame) {
    AM_STD::trace("AM_VST3_ViewInterface::setFrame. frame == nullptr %d", frame == nullptr);
    if (hosted_)
        hosted_->setFrame(frame);
    return Steinberg::kResultOk;
}

Steinberg::tresult AM_VST3_ViewInterface::attached(void* parent, Steinberg::FIDString) {
    if (!hosted_)
        return Steinberg::kResultFalse;
    const bool isShown = AM_guardHostCall([&] {
        hosted_->runLoop.startForEditor(hosted_->getFrame());
        hosted_->open();
        return hosted_->attach(reinterpret_cast<AM_NativeWindow>(parent));
    });
    if (!isShown) {
        removed();
        return Steinberg::kResultFalse;
    }
    const AM_EditorSize size = hosted_->getSize().value_or(Hosted::sizeWhileClosed);
    rect_ = toViewRect(size);
    hosted_->askHostForSize(size);
    return Steinberg::kResultOk;
}

Steinberg::tresult AM_VST3_ViewInterface::removed() {
    pressedKeys_.clear();
    if (!hosted_)
        return Steinberg::kResultOk;
    AM_guardHostCall([&] {
        hosted_->close();
        hosted_->runLoop.stopForEditor();
    });
    return setFrame(nullptr);
}

// ---- size --------------------------------------------------------------------------------------

Steinberg::tresult AM_VST3_ViewInterface::getSize(Steinberg::ViewRect* rect) {
    if (!rect)
        return Steinberg::kInvalidArgument;
    if (hosted_) {
        const AM_EditorSize size =
            AM_guardHostCall(Hosted::sizeWhileClosed, [&] { return hosted_->getSizeToOpen(); });
        rect_.right = rect_.left + size.width;
        rect_.bottom = rect_.top + size.height;
    }
    *rect = rect_;
    return Steinberg::kResultOk;
}

Steinberg::tresult AM_VST3_ViewInterface::onSize(Steinberg::ViewRect* rect) {
    if (!rect)
        return Steinberg::kInvalidArgument;
    rect_ = *rect;
    if (hosted_)
        AM_guardHostCall([&] { hosted_->followHostSize({rect->getWidth(), rect->getHeight()}); });
    return Steinberg::kResultOk;
}

// ---- keys --------------------------------------------------------------------------------------

Steinberg::tresult AM_VST3_ViewInterface::onKeyDown(Steinberg::char16 key, int16 keyCode,
                                                    int16 modifiers) {
    constexpr char32_t lastOfLatin1 = 0xFF;
    const char32_t named = toEditorKey(keyCode);
    if (!hosted_ || (named == 0 && (key == 0 || key > lastOfLatin1)))
        return Steinberg::kResultFalse;
    return okIf(AM_guardHostCall([&] {
        // For a sign such as '+' it is the layout that has needed Shift.
        const bool isSign = !named && !AM_STD::isLetter(key);
        const unsigned held =
            toEditorModifiers(static_cast<int16>(isSign ? modifiers & ~shiftKey : modifiers));
        const bool isUsed = hosted_->handleKey(named ? named : key, held);
        if (isUsed)
            pressedKeys_.insert(named ? keyCode : key);
        return isUsed;
    }));
}

Steinberg::tresult AM_VST3_ViewInterface::onKeyUp(Steinberg::char16, int16 keyCode, int16) {
    return okIf(pressedKeys_.erase(keyCode) != 0);
}
