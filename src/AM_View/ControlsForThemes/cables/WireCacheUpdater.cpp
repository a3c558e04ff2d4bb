#include "AM_View/ControlsForThemes/cables/WireCacheUpdater.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/drawing/AM_AGG_Context.h"
#include "Platform/AM_Platform.h"

namespace {

// A job that fails is never done, and its cable stays unshaded.
void paintWireJob(WirePaintJob& job) {
    try {
        AM_AGG_Context context(job.area.width, job.area.height, job.scale);
        context.setOrigin(-job.getCorner().x, -job.getCorner().y);
        paintShadedWire(context, job.points, job.colour, job.style, job.lighting);
        job.image.createPixelRuns(context);
        job.isDone = true;
    } catch (const std::exception& error) {
        AM_STD::trace("Error: can't paint a cable: %s", error.what());
    }
}

}  // namespace

std::shared_ptr<WireCacheUpdater> WireCacheUpdater::acquire() {
    static std::mutex mutex;
    static std::weak_ptr<WireCacheUpdater> shared;
    const std::lock_guard lock(mutex);
    std::shared_ptr<WireCacheUpdater> updater = shared.lock();
    if (!updater)
        shared = updater = std::make_shared<WireCacheUpdater>();
    return updater;
}

void WireCacheUpdater::queue(const std::shared_ptr<WirePaintJob>& job) {
    const std::lock_guard lock(mutex_);
    jobs_.push_back(job);
    hasJobs_.notify_one();
}

void WireCacheUpdater::run(const std::stop_token& stop) {
    AM_Platform::nameThread("Corvatt WireCacheUpdater");
    std::unique_lock lock(mutex_);
    while (hasJobs_.wait(lock, stop, [this] { return !jobs_.empty(); }) && !stop.stop_requested()) {
        const std::shared_ptr<WirePaintJob> job = jobs_.front().lock();
        jobs_.pop_front();
        lock.unlock();
        if (job)
            paintWireJob(*job);
        lock.lock();
    }
}
