// The instance's own copy of its preset's texts and tags, which the next save writes.
#pragma once

#include "AudioModulesFrame/formats/AM_PresetMeta.h"
#include "presets/lists/PresetListPart.h"

// It follows the current preset's file, which this and other instances may tag, so that a save
// takes nothing back. Only native files have texts.
class PatchTexts : public PresetListPart {
public:
    explicit PatchTexts(ModulePresetList& list) : PresetListPart(list) {}

    // Takes over what has changed in the file since the last time.
    void updatePatchMeta();
    // Takes over all of them: the sound comes from a state, which has the texts of then.
    void renewPatchMeta();
    // The sound has its own texts, until the file's change.
    void keepPatchMeta();

private:
    using Texts = std::array<std::optional<std::string>, numMetaTexts>;

    std::optional<Texts> readFileTexts() const;
    bool findsFeatures() const;

    Texts fileTexts_;
};
