// The editor's cursors, by their names, and the one that its window shows.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

class AM_ViewCursor;
class AM_ViewMan;

class AM_ViewCursors {
public:
    explicit AM_ViewCursors(AM_ViewMan& viewMan);
    ~AM_ViewCursors();

    // False, and the cursor stays with the caller, when its name is taken.
    bool insertCursor(std::unique_ptr<AM_ViewCursor>&& cursor);
    // Takes the place of the cursor of the same name.
    void replaceCursor(std::unique_ptr<AM_ViewCursor> cursor);
    // Null for a name without a cursor, which is reported once.
    AM_ViewCursor* getCursor(std::string_view name) const;
    // In the order of their names.
    std::vector<AM_ViewCursor*> getCursors() const;
    // Null is the arrow. Returns the cursor that was shown before.
    AM_ViewCursor* setCursor(AM_ViewCursor* cursor);
    AM_ViewCursor* getCurrentCursor() const { return current_; }
    // Leaves only the system's cursors.
    void reset();
    void deleteAll();

private:
    void show() const;

    AM_ViewMan& viewMan_;
    std::map<std::string, std::unique_ptr<AM_ViewCursor>, std::less<>> byName_;
    mutable std::set<std::string, std::less<>> missing_;
    AM_ViewCursor* current_ = nullptr;
};
