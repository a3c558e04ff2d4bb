// Scanning the wavetable folder, and finding one's way in its tree.
#include "AM_View/ControlsForThemes/wavetable/WaveTableTree.h"

#include "AM_Files/AM_DataFolder.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "wavetables/WavetablePath.h"

#include <mutex>
#include <set>

namespace {

// These are the largest numbers that still fit: 120 folders make a small collection, 121 a large
// one.
constexpr size_t mostFoldersInOneMenu = 120;
constexpr size_t mostFilesInOneMenu = 8000;

// ASCII letters in upper case, accents behind their letters. What isn't UTF-8 stays bytes.
std::string collationKey(std::string name) {
    name = AM_STD::inUpperCase(name);
    std::string decomposed = AM_STD::truncateToGraphemes(name, AM_STD::anyNameLength);
    // An empty result means that the name couldn't be decomposed, so its upper-case bytes serve as
    // the key.
    return decomposed.empty() ? name : decomposed;
}

// The order of the members is the sort order: false comes before true, which puts files first,
// then the key decides, then the name. Without the name, "Bass" and "bass" would have equal keys
// and the set would drop one of them.
struct WavetableFolderEntry {
    bool isFolder;
    std::string key;
    std::string name;

    auto operator<=>(const WavetableFolderEntry&) const = default;
};

// Files before folders. A folder that can't be read counts as empty.
std::set<WavetableFolderEntry> listWavetableFolder(const std::filesystem::path& folder) {
    std::set<WavetableFolderEntry> entries;
    std::error_code error;
    // The error code versions don't throw. An error on the way ends the loop and keeps the entries
    // found so far.
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code ignored;
        const bool isFolder = entry->is_directory(ignored);
        const std::string name = entry->path().filename().string();
        // Folders are taken whatever their name, while files must be of a known kind and regular.
        // A failed query counts as no.
        if (isFolder || (kindOfWavetableFile(name) != WavetableFileKind::none &&
                         entry->is_regular_file(ignored)))
            entries.insert({isFolder, collationKey(name), name});
    }
    return entries;
}

}  // namespace

// Holds what one scan has to remember across all folders: those already visited, and the counts.
// Each scan needs a new one.
class WaveTableTree::Scanner {
public:
    // Links may lead to a folder again; it is listed where it is met first.
    void scanFolder(WaveTableTree& node, const std::filesystem::path& folder) {
        node.isFolder_ = true;
        std::error_code error;
        // The canonical path has its links resolved, so a link back to a parent folder is
        // recognised here. Its node stays without children, which ends the recursion and makes the
        // caller drop it.
        if (!visited_.insert(std::filesystem::canonical(folder, error)).second)
            return;
        for (const WavetableFolderEntry& entry : listWavetableFolder(folder)) {
            auto child = std::make_unique<WaveTableTree>();
            child->name_ = entry.name;
            child->parent_ = &node;
            if (entry.isFolder) {
                AM_STD::trace("%s <- %s", entry.name, folder / entry.name);
                scanFolder(*child, folder / entry.name);
                // Tested after the recursion, so a folder that holds nothing but empty folders
                // goes too. Dropped folders aren't counted.
                if (child->children_.empty())
                    continue;
            }
            ++(entry.isFolder ? folders_ : files_);
            node.children_.push_back(std::move(child));
        }
    }

    bool hasFoundMany() const {
        return folders_ > mostFoldersInOneMenu || files_ > mostFilesInOneMenu;
    }

private:
    std::set<std::filesystem::path> visited_;
    size_t folders_ = 0;
    size_t files_ = 0;
};

WaveTableTree::Root WaveTableTree::build(const ProductNames& product, Scan scan) {
    static std::mutex mutex;
    static Root shared;

    const auto folder = SFindDirectory(FolderKind::wavetables, FolderDomain::common, product)
                            .value_or(std::filesystem::path());
    // Held during the whole scan: a second caller waits and then gets the finished tree, rather
    // than reading the disk at the same time.
    const std::lock_guard lock(mutex);
    // One tree is kept, so a product with another wavetable folder replaces it.
    const bool isKnown = shared && shared->name_ == folder.string();
    if (isKnown && scan == Scan::whenMissing)
        return shared;

    auto root = std::make_shared<WaveTableTree>();
    root->name_ = folder.string();
    Scanner scanner;
    if (!folder.empty())
        scanner.scanFolder(*root, folder);
    // Once large, a folder stays large at later scans, even if they find fewer files.
    root->isLargeCollection_ = scanner.hasFoundMany() || (isKnown && shared->isLargeCollection_);
    // Others may still hold the previous tree, which lives on until they let go of it.
    return shared = root;
}

std::filesystem::path WaveTableTree::getFullPath() const {
    return parent_ ? parent_->getFullPath() / name_ : std::filesystem::path(name_);
}

// Leaves out the root's name: below a root "/Data/Wavetables", the file "Pads/Air" has just that
// as its relative path, and "/Data/Wavetables/Pads/Air" as its full one.
std::filesystem::path WaveTableTree::getRelativePath() const {
    return parent_ ? parent_->getRelativePath() / name_ : std::filesystem::path();
}

const WaveTableTree* WaveTableTree::findByPath(const std::filesystem::path& fullPath) const {
    const std::filesystem::path own = getFullPath();
    if (own == fullPath)
        return this;
    // Compares whole path components, not characters, so "/W/Pad" isn't taken for a parent of
    // "/W/Pads". Afterwards, rest is the first component below this node.
    const auto [ownRest, rest] =
        std::mismatch(own.begin(), own.end(), fullPath.begin(), fullPath.end());
    if (ownRest != own.end())
        return nullptr;
    for (const auto& child : children_) {
        // It is valid to read rest here: a path equal to this node's has returned above, and a
        // shorter one has failed the test before the loop.
        if (child->name_ == rest->native())
            return child->findByPath(fullPath);
    }
    return nullptr;
}

// One walk finds all six. Files before the current node overwrite "previous", so the nearest
// remains; after it, the first one found is kept as "next". With X/a, X/b and Y/c around X/b,
// previous is a, next and nextInOtherFolder are c, and previousInOtherFolder stays null.
WaveTableTree::NeighbourSet WaveTableTree::collectNeighbours(const WaveTableTree& current) const {
    NeighbourSet set;
    bool hasPassed = false;
    walk([&](const WaveTableTree& node) {
        hasPassed = hasPassed || &node == &current;
        // The current file isn't its own neighbour, not even as first or last. The root needs its
        // own test, since without a wavetable folder it is no folder and would pass for a file.
        if (&node == &current || node.isFolder_ || !node.parent_)
            return;
        const auto keepFirst = [&](const WaveTableTree*& found) { found = found ? found : &node; };
        const bool isElsewhere = node.parent_ != current.parent_;
        keepFirst(set.first);
        set.last = &node;
        if (hasPassed) {
            keepFirst(set.next);
            if (isElsewhere)
                keepFirst(set.nextInOtherFolder);
        } else {
            set.previous = &node;
            if (isElsewhere)
                set.previousInOtherFolder = &node;
        }
    });
    return set;
}

const WaveTableTree& WaveTableTree::firstBranch() const {
    // The way down can end at a file, if that is all there is.
    return children_.size() == 1 ? children_.front()->firstBranch() : *this;
}
