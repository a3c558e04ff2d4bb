// The rig's data folder, engine and host, and its parameters, time and picture.
#include "support/editor/EditorRig.h"

#include "AM_Files/AM_DataFolder_Search.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/editor/AM_Hosted_View_Interface.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "Platform/AM_Platform.h"
#include "support/EditionInstance.h"
#include "support/EditionPlayer.h"
#include "support/ShippedData.h"
#include "support/TestFolder.h"
#include "support/editor/Picture.h"

#include <chrono>
#include <thread>

namespace fs = std::filesystem;

namespace {

constexpr double rigSampleRate = 48000.0;
constexpr int tickMilliseconds = 16;
constexpr int64_t nanosecondsPerMillisecond = 1'000'000;
constexpr int ticksToSettle = 5;  // the editor sets its size anew on the fifth
constexpr AM_NativeWindow hostWindow = 1;

}  // namespace

struct EditorRig::DataFolder {
    static std::shared_ptr<DataFolder> share() {
        static std::weak_ptr<DataFolder> shared;
        std::shared_ptr<DataFolder> folder = shared.lock();
        if (!folder)
            shared = folder = std::make_shared<DataFolder>();
        return folder;
    }

    DataFolder() {
        for (const char* name : {"Data/Fonts", "Data/Locale"})
            copyShipped(name, path);
        overrideDataFolder(path);
    }
    ~DataFolder() { overrideDataFolder(std::nullopt); }

    const fs::path path = testFolder() / "Vantor-1.data";
};

class EditorRig::Host : public AM_Hosted_View_Interface {
public:
    Host(AM_AudioMan& engine, std::vector<std::string>& calls)
        : AM_Hosted_View_Interface(engine, record(engine, calls)), calls_(calls) {}

    AM_Editor& editor() const {
        AM_Editor* open = nullptr;
        if (!withEditor([&](AM_Editor& editor) { open = &editor; }))
            throw std::runtime_error("the editor is closed");
        return *open;
    }

private:
    static AM_HostCalls record(AM_AudioMan& engine, std::vector<std::string>& calls) {
        const auto note = [&engine, &calls](std::string call, const ParamInfo& info) {
            call.append(engine.modules().getModuleInfo(info.moduleID)->shortName).append(":");
            call.append(info.shortName);
            if (calls.empty() || calls.back() != call || !call.starts_with("edit"))
                calls.push_back(call);
        };
        return {[=](const ParamInfo& info) { note("begin ", info); },
                [=](const ParamInfo& info, float) { note("edit ", info); },
                [=](const ParamInfo& info) { note("end ", info); }};
    }

    void askHostForSize(AM_EditorSize size) override {
        calls_.push_back("resize " + std::to_string(size.width) + "x" +
                         std::to_string(size.height));
    }

    std::vector<std::string>& calls_;
};

EditorRig::EditorRig(const std::optional<std::string>& skin, RigOptions options)
    : options_(std::move(options)), folder_(DataFolder::share()) {
    if (!skin)
        copyShipped("Data/Scripts", dataFolder());
    if (!skin || options_.shippedImages)
        copyShipped("Data/Images", dataFolder());
    if (options_.factoryPresets)
        copyShipped("Presets", dataFolder());
    for (const auto& [name, text] : options_.files)
        writeText(dataFolder() / name, text);

    player_ = std::make_unique<EditionPlayer>(options_.edition, rigSampleRate, "Vantor Test",
                                              options_.extension);
    ProcessDescription& description = player_->engine.getProcessDescription();
    description.guiEditor = description.guiEditor || options_.guiEditor;
    if (skin)
        writeText(dataFolder() / "Data/Scripts" / (description.subProductName + ".txt"), *skin);
    host_ = std::make_unique<Host>(player_->engine, hostCalls_);
    if (!options_.opens)
        return;
    open();
    // The end of the scan refreshes every control; it shall not fall into the middle of a test.
    if (viewMan().getViewInterface().isPresetScanRunning()) {
        waitUntil([this] { return !viewMan().getViewInterface().isPresetScanRunning(); });
        tick(ticksToSettle);
    }
}

EditorRig::~EditorRig() {
    close();
}

void EditorRig::open() {
    close();
    for (const AM_ControlType* type : options_.types)
        AM_ViewRegistry::registerControlType(*type, AM_ControlCategory::other);
    host_->open();
    time_ = AM_Platform::nowNanoseconds();
    viewMan().clock().setClock([this] { return time_; });
    host_->editor().attach(display_, hostWindow);
    realPrompter_ = viewMan().prompts().getModal().getPrompter();
    viewMan().prompts().getModal().setPrompter(&user_);
    tick(ticksToSettle);
    hostCalls_.clear();
}

void EditorRig::close() {
    host_->close();
}

AM_ViewMan& EditorRig::viewMan() {
    return host_->editor().getViewMan();
}

AM_View_Interface& EditorRig::viewInterface() {
    return *host_;
}

FakeWindow& EditorRig::window() {
    if (FakeWindow* child = display_.find(FakeWindow::Kind::child))
        return *child;
    throw std::runtime_error("the editor has no window");
}

const fs::path& EditorRig::dataFolder() const {
    return folder_->path;
}

void EditorRig::addToSkin(std::string_view text) {
    run([this, script = std::string(text)] { viewMan().skins().injectText(script); });
}

void EditorRig::run(std::function<void()> handler) {
    {
        const AM_EditorScope scope(&player_->engine);
        viewMan().prompts().getModal().run(std::move(handler));
    }
    tick();
}

void EditorRig::useRealPrompts() {
    viewMan().prompts().getModal().setPrompter(realPrompter_);
}

const ParamInfo& EditorRig::parameter(std::string_view name) {
    const size_t colon = name.find(':');
    const std::string module(name.substr(0, colon));
    const std::string shortName(name.substr(colon + 1));
    const AM_ParamIndex index =
        player_->engine.parameters().getParameterIndex(module.c_str(), shortName.c_str());
    if (index < 0)
        throw std::runtime_error("no parameter is called " + std::string(name));
    return *player_->engine.parameters().getParamInfo(index);
}

float EditorRig::get(std::string_view name) {
    return player_->engine.parameters().getParameterValue(indexOf(name));
}

std::string EditorRig::getText(std::string_view name) {
    return host_->getStringParameter(indexOf(name));
}

void EditorRig::set(std::string_view name, float value) {
    player_->engine.parameters().setParameterValue(indexOf(name), value);
    tick();
}

void EditorRig::setText(std::string_view name, const std::string& text) {
    player_->engine.parameters().setParameterValueComplex(indexOf(name), text.c_str(),
                                                          static_cast<uint32_t>(text.size() + 1));
    tick();
}

std::vector<std::string> EditorRig::takeHostCalls() {
    return std::exchange(hostCalls_, {});
}

void EditorRig::tick(int count) {
    for (int done = 0; done < count; ++done) {
        time_ += tickMilliseconds * nanosecondsPerMillisecond;
        const AM_EditorScope scope(&player_->engine);
        display_.tick();
    }
}

void EditorRig::wait(int milliseconds) {
    tick((milliseconds + tickMilliseconds - 1) / tickMilliseconds);
}

void EditorRig::render(double seconds) {
    player_->render(seconds);
    player_->engine.renderWatchdog();
    tick();
}

bool EditorRig::waitUntil(const std::function<bool()>& condition) {
    using namespace std::chrono;
    const auto deadline = steady_clock::now() + 30s;
    for (tick(); !condition(); tick()) {
        if (steady_clock::now() > deadline)
            return false;
        std::this_thread::sleep_for(1ms);
    }
    return true;
}

vec2 EditorRig::toView(const RigSpot& spot) {
    return spot.name.empty() ? spot.point : control(spot.name).getBounds().centre();
}

vec2 EditorRig::toWindow(const RigSpot& spot) {
    const vec2 point = toView(spot);
    return viewMan().viewToWindow({point.x, point.y}).position();
}

uint32_t EditorRig::pixel(const RigSpot& spot) {
    const vec2 point = toView(spot);
    return snapshot(AM_Rect{point.x, point.y, 0.01f, 0.01f}).at(0) << 8 | 0xFF;
}

std::vector<AM_Pixel> EditorRig::snapshot(std::optional<AM_Rect> area) {
    tick();
    const AM_PixelView shown = window().pixels();
    const AM_PixelRect part =
        area ? AM_PixelRect::enclosing(viewMan().viewToWindow(*area)).intersected(shown.bounds())
             : shown.bounds();
    std::vector<AM_Pixel> pixels;
    for (int y = part.y; y < part.bottom(); ++y)
        pixels.insert(pixels.end(), shown.row(y) + part.x, shown.row(y) + part.right());
    return pixels;
}

bool EditorRig::isPictureCurrent() {
    const std::vector<AM_Pixel> shown = snapshot();
    viewMan().painter().redrawAll();
    return std::equal(shown.begin(), shown.end(), window().pixels().pixels);
}

void EditorRig::writePng(const fs::path& file) {
    tick();
    ::writePng(window().pixels(), file);
}
