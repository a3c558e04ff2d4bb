// Receipts: what was installed, and when.
#include "AM_Files/AM_DataFolder.h"
#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"
#include "Platform/AM_Platform.h"

#include <nlohmann/json.hpp>

namespace AM_FileArchive {

using nlohmann::json;

// Maker and product choose the folder, the name chooses the file. Reading and writing both come
// through here, so the same three names lead to the same file. Without a folder there is no path,
// and both then report failure.
std::optional<path> receiptPath(std::string_view maker, std::string_view product,
                                std::string_view name) {
    const auto folder =
        SFindDirectory(FolderKind::receipts, FolderDomain::common, maker, product, {});
    if (!folder)
        return std::nullopt;
    // The name is a title out of an archive; it may hold anything.
    return *folder / (AM_STD::sanitizeFileName(name) + ".json");
}

std::optional<json> readReceipt(std::string_view maker, std::string_view product,
                                std::string_view name) {
    const auto file = receiptPath(maker, product, name);
    std::error_code error;
    // A missing receipt is ordinary and leaves no trace line, unlike a malformed one.
    if (!file || !std::filesystem::is_regular_file(*file, error))
        return std::nullopt;
    try {
        // The mapped file lives until parse() has returned, and the parsed value keeps its own
        // copies.
        return json::parse(AM_FileView::FileMap::open(*file).text());
    } catch (const json::exception& failure) {
        AM_STD::traceFormat("Error: receipt {} malformed - {}", *file, failure.what());
        return std::nullopt;
    }
}

bool writeReceipt(std::string_view maker, std::string_view product, std::string_view name,
                  const json& receipt) {
    constexpr int indentation = 4;
    const auto file = receiptPath(maker, product, name);
    // Texts from an archive may not be valid UTF-8, for which dump() would throw by default. With
    // replace, it writes a replacement character for the bad bytes.
    return file &&
           AM_Platform::writeFileSafely(
               *file, receipt.dump(indentation, ' ', false, json::error_handler_t::replace));
}

bool writeInstallReceipt(const InstallReceipt& receipt) {
    // The version is written as its packed number, so 2.8 appears as 133120. The checksums become
    // an object with the entries' names as keys.
    const json object{{"LastInstallDateStarted", receipt.started},
                      {"LastInstallDateFinished", receipt.finished},
                      {"manufacturer", receipt.manufacturer},
                      {"main_product", receipt.mainProduct},
                      {"sub_product", receipt.subProduct},
                      {"title", receipt.title},
                      {"min_product_version", receipt.minimumProductVersion},
                      {"revision", receipt.revision},
                      {"checksums", receipt.checksums}};
    // The title names the file, so a later revision of a title goes to the same receipt.
    return writeReceipt(receipt.manufacturer, receipt.mainProduct, receipt.title, object);
}

}  // namespace AM_FileArchive
