// The names of the cursors that controls use, and two walks over a tree of GUI objects.
#pragma once

#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

class AM_Tree;

// Stands wherever no cursor is set.
constexpr std::string_view defaultCursorName() {
    return "System.Arrow";
}

// Mixed into the controls that show named cursors, so that these are listed and saved.
class AM_CursorProtocol {
public:
    virtual std::vector<std::string> getCursorNames() const = 0;
    virtual ~AM_CursorProtocol() = default;
};

// Both go depth first through the object, its subtree and the siblings behind it.
void forEachCursorProtocol(AM_Tree* first, const std::function<void(AM_CursorProtocol&)>& visit);
std::set<std::string> collectCursorNames(AM_Tree* first);

// The number of its ancestors.
int getTreeDepth(const AM_Tree& object);
