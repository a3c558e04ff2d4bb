// The folder tree as the source of dragged folders, and as the target of drops.
#include "AM_View/Controls/browser/AM_View_PresetManager.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "presets/lists/LongWork.h"
#include "presets/lists/ModulePresetList.h"

namespace {

constexpr float autoScrollZone = 5.28f;
constexpr int64_t autoScrollInterval = 100'000'000;  // nanoseconds

}  // namespace

void AM_View_PresetManager::dragStarted(AM_Clipboard::Clipboard& content) {
    if (PresetFolder* folder = findFolder(pressedFolder_))
        folder->addToClipboard(content, dragMode_);
}

std::uint32_t AM_View_PresetManager::allowedOperations() {
    const PresetFolder* folder = findFolder(pressedFolder_);
    return folder ? folder->getDragOperations(dragMode_) : AM_Clipboard::Operation::copy;
}

AM_Clipboard::DragImageStyle AM_View_PresetManager::getDragImageStyle(const AM_Clipboard::Item&) {
    AM_Clipboard::DragImageStyle style;
    if (const PresetFolder* folder = findFolder(pressedFolder_)) {
        style.label = folder->getName();
        style.fontSize = textSize_;
        style.icon = folder->getIcon(dragMode_ != FolderDragMode::packed);
    }
    return style;
}

void AM_View_PresetManager::setDropTarget(const DbPath& folder) {
    invalidateIf(std::exchange(dropTarget_, folder) != folder);
}

AM_DragDrop::DropDescription AM_View_PresetManager::getDropDescription(
    AM_DragDrop::Session& session) {
    const vec2 point = session.position();
    PresetFolder* folder = rowAtPoint(point).folder;
    const bool isOpen = isOpenFor(session);
    autoScroll_ = 0;
    if (isOpen && point.y < getBounds().y + autoScrollZone && scroller_.first() > 0)
        autoScroll_ = -1;
    else if (isOpen && point.y > getBounds().bottom() - autoScrollZone && !scroller_.isAtEnd())
        autoScroll_ = 1;

    AM_DragDrop::DropDescription description;
    if (isOpen && folder && autoScroll_ == 0)
        description = folder->getDropDescription(session);
    const bool isTaken = description.operation != AM_Clipboard::Operation::none;
    setDropTarget(isTaken ? folder->getDBPath() : DbPath());
    return description;
}

void AM_View_PresetManager::scrollDuringDrag() {
    const int64_t now = viewMan().clock().getTime();
    if (autoScroll_ == 0 || now - lastScrollStep_ <= autoScrollInterval)
        return;
    lastScrollStep_ = now;
    invalidateIf(scroller_.scrollBy(autoScroll_));
}

void AM_View_PresetManager::dragLeave(AM_DragDrop::Session&) {
    autoScroll_ = 0;
    setDropTarget({});
}

// Onto the folder that was outlined, even if the rows have moved since.
bool AM_View_PresetManager::performDrop(AM_DragDrop::Session& session) {
    PresetFolder* folder = isOpenFor(session) ? findFolder(dropTarget_) : nullptr;
    dragLeave(session);
    if (!folder)
        return false;
    ModulePresetList& list = *getList();
    PresetFolder::Paths arrived = folder->performDrop(session);
    const bool isTaken = !arrived.empty();
    // Thousands of paths take a tick to free.
    LongWork(list, "Updating preset database", arrived.size()).doAside([&] { arrived = {}; });
    return isTaken;
}
