// Objects that know their host, objects in trees, and the host that delivers broadcasts.
#pragma once

#include "AM_STD/AM_Memory.h"
#include "AudioModulesFrame/basics/AM_Message.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <string_view>

class AM_ObjectHost;

// What an object is, one bit each; broadcasts select their receivers by these.
enum AM_TypeFlag : uint32_t {
    AM_TYPE_AudioMan = 0x1,
    AM_TYPE_AudioObject = 0x2,
    AM_TYPE_AudioCircuit = 0x4,
    AM_TYPE_AudioMetaProcess = 0x8,
    AM_TYPE_AudioModulator = 0x10,  // runs once per channel group in a circuit that splits
    AM_TYPE_AudioMixer = 0x20,      // runs only while one of its modulation sources is in use
    AM_TYPE_AudioEffect = 0x40,     // takes a side chain
    AM_TYPE_AudioProxy = 0x100,     // its parameters lie in its parent's parameter block
    AM_TYPE_ViewMan = 0x200,
    AM_TYPE_ViewObject = 0x400,
    AM_TYPE_ViewControl = 0x800,
    AM_TYPE_ViewGraphic = 0x1000,
    AM_TYPE_ViewColour = 0x2000,
    AM_TYPE_MidiEvents = 0x20000,      // audio object: member of the MIDI event chain
    AM_TYPE_GateEvents = 0x40000,      // audio object: member of the gate event chain
    AM_TYPE_ActiveSwitch = 0x1000000,  // its circuit offers an "Active" switch
    AM_TYPE_AlwaysActive = 0x2000000,
    AM_TYPE_GridFlagA = 0x4000000,           // read by the effect grid
    AM_TYPE_GridFlagB = 0x8000000,           // read by the effect grid
    AM_TYPE_PublishesAllLanes = 0x40000000,  // its circuit publishes every lane after it ran
};

class AM_Object {
public:
    AM_Object() = default;
    AM_Object(const AM_Object&) = delete;
    AM_Object& operator=(const AM_Object&) = delete;
    virtual ~AM_Object();

    // Leaves the old host and registers with the new one; null for none.
    virtual void setHost(AM_ObjectHost* host);

    // Delivers at once, on the calling thread, to every other object of the host whose type flags
    // share a bit with the mask; mask 0 reaches all. Never send during a registration.
    virtual void sendMessage(uint32_t typeMask, AM_Message message);

    // An override handles its own messages and passes the rest on to its base.
    virtual void receiveMessage(AM_Object* sender, AM_Message message);

    virtual const char* getName() const { return "Object"; }

    AM_ObjectHost* getHost() const { return host_; }
    bool hasTypeFlag(uint32_t flag) const { return (typeFlags_ & flag) != 0; }
    // At any time, for an editor's objects: the host's broadcasts follow.
    void setTypeFlags(uint32_t flags);
    void clearTypeFlags(uint32_t flags);

protected:
    // Call before the object gets a host: the host keeps a copy for its broadcasts.
    void addTypeFlags(uint32_t flags) { typeFlags_ |= flags; }

private:
    friend class AM_ObjectHost;
    friend class AM_Tree;

    uint32_t typeFlags_ = 0;
    AM_ObjectHost* host_ = nullptr;
};

// A node owns its first child and its next sibling: deleting one deletes its subtree and every
// sibling behind it. Call unlink() first on a node that must go alone.
class AM_Tree : public AM_Object {
public:
    ~AM_Tree() override;

    // Runs through the subtree and the following siblings.
    void setHost(AM_ObjectHost* host) override;
    const char* getName() const override { return "Tree Object"; }

    // Puts a node, with the siblings that hang on it, behind the last sibling; takes ownership.
    virtual void appendSibling(AM_Tree* node);
    // Makes a node the last child; takes ownership.
    virtual void add(AM_Tree* node);
    virtual uint32_t countChildren() const;

    // Depth first: this node, its subtree, the following siblings. Null when nothing matches.
    virtual AM_Tree* findChild(std::string_view name);
    // Compares the first `count` characters; 0 stands for the whole given name.
    virtual AM_Tree* findChildPrefix(std::string_view name, uint32_t count = 0);

    // The first node of the topmost chain of siblings.
    AM_Tree* getRoot();
    void moveBefore(AM_Tree* node, AM_Tree* target);
    void moveToFront();
    // Takes the node out of its siblings; the caller owns it from then on.
    void unlink();

    AM_Tree* getPreviousSibling() const { return previous_; }
    AM_Tree* getNextSibling() const { return next_; }
    AM_Tree* getParent() const { return parent_; }
    AM_Tree* getFirstChild() const { return firstChild_; }

private:
    AM_Tree* previous_ = nullptr;
    AM_Tree* next_ = nullptr;
    AM_Tree* parent_ = nullptr;
    AM_Tree* firstChild_ = nullptr;
};

// The register of one instance's (or one editor's) objects, in the order in which they came.
// Without a lock: objects come and go only while no other thread broadcasts through the same host.
// A receiver may add and remove objects; every one that stays gets the message.
class AM_ObjectHost {
public:
    explicit AM_ObjectHost(int32_t capacity);
    AM_ObjectHost(const AM_ObjectHost&) = delete;
    AM_ObjectHost& operator=(const AM_ObjectHost&) = delete;
    // Tells the objects that are still registered; they live on without a host.
    virtual ~AM_ObjectHost();

    // Returns the type flags under which the object was registered.
    virtual uint32_t registerObject(AM_Object* object);
    virtual void unregisterObject(AM_Object* object);
    virtual void broadcast(AM_Object* sender, uint32_t typeMask, AM_Message message);

    // Visits the objects that a broadcast with this mask would reach.
    void forEach(uint32_t typeMask, const std::function<void(AM_Object&)>& visit);

    // Kept up to 31 characters.
    void setName(std::string_view name);
    const char* getName() const { return name_; }
    int32_t getNumObjects() const { return count_ - numGaps_; }

private:
    friend class AM_Object;

    struct Entry {
        AM_Object* object = nullptr;  // null: it has left during a walk
        uint32_t typeFlags = 0;
    };

    template <class Visit>
    void walk(uint32_t typeMask, const Visit& visit);
    Entry* find(const AM_Object* object);
    void followFlags(const AM_Object& object);
    void closeGaps();
    void grow();

    AM_STD::RecordedArray<Entry> entries_;
    int32_t count_ = 0;
    int32_t numGaps_ = 0;
    std::atomic<int32_t> numWalks_{0};
    int32_t capacity_;
    char name_[32] = "ObjectHost";
};
