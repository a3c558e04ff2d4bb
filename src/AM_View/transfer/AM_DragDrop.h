// A drag over the editor: its state, what receivers see of it, and what they answer.
#pragma once

#include "AM_View/transfer/AM_Clipboard.h"
#include "AM_View/transfer/AM_StringProvider.h"
#include "Platform/AM_Geometry.h"

#include <functional>
#include <optional>

namespace AM_DragDrop {

namespace Operation = AM_Clipboard::Operation;

// The keys held during a drag. These are not the bits of mouse events.
namespace Key {
constexpr unsigned shift = 1;
constexpr unsigned control = 2;
constexpr unsigned alt = 4;
}  // namespace Key

// What a drop would do. As it is made, it refuses.
struct DropDescription {
    std::uint32_t count = 0;  // of the items that would be taken
    std::string message = "Not Allowed";
    std::string insertText;                     // stands for "%1" in the message, or
    std::string placeholder;                    // for this name in braces
    std::uint32_t operation = Operation::none;  // the effect: one of Operation; none refuses
    bool isProvisional = false;                 // the receiver is still counting

    // The message with the insert text in its place.
    std::string text() const;
};

// One per editor, reset between drags.
class SessionCore {
public:
    enum class State {
        idle,
        pending,  // a control was pressed that may start a drag
        active,
    };

    // Makes the drag pending; the window begins it when the pointer has gone far enough.
    void offer(AM_Clipboard::Initiator& initiator);
    // Forgets items and initiator, and resets the description.
    void reset();

    const DropDescription& description() const { return shown_; }
    void setDescription(DropDescription description);
    void resetDescription();
    // Whether the description's texts have changed since the last call.
    bool takeDescriptionChange();

    // For receivers that take long to answer: their last question in this drag, and the answer.
    struct KeptAnswer {
        std::string question;
        DropDescription description;
        // While that is provisional: gives the final one once it is known.
        std::function<std::optional<DropDescription>()> settle;
    };

    State state = State::idle;
    KeptAnswer keptAnswer;
    AM_Clipboard::Clipboard content;
    vec2 pointer;       // in view coordinates
    unsigned keys = 0;  // Key bits
    DropDescription requestedDescription;

private:
    friend class Session;
    DropDescription shown_;
    bool descriptionChanged_ = false;
    bool droppedInside_ = false;
};

// The drag as a receiver sees it. Its text is that of the description in force.
class Session : public AM_StringProvider {
public:
    explicit Session(SessionCore& core) : core_(core) {}

    SessionCore& core() { return core_; }
    AM_Clipboard::Clipboard& content() { return core_.content; }
    // Null for a drag from outside this editor.
    AM_Clipboard::Initiator* initiator() const { return core_.content.initiator(); }
    std::uint32_t allowedOperations() const { return core_.content.allowedOperations(); }
    vec2 position() const { return core_.pointer; }
    unsigned keys() const { return core_.keys; }

    // The operation of the description in force: what performDrop() is to do.
    std::uint32_t chosenOperation() const { return core_.shown_.operation; }
    void setChosenOperation(std::uint32_t operation) { core_.shown_.operation = operation; }

    // Whether the editor's own drag was dropped on the editor.
    void setSessionFlag(bool droppedInside) { core_.droppedInside_ = droppedInside; }
    bool getSessionFlag() const { return core_.droppedInside_; }

    std::string getString() const override { return core_.shown_.text(); }

private:
    SessionCore& core_;
};

// Mixed into the controls that take drops.
class Receiver {
public:
    virtual ~Receiver() = default;

    // The drag has come over the receiver. The base requests a description that refuses.
    virtual void dragOver(Session& session);
    // Asked at every move. The base answers the requested description.
    virtual DropDescription getDropDescription(Session& session);
    virtual void dragLeave(Session& session);
    // True when it took the items.
    virtual bool performDrop(Session& session) = 0;
};

}  // namespace AM_DragDrop
