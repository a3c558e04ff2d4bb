// The thread that paints shaded cables for all editors of the process.
#pragma once

#include "AM_View/ControlsForThemes/cables/AM_ViewCompressedImageData.h"
#include "AM_View/ControlsForThemes/cables/AM_WirePainting.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <thread>

// Holds values only. Its owner doesn't change it once it is queued, and reads the image when it is
// done; letting go of it takes it out of the queue.
struct WirePaintJob {
    AM_Path points;
    AM_RGBA colour;
    AM_WireStyle style;
    AM_WireLighting lighting;
    float scale = 1.0f;
    AM_PixelRect area;  // in the editor's pixels

    AM_ViewCompressedImageData image;
    std::atomic<bool> isDone = false;

    vec2 getCorner() const { return area.toRect().position() / scale; }
};

// Runs for as long as somebody holds it; the last to let go waits for the job in hand. Any thread.
class WireCacheUpdater {
public:
    static std::shared_ptr<WireCacheUpdater> acquire();
    void queue(const std::shared_ptr<WirePaintJob>& job);

private:
    void run(const std::stop_token& stop);

    std::mutex mutex_;
    std::condition_variable_any hasJobs_;
    std::deque<std::weak_ptr<WirePaintJob>> jobs_;
    std::jthread thread_{[this](const std::stop_token& stop) { run(stop); }};  // joined first
};
