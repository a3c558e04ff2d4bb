// Decodes the pictures of a skin in the background, before they are first painted.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <thread>
#include <vector>

class AM_Object;
struct AM_PixelMap;

// The worker only fills the cache of pixel maps. Which pictures it decodes, and when their graphics
// take them, is settled by broadcasts on the GUI thread, which makes all calls.
class AM_ImageLoader {
public:
    // The first pass comes half a second later, so that the editor opens undisturbed.
    void start(int64_t now);
    // Every tick: when the last pass is over, the sender's graphics take its pictures and ask for
    // more. The loader ends when none does.
    void tick(AM_Object& sender, int64_t now);
    // Waits for the picture that is being decoded.
    void stop();
    bool isRunning() const { return isRunning_; }

private:
    bool isRunning_ = false;
    int64_t firstPassTime_ = 0;
    std::atomic<bool> isDecoding_ = false;
    std::vector<std::shared_ptr<const AM_PixelMap>> decoded_;  // the worker's while it decodes
    std::jthread worker_;                                      // last: it ends first
};
