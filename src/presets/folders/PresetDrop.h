// What a drag means to the folders that give presets a mark, a tag or a value.
#pragma once

#include "presets/folders/PresetFolder.h"

#include <stop_token>

// The dragged presets and folders that belong to a list's own tree.
struct PresetDrop {
    using Paths = PresetFolder::Paths;
    enum class Formats { native, any };
    struct TagRange {  // as it is made, it holds none
        AM_Presets::TagID lowest = 0, highest = -1;
    };
    struct Counts {
        std::size_t presets = 0, tagged = 0;
    };
    using Describe = std::function<AM_DragDrop::DropDescription(const Counts&)>;

    PresetDrop(AM_DragDrop::Session& session, ModulePresetList& list, Formats formats);

    std::uint32_t count() const;
    // The dragged folder of the tree, when nothing else is dragged.
    PresetFolder* onlyTreeFolder() const;
    // The files, all below the directories, and what the folders and their direct sub-folders list.
    // The calling handler may have to wait.
    Paths collectPresetPaths() const;
    // An answer that depends on how many presets these are, and how many have a tag of that range.
    // While a thread counts many, it is the one for several presets of which some have.
    AM_DragDrop::DropDescription describe(AM_DragDrop::Session& session, TagRange tags,
                                          const Describe& describe) const;

    ModulePresetList& list;
    Formats formats;
    std::vector<std::string> files;
    Paths directories;
    std::vector<PresetFolder*> treeFolders;  // those that mirror no directory
    std::size_t numOffered = 0;              // with the presets and folders that were left out

private:
    bool isSmall() const;
    // For any thread. It owns what it uses.
    std::function<Paths(std::stop_token)> collector() const;
};

// Whether the item says for which product and module it was made.
bool hasIdentification(const AM_Clipboard::Item& item);

// The folder of the list's tree that an item promises, or null.
PresetFolder* findPromisedFolder(const AM_Clipboard::Item& item, ModulePresetList& list);

// Takes so many items with the operation, if the source allows it. The message is translated.
AM_DragDrop::DropDescription offerDrop(const AM_DragDrop::Session& session, std::size_t count,
                                       std::uint32_t operation, std::string message,
                                       std::string placeholder = {}, std::string insertText = {});
// Refuses with a reason of its own.
AM_DragDrop::DropDescription refuseDrop(std::string message);
