// The two texts in which a preset keeps the chains and the colours of its cables.
#pragma once

#include "AM_View/transfer/AM_BoundedStringMap.h"

class AM_View_WireIn;

// Both name a plug by a key of three characters, made from the names of its parameter and module.
// A chain's entry is "key>proxy:", a colour's "key>index". It lives within one event.
class AM_WireRegistry {
public:
    // Of all destination plugs in the boss's editor.
    explicit AM_WireRegistry(AM_View_WireIn& boss);

    // Entries that the boss's parameters have no room for are left out.
    std::string makeSequenceText() const;
    std::string makeColourText() const;
    // Gives the plugs the chains and the colours that the texts hold. No edit.
    void reSequenceWires() const;

private:
    struct Entry {
        std::string key;
        AM_View_WireIn* plug;
    };

    AM_View_WireIn* findRegisteredWire(std::string_view key) const;
    AM_BoundedStringMap readColourMap() const;
    void readChains() const;
    std::string cutToWholeEntries(std::string text, int port) const;

    AM_View_WireIn& boss_;
    std::vector<Entry> entries_;
};
