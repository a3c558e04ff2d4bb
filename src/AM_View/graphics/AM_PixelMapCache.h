// PNG files decoded once for all editors of the process.
#pragma once

#include "AM_View/drawing/AM_PixelMap.h"

#include <filesystem>
#include <memory>
#include <vector>

struct AM_ImageRequest {
    std::filesystem::path file;
    float displayGamma = 2.2f;
};

// The data of AM_Message_LoadImages, which the GUI thread broadcasts. A used bitmap without pixels
// takes them from the cache if they are there, and else asks for them here, once. A worker then
// calls load() for each request; its results must be held until the next broadcast is over.
struct AM_ImageRequests {
    static constexpr std::size_t maximum = 10;
    std::vector<AM_ImageRequest> requests;
};

// A picture stays in the cache as long as somebody holds it. Any thread.
namespace AM_PixelMapCache {

// Null, with a trace line, when the file can't be read.
std::shared_ptr<const AM_PixelMap> load(const AM_ImageRequest& request);
// Never decodes.
std::shared_ptr<const AM_PixelMap> find(const AM_ImageRequest& request);

}  // namespace AM_PixelMapCache
