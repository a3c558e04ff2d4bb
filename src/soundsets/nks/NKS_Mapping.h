// Translates a preset's categories, features and characters into NKS types and modes.
#pragma once

#include "soundsets/nks/AM_Tags_Vocabulary.h"

#include <map>
#include <utility>

// Filled once while the tag description is read; afterwards any thread may ask. Tags may go by
// their alternative names; those that the vocabulary lacks are dropped without a word.
class NKS_Mapping {
public:
    using Category = std::pair<std::string, std::string>;  // a category and its sub-category
    using Types = std::vector<NKS_Type>;
    using Modes = std::vector<std::string>;
    using Vocabulary = AM_Tags::Vocabulary;

    // For which presets a type counts: all, those with the feature "Mono", those without it.
    enum class MapType : std::int32_t { general = 0, mono = 1, poly = 2 };

    virtual ~NKS_Mapping() = default;

    virtual Types getTypesForCategory(const Category& category,
                                      const std::vector<std::string>& features,
                                      const Vocabulary& tags) const = 0;
    virtual Modes getModesForCategory(const Category& category, const Vocabulary& tags) const = 0;
    virtual Modes getModesForFeature(std::string_view feature, const Vocabulary& tags) const = 0;
    virtual Modes getModesForCharacter(std::string_view character,
                                       const Vocabulary& tags) const = 0;
    // What every preset of the product gets.
    virtual Types getPreDefinedTypes() const = 0;
    virtual Modes getPreDefinedModes() const = 0;

    virtual void addTypeMapping(MapType mapType, const Category& category, NKS_Type type,
                                const Vocabulary& tags) = 0;
    virtual void addFeatureMode(std::string_view feature, std::string mode,
                                const AM_Tags::TagGroup* group) = 0;
    virtual void addCharacterMode(std::string_view character, std::string mode,
                                  const AM_Tags::TagGroup* group) = 0;
    virtual void addCategoryMode(const Category& category, std::string mode,
                                 const Vocabulary& tags) = 0;
    virtual void addPreDefinedType(NKS_Type type) = 0;
    virtual void addPreDefinedMode(std::string mode) = 0;
};

class NKS_DefaultMapping : public NKS_Mapping {
public:
    Types getTypesForCategory(const Category& category, const std::vector<std::string>& features,
                              const Vocabulary& tags) const override;
    Modes getModesForCategory(const Category& category, const Vocabulary& tags) const override;
    Modes getModesForFeature(std::string_view feature, const Vocabulary& tags) const override;
    Modes getModesForCharacter(std::string_view character, const Vocabulary& tags) const override;
    Types getPreDefinedTypes() const override { return preDefinedTypes_; }
    Modes getPreDefinedModes() const override { return preDefinedModes_; }

    void addTypeMapping(MapType mapType, const Category& category, NKS_Type type,
                        const Vocabulary& tags) override;
    void addFeatureMode(std::string_view feature, std::string mode,
                        const AM_Tags::TagGroup* group) override;
    void addCharacterMode(std::string_view character, std::string mode,
                          const AM_Tags::TagGroup* group) override;
    void addCategoryMode(const Category& category, std::string mode,
                         const Vocabulary& tags) override;
    void addPreDefinedType(NKS_Type type) override { preDefinedTypes_.push_back(std::move(type)); }
    void addPreDefinedMode(std::string mode) override {
        preDefinedModes_.push_back(std::move(mode));
    }

private:
    // Keyed by the tag itself, so that all of its names find the same entry.
    template <typename List>
    using ByTag = std::map<AM_Tags::TagID, List>;

    std::map<MapType, ByTag<Types>> types_;
    ByTag<Modes> featureModes_;
    ByTag<Modes> characterModes_;
    ByTag<Modes> categoryModes_;
    Types preDefinedTypes_;
    Modes preDefinedModes_;
};
