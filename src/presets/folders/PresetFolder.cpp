// A folder's place in the tree, and the ways through it.
#include "presets/folders/PresetFolder.h"

#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTree.h"

#include <deque>

// Keeps a tree in which each folder owns its children and knows its parent, its position among its
// siblings, its depth and its tree path. Attaching a child sets these four together, and the walks
// by rows rely on the positions being exact. Changes to the children, to expansion or to hiding
// make the tree forget its views, which would otherwise show the old rows. Presets and counts come
// from the query that a subclass supplies, and drop descriptions from its describeDrop, whose
// answer is kept between calls.
PresetFolder::PresetFolder(ModulePresetList& list, std::string name, Look look)
    : list_(list), name_(std::move(name)), look_(std::move(look)) {}

PresetFolder::~PresetFolder() = default;

std::string PresetFolder::getFileName() const {
    return PresetFiles::makeSafeName(getLabel());
}

AM_Graphic* loadFolderIcon(AM_ViewMan& viewMan, const std::string& iconName) {
    // The bare name comes last, for names that already carry an extension. An empty name finds
    // nothing.
    for (const char* extension : {".svg", ".SVG", ""})
        if (AM_Graphic* icon =
                iconName.empty() ? nullptr : viewMan.resources().findGraphic(iconName + extension))
            return icon;
    return nullptr;
}

AM_Graphic* PresetFolder::getIcon(bool isWanted) const {
    return isWanted ? loadFolderIcon(list_.getViewMan(), look_.iconName) : nullptr;
}

PresetFolder& PresetFolder::attach(std::unique_ptr<PresetFolder> child) {
    child->parent_ = this;
    // Taken before the child is added, so it is the index that the child is about to get.
    child->position_ = children_.size();
    child->depth_ = depth_ + 1;
    child->dbPath_ = dbPath_.join(child->name_);
    list_.tree().forgetTreeViews();
    return *children_.emplace_back(std::move(child));
}

void PresetFolder::setSubFolders(
    const std::vector<std::string>& names,
    const std::function<std::unique_ptr<PresetFolder>(std::size_t)>& make) {
    // Same names in the same order: nothing is touched and the tree's views stay valid.
    if (std::ranges::equal(children_, names, {}, &PresetFolder::name_))
        return;
    // A multimap, so that two children of the same name both survive; each extract takes one of
    // them.
    std::unordered_multimap<std::string, std::unique_ptr<PresetFolder>> former;
    for (std::unique_ptr<PresetFolder>& child : std::exchange(children_, {}))
        former.emplace(child->name_, std::move(child));
    for (std::size_t position = 0; position < names.size(); ++position) {
        auto kept = former.extract(names[position]);
        // A kept child goes back under the same parent and name, so its depth and path stay right
        // for its whole branch; just its position can change.
        attach(kept ? std::move(kept.mapped()) : make(position));
    }
    // What is left bears none of the wanted names. It is handed to the tree instead of being
    // deleted here, since a handler may still hold a pointer to it.
    for (auto& [name, child] : former)
        list_.tree().retire(std::move(child));
}

// A depth above 0 implies a parent, so the recursion can't meet null. From depth 4, asking for 1
// climbs three steps; asking for 6 gives the folder itself.
PresetFolder& PresetFolder::getAncestorAtDepth(std::uint32_t depth) {
    return depth_ > depth ? parent_->getAncestorAtDepth(depth) : *this;
}

bool PresetFolder::isWithin(const PresetFolder& ancestor) const {
    return this == &ancestor || (parent_ && parent_->isWithin(ancestor));
}

// The bounds check also serves callers that subtract 1 from 0: the unsigned result wraps to a huge
// number and gives null.
PresetFolder* PresetFolder::subFolderAt(std::size_t position) const {
    return position < children_.size() ? children_[position].get() : nullptr;
}

std::vector<PresetFolder*> PresetFolder::getVisibleChildren() const {
    std::vector<PresetFolder*> children;
    for (const auto& child : children_)
        children.push_back(child.get());
    return children;
}

PresetFolder* PresetFolder::firstSubFolder() const {
    return subFolderAt(0);
}

PresetFolder* PresetFolder::lastSubFolder() const {
    return subFolderAt(children_.size() - 1);
}

// With two children, the first holding 3 leaves, it gives 5 if all are counted or the first is
// expanded, else 2.
std::uint32_t PresetFolder::countSubFolders(bool all) const {
    std::uint32_t count = 0;
    for (const auto& child : children_)
        count += 1 + (all || child->isExpanded_ ? child->countSubFolders(all) : 0);
    return count;
}

PresetFolder* PresetFolder::next(bool throughCollapsed) const {
    if (!children_.empty() && (isExpanded_ || throughCollapsed))
        return firstSubFolder();
    // Climbs until an ancestor has a following sibling. From the last leaf of the first branch
    // this reaches the second branch; from the very last folder it ends at the root with null.
    for (const PresetFolder* folder = this; folder->parent_; folder = folder->parent_)
        if (PresetFolder* sibling = folder->parent_->subFolderAt(folder->position_ + 1))
            return sibling;
    return nullptr;
}

PresetFolder* PresetFolder::previous(bool throughCollapsed) const {
    if (!parent_)
        return nullptr;
    PresetFolder* folder = parent_->subFolderAt(position_ - 1);
    // For a first child the row above is its parent, but the root has no row.
    if (!folder)
        return parent_->isRoot() ? nullptr : parent_;
    // The row above is the last open descendant of the previous sibling, not the sibling itself.
    while (!folder->children_.empty() && (folder->isExpanded_ || throughCollapsed))
        folder = folder->lastSubFolder();
    return folder;
}

PresetFolder* PresetFolder::findSubFolder(
    const std::function<bool(PresetFolder&)>& predicate) const {
    for (const auto& child : children_)
        if (predicate(*child))
            return child.get();
    // Each branch is searched to its bottom before the next, so a deep match in the first branch
    // wins over a shallower one in the second.
    for (const auto& child : children_)
        if (PresetFolder* found = child->findSubFolder(predicate))
            return found;
    return nullptr;
}

PresetFolder* PresetFolder::findSubFolderByName(std::string_view name, bool fileFoldersOnly) const {
    return findSubFolder([&](PresetFolder& folder) {
        return folder.name_ == name && (!fileFoldersOnly || folder.asFileFolder());
    });
}

void PresetFolder::forEachFolder(const std::function<void(PresetFolder&)>& function) {
    for (std::deque<PresetFolder*> waiting = {this}; !waiting.empty(); waiting.pop_front()) {
        function(*waiting.front());
        // Children are read after the function has run, so sub-folders that it has just made for
        // this folder are visited too.
        for (const auto& child : waiting.front()->children_)
            waiting.push_back(child.get());
    }
}

void PresetFolder::dumpTree() const {
    AM_STD::traceFormat("{} - {}", depth_, name_);
    for (const auto& child : children_)
        child->dumpTree();
}

void PresetFolder::setExpanded(bool expanded) {
    if (std::exchange(isExpanded_, expanded) != expanded)
        list_.tree().forgetTreeViews();
}

bool PresetFolder::isHidden() const {
    return look_.hiddenBy ? list_.preferences().get(*look_.hiddenBy) : isHidden_;
}

void PresetFolder::setHidden(bool hidden) {
    // With a preference, isHidden reads that and ignores this field.
    isHidden_ = hidden;
    if (look_.hiddenBy)
        list_.preferences().set(*look_.hiddenBy, hidden);
    list_.tree().forgetTreeViews();
}

// Folders directly below the root are visible unless hidden themselves; whether the root is
// expanded or hidden doesn't matter.
bool PresetFolder::isVisible() const {
    return !isHidden() &&
           (!parent_ || parent_->isRoot() || (parent_->isExpanded_ && parent_->isVisible()));
}

PresetFolder::Items PresetFolder::getPresets() {
    const PresetQuery query = getQuery();
    const auto* database = list_.library().getDatabase(LibraryDatabase::Access::read);
    if (!database || query.empty())
        return {};
    return makePresetListItems(database->queryPresetListBound(query.list, query.values));
}

std::uint32_t PresetFolder::countPresets() {
    const PresetQuery query = getQuery();
    const auto* database = list_.library().getDatabase(LibraryDatabase::Access::read);
    return database && !query.empty() ? database->queryCountBound(query.count, query.values) : 0;
}

PresetFolder::Paths PresetFolder::getPresetPaths() {
    Paths files;
    for (const PresetListItem& item : getPresets())
        files.push_back(item.getPath());
    return files;
}

// The base class has no content of its own, so a leaf answers false unless its class overrides
// this.
bool PresetFolder::hasContent() const {
    return std::ranges::any_of(children_, &PresetFolder::hasContent);
}

std::string PresetFolder::getRemoveText() const {
    return list_.prompts().text("Move to Trash");
}

void PresetFolder::addRemoveEntry(AM_Menu::Menu& menu) {
    menu.addAction(getRemoveText(), AM_Menu::verbatim, [this] { remove(); })
        .setEnabled(canRemove());
}

AM_DragDrop::DropDescription PresetFolder::getDropDescription(AM_DragDrop::Session& session) {
    // Holds what the answer depends on besides the dragged content, which belongs to the session.
    // While this text stays the same, describeDrop isn't run again as the pointer moves.
    const std::string question =
        fmt::format("{} {} {} {}", list_.notices().getRevision(), list_.library().canWrite(),
                    session.keys(), getDBPath().text());
    auto& [known, description, settle] = session.core().keptAnswer;
    if (std::exchange(known, question) != question) {
        // Cleared before describing, so an earlier folder's pending answer can't replace the new
        // one.
        settle = nullptr;
        description =
            list_.library().canWrite() ? describeDrop(session) : AM_DragDrop::DropDescription();
    } else if (const auto settled = settle ? settle() : std::nullopt) {
        // The final answer has come and is asked for once. Until then settle gives nothing and the
        // provisional description stays.
        settle = nullptr;
        description = *settled;
    }
    description.isProvisional = settle != nullptr;
    session.setChosenOperation(description.operation);
    return description;
}
