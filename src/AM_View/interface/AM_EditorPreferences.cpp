/*
 * Holds one table of preferences, some of them limited to a single edition, and hands out those
 * that an edition has. The table is built at the first call and stays for the life of the program,
 * so callers get pointers into it instead of copies. The order of its rows is the order in which
 * they are appended.
 */
#include "AM_View/interface/AM_EditorPreferences.h"

#include "AudioModulesFrame/preferences/AM_PreferencesView.h"

namespace AM_EditorPreferences {
namespace {

// The rows below name their default by its text, such as LIGHT, never or 4, so renaming a choice
// here means renaming the default there.
constexpr ValueName smoothingNames[] = {"OFF", "LIGHT", "SMOOTH"};
constexpr ValueName taggingNames[] = {"never", "on load", "if empty"};
constexpr ValueName threadCountNames[] = {"2", "3", "4", "5", "6", "7", "8"};

constexpr PreferenceDescriptor ofEngine(std::string_view key, std::string_view defaultValue,
                                        ValueNames choices = noYesNames) {
    return {audioPreferenceSection, key, defaultValue, choices, AM_PreferenceType::audio};
}

struct EditionRow {
    PreferenceDescriptor descriptor;
    std::string_view edition = {};  // empty: all of them
};

// What the engine reports replaces the defaults of the options that it has.
const std::vector<EditionRow>& getEditionRows() {
    static const std::vector<ValueName> controllerNames(makeDefaultControllerList().begin(),
                                                        makeDefaultControllerList().end());
    // Static and never changed afterwards, as collect gives away addresses of its descriptors.
    static const std::vector<EditionRow> rows{
        {ofEngine("BaseLatencyBuffer16", "YES")},
        {ofEngine("SmoothMidiCtrls", "LIGHT", smoothingNames)},
        {ofEngine("Control A Default", "CC 2 Breath", controllerNames)},
        {ofEngine("Control B Default", "CC 11 Expression", controllerNames)},
        {graphicsGamma},
        {wheelRaster},
        {defaultSize},
        {keyControl},
        {textAntialiasing},
        {ofEngine("NKS Auto Map", "NO")},
        {ofEngine("NKS Colour Fit", "NO")},
        {ofEngine("PrefixParamNamesWithModule", "YES")},
        {ofEngine("ShortModuleName", "YES")},
        {ofEngine("Auto Tag Features", "never", taggingNames)},
        {ofEngine("SequencerAutoRoot", "YES"), "Vantor-1"},
        {ofEngine("Sleepy Default", "NO"), "Vantor-1"},
        {ofEngine("Number Of Threads", "4", threadCountNames), "Vantor-5"},
        {ofEngine("HQ Default", "NO")},
    };
    return rows;
}

}  // namespace

void collect(std::string_view editionName, std::vector<const PreferenceDescriptor*>& descriptors) {
    for (const EditionRow& row : getEditionRows()) {
        // The name has to match exactly. Of the 18 rows, an edition with two of its own gets 17,
        // one with a single row 16 and an unknown one 15.
        if (row.edition.empty() || row.edition == editionName)
            descriptors.push_back(&row.descriptor);
    }
}

}  // namespace AM_EditorPreferences
