// The parts of a skin. The editor is 1200 by 720: top bar, page, bottom strip.
#pragma once

#include "Design.h"

inline constexpr Box editorBox{0, 0, 1200, 720};
inline constexpr Box pageBox{0, 64, 1200, 544};
inline constexpr int numVoices = 8;

void writeSoundPage(Panel& page, const Design& design);
void writePlayPage(Panel& page, const Design& design);
void writeMatrixPage(Panel& page, const Design& design);
void writePerformPage(Panel& page, const Design& design);
void writeEffectsPage(Panel& page, const Design& design);
void writeRoutingPage(Panel& page, const Design& design);

// These two lie over any page.
void writePresetsPage(Panel& page, const Design& design);
void writeSettingsPage(Panel& page, const Design& design);

// The tags of a preset and the presets of a module: they float over all of these.
void writePresetPanes(Panel& pages);

void writeBottomStrip(Panel& editor, const Design& design);

// Panels that more than one page has.
void writePattern(Panel& page, int number, double top, const Design& design);
void writeCircuitModels(Panel& circuit, const Design& design, double toggleWidth);
// `assignmentsHeight` leaves room below the table of MIDI assignments.
void writePreferences(Panel& page, double assignmentsHeight,
                      std::span<const std::string_view> omitted = {});

void writeSkin(Files& files, const Design& design);
// For a theme that has no settings of its own.
void writePreferencesMenu(Files& files);
// The tools of the GUI editor.
void writeWorkshop(Files& files);
