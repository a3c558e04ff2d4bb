// The preferences that every editor declares: their sections, keys, defaults and choices.
#pragma once

#include "AudioModulesFrame/preferences/PreferenceDescriptor.h"

#include <string_view>
#include <vector>

namespace AM_EditorPreferences {

// In the order of the factors 0.5, 0.6, ... 2.0.
inline constexpr ValueName sizeNames[] = {"50%",  "60%",  "70%",  "80%",  "90%",  "100%",
                                          "110%", "120%", "130%", "140%", "150%", "160%",
                                          "170%", "180%", "190%", "200%"};
constexpr float scaleOfSize(int position) {
    return static_cast<float>(position + 5) / 10.0f;
}
inline constexpr ValueName gammaNames[] = {"brighter", "bright", "neutral", "dark", "darker"};
inline constexpr ValueName scrollNames[] = {"standard", "inverted"};
inline constexpr ValueName unitDisplayNames[] = {"off", "display both", "converted only"};

inline constexpr PreferenceDescriptor wheelRaster{"All", "MouseWheel Raster", "YES", noYesNames};
inline constexpr PreferenceDescriptor convertUnits{"All", "Convert Units", "off", unitDisplayNames,
                                                   AM_PreferenceType::audio};
inline constexpr PreferenceDescriptor scrollHorizontal{"All", "Scroll Horizontal", "standard",
                                                       scrollNames, AM_PreferenceType::control};
inline constexpr PreferenceDescriptor graphicsGamma{"AllViews", "Graphics Gamma", "neutral",
                                                    gammaNames};
inline constexpr PreferenceDescriptor defaultSize{"AllViews", "DefaultUISize", "100%", sizeNames};
inline constexpr PreferenceDescriptor keyControl{"AllViews", "KeyControl", "NO", noYesNames};
inline constexpr PreferenceDescriptor textAntialiasing{"AllViews", "Text Antialiasing", "YES",
                                                       noYesNames};

// Appends those of an edition, the engine's among them, in the order of the preferences page. The
// list of skins, which comes before them, is the manager's own.
void collect(std::string_view editionName, std::vector<const PreferenceDescriptor*>& descriptors);

}  // namespace AM_EditorPreferences
