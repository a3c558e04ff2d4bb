// The object tree: order, ownership and messages.
#include "AudioModulesFrame/basics/AM_Object.h"

#include "AudioModulesFrame/basics/AM_Messages.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <vector>

namespace AM_Object_test {

// Builds small trees of Node objects and checks three things: the order of siblings, who deletes
// whom, and which objects a host reaches. A node attached to a tree takes part in the host of that
// tree, and messages sent with a type mask arrive in Node::receiveMessage, which records each News
// with its sender. Deletions are counted through a pointer that the nodes of a test share.
struct News {
    static constexpr uint32_t number = 1000;
    int value;
};
using Other = AM_Notice<1001>;

// Equality compares the sender's address, so two nodes with the same name remain different
// senders.
struct Received {
    const AM_Object* sender;
    int value;
    bool operator==(const Received&) const = default;
};

class Node : public AM_Tree {
public:
    explicit Node(std::string name, uint32_t flags = 0, int* deletions = nullptr)
        : name_(std::move(name)), deletions_(deletions) {
        addTypeFlags(flags);
    }
    ~Node() override {
        if (deletions_)
            ++*deletions_;
    }
    const char* getName() const override { return name_.c_str(); }
    // Other message numbers give null and leave no record. The call to the base class must stay:
    // Node has no code for an introduction, yet the sender of one expects its News back.
    void receiveMessage(AM_Object* sender, AM_Message message) override {
        if (const auto* news = message.as<News>())
            received.push_back({sender, news->value});
        AM_Tree::receiveMessage(sender, message);
    }

    std::vector<Received> received;

private:
    std::string name_;
    int* deletions_;
};

std::string childNames(const AM_Tree& parent) {
    std::string names;
    for (const AM_Tree* child = parent.getFirstChild(); child; child = child->getNextSibling()) {
        // Order alone wouldn't reveal a child that was moved but still points to another parent.
        EXPECT_EQ(child->getParent(), &parent);
        names += child->getName();
    }
    return names;
}

TEST(Tree, KeepsItsOrderAndOwnsWhatHangsOnIt) {
    int deletions = 0;
    auto root = std::make_unique<Node>("root", 0, &deletions);
    for (const char* name : {"A", "B", "C", "N", "D"})
        root->add(new Node(name, 0, &deletions));
    root->findChild("C")->add(new Node("leaf", 0, &deletions));
    EXPECT_EQ(root->findChild("leaf")->getRoot(), root.get());
    EXPECT_EQ(root->findChildPrefix("le"), root->findChild("leaf"));
    EXPECT_EQ(root->findChild("nobody"), nullptr);

    root->findChild("N")->moveToFront();
    EXPECT_EQ(childNames(*root), "NABCD");
    root->moveBefore(root->findChild("N"), root->findChild("D"));
    EXPECT_EQ(childNames(*root), "ABCND");

    // The pointer takes over A, which must then be unlinked; otherwise the root would delete it as
    // well.
    const std::unique_ptr<AM_Tree> alone(root->findChild("A"));
    alone->unlink();
    EXPECT_EQ(childNames(*root), "BCND");

    delete root->findChild("C");  // with its leaf and the siblings behind it
    EXPECT_EQ(childNames(*root), "B");
    // C, its leaf, N and D. With B and the root the count reaches 6 of 7, as A still belongs to
    // the pointer above.
    EXPECT_EQ(deletions, 4);
    root.reset();
    EXPECT_EQ(deletions, 6);
}

TEST(ObjectHost, BroadcastsByTypeToAllButTheSender) {
    AM_ObjectHost host(2);  // grows
    Node root("root", 0x1);
    root.setHost(&host);
    auto* module = new Node("module", 0x2);
    // The part hangs on the module before the module joins the tree, so the host has to take in a
    // whole branch and grow from 2 places to 3.
    module->add(new Node("part", 0x6));
    root.add(module);
    auto* part = static_cast<Node*>(root.findChild("part"));
    EXPECT_EQ(host.getNumObjects(), 3);

    // Flags 0x6 contain 0x4, so only the part hears this; a mask of 0 reaches all objects except
    // the sender.
    root.sendMessage(0x4, News{7});
    root.sendMessage(0, News{8});
    root.sendMessage(0, Other{});
    EXPECT_EQ(module->received, (std::vector<Received>{{&root, 8}}));
    EXPECT_EQ(part->received, (std::vector<Received>{{&root, 7}, {&root, 8}}));

    module->sendMessage(0x1, AM_Message_Introduce{News{9}});
    EXPECT_EQ(module->received.back(), (Received{&root, 9}));

    module->unlink();
    delete module;
    EXPECT_EQ(host.getNumObjects(), 1);
}

TEST(ObjectHost, KeepsItsOrderWhileObjectsLeaveDuringAWalk) {
    AM_ObjectHost host(8);
    Node a("a", 0x1), b("b", 0x1), c("c", 0x1), d("d", 0x1), e("e", 0x2);
    for (Node* node : {&a, &b, &c, &d, &e})
        node->setHost(&host);
    // Flags change after the objects have joined, and the host must follow: e is now visited, d no
    // longer.
    e.setTypeFlags(0x1);
    d.clearTypeFlags(0x1);

    std::string visited;
    host.forEach(0x1, [&](AM_Object& object) {
        visited += object.getName();
        if (&object == &b)
            a.setHost(nullptr);
    });
    EXPECT_EQ(visited, "abce");

    visited.clear();
    c.setHost(nullptr);
    host.forEach(0, [&](AM_Object& object) { visited += object.getName(); });
    EXPECT_EQ(visited, "bde");
    EXPECT_EQ(host.getNumObjects(), 3);
}

TEST(ObjectHost, ObjectsSurviveIt) {
    auto host = std::make_unique<AM_ObjectHost>(8);
    Node object("object");
    object.setHost(host.get());
    // The host goes first here. It has to clear the object's pointer, or the object would later
    // turn to a deleted host.
    host.reset();
    EXPECT_EQ(object.getHost(), nullptr);
}

}  // namespace AM_Object_test
