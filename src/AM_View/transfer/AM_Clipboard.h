// The items of one copy, paste or drag, and the interface of the controls that offer them.
#pragma once

#include "AM_View/transfer/AM_ClipboardItem.h"

class AM_Graphic;

namespace AM_Clipboard {

class Clipboard;

// What a drop does. A receiver chooses one; an initiator allows a set of them.
namespace Operation {
constexpr std::uint32_t none = 0;
constexpr std::uint32_t unpack = 1;  // or whatever the receiver does by default; shown as a move
constexpr std::uint32_t move = 2;
constexpr std::uint32_t copy = 4;
constexpr std::uint32_t link = 8;
constexpr std::uint32_t assign = 16;  // a value or a mark; shown as a move
constexpr std::uint32_t addTag = 32;  // shown as a copy
}  // namespace Operation

// The label that follows the pointer during a drag. What is left out takes the editor's own look.
struct DragImageStyle {
    std::string label;                        // empty: the name of the item's file
    std::optional<std::uint32_t> background;  // 0xRRGGBBAA
    std::optional<std::uint32_t> frame;
    float fontSize = 0.0f;
    AM_Graphic* icon = nullptr;  // drawn in front of the label
};

// A control that can start a drag.
class Initiator : public Watched {
public:
    virtual ~Initiator() = default;

    // The drag begins: put its items into the content.
    virtual void dragStarted(Clipboard& content) = 0;
    // A set of Operation bits; asked after dragStarted().
    virtual std::uint32_t allowedOperations() = 0;
    // A drop has moved these files away.
    virtual void itemsMoved(const std::vector<Path>& paths, bool droppedInside);
    // The short type of the module whose items these are.
    virtual std::string getSourceName() { return {}; }
    // Asked for the first item.
    virtual DragImageStyle getDragImageStyle(const Item& item) = 0;
};

// Pointers to items and representations hold until the content changes.
class Clipboard {
public:
    struct Match {
        Item* item;
        const Representation* representation;  // the item's first that matches
    };

    std::vector<Item>& items() { return items_; }
    const std::vector<Item>& items() const { return items_; }
    bool isEmpty() const { return items_.empty(); }
    // Rises with every change.
    std::uint64_t changeCount() const { return changeCount_; }

    Item& addItem(Item item);
    // Also forgets the initiator and the allowed operations.
    void clear();

    // Who offers the items; null when they come from another program or editor, or it has gone.
    Initiator* initiator() const { return initiatorLife_.expired() ? nullptr : initiator_; }
    void setInitiator(Initiator& initiator);
    std::uint32_t allowedOperations() const { return allowedOperations_; }
    void setAllowedOperations(std::uint32_t operations) { allowedOperations_ = operations; }

    std::vector<Match> findAll(const Query& query);
    Item* findItem(const Query& query);
    std::vector<Item*> findItems(const Query& query);
    std::size_t countItems(const Query& query) const;

    // Items that hold the text itself come before those that hold a file or data.
    std::optional<std::string> getText(Type type = Type::text) const;
    // Of the first item with such a file. No value if the file isn't written yet, only promised.
    std::optional<Path> getPath(Type type) const;
    // The existing files that match; with a list, only of the items that fit it.
    std::vector<Path> getCompatiblePaths(const Query& query,
                                         const ListIdentity* list = nullptr) const;
    // Of each item that fits the list, its file of the first of the types that it has; without
    // types, of those that the list accepts.
    std::vector<Path> getPresetPaths(const ListIdentity& list,
                                     const std::optional<std::vector<Type>>& types = {}) const;

private:
    const Item* firstMatch(const Query& query) const;

    std::vector<Item> items_;
    Initiator* initiator_ = nullptr;
    std::weak_ptr<void> initiatorLife_;
    std::uint32_t allowedOperations_ = Operation::none;
    std::uint64_t changeCount_ = 0;
};

Item& copyTextToClipboard(Clipboard& content, std::string text);

}  // namespace AM_Clipboard
