// Checks that every preset has its NKS preset and every NKS preset its preview, or none has.
#include "soundsets/archives/SoundsetCheck.h"

#include <fmt/ranges.h>

namespace AM_FileArchive {

void SoundsetCheck::checkPairing() {
    checkNksPairing(instruments_);
    checkNksPairing(effects_);
    if (!instruments_.presets.empty() && !effects_.presets.empty() &&
        instruments_.nksPresets.empty() != effects_.nksPresets.empty())
        problem("not all preset subproducts have nks presets.");
}

void SoundsetCheck::checkNksPairing(const Sounds& sounds) {
    checkProductsHavePreviews(sounds);
    for (const std::string& product : subProducts_) {
        const auto find = [&](const KeysByProduct& keys) {
            return keys.contains(product) ? &keys.at(product) : nullptr;
        };
        const Keys* presets = find(sounds.presets);
        const Keys* nksPresets = find(sounds.nksPresets);
        const Keys* previews = find(sounds.previews);
        if (presets)
            checkNamesAreUnique(*presets);
        if (presets && previews && !nksPresets)
            problem(
                "Archive contains Tolvane presets and NKS previews for product {}, but no NKS "
                "presets",
                product);
        if (presets && nksPresets)
            pairByName(*presets, *nksPresets);
        if (nksPresets && previews)
            pairByKey(*nksPresets, *previews);
    }
}

void SoundsetCheck::checkProductsHavePreviews(const Sounds& sounds) {
    if (sounds.previews.empty() || sounds.previews.size() == sounds.nksPresets.size())
        return;
    std::vector<std::string> lacking;
    for (const auto& [product, keys] : sounds.nksPresets)
        if (!sounds.previews.contains(product))
            lacking.push_back(product);
    if (lacking.size() == 1)
        problem("product {} has no NKS previews", lacking.front());
    else if (!lacking.empty())
        problem("products {} have no NKS previews", fmt::format("{}", fmt::join(lacking, ", ")));
}

void SoundsetCheck::checkNamesAreUnique(const Keys& presets) {
    std::map<std::string, int> counts;
    for (const path& key : presets)
        ++counts[key.filename()];
    for (const auto& [name, count] : counts)
        if (count > 1)
            problem("preset name '{}' is not unique, appears {} times.", name, count);
}

// NKS presets may be sorted into other folders than the presets.
void SoundsetCheck::pairByName(const Keys& presets, const Keys& nksPresets) {
    std::multimap<path, path> unpaired;
    for (const path& key : nksPresets)
        unpaired.emplace(key.filename(), key);
    for (const path& key : presets) {
        if (const auto [first, end] = unpaired.equal_range(key.filename()); first != end)
            unpaired.erase(first);
        else
            problem("preset '{}' has no NKS preset counterpart", key);
    }
    for (const auto& [name, key] : unpaired)
        problem("NKS preset '{}' has no preset counterpart", key);
}

void SoundsetCheck::pairByKey(const Keys& nksPresets, const Keys& previews) {
    for (const path& key : nksPresets)
        if (!previews.contains(key))
            problem("NKS preset '{}' has no NKS preview", key);
    for (const path& key : previews)
        if (!nksPresets.contains(key))
            problem("NKS preview '{}' has no NKS preset counterpart", key);
}

}  // namespace AM_FileArchive
