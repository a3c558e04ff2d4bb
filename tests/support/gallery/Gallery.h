// The test product and its skin, for the controls whose records no edition publishes.
//
// The product is Vantor-1 with four XY pads and the modules of all families. A family has one
// source in this folder, which defines a GalleryFamily, and one line in GalleryFamilies.cpp:
//
//   extern const GalleryFamily lampFamily{"Lamps", describeLampModules, makeLampPage};
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"
#include "support/ProductExtension.h"

#include <cstddef>
#include <map>
#include <string>
#include <vector>

// A module that keeps its parameters and makes no sound.
struct GalleryModule {
    std::string name;  // "Short: Long Name"
    std::vector<ParamInfo> parameters;
    // What complex parameters start with, by their short names; the rest of each is zeros.
    std::map<std::string, std::vector<std::byte>> contents = {};
};

template <typename Record>
std::vector<std::byte> bytesOf(const Record& record) {
    const auto bytes = std::as_bytes(std::span(&record, 1));
    return {bytes.begin(), bytes.end()};
}

struct GalleryFamily {
    const char* name;
    std::vector<GalleryModule> (*describeModules)();
    // Skin text: its colours and graphics, and its controls as children of "Page".
    std::string (*makePage)();
};

namespace Gallery {

inline constexpr float pageWidth = 1200;
inline constexpr float pageHeight = 720;

std::span<const GalleryFamily* const> getFamilies();
ProductExtension makeProduct();
void addModule(AM_AudioMan& engine, GalleryModule module);

}  // namespace Gallery
