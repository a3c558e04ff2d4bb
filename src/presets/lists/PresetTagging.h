// Marks, tags, authors and banks of presets. They need a database that can be written.
#pragma once

#include "presets/lists/PresetListPart.h"

#include <span>

class LongWork;

class PresetTagging : public PresetListPart {
public:
    explicit PresetTagging(ModulePresetList& list) : PresetListPart(list) {}

    // AM_Presets::noMark clears. Directories stand for all below them. Gives how many were marked.
    std::size_t addPathsToFavourite(const Paths& items, std::int32_t mark);
    std::size_t markFiles(const Paths& files, std::int32_t mark);
    void markPresets(const Records& presets, std::int32_t mark);
    // Replacing first clears the target, or all sets when there is none.
    void importFavourites(const Path& file, bool replace, std::optional<std::int32_t> fileSet,
                          std::optional<std::int32_t> target);

    // Each does what those before it do, and more.
    enum class TagReach { database = 0, file = 1, everywhere = 2 };
    // Takes away the tag's opposite, or what it replaces in its sub-category.
    bool setCategoryTag(PresetID preset, TagID tag, TagReach reach);
    // These take the native presets that the database knows, rewrite their headers, tell all lists,
    // and give the number of presets. Replacing first clears the tag's whole top-level group.
    std::size_t setCategoryTagForAll(const Paths& files, TagID tag, bool replace = false);
    // The same for several tags at once, but a category goes only to presets without any of its
    // sub-categories. False unless all could be stored.
    bool changeTags(const Paths& files, const std::vector<TagID>& taken,
                    const std::vector<TagID>& given);
    std::size_t clearTags(const Paths& files, TagID lowest, TagID highest);
    std::size_t setPresetMetaValue(const Paths& files, MetaField field, std::string_view value);

    // For authors and banks. Both ask before they use a value that presets have already.
    bool renameMetaValue(MetaField field, const std::string& oldValue, const std::string& newValue);
    bool assignMetaValue(MetaField field, const Paths& items, const std::string& value,
                         bool isExisting);

    // A preset has refused a tag: because it has enough, or else because nothing could be stored.
    void tellOfRefusedTag(bool hasRoom) const;

    // Makes the file's header say what the database says. If it can't, the user is told, and the
    // database says again what the file says.
    bool writePresetMetaToFile(PresetID preset);
    void consolidatePresets(const std::vector<PresetFolder*>& folders);

private:
    struct Edited {
        std::size_t found, refused;
        bool isComplete;  // in database and files
    };

    Paths collectFiles(const Paths& items);
    Edited editPresets(const Paths& files, const std::function<bool(PresetID)>& edit);
    bool applyTag(const Path& file, TagID tag, TagReach reach);
    bool writeBatch(std::span<const PresetID> presets, LongWork& work);
    void finishWriting(bool areAllWritten);
};
