// What sets the skins of the editions apart. Everything else is in the pages, which they share.
#pragma once

#include "widgets/Panel.h"

// The short names of modules that the editions call differently.
struct Modules {
    std::string oscillatorA;
    std::string oscillatorB;
    std::string filter;
    std::string filterModel;
    std::string filterEnvelope;
    std::string ampEnvelope;
    std::string amplifier;
    std::string clock;
};

// A source of modulation: what the musician reads, and what the engine calls it.
struct Source {
    std::string_view text;
    std::string_view name;
};

struct Design;

struct Page {
    std::string_view name;
    void (*write)(Panel& page, const Design& design);
};

struct Design {
    std::string name;  // as in "Vantor-1"
    Hue accent;
    Modules modules;
    std::string glide;
    bool isPolyphonic = false;
    // Has inputs and outputs to patch, in place of a matrix, effects and module presets.
    bool isModular = false;
    std::vector<Page> pages;
    std::vector<Source> sources = {};
};

const std::vector<Design>& designs();
