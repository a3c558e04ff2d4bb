// What the host does to an instance on its two threads.
#include "stress/BusyTrack.h"

#include "Platform/x11/X11Server.h"
#include "support/ShippedData.h"
#include "support/TestFiles.h"
#include "support/TestFolder.h"

#include <cmath>
#include <gtest/gtest.h>
#include <set>

namespace {

// Plays the part of a host around one plug-in instance. Building it activates the plug-in, which
// starts an audio thread that sends events and processes blocks until told to stop, and opens the
// editor. Meanwhile the main thread calls idle() and disturb(); the latter may hand a save or load
// to a third thread. Assigning an empty jthread stops and joins the old one, which keeps deeds on
// states apart from each other and reactivation apart from processing.
constexpr int moreThanAllParameters = 100000;

std::vector<std::string> readFactorySounds(const std::string& edition) {
    const auto folder = testFolder() / "sounds of the host" / edition;
    copyShipped("Presets/" + edition, folder);
    // The set drops duplicates and gives an order that doesn't depend on how the folder is listed.
    std::set<std::string> texts;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (entry.path().extension() == ".qpf")
            texts.insert(readText(entry.path()));
    }
    return {texts.begin(), texts.end()};
}

// No host can automate it.
std::string withMultiCore(std::string state) {
    // Both texts are seven characters long, so the state keeps its length; a state without this
    // text comes back as it was.
    constexpr std::string_view off = "MCAct=0";
    if (const size_t place = state.find(off); place != state.npos)
        state.replace(place, off.size(), "MCAct=1");
    return state;
}

}  // namespace

// Members are initialised in the order of their declaration, and savedState_ needs plugin_ before
// it. The audio thread starts in the body, once they all exist.
BusyTrack::BusyTrack(HostedPlugin::Format format, const SkinMap& skin,
                     const std::filesystem::path& folder, vec2 corner, Dice dice, HostTally& tally)
    : skin_(skin),
      dice_(dice),
      tally_(tally),
      window_(AM_PixelRect::enclosing({corner.x, corner.y, skin.size.x, skin.size.y})),
      editorBounds_{corner.x, corner.y, skin.size.x, skin.size.y},
      factorySounds_(readFactorySounds(skin.edition)),
      plugin_(HostedPlugin::create(format, skin.edition, folder)),
      savedState_(plugin_->saveState()) {
    reactivate();
    openEditor();
}

// Whatever the editor is doing.
BusyTrack::~BusyTrack() {
    // The threads may still run here. They are declared last, so they are destroyed first, and
    // their destructors join them before plugin_ goes.
    plugin_->closeEditor();
}

void BusyTrack::idle() {
    plugin_->idle();
    plugin_->readParameter(dice_.below(moreThanAllParameters));
    tally_.edits += std::ssize(plugin_->editorNews().takeEdits());
    if (const std::optional<WindowSize> size = plugin_->editorNews().takeSize()) {
        editorBounds_.width = static_cast<float>(size->width);
        editorBounds_.height = static_cast<float>(size->height);
        // The server expects the values in the order of the mask's bits, width before height.
        const int values[] = {size->width, size->height};
        xcb_configure_window(window_.server().xcb(), window_.id(),
                             XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values);
        window_.server().synchronize();
    }
}

void BusyTrack::disturb() {
    // Waits for a save or load still under way, so that savedState_ is not read here while that
    // thread writes it.
    stateThread_ = {};
    const int deed = dice_.below(10);
    if (deed < 3) {
        handleState([this] { savedState_ = plugin_->saveState(); });
    } else if (deed < 8) {
        // Of ten deeds three save, three load the saved state (3 to 5), two load a factory sound,
        // one activates and one reopens the editor.
        std::string state = deed < 6 ? savedState_ : dice_.pick(factorySounds_);
        if (dice_.oneIn(3))
            state = withMultiCore(state);
        // The state is captured by value because the thread can outlive this call.
        handleState([this, state] { EXPECT_TRUE(plugin_->loadState(state)) << state; });
        ++tally_.loads;
    } else if (deed < 9) {
        reactivate();
    } else {
        plugin_->closeEditor();
        openEditor();
    }
}

void BusyTrack::handleState(std::function<void()> deed) {
    if (plugin_->takesStatesOnAnyThread() && dice_.oneIn(2))
        stateThread_ = std::jthread(std::move(deed));
    else
        deed();
}

void BusyTrack::openEditor() {
    EXPECT_TRUE(plugin_->openEditor(window_.id()));
    ++tally_.openings;
    idle();
}

void BusyTrack::reactivate() {
    constexpr double sampleRates[] = {22050, 44100, 48000, 48000, 96000, 192000};
    constexpr int blockSizes[] = {64, 256, 500, 1024};
    const double sampleRate = dice_.pick(sampleRates);
    const int maximumFrames = dice_.pick(blockSizes);
    // The old thread must have ended before the plug-in changes its rate, as reactivate() expects
    // that no block is in process.
    audioThread_ = {};
    plugin_->reactivate(sampleRate, maximumFrames);
    // The thread gets dice of its own, so that the two threads don't throw the same object.
    audioThread_ = std::jthread([=, this, dice = dice_.split()](std::stop_token stop) {
        play(stop, dice, sampleRate, maximumFrames);
    });
    ++tally_.activations;
}

// Rests after each block for as long as it sounds, and on a slow build for as long as it took.
void BusyTrack::play(std::stop_token stop, Dice dice, double sampleRate, int maximumFrames) {
    using Clock = std::chrono::steady_clock;
    using Seconds = std::chrono::duration<double>;
    constexpr float audibleLevel = 0.001f;
    while (!stop.stop_requested()) {
        const Clock::time_point start = Clock::now();
        const int frames = dice.oneIn(4) ? 1 + dice.below(maximumFrames) : maximumFrames;
        sendEvents(dice, frames);
        const HostedPlugin::Channels& channels = plugin_->process(frames);
        // A failed assertion returns from play(), so the first block with a bad sample ends the
        // thread.
        for (const std::vector<float>& channel : channels)
            ASSERT_TRUE(std::ranges::all_of(channel, [](float x) { return std::isfinite(x); }));
        tally_.blocks.fetch_add(1, std::memory_order_relaxed);
        if (std::ranges::max(channels.front()) > audibleLevel)
            tally_.soundingBlocks.fetch_add(1, std::memory_order_relaxed);
        std::this_thread::sleep_for(
            std::max<Seconds>(Seconds(frames / sampleRate), Clock::now() - start));
    }
}

void BusyTrack::sendEvents(Dice& dice, int frames) {
    struct Message {
        uint8_t status;
        int rarity;  // one block in so many has it
    };
    using enum HostedPlugin::MidiStatus;
    // Releases come in one block of two and notes in one of eight, so few notes are left sounding.
    constexpr Message messages[] = {{noteOn, 8},         {noteOff, 2},         {keyPressure, 30},
                                    {controlChange, 10}, {programChange, 200}, {pressureChange, 30},
                                    {bendChange, 30}};
    constexpr int numValues = 128, numChannels = 16, numUsualKeys = 16, keyDistance = 5;
    const int time = dice.below(frames);
    for (const auto [status, rarity] : messages) {
        if (!dice.oneIn(rarity))
            continue;
        // Few keys, so that most notes find their end.
        const bool isUsualKey = status <= keyPressure && !dice.oneIn(20);
        // The usual keys are 24, 29, 34 and so on up to 24 + 5 * 15 = 99, even and odd by turns,
        // so both note paths of PluginInClap get used.
        const int first =
            isUsualKey ? 24 + keyDistance * dice.below(numUsualKeys) : dice.below(numValues);
        const int channel = dice.oneIn(20) ? dice.below(numChannels) : 0;
        plugin_->midi(time, status + channel, first, dice.below(numValues));
    }
    if (dice.oneIn(4)) {
        const double share = dice.oneIn(3) ? dice.below(2) : dice.share();
        plugin_->automate(time, dice.below(moreThanAllParameters), share);
    }
    if (dice.oneIn(200)) {
        const bool isPlaying = !dice.oneIn(3);
        plugin_->setTransport(isPlaying, 20 + dice.below(400));
    }
}
