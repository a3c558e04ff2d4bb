// The index of the wavetable files below the data folder's "Wavetables" folder.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

struct ProductNames;

// A node: a file, or a folder with its files and then those sub-folders that hold any. A tree never
// changes once it is scanned, so that the editors of a process can share it whatever their threads;
// its nodes live as long as somebody holds the root.
class WaveTableTree {
public:
    using Root = std::shared_ptr<const WaveTableTree>;
    using Nodes = std::vector<std::unique_ptr<WaveTableTree>>;

    enum class Scan { whenMissing, again };
    // The process's tree. Without a wavetable folder, its root is no folder and has an empty path.
    static Root build(const ProductNames& product, Scan scan = Scan::whenMissing);

    // The files around a node, in the order of a walk through the whole tree; null where there is
    // none.
    struct NeighbourSet {
        const WaveTableTree* next = nullptr;
        const WaveTableTree* previous = nullptr;
        const WaveTableTree* nextInOtherFolder = nullptr;
        const WaveTableTree* previousInOtherFolder = nullptr;
        const WaveTableTree* first = nullptr;
        const WaveTableTree* last = nullptr;
    };

    std::string_view getName() const { return parent_ ? std::string_view(name_) : "Wavetables"; }
    std::filesystem::path getFullPath() const;
    std::filesystem::path getRelativePath() const;
    bool isFolder() const { return isFolder_; }
    const WaveTableTree* getParent() const { return parent_; }
    const Nodes& getChildren() const { return children_; }
    // Of the root: too large for one menu, now or at an earlier scan of this folder.
    bool isLargeCollection() const { return isLargeCollection_; }

    // These look at this node and all below it.
    const WaveTableTree* findByPath(const std::filesystem::path& fullPath) const;
    NeighbourSet collectNeighbours(const WaveTableTree& current) const;
    // The first node on the way down that hasn't exactly one child.
    const WaveTableTree& firstBranch() const;

    // Each folder before what it holds.
    template <typename Visit>
    void walk(const Visit& visit) const {
        visit(*this);
        for (const auto& child : children_)
            child->walk(visit);
    }

private:
    class Scanner;

    std::string name_;  // of the root: its whole path
    bool isFolder_ = false;
    bool isLargeCollection_ = false;
    const WaveTableTree* parent_ = nullptr;
    Nodes children_;
};
