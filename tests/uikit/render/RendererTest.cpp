#include "tests/support/heap/HeapCalls.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/node/LayerColor.h"
#include "uikit/render/BufferPools.h"
#include "uikit/render/IRenderer.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/texture/TextureAtlas.h"

#include <deque>

namespace cocos2d {
namespace {

using testing::ElementsAre;

struct RendererTest : KitTest {
    CustomCommand &recordCommand(const std::string &text, float order = 0) {
        CustomCommand &command = notes.emplace_back();
        command.init(order);
        command.func = [this, text] { renderer.calls.push_back(text); };
        return command;
    }
    // Adds `count` quads of 10 x 10 points at x.
    QuadCommand &quadsAt(float x, int count = 1, const BlendFunc &blend = BlendFunc::ADDITIVE) {
        QuadCommand &command = quadCommands.emplace_back();
        command.init(0, nullptr, state, blend, quads.data(), count, Mat4::createTranslation(x, 0, 0));
        return command;
    }
    std::vector<std::string> render(std::initializer_list<RenderCommand *> commands) {
        for (RenderCommand *command : commands) queue.addCommand(command);
        renderer.draws.clear();
        queue.render();
        return std::exchange(renderer.calls, {});
    }
    static std::vector<V3F_C4B_T2F_Quad> makeQuads() {
        V3F_C4B_T2F_Quad quad;
        quad.setCorners({0, 0, 10, 10});
        quad.setColor({1, 2, 3, 4});
        quad.setTexCoords(0, 0, 1, 1);
        return std::vector(40000, quad);
    }

    IRenderer &queue = *Director::getInstance()->getRenderer();
    RefPtr<GLProgramState> state = GLProgramState::getOrCreateWithGLProgramName("ShaderPositionColor_noMVP");
    std::vector<V3F_C4B_T2F_Quad> quads = makeQuads();
    std::deque<CustomCommand> notes;
    std::deque<QuadCommand> quadCommands;
};

TEST_F(RendererTest, RunsCommandsByGlobalOrder) {
    std::vector<std::string> expected{"below", "level", "nan"};
    for (int i = 0; i < 40; ++i) queue.addCommand(&recordCommand(expected.emplace_back(std::to_string(i)), 2));
    EXPECT_EQ(render({&recordCommand("level"), &recordCommand("nan", NAN), &recordCommand("below", -1)}), expected);
}

TEST_F(RendererTest, GroupsSortOnlyTheirOwnCommands) {
    GroupCommand group;
    group.init(0);
    queue.addCommand(&recordCommand("first"));
    queue.addCommand(&group);
    queue.pushGroup(group.getRenderQueueID());
    for (RenderCommand *inner :
         std::initializer_list<RenderCommand *>{&recordCommand("b", 5), &recordCommand("a", -5), &group})
        queue.addCommand(inner);
    queue.popGroup();
    queue.popGroup();
    queue.addCommand(&recordCommand("nowhere"), 99);
    EXPECT_THAT(render({&recordCommand("last")}), ElementsAre("first", "a", "b", "last"));

    queue.pushGroup(group.getRenderQueueID()); // and never popped
    render({});
    EXPECT_THAT(render({&recordCommand("seen")}), ElementsAre("seen"));
}

TEST_F(RendererTest, CommandsMayQueueRenderAndDestroyOthers) {
    auto doomed = std::make_unique<CustomCommand>(recordCommand("doomed", 1));
    CustomCommand meddler;
    meddler.func = [&] {
        for (int i = 0; i < 100; ++i) queue.createRenderQueue();
        for (float order : {-1.f, 0.f, 1.f}) queue.addCommand(&recordCommand("late", order));
        queue.render();
        doomed.reset();
    };
    EXPECT_THAT(render({&meddler, doomed.get(), &recordCommand("a"), &recordCommand("b", 2)}), ElementsAre("a", "b"));
    EXPECT_THAT(render({}), testing::IsEmpty());
}

TEST_F(RendererTest, BatchesQuadsUntilAnotherCommand) {
    EXPECT_THAT(
        render({&quadsAt(100), &quadsAt(0, 0), &quadsAt(-50), &quadsAt(200, 2), &recordCommand("x"), &quadsAt(0)}),
        ElementsAre("draw 6", "x", "draw 2"));
    EXPECT_EQ(std::pair(queue.getDrawnBatches(), queue.getDrawnVertices()), std::pair(2, 16));
    std::vector<Vec2> corners;
    for (const auto &vertex : renderer.draws[0].getVertices<V3F_C4B_T2F>())
        corners.push_back({vertex.vertices.x, vertex.vertices.y});
    corners.resize(7);
    EXPECT_EQ(corners, (std::vector<Vec2>{{100, 0}, {110, 0}, {110, 10}, {110, 10}, {100, 10}, {100, 0}, {200, 0}}));
    const V3F_C4B_T2F first = renderer.draws[0].getVertices<V3F_C4B_T2F>()[0];
    EXPECT_EQ(std::tuple(first.colors, first.texCoords.u, first.texCoords.v), std::tuple(Color4B(1, 2, 3, 4), 0, 1));
}

TEST_F(RendererTest, MergedDrawsKeepTheirQuadsAndBlending) {
    for (int frame = 0; frame < 2; ++frame) {
        render({&quadsAt(0), &quadsAt(20, 1, BlendFunc::DISABLE), &quadsAt(40), &quadsAt(25)});
        std::string seen;
        for (const auto &draw : renderer.draws) {
            seen += draw.blend.enabled ? "|on" : "|off";
            const auto vertices = draw.getVertices<V3F_C4B_T2F>();
            for (size_t i = 0; i < vertices.size(); i += 6) seen += " " + std::to_string(int(vertices[i].vertices.x));
        }
        EXPECT_EQ(seen, "|on 0 40|off 20|on 25");
    }
}

TEST_F(RendererTest, SplitsDrawsAtTheIndexLimit) {
    quads.back().setCorners({5, 0, 1, 1});
    EXPECT_THAT(render({&quadsAt(0, 10000), &quadsAt(0, 6384), &quadsAt(0), &quadsAt(0, 40000)}),
                ElementsAre("draw 32768", "draw 2", "draw 32768", "draw 32768", "draw 14464"));
    EXPECT_EQ(renderer.draws.back().getVertices<V3F_C4B_T2F>().back().vertices.x, 5);
}

TEST_F(RendererTest, BatchesMeshesOfTheSameMaterial) {
    struct Mesh final : MeshCommand {
        Mesh(uint32_t material) : id(material) {}
        void record(const char *what) {
            kivo::tests::RecordingHal::current().calls.push_back(what + std::to_string(id));
        }
        uint32_t getMaterialID() const override { return id; }
        void preBatchDraw() override { record("pre"); }
        void batchDraw() override { record("mesh"); }
        void postBatchDraw() override { record("post"); }
        uint32_t id;
    } a{1}, b{1}, c{2};
    struct Odd : RenderCommand {
        Odd() : RenderCommand(Type::UNKNOWN_COMMAND) {}
    } odd;
    EXPECT_THAT(render({&quadsAt(0), &a, &odd, &b, &c, &quadsAt(0)}),
                ElementsAre("draw 2", "pre1", "mesh1", "mesh1", "post1", "pre2", "mesh2", "post2", "draw 2"));
    EXPECT_EQ(logged("Unknown commands in renderQueue"), 1);
}

TEST_F(RendererTest, AtlasesUploadChangedQuadsAndDrawRanges) {
    Texture2D *texture = makeAutoreleased<Texture2D>();
    texture->initWithData(nullptr, 0, Texture2D::PixelFormat::A8, 2, 2);
    renderer.calls.clear();
    TextureAtlas &atlas = *TextureAtlas::createWithTexture(nullptr, 4);
    auto numbered = [](float number) { return V3F_C4B_T2F_Quad{{{number}}}; };
    auto drawn = [&] {
        std::vector<float> numbers;
        for (const auto &draw : std::exchange(renderer.draws, {}))
            for (size_t i = 0; const auto &vertex : draw.getVertices<V3F_C4B_T2F>())
                if (i++ % 6 == 0 && vertex.vertices.x) numbers.push_back(vertex.vertices.x);
        return numbers;
    };
    for (float number : {1.f, 2.f, 3.f, 4.f, 5.f}) atlas.insertQuad(numbered(number), 0);
    BatchCommand batch;
    batch.init(0, state->getGLProgram(), BlendFunc::DISABLE, &atlas, {});
    EXPECT_THAT(render({&batch}), testing::IsEmpty());

    atlas.setTexture(texture);
    atlas.drawNumberOfQuads(1, 1);
    atlas.drawQuads();
    EXPECT_THAT(drawn(), ElementsAre(3, 4, 3, 2, 1));
    atlas.moveQuadsFromIndex(0, 2, 1);
    atlas.removeQuadAtIndex(3);
    ASSERT_TRUE(atlas.resizeCapacity(20000));
    atlas.updateQuad(numbered(9), 19999);
    atlas.fillWithEmptyQuadsFromIndex(3, 1);
    renderer.calls.clear();
    EXPECT_THAT(render({&batch, &quadsAt(0)}), ElementsAre("draw 32768", "draw 7232", "draw 2"));
    EXPECT_TRUE(!renderer.draws[0].blend.enabled && renderer.draws[2].blend.enabled);
    renderer.draws.pop_back();
    EXPECT_THAT(drawn(), ElementsAre(2, 4, 3, 9));

    EXPECT_FALSE(atlas.resizeCapacity(INT32_MAX));
    EXPECT_EQ(std::pair(atlas.getCapacity(), atlas.getTotalQuads()), std::pair(0, 0));
}

TEST_F(RendererTest, VisibilityUsesTheTransformedBounds) {
    Node *node = Node::create();
    auto isSeenAt = [&](float x, float degrees) {
        node->setPosition(x, 200);
        node->setRotation(degrees);
        return queue.checkVisibility(node->getNodeToParentTransform(), {100, 10});
    };
    EXPECT_TRUE(isSeenAt(-99, 0) && isSeenAt(639, 0) && isSeenAt(739, 180));
    EXPECT_FALSE(isSeenAt(-100, 0) || isSeenAt(640, 0) || isSeenAt(-11, 90) || isSeenAt(NAN, 0));
}

TEST_F(RendererTest, PoolsRoundSizesUpAndReuseBuffers) {
    for (auto [asked, given] : {std::pair(1, 4), {5, 8}, {65536, 65536}, {65537, 65537}})
        EXPECT_EQ(VertexBufferPool::getRealVertexNum(asked), given);
    for (auto [asked, given] : {std::pair(0, 6), {85, 96}, {200001, 200001}})
        EXPECT_EQ(IndexBufferPool::getRealVertexNum(asked), given);
    EXPECT_EQ(logged("should not greater than"), 2);

    VertexBufferPool &pool = VertexBufferPool::getInstance();
    const std::weak_ptr first = pool.getBuffer(7).vertexBuffer, second = pool.getBuffer(8).vertexBuffer;
    EXPECT_NE(first.lock(), second.lock());
    for (int frame = 0; frame <= 100; ++frame) {
        Director::getInstance()->doRender();
        EXPECT_EQ(pool.getBuffer(8).vertexBuffer, second.lock());
    }
    EXPECT_FALSE(first.expired());
    Director::getInstance()->doRender();
    EXPECT_TRUE(first.expired());
    Director::getInstance()->purge();
    EXPECT_TRUE(second.expired());
}

TEST_F(RendererTest, AStaticSceneNeedsNoAllocations) {
    Director &director = *Director::getInstance();
    Scene *shown = Scene::create();
    for (int i = 0; i < 200; ++i) {
        LayerColor *layer = LayerColor::create(Color4B::WHITE, 30, 30);
        layer->setPosition(float(i * 37 % 500), float(i * 53 % 400));
        layer->setBlendFunc(i % 2 ? BlendFunc::ADDITIVE : BlendFunc::DISABLE);
        layer->setGlobalZOrder(float(i % 3));
        shown->addChild(layer);
    }
    director.runWithScene(shown);
    renderer.recording = false;
    auto play = [&](int frames) {
        for (; frames > 0; --frames) {
            shown->setPositionX(shown->getPositionX() + 0.25f);
            director.updateLogic();
            director.doRender();
        }
    };
    play(40);
    const size_t before = kivo::tests::heapCalls;
    play(40);
    EXPECT_EQ(kivo::tests::heapCalls, before);
    EXPECT_EQ(renderer.buffersCreated, 2);
    using namespace kivo::tests;
    EXPECT_EQ(
        static_cast<RecordingHalVertexBuffer &>(*VertexBufferPool::getInstance().getBuffer(800).vertexBuffer).writes,
        80);
    EXPECT_EQ(
        static_cast<RecordingHalIndexBuffer &>(*IndexBufferPool::getInstance().getBuffer(1200).indexBuffer).writes, 80);
}

} // namespace
} // namespace cocos2d
