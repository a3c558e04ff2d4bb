// What the product tells hosts and editors about itself: its editions and their modulation menus.
#pragma once

#include "AudioModulesFrame/description/AM_PluginDefinition.h"

#include <cstdint>
#include <string_view>

// An instance's plug-in code says which edition it is.
enum class Edition : uint32_t {
    vantor1 = pluginCode("Xk_1"),   // monophonic
    vantor5 = pluginCode("Xk_5"),   // polyphonic
    vantor1M = pluginCode("Xk_M"),  // monophonic with several inputs and outputs; VST 2 only
};

inline constexpr std::string_view editionNames[] = {"Vantor-1", "Vantor-5", "Vantor-1M"};

inline constexpr uint32_t productVersion = 0x010103;  // 1.1.3
inline constexpr char productName[] = "Vantor-1";     // of all editions; names the data folder
inline constexpr char productMaker[] = "Tolvane";
inline constexpr char makerSite[] = "https://tolvane.example";
inline constexpr char supportAddress[] = "support@tolvane.example";

// The domain ".example" is nobody's: until the maker has a site, the help menu leads to none.
inline constexpr bool hasMakerSite = !std::string_view(makerSite).ends_with(".example");

// The further entries of the help menu. Each path follows the maker's site, which redirects.
struct MakerPage {
    const char* title;
    const char* path;
};
inline constexpr MakerPage makerPages[] = {{"Support Forum", "/forum"},
                                           {"Tolvane on Mastodon", "/mastodon"},
                                           {"Tolvane on Facebook", "/facebook"},
                                           {"Tolvane on YouTube", "/youtube"}};

// Adds the editions to the list of plug-in definitions and their modulation menus to the menu
// registry. Every entry point of the library calls it before it uses either; later calls do
// nothing. Vantor-1M has neither record nor menu. Any thread.
void registerProduct();
