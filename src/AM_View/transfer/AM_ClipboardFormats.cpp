// The table of formats, and items written and read through it.
#include "AM_View/transfer/AM_ClipboardFormats.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/transfer/AM_Materialization.h"
#include "AudioModulesFrame/formats/AM_Parser.h"

#include <map>
#include <mutex>
#include <set>
#include <utf8.h>

namespace AM_Clipboard {

namespace {

// A row serves both directions: writing goes from the type to the name, reading from the name to
// the type and to the way its bytes are stored.
struct Format {
    std::string_view name;
    Type type;
    std::optional<Kind> readAs;  // archives come back only as files
};

// A type is written under the first of its names.
constexpr Format formatTable[] = {
    {AM_DataFormat::text, Type::text, Kind::text},
    {AM_DataFormat::mimeText, Type::text, Kind::text},
    {AM_DataFormat::latin1Text, Type::text, Kind::text},
    {"text/plain", Type::text, Kind::text},
    {"text/com.Tolvane.zrm", Type::zrmScript, Kind::text},
    {"audio/x-wav", Type::wavAudio, Kind::data},
    {"image/svg+xml", Type::svgImage, Kind::text},
    {"text/com.Tolvane.module-preset", Type::modulePreset, Kind::text},
    {"text/com.Tolvane.preset", Type::tolvanePreset, Kind::text},
    {"application/com.Tolvane.soundset", Type::soundset, {}},
    {"text/com.Tolvane.favourites;charset=UTF-8", Type::favourites, Kind::text},
    {"text/com.Tolvane.product", Type::product, Kind::text},
    {"text/com.Tolvane.sub-product", Type::subProduct, Kind::text},
    {"text/com.Tolvane.short-module-type", Type::shortModuleType, Kind::text},
    {"text/com.Tolvane.folder-db-path", Type::folderDatabasePath, Kind::text},
    {"application/xml", Type::xml, Kind::text},
    {"application/json", Type::json, Kind::text},
    {"application/zip", Type::zipArchive, {}},
    {"application/com.Tolvane.folder-packed+zip", Type::packedFolder, {}},
};

template <typename Value>
const Format* findFormat(Value Format::*column, Value value) {
    // Searches by whichever column is given and takes the first hit, so the order of the rows
    // decides which name a type is written under. Null when there is no such row.
    const Format* found = std::ranges::find(formatTable, value, column);
    return found == std::end(formatTable) ? nullptr : found;
}

// Writing

void keepPromisedFiles(Transfer transfer, PromiseFolder folder) {
    // Shared by all callers, hence the lock. The receiver reads the files after the writing is
    // over, so their folder has to outlive it. It is kept until the next one for the same transfer
    // replaces it, while those of other transfers stay.
    static std::mutex mutex;
    static std::map<Transfer, PromiseFolder> kept;
    const std::lock_guard lock(mutex);
    kept.insert_or_assign(transfer, std::move(folder));
}

void addFileList(Clipboard& content, Transfer transfer, AM_DataSource& source) {
    std::optional<PromiseFolder> folder;
    for (const auto& [item, file] : content.findAll({Kind::file})) {
        // Made for the first promise only, and shared by all that follow.
        if (file->isPromised() && !folder)
            folder.emplace();
        // The system takes only real paths, so promises are kept now, before the receiver asks.
        // One that fails is traced, and the other files still go.
        const std::optional<Path> path =
            file->isPromised() ? item->resolvePromise(folder->path(), file->type) : *file->path();
        if (path)
            source.files.push_back(*path);
        else
            AM_STD::trace("ERROR[addItemsToDataObject]: Failed to add paths.");
    }
    // Without this the folder would end with the function, while the source still names the files
    // in it.
    if (folder)
        keepPromisedFiles(transfer, std::move(*folder));
}

void addFormat(const Item& item, const Representation& representation, AM_DataSource& source) {
    const Type type = representation.type;
    const Format* format = findFormat(&Format::type, type);
    const std::optional<Bytes> bytes = format ? item.getData(type) : std::nullopt;
    // Plain text must be valid UTF-8 to be offered; the bytes of other types go out unchecked. A
    // type without a row in the table ends in the trace as well.
    if (bytes && (type != Type::text || utf8::is_valid(bytes->begin(), bytes->end())))
        source.data.push_back({std::string(format->name), {bytes->begin(), bytes->end()}});
    else
        AM_STD::traceFormat("ERROR[addItemsToDataObject]: Failed to add {} of type {}",
                            representation.kind == Kind::data ? "data" : "string", traceName(type));
}

// Reading

std::string readClipboardText(const AM_DataOffer& offer, const Format& format) {
    const std::string* bytes = offer.read(format.name);
    // Going through c_str() cuts the text at its first zero byte, so a terminator sent along
    // doesn't become part of it. A missing format reads as empty.
    const std::string text = bytes ? bytes->c_str() : "";
    if (format.name == AM_DataFormat::latin1Text)
        return AM_STD::convertToUTF8(text, AM_STD::CodePage::windows1252);
    // Broken sequences are replaced in plain text only; other types keep their bytes.
    return format.type == Type::text ? utf8::replace_invalid(text) : text;
}

std::string readClipboardText(const AM_DataOffer& offer, Type type) {
    // Reads only the first name of the type, which must be in the table, as the result isn't
    // tested.
    return readClipboardText(offer, *findFormat(&Format::type, type));
}

void addTextUnlessEmpty(Item& item, const std::string& text, Type type) {
    if (!text.empty())
        item.addText(text, type);
}

// The original belongs to another editor's library and stays where it is.
FilePromise promiseCopyOf(const Path& original) {
    // The path is captured by value, since the promise may be called long after this function has
    // returned.
    return [original](const Item&, const Path& folder) -> std::optional<Path> {
        // A name that is taken gets a number between stem and extension, such as "Kit 2.zip" for
        // "Kit.zip".
        const std::optional<Path> copy =
            AM_STD::uniquePath(folder, original.filename().native(), [&original](int number) {
                return AM_STD::formatLogText("{} {}{}", original.stem(), number,
                                             original.extension());
            });
        if (copy && AM_FilesystemSupport::copyDirectory(original, *copy))
            return copy;
        AM_STD::trace("ERROR[createPathItemsFromDataObject]: copy failed");
        return std::nullopt;
    };
}

std::optional<Item> itemFromOtherEditor(const AM_DataOffer& offer, const Path& file) {
    // With an error code the test doesn't throw; a file that can't be examined counts as no
    // folder.
    std::error_code ignored;
    std::optional<Type> type =
        std::filesystem::is_directory(file, ignored) ? Type::folder : detectFileType(file);
    if (!type)
        return std::nullopt;
    // Both kinds can look like module presets by their file; the label sent along tells them
    // apart.
    if (type == Type::modulePreset && readClipboardText(offer, Type::shortModuleType) == "main")
        type = Type::tolvanePreset;

    Item item;
    // A database path among the labels marks a library file, which is offered as a promise of a
    // copy. Any other file is offered by its own path.
    if (readClipboardText(offer, Type::folderDatabasePath).empty())
        item.addPath(file, *type);
    else
        item.addPromise(promiseCopyOf(file), *type);
    // An offer has one set of labels, so each of its files gets the same.
    for (const Type label :
         {Type::product, Type::subProduct, Type::shortModuleType, Type::folderDatabasePath})
        addTextUnlessEmpty(item, readClipboardText(offer, label), label);
    return item;
}

// No labels come from other programs, so product and section are taken from the file itself.
std::optional<Item> itemFromOtherProgram(const Path& file) {
    const AM_Parser::TypeScanResult found = AM_Parser::determinteTypeFromFile(file);
    if (found.type == Type::none)
        return std::nullopt;
    Item item = Item::fromPath(file, found.type);
    addTextUnlessEmpty(item, found.product, Type::subProduct);
    addTextUnlessEmpty(item, found.section, Type::shortModuleType);
    return item;
}

bool createPathItemsFromDataObject(const AM_DataOffer& offer, Clipboard& content) {
    const std::vector<Path> files = offer.files();
    // The sub-product label is what tells an editor's offer from that of another program.
    const bool isFromEditor = !readClipboardText(offer, Type::subProduct).empty();
    for (const Path& file : files) {
        // Reading a pipe or a device might never end.
        if (std::error_code ignored; std::filesystem::is_other(file, ignored))
            continue;
        if (auto item =
                isFromEditor ? itemFromOtherEditor(offer, file) : itemFromOtherProgram(file))
            content.addItem(std::move(*item));
    }
    // Relies on the content having been cleared before. The numbers also differ when files were
    // skipped above.
    if (files.size() != content.items().size())
        AM_STD::trace(
            "WARNING: clipboard contains paths and other items. Other items are ignored.");
    // True even if no file became an item, so that the caller doesn't fall back to the other
    // formats.
    return !files.empty();
}

}  // namespace

AM_DataSource addItemsToDataObject(Clipboard& content, Transfer transfer) {
    AM_DataSource source;
    if (content.isEmpty())
        return source;
    // The files of all items go into one list, but other data comes from the first item only.
    addFileList(content, transfer, source);
    const std::size_t count = content.items().size();
    // No warning when every item has a file, since then each of them is passed on.
    if (count > 1 && content.countItems({Kind::file}) != count)
        AM_STD::traceFormat(
            "WARNING: #{} items in clipboard, the system only supports one item in "
            "clipboard. First item will be used.",
            count);
    const Item& first = content.items().front();
    for (const Representation& representation : first.representations())
        if (representation.kind != Kind::file)
            addFormat(first, representation, source);
    return source;
}

std::optional<Type> typeOfFormat(std::string_view name) {
    const Format* format = findFormat(&Format::name, name);
    return format ? std::optional(format->type) : std::nullopt;
}

std::vector<std::string> chooseReadableFormats(std::vector<std::string> offered) {
    // Files are always wanted, as they take precedence when the offer is read.
    std::set<std::string_view> wanted{AM_DataFormat::fileList};
    std::set<Type> covered;
    // Goes by the table and not by the offer: if a type is offered under several names, the one in
    // the highest row is kept. The type is marked as covered last, so a name that isn't offered
    // can't block the next.
    for (const Format& format : formatTable)
        if (format.readAs && std::ranges::count(offered, format.name) > 0 &&
            covered.insert(format.type).second)
            wanted.insert(format.name);
    // Erasing from the set succeeds once per name, so a name offered twice is kept once. The order
    // of the offer stays.
    std::erase_if(offered, [&wanted](const std::string& name) { return wanted.erase(name) == 0; });
    return offered;
}

void readItemsFromDataObject(const AM_DataOffer& offer, Clipboard& content) {
    content.clear();
    // With files in the offer, its other formats serve at most as labels and add no items of their
    // own.
    if (createPathItemsFromDataObject(offer, content))
        return;
    // Without files, all formats are taken as forms of the same thing and gathered in one item.
    Item item;
    for (const std::string& name : offer.formats()) {
        const Format* format = findFormat(&Format::name, std::string_view(name));
        // Expects every format that the offer lists to be readable, as the pointer isn't tested.
        const std::string& bytes = *offer.read(name);
        if (format && format->readAs == Kind::text)
            item.addText(readClipboardText(offer, *format), format->type);
        else if (format && format->readAs == Kind::data && !bytes.empty())
            item.addData({bytes.begin(), bytes.end()}, format->type);
    }
    // An offer with only unknown formats or archives leaves the content empty.
    if (!item.representations().empty())
        content.addItem(std::move(item));
}

}  // namespace AM_Clipboard
