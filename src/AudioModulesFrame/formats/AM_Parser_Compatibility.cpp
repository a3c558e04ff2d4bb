// Decides whether a preset file may be loaded here: by this product, into this module.
#include "AM_Files/AM_FileView.h"
#include "AudioModulesFrame/formats/AM_Parser.h"

#include <algorithm>

namespace AM_Parser {

namespace fs = std::filesystem;
using Text = std::string_view;

namespace {

// The order matters: the file's product comes first, and a pair permits that direction alone. The
// other direction needs a row of its own.
struct ProductPair {
    Text fileProduct;
    Text runningProduct;
};
// Stellin2 files load in StellinHZ, but with no reversed row, StellinHZ files don't load in
// Stellin2. Chains aren't followed either: StellinCM reaches StellinHZ by its own row, not by way
// of Stellin2.
constexpr ProductPair compatibleProducts[] = {
    {"Stellin2", "StellinHZ"}, {"Stellinette", "Stellin2"}, {"Stellinette", "StellinHZ"},
    {"StellinCM", "Stellin2"}, {"StellinCM", "StellinHZ"},  {"Varnow", "LumbrickVA"},
    {"Pulsivor", "Corvatt"},   {"CorvattCM", "Corvatt"},
};

// These products share the presets of modules that they have in common.
constexpr ProductPair productsWithSharedModules[] = {
    {"StellinHZ", "Stellin2"},    {"Stellin2", "StellinHZ"},   {"StellinHZ", "Stellinette"},
    {"Stellinette", "StellinHZ"}, {"Stellin2", "Stellinette"}, {"Stellinette", "Stellin2"},
    {"StellinHZ", "Stellify"},    {"Stellify", "StellinHZ"},   {"Stellify", "Stellin2"},
    {"Stellin2", "Stellify"},     {"Stellify", "Stellinette"}, {"Stellinette", "Stellify"},
};

template <std::size_t Size>
bool contains(const ProductPair (&pairs)[Size], Text fileProduct, Text runningProduct) {
    return std::any_of(std::begin(pairs), std::end(pairs), [&](const ProductPair& pair) {
        return pair.fileProduct == fileProduct && pair.runningProduct == runningProduct;
    });
}

enum class SectionKind { none, patch, tuning, module };

// A name other than "main" and "Tuning" counts as a module, even an unknown one; none stands for a
// preset without a section.
SectionKind kindOf(Text section) {
    if (section.empty())
        return SectionKind::none;
    if (section == "main")
        return SectionKind::patch;
    return section == "Tuning" ? SectionKind::tuning : SectionKind::module;
}

CompatibilityResult checkWholePreset(Text runningProduct, const std::string& fileProduct) {
    if (productsCompatible(runningProduct, fileProduct) == Compatibility::Compatible)
        return {};
    return {Compatibility::OtherProduct, fileProduct};
}

CompatibilityResult checkNativePreset(Text content, Text runningProduct, Text targetSection) {
    const PresetHeader header = scanPresetHeader(content);
    // Kinds are compared first, so that a whole preset can't pass for a module's or the reverse. A
    // text without "#cm=" has no section and fails here against any named target, with an empty
    // detail.
    if (kindOf(header.section) != kindOf(targetSection))
        return {Compatibility::OtherModule, header.section};
    if (kindOf(header.section) == SectionKind::patch)
        return checkWholePreset(runningProduct, header.product);
    // The header's section is already reduced to its kind, so the target must be reduced too: for
    // the target "Osc2" and a file with "#cm=Osc1", both become "Osc" and match.
    if (presetMatchesProduct(runningProduct, header.product, modulePresetTypeName(targetSection),
                             header.section) == Compatibility::Compatible)
        return {};
    return {Compatibility::OtherModule, header.product + ":" + header.section};
}

}  // namespace

// The running product comes first here but second in the table rows; both are plain texts, so the
// compiler won't notice a swap.
Compatibility productsCompatible(Text runningProduct, Text fileProduct) {
    return runningProduct == fileProduct ||
                   contains(compatibleProducts, fileProduct, runningProduct)
               ? Compatibility::Compatible
               : Compatibility::OtherProduct;
}

Compatibility presetMatchesProduct(Text runningProduct, Text fileProduct, Text targetSection,
                                   Text fileSection) {
    // Tunings pass for every product; other sections need the same product or a shared row.
    // Sections are compared as given, so callers reduce names such as "Osc2" beforehand.
    const bool isShared = fileSection == "Tuning" || runningProduct == fileProduct ||
                          contains(productsWithSharedModules, fileProduct, runningProduct);
    return fileSection != "main" && fileSection == targetSection && isShared
               ? Compatibility::Compatible
               : Compatibility::OtherModule;
}

CompatibilityResult determineTypeFromContent(const fs::path& file, Text content,
                                             Text runningProduct, Text targetSection,
                                             AdmittedPresets admitted) {
    std::string extension = lowerCaseExtension(file);
    // A backup is judged by the name beneath it: "Lead.qpf.bak" has the stem "Lead.qpf" and counts
    // as ".qpf". Only one ".bak" is taken off.
    if (extension == ".bak")
        extension = lowerCaseExtension(file.stem());
    if (extension == ".qpf")
        return checkNativePreset(content, runningProduct, targetSection);

    const std::string target = modulePresetTypeName(targetSection);
    const bool isForeign = extension == ".fxp" || extension == ".vstpreset" || extension == ".tfx";
    const bool isNks = extension == ".nksf" || extension == ".nksfx";
    // For these formats the product alone is checked, not the section in their text. With a module
    // as target they fall through to UnknownFormat.
    if (target == "main" && ((admitted.foreign && isForeign) || (admitted.nks && isNks)))
        return checkWholePreset(runningProduct, scanPresetHeader(content).product);
    if (extension == ".tun")
        return target == "Tuning" ? CompatibilityResult()
                                  : CompatibilityResult{Compatibility::OtherModule, "Tuning"};
    const bool isSampleOrScript = extension == ".wav" || extension == ".zrm";
    if (runningProduct == "Brannock" && target == "main" && isSampleOrScript)
        return {Compatibility::OtherKind, {}};
    return {Compatibility::UnknownFormat, {}};
}

CompatibilityResult scanFileType(const fs::path& file, Text runningProduct, Text targetSection) {
    const auto view = AM_FileView::FileMap::open(file);
    // An empty view is refused before the extension counts, so a .tun file without content isn't
    // Compatible either.
    if (view.size() == 0)
        return {Compatibility::NotAccessible, {}};
    // The defaults admit foreign presets but not NKS files, which therefore end as UnknownFormat.
    return determineTypeFromContent(file, view.text(), runningProduct, targetSection, {});
}

namespace {

// A file's result as the answer for a whole selection.
Compatibility summarise(const CompatibilityResult& result) {
    switch (result.code) {
        case Compatibility::Compatible:
        case Compatibility::OtherKind:
            return Compatibility::Compatible;
        case Compatibility::OtherProduct:
        case Compatibility::OtherModule:
            return result.code;
        default:
            return Compatibility::OtherKind;
    }
}

}  // namespace

// The first file with a problem decides the answer and ends the walk. The order of directory
// entries is unspecified, so with several kinds of problem any of them may be reported. An empty
// folder is Compatible.
Compatibility checkFolderCompatibility(const fs::path& folder, Text runningProduct,
                                       Text targetSection) {
    std::error_code error;
    fs::recursive_directory_iterator item(folder, error);
    for (const fs::recursive_directory_iterator end; !error && item != end; item.increment(error)) {
        const std::string name = item->path().filename().string();
        std::error_code ignored;
        if (name.starts_with('.') || name == "__MACOSX" || item->is_directory(ignored))
            continue;
        const Compatibility answer =
            summarise(scanFileType(item->path(), runningProduct, targetSection));
        if (answer != Compatibility::Compatible)
            return answer;
    }
    return Compatibility::Compatible;
}

Compatibility classifyPath(const fs::path& item, Text runningProduct, Text targetSection) {
    std::error_code error;
    return fs::is_directory(item, error)
               ? checkFolderCompatibility(item, runningProduct, targetSection)
               : summarise(scanFileType(item, runningProduct, targetSection));
}

}  // namespace AM_Parser
