/*
 * Checks the bookkeeping of the node tree without a drawing pass: rectangles, dirty flags,
 * callbacks, searches and reports. Most tests build a Family of four overlapping nodes, change one
 * of them, and then compare the rectangles and the shared log of LoggedNode. Rectangles are
 * absolute unless a method has Rel in its name, so moving a parent has to move its children's
 * rectangles too.
 */
#include <deque>

#include "tests/libvisout/scene/logged_node.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

using Nodes = CardTest;

struct Family {
    // Adding the children in the initialisers below sets these flags, so they are cleared to let a
    // test see only its own change.
    Family() {
        for (GraphicsNode* node : {&root, &a, &b, &c})
            node->dirty = node->geometryChanged = node->childrenChanged = node->siblingsChanged = false;
    }
    // The order matters, as a parent must be built before the children that add themselves to it.
    // Node c overlaps the lower right quarter of a, but not b.
    LoggedNode root{"root", {0, 0, 400, 300}}, a{"a", {100, 50, 100, 100}, &root},
        b{"b", {110, 60, 20, 20}, &a}, c{"c", {150, 100, 200, 100}, &root};
};

// Damage is the old and the new rectangle of a joined and cut to the root: a move from x 100 to
// 350 would reach 450, but the root ends at 400, so the damage is 300 wide. Children hear of a
// move before their parent does. A negative size must not leave a negative width.
TEST_F(Nodes, NoteWhatAChangeUncoversAndTellWhoIsConcerned) {
    const struct {
        void (*change)(LoggedNode& a);
        const char* calls;
        Rect damage, child;
    } cases[] = {
        {[](auto& a) {
             a.setRect({120, 40, 10, 10});
         },
         "b:moved a:moved a:resized ",
         {100, 40, 100, 110},
         {130, 50, 20, 20}},
        {[](auto& a) {
             a.setPosition({350, 50});
         },
         "b:moved a:moved ",
         {100, 50, 300, 100},
         {360, 60, 20, 20}},
        {[](auto& a) { a.setSize(-5, 120); }, "a:resized ", {100, 50, 100, 100}, {110, 60, 20, 20}},
        {[](auto& a) { a.setSize(50, 120); }, "a:resized ", {100, 50, 100, 120}, {110, 60, 20, 20}},
        {[](auto& a) { a.setZOrder(3); }, "a:z ", {100, 50, 100, 100}, {110, 60, 20, 20}},
        {[](auto& a) { a.setVisible(false); }, "a:hidden ", {100, 50, 100, 100}, {110, 60, 20, 20}},
        {[](auto& a) { a.detach(); }, "", {100, 50, 100, 100}, {110, 60, 20, 20}},
        {[](auto& a) {
             // Child b lies 10 to the right of and below a. Its x would overflow and stays at
             // INT32_MAX, while its y becomes INT32_MIN + 10.
             a.setPosition({INT32_MAX, INT32_MIN});
         },
         "b:moved a:moved ",
         {100, 50, 100, 100},
         {INT32_MAX, INT32_MIN + 10, 20, 20}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Family f;
        c.change(f.a);
        EXPECT_EQ(LoggedNode::take_log(), c.calls);
        EXPECT_TRUE(f.root.dirty && f.root.childrenChanged && f.c.siblingsChanged);
        EXPECT_EQ(f.root.dirtyRect, c.damage);
        EXPECT_EQ(f.b.rect, c.child);
        EXPECT_GE(f.a.rect.w, 0);
    }
}

TEST_F(Nodes, DoNothingForWhatChangesNothing) {
    Family f;
    f.b.setRelRect({10, 10, 20, 20});
    f.b.setRelPosition({10, 10});
    f.b.setSize(20, 20);
    f.b.setZOrder(0);
    f.b.setVisible(true);
    // Node b is a child of a and not of the root, so nothing may be removed.
    f.root.removeChild(&f.b);
    EXPECT_FALSE(f.a.invalidateRect({200, 50, 10, 10}));
    EXPECT_EQ(LoggedNode::take_log(), "");
    EXPECT_FALSE(f.root.anyDirty() || f.b.geometryChanged || f.a.childrenChanged);

    // Cut to a, this leaves 5 x 10 at 100, 50 and the next one 10 x 10 at 120, 140. Joined they
    // span 30 x 100, and the refused call on the hidden node adds nothing.
    EXPECT_TRUE(f.a.invalidateRelRect({-5, 0, 10, 10}));
    EXPECT_TRUE(f.a.invalidateRect({120, 140, 10, 99}));
    f.a.setVisible(false);
    EXPECT_FALSE(f.a.invalidateRect(f.a.rect));
    EXPECT_EQ(f.a.dirtyRect, (Rect{100, 50, 30, 100}));
}

TEST_F(Nodes, AddedRelativeToTheirParentBringTheirChildrenAlong) {
    Family f;
    LoggedNode window("window", {10, 10, 50, 50}), label("label", {15, 15, 5, 5}, &window);
    // The window's 10, 10 counts from a at 100, 50, so window and label both shift by 100, 50.
    f.a.addRelChild(&window);
    EXPECT_EQ(window.dirtyRect, (Rect{110, 60, 50, 50}));
    EXPECT_EQ(label.rect, (Rect{115, 65, 5, 5}));
    EXPECT_EQ(LoggedNode::take_log(), "window:moved label:moved ");

    label.setVisible(false);
    LoggedNode::take_log();
    // Events also reach hidden nodes, parents before their children.
    f.a.broadcastEvent({});
    EXPECT_EQ(LoggedNode::take_log(), "a:event b:event window:event label:event ");
}

TEST_F(Nodes, BeyondTheParentsRoomStayAsTheyWere) {
    run([] {
        static Background root;
        root.setPosition({7, 7});
        // A deque keeps its elements in place as it grows, which the root needs because it keeps
        // pointers to them.
        std::deque<TestBox> boxes;
        while (root.addRelChild(&boxes.emplace_back(Rect{1, 2, 3, 4}))) continue;
        // The root takes 1024 children, and the 1025th box is refused with its parent unset and
        // its rectangle not shifted by 7, 7.
        EXPECT_EQ(boxes.size(), 1025u);
        EXPECT_EQ(root.visibleChildren->count, 1024);
        EXPECT_EQ(boxes.back().parent, nullptr);
        EXPECT_EQ(boxes.back().rect, (Rect{1, 2, 3, 4}));
        EXPECT_TRUE(printed("GraphicsNode[Background]: not enough memory to add child[Box]"));
    });
}

TEST_F(Nodes, AreFoundByPlaceTypeAndName) {
    Family f;
    EXPECT_EQ(f.root.pickChildAt({150, 100}), &f.c);
    // Right and lower edges are exclusive: c covers x 150 to 349 and y 100 to 199.
    EXPECT_EQ(f.root.pickChildAt({350, 100}), nullptr);
    EXPECT_EQ(f.root.pickChildAt({349, 200}), nullptr);
    f.c.pickable = false;
    EXPECT_EQ(f.root.pickChildAt({150, 100}), &f.a);
    EXPECT_EQ(f.root.deepestAt({110, 60}), &f.b);

    f.a.type = 1;
    f.a.setId(5);
    EXPECT_EQ(f.b.findAncestorOfType(1), &f.a);
    // The search begins at the node itself, and 2 is the type a LoggedNode has by default. The
    // searches by id and name below look at direct children only where b is concerned: it is a
    // grandchild and is not found.
    EXPECT_EQ(f.b.findAncestorOfType(2), &f.b);
    EXPECT_EQ(f.c.findAncestorOfType(1), nullptr);
    EXPECT_EQ(f.root.findChildById(5), &f.a);
    EXPECT_EQ(f.root.findChildByName("b"), nullptr);
    EXPECT_TRUE(f.b.isDescendantOf(&f.root) && !f.b.isDescendantOf(&f.b));
}

TEST_F(Nodes, KnowWhetherVideoLiesBelow) {
    Family f;
    LoggedNode inside("inside", {300, 150, 9, 9}, &f.c), apart("apart", {0, 0, 9, 9}, &f.root);
    // The video in b counts for c because c overlaps b's parent a, though not b itself. The node
    // inside c inherits the answer, while a and b are not over their own video.
    f.b.setHasVideo(true);
    EXPECT_TRUE(f.c.isOverVideo() && inside.isOverVideo());
    EXPECT_FALSE(apart.isOverVideo() || f.a.isOverVideo() || f.b.isOverVideo());
    f.b.setVisible(false);
    EXPECT_FALSE(f.c.isOverVideo());

    f.c.setHasVideo(true);
    // Marks what lies below the video in c: a overlaps it, and b is marked along with a.
    f.root.markUnderVideo();
    EXPECT_TRUE(inside.isOverVideo() && f.a.underVideo && f.b.underVideo);
    EXPECT_FALSE(apart.underVideo || inside.underVideo);
}

TEST_F(Nodes, ReportThemselves) {
    run([] {
        Family f;
        f.root.setPosition({10, 0});
        NodeInfo info;
        f.a.fillInfo(&info);
        // The root's move by 10 took a along. A child of the root reports its absolute place, but
        // b, one level deeper, reports its place relative to a.
        EXPECT_EQ(info.rect, (Rect{110, 50, 100, 100})) << "below a root";
        f.b.fillInfo(&info);
        EXPECT_EQ(info.rect, (Rect{10, 10, 20, 20}));

        f.a.setId(5);
        // Only the first 32 characters of a name are kept.
        f.b.setName("0123456789abcdef0123456789ABCDEF and more");
        clear_console();
        f.b.dump();
        f.a.dumpChildren();
        EXPECT_EQ(lines(),
                  "type:     Box\nname:     0123456789abcdef0123456789ABCDEF\noutput:   0\nparent:   5\n"
                  "visible:  true\nrect:     [120, 60, 20, 20]\nz order:  0\nchildren: 0\n"
                  "BEGIN CHILDREN Box\nCHILD[0] = Box\nEND CHILDREN\n");
    });
}

}  // namespace
}  // namespace mv
