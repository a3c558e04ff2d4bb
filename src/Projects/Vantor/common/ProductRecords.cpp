/*
 * Describes the two editions that have a plug-in definition and gives each a menu of modulation
 * sources. A single guarded call does all of it, so the definitions and menus are entered
 * together.
 */
#include "Projects/Vantor/common/ProductRecords.h"

#include "AudioModulesFrame/description/AM_MenuRegistry.h"

#include <mutex>
#include <string>
#include <utility>

namespace {

PluginDefinition describeEdition(Edition edition, std::string name, std::string voices) {
    PluginDefinition definition;
    // The edition's enumerator is itself the plug-in code, so changing one changes the plug-in's
    // identity for hosts.
    definition.pluginCode = static_cast<uint32_t>(edition);
    definition.name = std::move(name);
    definition.manufacturerCode = pluginCode("TVqz");
    definition.vendor = productMaker;
    definition.version = AM_VersionInfo(productVersion);
    definition.description = "A synthesizer modelled on analogue circuits";
    const std::string site = makerSite;
    definition.productUrl = site + "/vantor-1";
    // The name has been moved out of the argument by now, so it is read from the definition. The
    // editions share a product page, but each has its own manual path, such as "/manual/Vantor-5".
    definition.manualUrl = site + "/manual/" + definition.name;
    // With a maker's address that ends in ".example" the condition is false, and the field keeps
    // its default.
    if (hasMakerSite)  // dialogs send people there
        definition.supportUrl = site + "/support";
    definition.features = {"instrument", "synthesizer", "analogue", std::move(voices)};
    return definition;
}

// The values are the numbers of the modulation sources; -1 is a line between groups.
void registerModulationMenus() {
    // Both menus are registered under this key; the edition's name tells them apart.
    constexpr char listKey[] = "ModulationMenu";
    AM_MenuRegistry::registerMenu(listKey, "Vantor-1",
                                  {{0, "none"},
                                   {1, "Mod Wheel"},
                                   {2, "Pitch Wheel"},
                                   {3, "Control A"},
                                   {4, "Control B"},
                                   {5, "LFO"},
                                   {6, "Clock Phase"},
                                   {7, "Trigger"},
                                   {8, "Gate"},
                                   {9, "Key Follow 1"},
                                   {10, "Key Follow 2"},
                                   {11, "Velocity"},
                                   {12, "Aftertouch"},
                                   {13, "Wavefolder AR"},
                                   {14, "Filter Envelope"},
                                   {15, "Amp Envelope"}});
    // The numbers differ from those of Vantor-1: the LFO is 6 here and 5 there, Velocity 10 and
    // 11. They count the "#ms" lines in the common start of the built-in presets from 0, so "LFO",
    // the seventh line, is 6. The rows stand in the order of display, which may change freely,
    // while the numbers may not.
    AM_MenuRegistry::registerMenu(listKey, "Vantor-5",
                                  {{0, "none"},
                                   {-1, "-"},
                                   {1, "Mod Wheel"},
                                   {2, "Pitch Wheel"},
                                   {3, "Control A"},
                                   {4, "Control B"},
                                   {6, "LFO"},
                                   {-1, "-"},
                                   {9, "Trigger"},
                                   {8, "Gate"},
                                   {7, "Key Follow"},
                                   {13, "Key Follow + PB"},
                                   {10, "Velocity"},
                                   {11, "Aftertouch"},
                                   {14, "Filter Envelope"},
                                   {15, "Amp Envelope"},
                                   {12, "Voice Index"}});
}

}  // namespace

void registerProduct() {
    static std::once_flag once;
    // A thread that arrives during the first call waits for its end, so whoever returns from here
    // finds both definitions and menus in place.
    std::call_once(once, [] {
        addPluginDefinition(describeEdition(Edition::vantor1, "Vantor-1", "monophonic"));
        addPluginDefinition(describeEdition(Edition::vantor5, "Vantor-5", "polyphonic"));
        registerModulationMenus();
    });
}
