/*
 * Tests the node tree, largely through a trace: each Probe appends to one global string when it is
 * drawn, enters or leaves, and a test compares the string with the order it expects. Callbacks on
 * the probes change the tree in the middle of such a pass. Other tests check transforms, cascading
 * color and opacity, cloning and the refusal of invalid children. For cameras, a fake renderer
 * marks the passes in the same string.
 */
#include "tests/support/uikit/KitTest.h"
#include "uikit/action/Tweens.h"
#include "uikit/clip/ClippingNode.h"
#include "uikit/node/Layer.h"
#include "uikit/node/ProtectedNode.h"
#include "uikit/render/IRenderer.h"
#include "uikit/sprite/RenderTexture.h"

namespace cocos2d {
namespace {

std::string g_trace;

// Appends its name to the trace when it is drawn, "+name" when it enters, and "-name" when it leaves.
struct Probe : ProtectedNode {
    void draw(IRenderer *, const Mat4 &transform, uint32_t drawFlags) override {
        g_trace += getName();
        // Elements 12 and 13 of a column-major matrix are its translation, so this is where the
        // node's own origin lands.
        origin = {transform.m[12], transform.m[13]};
        flags = drawFlags;
        if (whenDrawn) whenDrawn();
    }
    void onEnter() override {
        // The name is added before the base class passes the call on, so a parent precedes its
        // children in the trace, as in "+p+c".
        g_trace += "+" + getName();
        Node::onEnter();
        if (whenEntered) whenEntered();
    }
    void onExit() override {
        g_trace += "-" + getName();
        Node::onExit();
        if (whenLeft) whenLeft();
    }
    Vec2 origin;
    uint32_t flags = 0;
    std::function<void()> whenDrawn, whenEntered, whenLeft;
};

struct NodeTest : KitTest {
    NodeTest() { g_trace.clear(); }
    static Probe *add(Node *parent, const std::string &name, int z = 0) { return addTo<Probe>(parent, z, name); }
    // Until a caller attaches or retains the probe, only the autorelease pool owns it, and the
    // next tick would destroy it.
    static Probe *make(const std::string &name) {
        Probe *probe = makeAutoreleased<Probe>();
        probe->setName(name);
        return probe;
    }
    // Draws one frame without a renderer, which the probes ignore. Clearing first drops what
    // entering and leaving nodes have written, and the exchange leaves the trace empty for the
    // next step.
    std::string frame() {
        g_trace.clear();
        scene->visit(nullptr, Mat4::IDENTITY, 0);
        return std::exchange(g_trace, {});
    }
};

TEST_F(NodeTest, RotatesClockwiseAndScalesAroundItsAnchor) {
    Node *parent = addTo(scene), *node = addTo(parent);
    parent->setPosition(1000, 0);
    node->setPosition(100, 200);
    node->setContentSize({40, 20});
    EXPECT_EQ(node->getBoundingBox(), Rect(100, 200, 40, 20));
    node->setAnchorPoint({0.5f, 0.5f});
    node->setScaleX(2);
    node->setRotation(90);
    // The anchor, at (20, 10) in the node, stays on the position. (40, 10) is 20 to its right, 40
    // after scaling, and a clockwise quarter turn makes that 40 down: 200 - 40 = 160.
    EXPECT_THAT(node->convertToWorldSpace({20, 10}), IsNear(1100, 200));
    EXPECT_THAT(node->convertToWorldSpace({40, 10}), IsNear(1100, 160));
    EXPECT_THAT(node->convertToNodeSpace({1110, 160}), IsNear(40, 20));
    const Rect box = node->getBoundingBox();
    EXPECT_THAT(box.origin, IsNear(90, 160));
    EXPECT_THAT((Vec2{box.size.width, box.size.height}), IsNear(20, 80));

    // A scale of 0 has no inverse. The converted point must then lie outside the node, so that a
    // hit test fails.
    parent->setScaleY(0);
    EXPECT_FALSE(Rect(Vec2::ZERO, node->getContentSize()).containsPoint(node->convertToNodeSpace({1100, 0})));
}

TEST_F(NodeTest, LayersCoverTheWindowAndScaleAroundTheCenter) {
    Layer *layer = Layer::create();
    EXPECT_EQ(layer->getBoundingBox(), Rect(0, 0, 640, 480));
    layer->setScale(0.5f);
    EXPECT_EQ(layer->getBoundingBox(), Rect(160, 120, 320, 240));
}

TEST_F(NodeTest, DrawsChildrenByZOrder) {
    Probe *parent = add(scene, "P");
    Probe *a = add(parent, "a", 1);
    add(parent, "b", -1);
    add(parent, "c", 0);
    add(parent, "d", 1);
    parent->addProtectedChild(make("x"), 5);
    parent->addProtectedChild(make("y"), -5);
    // Children below 0 come first, then protected ones below 0, the node itself, the other
    // protected ones and the other children. That is why b (-1) precedes y (-5), and c (0) follows
    // x (5).
    EXPECT_EQ(frame(), "byPxcad");
    // Equal z-orders are drawn in the order of adding, not of the last change: a goes before b
    // here, and before d again below.
    a->setLocalZOrder(-1);
    EXPECT_EQ(parent->getChildren().at(0), a);
    EXPECT_EQ(frame(), "abyPxcd");
    a->setLocalZOrder(1);
    parent->getChildByName("c")->setVisible(false);
    EXPECT_EQ(frame(), "byPxad");

    EXPECT_EQ(parent->getChildByName("x"), nullptr);
    parent->removeAllChildren();
    EXPECT_EQ(frame(), "yPx");
    parent->getProtectedChildren().at(0)->removeFromParent();
    EXPECT_EQ(frame(), "Px");
}

TEST_F(NodeTest, UpdatesOnlyChangedTransforms) {
    Probe *parent = add(scene, "p"), *child = add(parent, "c"), *other = add(scene, "o");
    child->setPosition(1, 2);
    frame();
    parent->setPosition(0, 0);
    scene->visit(nullptr, Mat4::createTranslation(500, 0, 0), 0); // this would be visible if anything were multiplied
    EXPECT_EQ(child->origin, (Vec2{1, 2}));
    EXPECT_EQ(child->flags, 0u);

    parent->setPosition(10, 10);
    frame();
    EXPECT_EQ(child->origin, (Vec2{11, 12}));
    EXPECT_EQ(child->flags, Node::FLAGS_TRANSFORM_DIRTY);
    EXPECT_EQ(other->flags, 0u);
}

TEST_F(NodeTest, UpdatesMissedTransformsLater) {
    Probe *parent = add(scene, "p"), *child = add(parent, "c"), *other = add(scene, "o");
    other->setPosition(7, 7);
    child->setVisible(false);
    frame();
    child->setVisible(true);
    frame();
    // The parent moves while the child is hidden, and is up to date again when the child
    // reappears. The child has to notice by itself that it missed the change.
    child->setVisible(false);
    parent->setPosition(10, 10);
    frame();
    child->setVisible(true);
    frame();
    EXPECT_EQ(child->origin, (Vec2{10, 10}));

    // A visit of its own places the child without its parent. The next frame has to put it back,
    // although nothing has moved.
    child->visit();
    EXPECT_EQ(child->origin, Vec2::ZERO);
    frame();
    EXPECT_EQ(child->origin, (Vec2{10, 10}));

    child->removeFromParent();
    other->addChild(child);
    frame();
    EXPECT_EQ(child->origin, (Vec2{7, 7}));
}

TEST_F(NodeTest, RefusesInvalidChildren) {
    Node *root = Node::create(), *child = addTo(root, 3, "child");
    // These five calls are refused with one message each, the first two because they would close a
    // circle. The refused scene->addChild must also leave the child's name and z-order as they
    // were.
    child->addChild(root);
    root->addChild(root);
    scene->addChild(child, 9, "renamed");
    root->addChild(scene);
    root->addChild(nullptr);
    EXPECT_EQ(logged("its own ancestor"), 2);
    EXPECT_EQ(log.size(), 5u);
    EXPECT_EQ(root->getChildren().size(), 1u);
    EXPECT_EQ(root->getChildren().at(0), child);
    EXPECT_EQ(root->getChildByName("child"), child);
    EXPECT_EQ(child->getLocalZOrder(), 3);
    scene->removeChild(child);
    EXPECT_EQ(child->getParent(), root);
}

TEST_F(NodeTest, EntersAndExitsWithTheRunningScene) {
    Probe *parent = make("p"), *child = add(parent, "c");
    EXPECT_FALSE(child->isRunning());
    scene->addChild(parent, 0, 42);
    EXPECT_EQ(scene->getChildByTag(42), parent);
    EXPECT_EQ(child->getScene(), scene);
    child->runAction(DelayTime::create(1));
    // With false the actions survive the removal, so the node can be added again with them. The
    // default removal below ends them.
    parent->removeFromParent(false);
    EXPECT_EQ(g_trace, "+p+c-p-c");
    EXPECT_EQ(child->getNumberOfRunningActions(), 1u);
    scene->addChild(parent);
    parent->removeFromParent();
    EXPECT_EQ(child->getNumberOfRunningActions(), 0u);
}

TEST_F(NodeTest, CallbacksMayChangeTheTree) {
    Probe *parent = make("p"), *a = add(parent, "a"), *b = add(parent, "b"), *c = add(parent, "c");
    a->whenEntered = [&] {
        // b is gone before its turn and does not appear in the trace. d joins a parent that is
        // already running, so it enters at once, before c, and must not enter a second time.
        b->removeFromParent();
        add(parent, "d");
    };
    scene->addChild(parent);
    EXPECT_EQ(g_trace, "+p+a+d+c");
    tick(0); // from now on only the parents own them

    // a is removed again from its own exit callback, which must do no harm. When c removes the
    // parent, the remaining nodes exit, yet the pass goes on to draw d, which must still exist.
    a->whenDrawn = [&] { a->removeFromParent(); };
    a->whenLeft = [&] { a->removeFromParent(); };
    c->whenDrawn = [&] { parent->removeFromParent(); };
    EXPECT_EQ(frame(), "pa-ac-p-c-dd");
    EXPECT_EQ(scene->getChildrenCount(), 0u);
}

TEST_F(NodeTest, NodesRemovedWhileDrawingExistUntilTheEnd) {
    struct TracedProbe : Probe {
        ~TracedProbe() override { g_trace += "~"; }
    };
    RenderTexture *texture = RenderTexture::create(8, 8);
    texture->setAutoDraw(true);
    scene->addChild(texture);
    auto *drawn = addTo<TracedProbe>(texture, 0, "d");
    // The dot marks the end of the callback. The "~" has to come after it, because the running
    // function is a member of the probe that would be destroyed.
    drawn->whenDrawn = [&] { texture->removeChild(drawn), g_trace += "."; };
    auto *clip = addTo<ClippingNode>(scene);
    auto *stencil = makeAutoreleased<TracedProbe>();
    stencil->whenDrawn = [&] { clip->setStencil(nullptr), g_trace += "."; };
    clip->setStencil(stencil);
    add(clip, "c");
    // Empties the autorelease pool, so that the texture and the clipping node are the last owners
    // of the probes.
    tick(0);
    g_trace.clear();
    scene->visit(Director::getInstance()->getRenderer(), Mat4::IDENTITY, 0);
    EXPECT_EQ(g_trace, "d-d.~-.~c");
}

TEST_F(NodeTest, ARetainedChildOutlivesItsParent) {
    auto parent = makeRef<ProtectedNode>();
    const RefPtr child(add(parent, "c")), part(make("x"));
    parent->addProtectedChild(part);
    parent->setCascadeOpacityEnabled(true);
    parent->setOpacity(0);
    // The parent is released while it is running and fully transparent. Both kinds of children
    // must lose their parent, stop running and get their own opacity back.
    parent->onEnter();
    parent = nullptr;
    for (Probe *orphan : {child, part}) {
        EXPECT_EQ(orphan->getParent(), nullptr);
        EXPECT_FALSE(orphan->isRunning());
        EXPECT_EQ(orphan->getDisplayedOpacity(), 255);
    }
}

TEST_F(NodeTest, ColorAndOpacityCascadeOnlyIfEnabled) {
    Node *top = addTo(scene), *middle = addTo(top), *bottom = addTo(middle);
    top->setOpacity(128);
    top->setColor({255, 128, 0});
    middle->setOpacity(128);
    EXPECT_EQ(middle->getDisplayedOpacity(), 128);
    top->setCascadeOpacityEnabled(true);
    // 128 * 128 / 255 is about 64. The color stays white because top passes on just its opacity so
    // far, and bottom stays opaque because middle passes on nothing.
    EXPECT_EQ(middle->getDisplayedOpacity(), 64);
    EXPECT_EQ(middle->getDisplayedColor(), Color3B::WHITE);
    EXPECT_EQ(bottom->getDisplayedOpacity(), 255);
    middle->setCascadeOpacityEnabled(true);
    top->setOpacity(255);
    EXPECT_EQ(bottom->getDisplayedOpacity(), 128);
    top->setCascadeColorEnabled(true);
    // A child added later takes on the color at once, and one that is removed loses it.
    EXPECT_EQ(addTo(top)->getDisplayedColor(), (Color3B{255, 128, 0}));
    middle->removeFromParent();
    EXPECT_EQ(middle->getDisplayedColor(), Color3B::WHITE);
}

TEST_F(NodeTest, ClonesHaveTheSamePropertiesAndChildren) {
    Node *source = addTo(scene, 4, "source"), *inner = addTo<Layer>(source, -1, "inner");
    source->setPosition(3, 4);
    source->setContentSize({10, 20});
    source->setAnchorPoint({1, 0.5f});
    source->setScale(2, 3);
    source->setRotation(30);
    source->setOpacity(9);
    source->setCascadeOpacityEnabled(true);
    source->setTag(5);
    source->setUserObject(Node::create());
    inner->setCameraMask(6);
    inner->setVisible(false);
    source->runAction(DelayTime::create(1));

    Node *copy = source->clone();
    // The matrix covers position, size, anchor, scale and rotation in one comparison. The user
    // object is shared, not cloned, while the parent and the actions are left behind.
    EXPECT_EQ(copy->getNodeToParentTransform(), source->getNodeToParentTransform());
    EXPECT_EQ(std::tuple(copy->getTag(), copy->getLocalZOrder(), copy->getUserObject(), copy->getParent()),
              std::tuple(5, 4, source->getUserObject(), nullptr));
    EXPECT_EQ(copy->getNumberOfRunningActions(), 0u);
    const auto *child = dynamic_cast<Layer *>(copy->getChildByName("inner"));
    ASSERT_TRUE(child && child != inner);
    EXPECT_EQ(std::tuple(child->getDisplayedOpacity(), child->getCameraMask(), child->isVisible()),
              std::tuple(9, 6, false));
}

// Records where the projection puts the point (10, 10) in each pass.
struct PassCounter : IRenderer {
    void render() override {
        // The bar splits the trace into passes, so names before it belong to the camera whose
        // projection is read here.
        g_trace += '|';
        const Vec3 seen =
            Director::getInstance()->getMatrix(MATRIX_STACK_TYPE::MATRIX_STACK_PROJECTION).transformPoint({10, 10, 0});
        places.push_back({seen.x, seen.y});
    }
    void initGLView() override {}
    void addCommand(RenderCommand *, int) override {}
    void addCommand(RenderCommand *) override {}
    void pushGroup(int, const std::optional<Rect> &) override {}
    void popGroup() override {}
    std::optional<Rect> getTextureArea() const override { return {}; }
    int createRenderQueue() override { return 0; }
    void clean() override {}
    void setClearColor(const Color4F &) override {}
    int getDrawnBatches() const override { return 0; }
    void addDrawnBatches(int) override {}
    int getDrawnVertices() const override { return 0; }
    void addDrawnVertices(int) override {}
    void clearDrawStats() override {}
    GroupCommandManager *getGroupCommandManager() const override { return nullptr; }
    bool checkVisibility(const Mat4 &, const Size &) override { return true; }
    void recycleBuffers() override {}
    std::vector<Vec2> places;
};

TEST_F(NodeTest, CamerasDrawTheirNodesAndTheDefaultCameraIsLast) {
    Probe *plain = add(scene, "a");
    add(scene, "b")->setCameraMask(uint16_t(CameraFlag::USER1));
    Camera *camera = Camera::createOrthographic(100, 100, -1, 1);
    camera->setCameraFlag(CameraFlag::USER1);
    camera->setPosition(-40, 10);
    scene->addChild(camera);
    addTo<Camera>(scene)->setVisible(false);
    g_trace.clear();
    PassCounter passes;
    Director::getInstance()->setProjection(Director::Projection::_2D);
    scene->render(&passes);
    EXPECT_EQ(g_trace, "b|a|");
    // The first camera sees 100 units from (-40, 10), so x is 2 * 50 / 100 - 1 = 0 and y is -1.
    // The default camera sees the window of 640 by 480, where 10 becomes 10 / 320 - 1 and 10 / 240
    // - 1. The invisible camera adds no pass.
    EXPECT_THAT(passes.places, testing::ElementsAre(IsNear(0, -1), IsNear(10 / 320. - 1, 10 / 240. - 1)));
    EXPECT_TRUE(plain->flags & Node::FLAGS_TRANSFORM_DIRTY); // although the first pass already updated the transform
    EXPECT_EQ(frame(), "ab");
}

} // namespace
} // namespace cocos2d
