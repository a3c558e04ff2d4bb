// A track of a restless host: one instance, its audio thread and the window of its editor.
#pragma once

#include "stress/HostedPlugin.h"
#include "stress/SkinMap.h"
#include "support/Dice.h"
#include "support/VirtualScreen.h"

#include <atomic>
#include <thread>

// What has happened, so that a run shows what it has covered.
struct HostTally {
    std::atomic<long> blocks = 0;
    std::atomic<long> soundingBlocks = 0;
    long edits = 0;
    long loads = 0;
    long activations = 0;
    long openings = 0;
};

// For the host's main thread. Notes, controllers and automation run from its start to its end.
// Whatever the plug-in does wrong fails the test.
class BusyTrack {
public:
    // The folder holds the installation. The window's corner is given on the screen.
    BusyTrack(HostedPlugin::Format format, const SkinMap& skin, const std::filesystem::path& folder,
              vec2 corner, Dice dice, HostTally& tally);
    ~BusyTrack();

    void idle();
    // Saves or loads a state, activates anew, or closes the editor and opens it again.
    void disturb();

    const SkinMap& skin() const { return skin_; }
    AM_NativeWindow window() const { return window_.id(); }
    AM_Rect editorBounds() const { return editorBounds_; }

private:
    void reactivate();
    void openEditor();
    void handleState(std::function<void()> deed);
    void play(std::stop_token stop, Dice dice, double sampleRate, int maximumFrames);
    void sendEvents(Dice& dice, int frames);

    const SkinMap& skin_;
    Dice dice_;
    HostTally& tally_;
    HostWindow window_;
    AM_Rect editorBounds_;
    std::vector<std::string> factorySounds_;
    const std::unique_ptr<HostedPlugin> plugin_;
    std::string savedState_;
    std::jthread stateThread_;
    std::jthread audioThread_;
};
