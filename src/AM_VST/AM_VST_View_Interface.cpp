#include "AM_VST/AM_VST_View_Interface.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/hosts/HostParameters.h"

#include <algorithm>
#include <array>

namespace {

struct HostKey {
    intptr_t virtualKey;
    char32_t key;
};
constexpr HostKey hostKeys[] = {
    {Vst2::KeyReturn, AM_Key::enter},
    {Vst2::KeyEscape, AM_Key::escape},
    {Vst2::KeyLeft, AM_Key::left},
    {Vst2::KeyUp, AM_Key::up},
    {Vst2::KeyRight, AM_Key::right},
    {Vst2::KeyDown, AM_Key::down},
    {Vst2::KeyDelete, AM_Key::backspace},
    {Vst2::KeyF1, AM_Key::f1},
    {Vst2::KeyF2, AM_Key::f2},
    {Vst2::KeyF3, AM_Key::f3},
    {Vst2::KeyF4, AM_Key::f4},
    {Vst2::KeyF5, AM_Key::f5},
};

AM_HostCalls makeVst2Calls(AM_VST_View_Interface* view) {
    const auto tell = [view](Vst2::HostOpcode opcode, const ParamInfo& info, double value) {
        view->report(opcode, info.publishedIndex.number(), static_cast<float>(value));
    };
    return {[=](const ParamInfo& info) { tell(Vst2::BeginEdit, info, 0.0); },
            [=](const ParamInfo& info, float value) {
                tell(Vst2::Automate, info, HostParameters::toNormalized(info, value));
            },
            [=](const ParamInfo& info) { tell(Vst2::EndEdit, info, 0.0); }};
}

}  // namespace

AM_VST_View_Interface::AM_VST_View_Interface(AM_AudioMan& engine, const HostCall& callHost)
    : AM_Hosted_View_Interface(engine, makeVst2Calls(this)), callHost_(callHost) {}

AM_VST_View_Interface::~AM_VST_View_Interface() {
    closeEditor();
}

std::optional<intptr_t> AM_VST_View_Interface::dispatch(int32_t opcode, int32_t index,
                                                        intptr_t value, void* data, float option) {
    switch (opcode) {
        case Vst2::OpenEditor:
            return openIn(reinterpret_cast<AM_NativeWindow>(data));
        case Vst2::CloseEditor:
            closeEditor();
            return 0;
        case Vst2::GetEditorRect:
            return tellRect(data);
        case Vst2::EditorIdle:
            idle();
            return 0;
        case Vst2::EditorKeyDown:
            return onKeyDown(index, value);
        case Vst2::VendorSpecific:
            if (index == Vst2::wheelCallIndex && value == Vst2::wheelCallValue)
                return onWheel(option);
            return {};
        default:
            return {};
    }
}

bool AM_VST_View_Interface::openIn(AM_NativeWindow parent) {
    open();
    showInitialName();
    if (!attach(parent)) {
        closeEditor();
        return false;
    }
    isOpen_ = true;
    sizeWindow();
    return true;
}

void AM_VST_View_Interface::closeEditor() {
    close();
    isOpen_ = false;
    hostIdles_ = false;
    sendWaitingReports();
}

void AM_VST_View_Interface::showInitialName() {
    constexpr std::string_view unnamed = "initialize";
    const AM_EditorScope scope(getAudioMan());
    std::array<char, 128> name{};
    getAudioMan()->states().getPresetName(name.data(), name.size());
    if (name.data() == unnamed)
        externSetPresetName(unnamed);
}

void AM_VST_View_Interface::nativePresetChanged(std::string_view name) {
    AM_Hosted_View_Interface::nativePresetChanged(name);
    getAudioMan()->states().setPresetName(name);
}

// ---- reports -----------------------------------------------------------------------------------

void AM_VST_View_Interface::report(Vst2::HostOpcode opcode, int32_t index, float option) {
    {
        const std::lock_guard lock(reportsLock_);
        waitingReports_.push_back({opcode, index, option});
    }
    if (!hostIdles_)
        sendWaitingReports();
}

void AM_VST_View_Interface::reportWhenIdle(Vst2::HostOpcode opcode, int32_t index, float option) {
    const std::lock_guard lock(reportsLock_);
    if (hostIdles_)
        waitingReports_.push_back({opcode, index, option});
}

void AM_VST_View_Interface::sendWaitingReports() {
    std::vector<Report> reports;
    {
        const std::lock_guard lock(reportsLock_);
        reports.swap(waitingReports_);
    }
    for (const auto& [opcode, index, option] : reports) {
        if (opcode == Vst2::BeginEdit || opcode == Vst2::UpdateDisplay)
            prepareHostThread();
        callHost_(opcode, index, 0, nullptr, option);
    }
}

// The audio thread reads the same record, so everything is asked for.
void AM_VST_View_Interface::prepareHostThread() {
    constexpr intptr_t everyField = 0xFF00;
    if (getAudioMan()->host().traits().needsVst2TimeCall)
        callHost_(Vst2::GetTime, 0, everyField, nullptr, 0.0f);
}

// ---- input -------------------------------------------------------------------------------------

bool AM_VST_View_Interface::onKeyDown(int32_t character, intptr_t virtualKey) {
    if (virtualKey > Vst2::LastVirtualKey)
        return character > 0 && handleKey(static_cast<char32_t>(character), 0);
    const HostKey* const known = std::ranges::find(hostKeys, virtualKey, &HostKey::virtualKey);
    return known != std::end(hostKeys) && handleKey(known->key, 0);
}

bool AM_VST_View_Interface::onWheel(float distance) {
    return withEditor([=](AM_Editor& editor) { editor.handleWheel(distance > 0.0f ? 1 : -1); });
}

// ---- size --------------------------------------------------------------------------------------

bool AM_VST_View_Interface::tellRect(void* answer) {
    if (!answer)
        return false;
    const AM_EditorSize size = getSizeToOpen();
    rect_ = {0, 0, static_cast<int16_t>(size.height), static_cast<int16_t>(size.width)};
    *static_cast<Vst2::EditorRect**>(answer) = &rect_;
    return true;
}

// Hosts resize their widgets on the thread that asks, so the request waits for theirs.
void AM_VST_View_Interface::askHostForSize(AM_EditorSize) {
    if (hostIdles_)
        sizeIsDue_ = true;
    else
        sizeWindow();
}

void AM_VST_View_Interface::idle() {
    hostIdles_ = isOpen_.load();
    sendWaitingReports();
    if (sizeIsDue_.exchange(false))
        sizeWindow();
}

void AM_VST_View_Interface::sizeWindow() {
    const std::optional<AM_EditorSize> size = getSize();
    if (!size)
        return;
    // Some hosts do it without saying that they can.
    if (callHost_(Vst2::SizeWindow, size->width, size->height, nullptr, 0.0f) > 0)
        return;
    char ability[] = "sizeWindow";
    if (callHost_(Vst2::HostCanDo, 0, 0, ability, 0.0f) <= 0)
        withEditor(
            [&](AM_Editor& editor) { editor.setSizeWithWrappers(size->width, size->height); });
}
