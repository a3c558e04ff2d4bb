// The rules for what a soundset may hold, and where.
#pragma once

#include "AM_Files/AM_FileArchive.h"
#include "AM_STD/AM_TraceFormat.h"

#include <map>
#include <set>

namespace AM_FileArchive {

// Of one opened source; what it finds is appended to the report. First every entry, then the
// pairing.
class SoundsetCheck {
public:
    // Those of one edition: the short type of each, by the folder of its presets.
    struct Modules {
        std::string edition;
        std::map<std::string, std::string> typeNames;
    };

    SoundsetCheck(Reader& reader, const Modules& modules, VerifyReport& report);

    void checkEntry(const Entry& entry);
    // Presets, NKS presets and previews must go together.
    void checkPairing();

private:
    // "Bass/Deep" for "Presets/Vantor-1/Bass/Deep.qpf", and for its NKS preset and its preview.
    using Keys = std::set<path>;
    using KeysByProduct = std::map<std::string, Keys>;
    struct Sounds {
        KeysByProduct presets;
        KeysByProduct nksPresets;
        KeysByProduct previews;
    };

    void checkPreset(const path& name);
    void checkModulePreset(const path& name);
    void checkTuning(const path& name);
    void checkDocumentation(const path& name);
    void checkWavetable(const path& name);
    void checkNksPreset(const path& name);
    void checkNksPreview(const path& name);

    void checkOwnFolder(const path& name);
    void checkStem(const path& name, std::string_view kind);
    std::optional<std::string> checkProductFolder(const path& name);
    void checkPresetContent(const path& name, std::string_view content, const std::string& product,
                            const std::string& module);
    void checkPresetMeta(const path& name, std::string_view content);
    void checkNksContent(const path& name, std::string_view content, const std::string& product);
    void reportWrongProduct(const path& name, const std::string& found);
    // Those of the product's kind; null for a product that this library doesn't know.
    Sounds* findSounds(const std::string& product);

    void checkNksPairing(const Sounds& sounds);
    void checkProductsHavePreviews(const Sounds& sounds);
    void checkNamesAreUnique(const Keys& presets);
    void pairByName(const Keys& presets, const Keys& nksPresets);
    void pairByKey(const Keys& nksPresets, const Keys& previews);

    template <typename... Args>
    void problem(AM_STD::LogPattern<Args...> pattern, const Args&... args) {
        report_.errors.push_back(AM_STD::formatLogText<Args...>(pattern, args...));
    }
    template <typename... Args>
    void manifest(AM_STD::LogPattern<Args...> pattern, const Args&... args) {
        report_.notes.push_back(AM_STD::formatLogText<Args...>(pattern, args...));
    }

    Reader& reader_;
    const Modules& modules_;
    VerifyReport& report_;
    std::vector<std::string> subProducts_;
    Sounds instruments_;
    Sounds effects_;
    std::set<path> sharedFolders_;  // of which a warning has been given
};

}  // namespace AM_FileArchive
