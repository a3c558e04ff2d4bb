// One thing that the user copies or drags, offered in several typed representations.
#pragma once

#include "AM_Files/AM_UserData.h"
#include "AudioModulesFrame/formats/AM_FileTypes.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace AM_Clipboard {

using Path = std::filesystem::path;
using Bytes = std::vector<std::uint8_t>;

class Item;

bool isTextType(Type type);
// The types below one; unless `all`, only those that have none below them.
std::vector<Type> getSubTypes(Type type, bool all);
// The name in trace lines, such as "kPatch"; empty for unknown numbers.
std::string_view traceName(Type type);

// Why an item doesn't fit a preset list.
enum class Error : int { none = 0, otherProduct = 1, otherModule = 2, incompatible = 3 };

// The user data "DropSource" of items that controls of the editor offer.
enum class DropSource : int { editor = 2 };

// What a preset list says about itself, to mark its items and to judge those of others.
struct ListIdentity {
    Type itemType = Type::patch;  // patch, modulePreset or tuning
    std::string product;
    std::string subProduct;
    std::string shortModuleType;  // "main" for whole presets
    std::vector<Type> acceptedTypes;
};

// Items and drags can outlast the control that made them; by this they know that it has gone.
class Watched {
public:
    Watched() = default;
    Watched(const Watched&) {}
    Watched& operator=(const Watched&) { return *this; }

    // Expires with the object.
    std::weak_ptr<void> lifetime() const { return token_; }

private:
    std::shared_ptr<void> token_ = std::make_shared<char>();
};

// Makes an item's content when somebody asks for it. Once it has gone, its promises give nothing.
class Promiser : public Watched {
public:
    virtual ~Promiser() = default;
    // Writes the file into the folder and returns its path.
    virtual std::optional<Path> promiseFile(const Item& item, Type type, const Path& folder);
    virtual std::optional<Bytes> promiseData(const Item& item, Type type);
    virtual std::optional<std::string> promiseText(const Item& item, Type type);
};

using FilePromise = std::function<std::optional<Path>(const Item&, const Path& folder)>;
using TextPromise = std::function<std::optional<std::string>(const Item&)>;
using DataPromise = std::function<std::optional<Bytes>(const Item&)>;

enum class Kind : int { file = 1, data = 2, text = 3 };

struct Representation {
    Kind kind = Kind::file;
    Type type = Type::none;
    std::variant<Path, Bytes, std::string, FilePromise, TextPromise, DataPromise> value;

    bool isPromised() const;
    // Null unless this is a file that exists already.
    const Path* path() const { return std::get_if<Path>(&value); }
};

// What is left out accepts everything.
struct Query {
    std::optional<Kind> kind = {};
    std::vector<Type> types = {};
    std::optional<bool> promised = {};

    bool matches(const Representation& representation) const;
};

// A plain value. Where a type is optional, that of the first representation is meant.
class Item : public AM_UserDataMixIn {
public:
    Item() = default;
    static Item fromPath(Path file, Type type);
    static Item fromText(std::string text, Type type = Type::text);

    void addPath(Path file, Type type);
    void addText(std::string text, Type type);
    void addData(Bytes data, Type type);
    void addPromise(FilePromise promise, Type type);
    void addTextPromise(TextPromise promise, Type type);
    void addDataPromise(DataPromise promise, Type type);
    void addPromise(Promiser& promiser, Kind kind, Type type);

    // Adds the texts that say for which product and module the item was made. Throws
    // std::runtime_error for a list of another item type than the three.
    void addCompatibilityInfo(const ListIdentity& list);
    // `incompatible` when the item carries no such texts.
    Error checkCompatibility(const ListIdentity& list) const;

    const std::vector<Representation>& representations() const { return representations_; }
    // The first that matches, or null.
    const Representation* findRepresentation(const Query& query) const;

    // From stored values, from promises, and last from a file that exists already.
    std::optional<Bytes> getData(std::optional<Type> type = {}, bool readFiles = true) const;
    std::optional<std::string> getText(std::optional<Type> type = {}, bool readFiles = true) const;
    // Has the promised file written into the folder.
    std::optional<Path> resolvePromise(const Path& folder, std::optional<Type> type = {}) const;

private:
    std::vector<Representation> representations_;
};

}  // namespace AM_Clipboard
