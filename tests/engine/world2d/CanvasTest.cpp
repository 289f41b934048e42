/*
 * Checks a 2D canvas through its sorted draw list, its draw calls, its pixels, its bounds and its
 * log. A test adds objects to the rig's canvas, then reads the draw list or shows a frame and
 * looks at the picture and the global frame counters. The canvas keeps what is added to it, so
 * tests hold plain references, which end with removal or clearing. Several tests draw once before
 * a change, so that stale state from the first frame would show.
 */
#include "engine/render/FrameCounters.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world2d/objects/Rectangle2D.h"
#include "engine/world2d/objects/SpaceLines2D.h"
#include "engine/world2d/objects/Sprite2D.h"
#include "tests/engine/world2d/World2DRig.h"
#include "tests/support/VectorMatchers.h"
#include "tests/support/heap/HeapCalls.h"

#include <numbers>

namespace kivo::world2d {
namespace {

using math3d::Rect;
using math3d::Vector2;
using tests::Rgb;

class CanvasTest : public testing::Test, protected World2DRig {
protected:
    // The holder lets go at the return, and the reference stays valid because the canvas keeps the
    // object. ASSERT_TRUE would not compile here, as it needs a function that returns void.
    SpaceObject2D &AddBelow(SpaceObject2D &parent) {
        const common::Held<SpaceObject2D> child(new SpaceObject2D(nullptr));
        EXPECT_TRUE(canvas->AddObjectAsChild(*child, parent));
        return *child;
    }
    int CountDraws() {
        ShowFrame();
        return render::g_frameCounters.drawCalls;
    }
    std::string GetOrder() {
        std::string order;
        for (const SpaceObject2D *object : canvas->GetDrawList()) order += object->GetName();
        return order;
    }
    Image2D &AddNamed(const char *name, int32_t level = 0, const char *texture = "rgbw.png") {
        Image2D &image = Add(world.CreateImage(*renderer.CreateTexture(texture), name));
        image.SetRenderLevel(level);
        return image;
    }
};

TEST_F(CanvasTest, SortsSiblingsByLevelTextureBlendingAndAge) {
    WritePicture("later.png", "r");
    Image2D &a = AddNamed("a", 5), &b = AddNamed("b", -3);
    // c is older than d, e and f, but its other texture puts it last within level 0. f leads its
    // texture group because it is not blended, and age decides between d and e.
    AddNamed("c", 0, "later.png"), AddNamed("d"), AddNamed("e"), AddNamed("f").SetAlphaBlend(false);
    // Levels compare siblings: g directly follows its parent a in spite of -100, and h directly
    // follows b in spite of 100.
    canvas->AttachToParent(AddNamed("g", -100), a);
    canvas->AttachToParent(AddNamed("h", 100), b);
    EXPECT_EQ(GetOrder(), "bhfdecag");
    // b now ties with a. It stood before a in the last list and stays there, although a was added
    // first.
    b.SetRenderLevel(5);
    EXPECT_EQ(GetOrder(), "fdecbhag") << "equals keep the order that they had";
    b.SetVisible(false);
    EXPECT_EQ(GetOrder(), "fdechag") << "a child shows without its parent";
    canvas->RemoveObject(a);
    EXPECT_EQ(GetOrder(), "fdech");
}

TEST_F(CanvasTest, AnimatedSpritesKeepTheirDrawOrder) {
    WritePicture("later.png", "r");
    const render::TexturePtr first = renderer.CreateTexture("rgbw.png"), later = renderer.CreateTexture("later.png");
    Sprite2D &sprite = Add(world.CreateSprite(nullptr, "a"));
    sprite.InsertTexture(0, *first), sprite.InsertTexture(1, *later);
    AddNamed("b");
    // Frame 0 shares its texture with b, so age puts the sprite first. Frame 1 has a later
    // texture, which would move the sprite behind b if the sort used the current frame.
    for (const uint32_t frame : {0, 1}) {
        sprite.SetFrame(frame);
        canvas->InvalidateDrawList();
        EXPECT_EQ(GetOrder(), "ab") << frame;
    }
}

TEST_F(CanvasTest, BatchesQuadsWithTheSameState) {
    EXPECT_EQ(CountDraws(), 0);
    Show([&] {
        world.Draw();
        EXPECT_EQ(renderer.GetCurrentSceneContext(), nullptr) << "nothing to draw, no step";
    });
    AddImage("dots.txg|r", 1, 1), AddImage("dots.txg|g", 2, 1);
    Image2D &third = AddImage("dots.txg|b", 3, 1), &fourth = AddImage("dots.txg|w", 4, 1);
    AddImage("dots.txg|w", 5, 1);
    EXPECT_EQ(CountDraws(), 1);
    // The third quad cuts the run: 1 and 2, then 3, then 4 and 5 make 3 draws.
    third.SetAlphaBlend(false);
    EXPECT_EQ(CountDraws(), 3);
    third.SetAlphaBlend(true);

    const auto material = renderer.CreateMaterialFromTechnique(
        *renderer.GetSimpleTechnique(render::SimplePosition::World, render::SimpleColor::VertexTexture));
    // Quads with a material are not merged even if they share it: 1 and 2 together, then 3, 4 and
    // 5 singly, make 4 draws.
    third.SetMaterial(material.get()), fourth.SetMaterial(material.get());
    EXPECT_EQ(CountDraws(), 4);
    third.SetMaterial(nullptr), fourth.SetMaterial(nullptr);
    Show([&] {
        world.Draw();
        EXPECT_EQ(renderer.GetCurrentSceneContext()->GetItemCount(), 1);
    });
    // The third quad is item 1 again, as it was when it had a material. The context of that item
    // must not keep the material.
    third.SetAlphaBlend(false);
    Show([&] {
        world.Draw();
        EXPECT_EQ(renderer.GetCurrentSceneContext()->GetItemContext(1)->GetMaterial(), nullptr) << "left over";
    });
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(CanvasTest, CullsImagesButNotLines) {
    Image2D &image = AddImage("rgbw.png", 65, 10);
    EXPECT_EQ(CountDraws(), 1);
    // The picture is 64 pixels wide. At 65 the image still reaches the right edge, half a pixel
    // further it does not.
    image.SetPosition({65.5f, 10, 0});
    EXPECT_EQ(CountDraws(), 0);
    Add(new SpaceLines2D(nullptr), 500, 500).InitRectangle(1, 1);
    Add(new SpaceLines2D("empty"));
    Add(new Rectangle2D(nullptr), 500, 500);
    EXPECT_EQ(CountDraws(), 2);
}

TEST_F(CanvasTest, DrawsManyQuadsWithoutAllocations) {
    const render::TexturePtr red = renderer.CreateTexture("dots.txg|r");
    SpaceObject2D &parent = Add(new SpaceObject2D(nullptr));
    const auto addMore = [&](int count) {
        for (int i = 0; i < count; ++i)
            canvas->AttachToParent(Add(world.CreateImage(*red, nullptr), float(i % 64), float(i / 64 % 16)), parent);
    };
    addMore(10000);
    EXPECT_EQ(CountDraws(), 1);
    addMore(15000);
    canvas->AttachToParent(AddImage("dots.txg|g", 40, 30), parent);
    const tests::Picture picture = ShowFrame();
    EXPECT_EQ(render::g_frameCounters.drawCalls, 4) << "cut where two buffers of indices and one of vertices end";
    EXPECT_EQ(render::g_frameCounters.primitives, 2 * 25001);
    EXPECT_EQ(picture.Count(0xff0000), 64u * 16);
    EXPECT_EQ(picture.At(40, 30), Rgb(0x00ff00));

    // Turning the parent changes the transforms of 25001 children by an angle too small to see.
    // The first move is not measured, as it may still grow buffers.
    const auto move = [&] { parent.Rotate(1e-6f), Queue(); };
    move();
    const size_t before = tests::heapCalls;
    move(), move();
    EXPECT_EQ(tests::heapCalls, before);
}

TEST_F(CanvasTest, ObjectsCanBeDeletedBeforeTheyAreDrawn) {
    Image2D &image = AddImage("dots.txg|r", 1, 1);
    Rectangle2D &rectangle = Add(new Rectangle2D(nullptr), 10, 10);
    // Both objects go after Draw but before the picture is finished, so what Draw queued must not
    // depend on them.
    const tests::Picture picture = Show([&] {
        world.Draw();
        canvas->RemoveObject(image), canvas->RemoveObject(rectangle);
        renderer.RefreshTextures();
    });
    EXPECT_EQ(picture.At(1, 1), Rgb(0xff0000));
    AddImage("dots.txg|r", 1, 1);
    // Destroying the whole canvas drops its queued drawing, so the picture stays black. Nothing
    // that uses the canvas can follow in this test.
    EXPECT_EQ(Show([&] { world.Draw(), canvas.reset(); }).Count(0), 64u * 32);
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(CanvasTest, AGuiCanvasIsDrawnOverLaterScenes) {
    canvas->SetGui(true);
    AddImage("dots.txg|g", 1, 1);
    const auto picture = Show([&] { world.Draw(), renderer.AddRenderStep(render::StepType::Forward, 0, nullptr); });
    EXPECT_EQ(picture.At(1, 1), Rgb(0x00ff00));
}

TEST_F(CanvasTest, TreeTraversalsCanBeNested) {
    struct Visitor {
        bool operator()(SpaceNode2D &node) const {
            ++count;
            node.ForEachDescendant(*this);
            return true;
        }
        int &count;
    };
    SpaceObject2D &root = Add(new SpaceObject2D(nullptr));
    for (int branch = 0; branch < 2; ++branch) {
        SpaceObject2D &parent = AddBelow(root);
        for (int leaf = 0; leaf < 3; ++leaf) AddBelow(parent);
    }
    int count = 0;
    root.GetNode()->ForEachDescendant(Visitor{count});
    // The outer walk meets 2 branches and 6 leaves. The nested walk from each branch meets its 3
    // leaves again, hence 2 + 12.
    EXPECT_EQ(count, 2 + 2 * 3 * 2);
}

TEST_F(CanvasTest, SupportsVeryDeepTrees) {
    // A chain this deep could exhaust the stack if adding, updating, drawing or deleting took a
    // nested call per level.
    constexpr int kDepth = 200000;
    SpaceObject2D &root = Add(new SpaceObject2D(nullptr)), *leaf = &root;
    for (int i = 0; i < kDepth; ++i) {
        const common::Held<SpaceObject2D> child(new SpaceObject2D(nullptr));
        // The test must stop on a failure: a refused child would die with its holder and leave
        // leaf dangling.
        ASSERT_TRUE(canvas->AddObjectAsChild(*child, *leaf)) << "although among so many names some share a hash";
        leaf = child.get();
        leaf->GetNode()->SetInheritFlags(InheritAll);
    }
    EXPECT_EQ(leaf->GetWorldPosition(), math3d::Vector3());
    Queue();
    root.SetPosition({3, 4, 0}), root.SetVisible(false), root.SetColor(0xff123456);
    EXPECT_EQ(leaf->GetWorldPosition(), math3d::Vector3(3, 4, 0));
    EXPECT_FALSE(leaf->IsVisible());
    EXPECT_EQ(leaf->GetColor(), 0xff123456);
    EXPECT_FALSE(canvas->AttachToParent(root, *leaf));
    EXPECT_TRUE(canvas->RemoveObject(root));
}

TEST_F(CanvasTest, InheritFlagsSelectPartsOfTheTransform) {
    SpaceObject2D &squashed = Add(new SpaceObject2D(nullptr));
    SpaceObject2D &turned = AddBelow(squashed), &leaf = AddBelow(turned);
    squashed.SetPosition({10, 0, 0}), squashed.SetScale({2, 1, 1});
    turned.GetNode()->SetRotation(TurnAboutZ(std::numbers::pi_v<float> / 4));
    leaf.SetPosition({0, 100, 0});
    // The leaf's parent is turned by 45 degrees and then stretched twofold along x, which sends
    // (0, 100) to (-2 * distance, distance). Scale without rotation uses the length of the
    // parent's stretched y axis, sqrt((4 + 1) / 2) = sqrt(2.5).
    const float distance = 100 / std::numbers::sqrt2_v<float>; // distance along each axis without the scale
    const struct {
        int32_t flags;
        math3d::Vector3 position;
    } cases[] = {
        {InheritNone, {0, 100, 0}},
        {InheritPosition, {10, 100, 0}},
        {InheritScale, {0, 100 * std::sqrt(2.5f), 0}},
        {InheritRotation | InheritScale, {-2 * distance, distance, 0}},
        {InheritTransform, {10 - 2 * distance, distance, 0}},
        {InheritTransform | InheritVisible, {10 - 2 * distance, distance, 0}},
        {InheritAll, {10 - 2 * distance, distance, 0}},
        {InheritVisible | InheritColor, {0, 100, 0}},
    };
    for (const auto &[flags, position] : cases) {
        leaf.GetNode()->SetInheritFlags(flags);
        EXPECT_THAT(leaf.GetWorldPosition(), tests::IsNear(position, 0.01f)) << flags;
    }
}

TEST_F(CanvasTest, ImagesAreCenteredOnTheirKeyPoint) {
    WritePicture("wide.png", "rrrrrrrr rrrrrrrr rrrrrrrr rrrrrrrr");
    Image2D &image = Add(world.CreateImage(*renderer.CreateTexture("wide.png"), {0, 0, 0.5f, 0.3f}, nullptr));
    EXPECT_EQ(image.GetSize(), render::TextureSize(4, 1));
    // Half of 5 is rounded down to 2, so the bounds run from -2 to 3.
    image.Flush(), image.SetSize({5, 5}), image.Flush();
    EXPECT_EQ(image.GetBounds(), Rect(-2, -2, 3, 3));
    image.SetKeyPoint({10, 0}), image.Flush();
    EXPECT_EQ(image.GetBounds(), Rect(-12, -2, -7, 3));
    // The scale turns -12 and -7 into 24 and 14, and the bounds swap them so that left stays below
    // right.
    image.SetScale({-2, 1, 1}), image.Flush();
    EXPECT_EQ(image.GetBounds(), Rect(14, -2, 24, 3));
}

TEST_F(CanvasTest, TheFirstShapeSetsTheVertexCountOfLines) {
    const auto describe = [](const SpaceLines2D &lines) {
        std::string text;
        for (const math3d::Vector3 &vertex : lines.GetVertices())
            text += std::to_string(std::lround(vertex.x)) + ',' + std::to_string(std::lround(vertex.y)) + ' ';
        return text;
    };
    SpaceLines2D &grid = Add(new SpaceLines2D(nullptr)), &strip = Add(new SpaceLines2D("strip"));
    grid.InitGrid(10, 10, 2, 1);
    EXPECT_EQ(describe(grid), "-10,-5 -10,5 0,-5 0,5 10,-5 10,5 -10,-5 10,-5 -10,5 10,5 ");
    // Zero segments give no shape, a closed circle of 65536 segments needs 65537 vertices, and the
    // grid is far too large. None of these calls fixes the vertex count.
    strip.InitCircle(1, 0), strip.InitCircle(1, 65536), strip.InitGrid(1, 1, ~0u, ~0u);
    EXPECT_EQ(describe(strip), "");
    EXPECT_TRUE(log.Has("[ERROR] spacelines strip cannot have more than 65536 vertices"));
    // Four segments and the closing point fix the count at 5, so the grid that follows is cut
    // after 5 of its 10 vertices.
    strip.InitCircle(1, 4);
    EXPECT_EQ(describe(strip), "1,0 0,1 -1,0 0,-1 1,0 ");
    strip.InitGrid(10, 10, 2, 1);
    EXPECT_EQ(describe(strip), "-10,-5 -10,5 0,-5 0,5 10,-5 ");
    strip.InitRectangle(4, 2), strip.InitCircle(9, ~0u), strip.InitCircle(9, 0);
    EXPECT_EQ(describe(strip), "2,1 -2,1 -2,-1 2,-1 2,1 ");

    // Clearing the canvas ends grid and strip, and the expected error must leave the log before
    // the last check. 65535 segments and the closing vertex reach the limit exactly.
    canvas->Clear(), log.Clear();
    Add(new SpaceLines2D(nullptr), 32, 16).InitCircle(10, 65535);
    EXPECT_GT(ShowFrame().Count(0xffffff), 40u);
    EXPECT_EQ(GetWarnings(), "");
}

// A segment wholly inside does not meet the border. One that passes through with both ends outside
// does, and so does one that ends on an edge.
TEST(Rectangles, SegmentsIntersectTheBorder) {
    const struct {
        Vector2 a, b;
        bool meets;
    } cases[] = {
        {{0, 0}, {10, 10}, true}, {{6, 6}, {7, 7}, false},  {{0, 12}, {30, 12}, true},
        {{0, 0}, {4, 30}, false}, {{0, 12}, {5, 12}, true}, {{5, 30}, {5, 40}, true},
    };
    for (const auto &[a, b, meets] : cases)
        EXPECT_EQ(IntersectsBorder({5, 5, 20, 20}, a, b), meets) << b.x << ' ' << b.y;
}

} // namespace
} // namespace kivo::world2d
