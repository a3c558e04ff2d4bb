// Finds the cursors that a tree of controls uses.
#include "AM_View/manager/AM_CursorProtocol.h"

#include "AudioModulesFrame/basics/AM_Object.h"

void forEachCursorProtocol(AM_Tree* first, const std::function<void(AM_CursorProtocol&)>& visit) {
    // The next sibling is read after the visit, so visit must not delete the object.
    for (AM_Tree* object = first; object; object = object->getNextSibling()) {
        // A cast across to an unrelated base; objects without cursors give null.
        if (auto* user = dynamic_cast<AM_CursorProtocol*>(object))
            visit(*user);
        forEachCursorProtocol(object->getFirstChild(), visit);
    }
}

std::set<std::string> collectCursorNames(AM_Tree* first) {
    std::set<std::string> names;
    forEachCursorProtocol(first, [&](const AM_CursorProtocol& user) {
        // getCursorNames returns a new vector, so its strings can be moved out.
        for (std::string& name : user.getCursorNames())
            names.insert(std::move(name));
    });
    return names;
}

// A root has depth 0, its children 1.
int getTreeDepth(const AM_Tree& object) {
    return object.getParent() ? 1 + getTreeDepth(*object.getParent()) : 0;
}
