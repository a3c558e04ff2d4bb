// The passes of the image loader.
#include "AM_View/manager/AM_ImageLoader.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/drawing/AM_GuiMessages.h"
#include "AM_View/graphics/AM_PixelMapCache.h"
#include "AudioModulesFrame/basics/AM_Object.h"
#include "Platform/AM_Platform.h"

void AM_ImageLoader::start(int64_t now) {
    constexpr int64_t delayNanoseconds = 500'000'000;
    isRunning_ = true;
    firstPassTime_ = now + delayNanoseconds;
}

void AM_ImageLoader::tick(AM_Object& sender, int64_t now) {
    if (!isRunning_ || now < firstPassTime_ || isDecoding_.load(std::memory_order_acquire))
        return;
    AM_ImageRequests wanted;
    sender.sendMessage(0, AM_Message_LoadImages{wanted});
    stop();
    if (wanted.requests.empty())
        return;

    isDecoding_.store(true);
    isRunning_ = true;
    worker_ = std::jthread([this, requests = std::move(wanted.requests)](std::stop_token token) {
        AM_Platform::nameThread("com.Tolvane.Vantor1.image-loader");
        try {
            for (const AM_ImageRequest& request : requests) {
                if (!token.stop_requested())
                    decoded_.push_back(AM_PixelMapCache::load(request));
            }
        } catch (const std::exception& error) {
            AM_STD::trace("ERROR(AM_ImageLoader): %s", error.what());
        }
        isDecoding_.store(false, std::memory_order_release);
    });
}

void AM_ImageLoader::stop() {
    worker_ = {};
    decoded_.clear();
    isRunning_ = false;
}
