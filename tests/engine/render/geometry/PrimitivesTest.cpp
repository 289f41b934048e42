/*
 * Draws simple shapes through the renderer and checks single pixels, letters or pixel counts,
 * along with the vertex and index memory behind them. A test makes a shape, creates its room,
 * writes vertices, unlocks the stream and then renders it inside a Show call, which resets the
 * scene and adds a render step. The orthographic camera maps one world unit to one pixel, so
 * expected areas and lengths can be calculated directly. Invalid sizes and indices are passed on
 * purpose: they have to be refused without touching the stored data.
 */
#include "engine/render/FrameCounters.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "tests/engine/render/RendererRig.h"

#include <numbers>

namespace kivo::render {
namespace {

using enum PrimitiveKind;
using math3d::Vector3;
using testing::ElementsAre;
using tests::Rgb;

// Colors here have red in the third byte and blue in the lowest. Vertex memory has them the other
// way round, which SupportsSeveralStreams checks.
constexpr uint32_t kRed = 0xffff0000, kGreen = 0xff00ff00, kBlue = 0xff0000ff;
constexpr uint32_t kColored = MaskPosition | MaskColor;

// The window has 64 x 64 pixels, and shows x and y from -32 to 32.
class PrimitivesTest : public testing::Test {
protected:
    PrimitivesTest() {
        camera->SetOrtho(64, 64, 1, 100);
        camera->SetZRange(-100, 100);
        scene->SetCamera(camera.get());
    }

    // The renderer deletes the object at its end.
    IPrimitives &Make(PrimitiveKind kind, uint32_t mask = kColored, SimpleColor color = SimpleColor::Vertex) {
        IPrimitives &made = *rig.renderer.CreatePrimitives(kind, mask);
        // Positions on the screen skip the camera and the world matrix, so they need another
        // technique than positions in the world.
        const SimplePosition position = mask & MaskPositionT ? SimplePosition::Screen : SimplePosition::World;
        made.SetTechnique(rig.renderer.GetSimpleTechnique(position, color).get());
        made.SetWorldMatrix(Scaled(1));
        return made;
    }
    static math3d::Matrix Scaled(float scale) { return {{{scale}, {0, scale}, {0, 0, scale}, {0, 0, 0, 1}}}; }
    // Position of the center of a pixel.
    static Vector3 At(float x, float y) { return {x - 31.5f, 31.5f - y, 0}; }
    static void SetVertices(IPrimitives &shape, const std::vector<Vector3> &positions, uint32_t color) {
        for (int32_t index = 0; const Vector3 &position : positions) shape.SetVertexPC(index++, position, color);
        // Writing locks the stream, so it is unlocked after the last vertex and before the shape
        // is rendered.
        shape.UnlockStreamVertices(0);
    }
    tests::Picture Show(const std::function<void()> &render) {
        return rig.Show([&] {
            scene->Reset();
            rig.renderer.AddRenderStep(StepType::Forward, kBackBuffer, scene.get());
            render();
        });
    }
    // With -1 for both, the range set by SetDrawRange applies.
    tests::Picture Show(IPrimitives &shape, int32_t first = -1, int32_t count = -1) {
        return Show([&] { shape.Render(first, count); });
    }
    template <class T>
    static std::vector<T> Read(const void *data, size_t count) {
        return {static_cast<const T *>(data), static_cast<const T *>(data) + count};
    }

    // Declared first and so destroyed last: the camera and the scene come from its renderer.
    RendererRig rig;
    std::unique_ptr<ICameraBase> camera = rig.renderer.CreateCamera();
    std::unique_ptr<ISceneContext> scene = rig.renderer.CreateSceneContext();
};

TEST_F(PrimitivesTest, DrawsAllTypes) {
    // The corners of a square, in the order that each kind needs. `shows` tells which of these points are drawn: the
    // top left corner, the top, right, and bottom edge, and two points inside, near the top left and the bottom right.
    const Vector3 a = At(8, 8), b = At(56, 8), c = At(56, 56), d = At(8, 56);
    const struct {
        PrimitiveKind kind;
        std::vector<Vector3> vertices;
        int32_t primitives;
        std::string shows; // '?' is exactly at the edge, where drivers differ
    } cases[] = {
        {PointList, {a, b, c, d}, 4, "x....."},     {LineList, {a, b, c, d}, 2, "?x.x.."},
        {LineStrip, {a, b, c}, 2, "?xx..."},        {TriangleList, {a, b, d}, 1, "??..x."},
        {TriangleStrip, {a, b, d, c}, 2, "????xx"}, {TriangleFan, {a, b, c, d}, 2, "????xx"},
        {QuadList, {a, b, c, d}, 1, "????xx"},
    };
    constexpr std::pair<uint32_t, uint32_t> places[] = {{8, 8}, {32, 8}, {56, 32}, {32, 56}, {16, 20}, {48, 44}};
    for (const auto &[kind, vertices, primitives, shows] : cases) {
        SCOPED_TRACE(int(kind));
        IPrimitives &shape = Make(kind);
        // -1 leaves the number of primitives to be derived from the vertices. Four vertices make
        // two separate lines, and three make two lines of a strip.
        ASSERT_TRUE(shape.Create(-1, int32_t(vertices.size())));
        EXPECT_EQ(shape.GetPrimitivesInUse(), primitives);
        SetVertices(shape, vertices, 0xffff8020);
        const tests::Picture picture = Show(shape);
        for (size_t i = 0; i < shows.size(); ++i) {
            if (shows[i] == '?') continue;
            EXPECT_EQ(picture.At(places[i].first, places[i].second), Rgb(shows[i] == 'x' ? 0xff8020 : 0, 1)) << i;
        }
    }
    EXPECT_EQ(rig.GetWarnings(), "");
}

TEST_F(PrimitivesTest, ScreenQuadsRangesAndTextures) {
    // Two by two texels: red and green above blue and white.
    rig.WritePicture("a.png", "rg bw");
    IPrimitives &quads = Make(QuadList, MaskPositionT | MaskColor | MaskTexCoord, SimpleColor::VertexTexture);
    ASSERT_TRUE(quads.Create(3, -1));
    quads.SetTexture(0, rig.renderer.CreateTexture("a.png").get());
    quads.SetSamplerState(0, {.minFilter = fx::FilterNearest, .magFilter = fx::FilterNearest});
    // `whole` shows the full texture. `white` stays inside the white texel at the bottom right, so
    // a quad that uses it keeps its vertex color.
    const math3d::Rect whole{0, 0, 1, 1}, white{.6f, .6f, .9f, .9f};
    // Covers the left half of the window. With the nearest filter, each texel fills one of the
    // cells of 16 x 32 pixels that Letters(4, 2) reads.
    quads.SetScreenQuad(0, {0, 0, 32, 64}, 0xffffffff, &whole);
    quads.SetScreenQuad(1, {32, 0, 48, 32}, kRed, &white);
    quads.SetScreenQuad(2, {48, 32, 64, 64}, kBlue, &white);
    quads.UnlockStreamVertices(0);
    EXPECT_EQ(Show(quads).Letters(4, 2), "rgr. bw.b");
    EXPECT_EQ(g_frameCounters.primitives, 6);
    EXPECT_EQ(Show(quads, 1, 1).Letters(4, 2), "..r. ....");
    // The count is cut off at the last quad. The sum 2 + INT32_MAX would not fit into 32 bits.
    EXPECT_EQ(Show(quads, 2, INT32_MAX).Letters(4, 2), ".... ...b");
    EXPECT_EQ(Show(quads, 3, 1).Letters(4, 2), ".... ....");
    // The count comes first here and the start second, the reverse of Render. So this draws
    // everything from quad 1 on.
    quads.SetDrawRange(-1, 1);
    EXPECT_EQ(Show(quads).Letters(4, 2), "..r. ...b");

    // The vertices, texture, states and draw range have to survive a reset of the device, without
    // being set again.
    ASSERT_TRUE(D3DDevice::Instance().Reset());
    EXPECT_EQ(Show(quads).Letters(4, 2), "..r. ...b");
    quads.SetTechnique(nullptr);
    EXPECT_EQ(Show(quads).Letters(4, 2), ".... ....");
}

TEST_F(PrimitivesTest, SphereAndConeFaceOutwards) {
    auto count = [&](IPrimitives &shape, fx::CullMode cull) {
        shape.SetColor(kGreen);
        shape.SetRasterState({.cullMode = cull});
        return double(Show(shape).Count(kGreen));
    };
    // A flat quad through the center hides the far half. So the shape is only visible if its near half is drawn.
    IPrimitives &wall = Make(QuadList);
    wall.Create(1, -1);
    auto showsInFront = [&](IPrimitives &shape, float z) {
        SetVertices(wall, {{-32, 32, z}, {32, 32, z}, {32, -32, z}, {-32, -32, z}}, kBlue);
        shape.SetRasterState({});
        // The wall is drawn first, so whatever lies behind it fails the depth test. The pixel is
        // close to the center, where the shape is certain to cover the wall.
        return Show([&] { wall.Render(), shape.Render(); }).At(36, 28) == Rgb(kGreen);
    };
    // About 1257 pixels. The tolerance of 25 leaves room for flat sides: a disc with 32 corners
    // covers about 1249.
    constexpr double kDisc = std::numbers::pi * 20 * 20;
    for (bool closed : {true, false}) {
        IPrimitives &sphere = Make(TriangleList, MaskPosition | MaskNormal, SimpleColor::Constant);
        ASSERT_TRUE(sphere.BuildSphere(20, 24, 32, 0, closed));
        // 24 bands need 25 rows of vertices. An open sphere repeats the first vertex of a row at
        // its end, so a row has 33 instead of 32.
        EXPECT_EQ(sphere.GetVerticesInUse(), 25 * (closed ? 32 : 33));
        // The near and the far half have the same outline, so the area alone cannot tell which one
        // was culled. That is why showsInFront follows.
        EXPECT_NEAR(count(sphere, fx::CullBack), kDisc, 25);
        EXPECT_TRUE(showsInFront(sphere, 0));
        // Row 12 of 24 is the equator. Its first vertex lies on the x axis at the radius of 20,
        // followed by a normal of length 1.
        const auto equator = Read<float>(sphere.GetVertex(12 * (closed ? 32 : 33)), 6);
        EXPECT_THAT(equator, testing::Pointwise(testing::FloatNear(1e-4f), {20, 0, 0, 1, 0, 0}));

        // With 12 instead of 0, half of the bands are left out, and the upper half of the sphere
        // remains.
        ASSERT_TRUE(sphere.BuildSphere(20, 24, 32, 12, closed));
        EXPECT_NEAR(count(sphere, fx::CullBack), kDisc / 2, 25);
        EXPECT_EQ(Show(sphere).Letters(1, 2), "g .");
    }
    IPrimitives &cone = Make(TriangleList, MaskPosition, SimpleColor::Constant);
    ASSERT_TRUE(cone.BuildCone(32));
    cone.SetWorldMatrix(Scaled(20));
    // The cone has size 1 until the world matrix enlarges it. Seen along its axis, both cull modes
    // show a full disc, so it has a base as well as a side.
    EXPECT_NEAR(count(cone, fx::CullBack), kDisc, 25);
    EXPECT_NEAR(count(cone, fx::CullFront), kDisc, 25);

    EXPECT_FALSE(Make(TriangleList).BuildCone(8)) << "it has no colours to give";
    EXPECT_FALSE(Make(LineList, MaskPosition).BuildSphere(1, 4, 4, 0, true));
    // 0 and -3 give no shape, 70000 segments need more vertices than 16-bit indices reach, and
    // INT32_MAX would overflow the calculated sizes.
    for (int32_t segments : {0, -3, 70000, INT32_MAX}) {
        EXPECT_FALSE(cone.BuildCone(segments));
        EXPECT_FALSE(cone.BuildSphere(1, 4, segments, 0, true));
    }
}

TEST_F(PrimitivesTest, AppliesStatesAndTopMost) {
    IPrimitives &first = Make(TriangleList), &second = Make(TriangleList);
    for (auto [shape, color] : {std::pair(&first, kRed), {&second, kBlue}}) {
        ASSERT_TRUE(shape->Create(1, 3, true));
        // Uses its own indices instead of the default order. 2, 0, 1 is the same triangle started
        // at another corner, so it still faces the viewer.
        shape->SetPrimitiveIndices(0, 2, 0, 1);
        shape->UnlockIndices();
        shape->SetTriangle(0, At(0, 0), At(63, 0), At(0, 63), color);
        shape->UnlockStreamVertices(0);
    }
    auto show = [&] { return Show([&] { first.Render(), second.Render(); }).At(10, 10); };
    // Both triangles have the same depth and the later one wins. The states below add up, from one
    // check to the next.
    EXPECT_EQ(show(), Rgb(kBlue));
    first.SetTopMost(true);
    EXPECT_EQ(show(), Rgb(kRed));
    // Adding the colors gives magenta only if `first` is drawn over `second`, so this also
    // confirms the order that SetTopMost causes.
    first.SetBlendState({.enable = true, .source = fx::FactorOne, .destination = fx::FactorOne});
    EXPECT_EQ(show(), Rgb(kRed | kBlue));
    second.SetRasterState({.fillMode = fx::FillLine});
    EXPECT_EQ(show(), Rgb(kRed)) << "a wireframe is hollow";
    first.SetDepthState({.func = fx::CmpNever});
    EXPECT_EQ(show(), Rgb(0));
}

TEST_F(PrimitivesTest, SupportsSeveralStreams) {
    IPrimitives &split = Make(TriangleList, 0);
    EXPECT_FALSE(split.Create(1, -1)) << "it has no stream";
    split.SetStreamCount(2);
    split.SetStreamMask(0, MaskPosition | MaskNormal);
    split.SetStreamMask(1, MaskColor | 2 * MaskTexCoord);
    ASSERT_TRUE(split.Create(1, -1));
    // 4 bytes of color and two texture coordinates of 8 bytes each. The factor in front of
    // MaskTexCoord is the number of coordinates.
    EXPECT_EQ(split.GetStride(1), 20u);
    split.SetTriangle(0, At(0, 0), At(63, 0), At(0, 63), kRed); // stream 0 contains no color
    // Position, an untouched normal of zeros, and then the x of the next vertex. So a vertex takes
    // 24 bytes, and the color was not written anywhere.
    EXPECT_THAT(Read<float>(split.GetVertex(0), 7), ElementsAre(-31.5f, 31.5f, 0, 0, 0, 0, 31.5f));
    // Raw bytes are stored without conversion. Green reads the same in both byte orders, so it is
    // a suitable color here.
    for (int32_t i = 0; i < 3; ++i) split.SetStreamVertex(1, i, std::as_bytes(std::span(&kGreen, 1)));
    split.UnlockStreamVertices(0);
    split.UnlockStreamVertices(1);
    EXPECT_EQ(Show(split).At(10, 10), Rgb(kGreen));

    IPrimitives &lit = Make(PointList, kColored | MaskNormal | MaskTexCoord);
    lit.Create(1, -1);
    lit.SetVertexColor(0, 0x80112233);
    // Without a color, the one set before stays. It follows six floats of position and normal, so
    // it is the seventh value.
    lit.SetVertexPCT(0, {1, 2, 3}, 4, 5, std::nullopt);
    EXPECT_EQ(lit.GetVertexColor(0).value, 0x80112233);
    EXPECT_THAT(Read<float>(lit.GetVertex(0), 9), ElementsAre(1, 2, 3, 0, 0, 0, testing::_, 4, 5));
    EXPECT_EQ(Read<uint32_t>(lit.GetVertex(0), 7)[6], 0x80332211) << "converted once";
}

TEST_F(PrimitivesTest, IgnoresInvalidIndices) {
    IPrimitives &lines = Make(LineList);
    ASSERT_TRUE(lines.Create(2, 3, true));
    // Longer than a vertex of 16 bytes, so that writing it in full would reach the neighbors.
    const std::vector<std::byte> longRecord(100, std::byte(1));
    for (int32_t index : {-1, 3, INT32_MAX, INT32_MIN}) {
        EXPECT_EQ(lines.GetVertex(index), nullptr);
        lines.SetVertex(index, longRecord);
        lines.SetVertexPCT(index, {1, 1, 1}, 1, 1, kRed);
        lines.SetLine(index, {1, 1, 1}, {1, 1, 1}, kRed);
        lines.SetScreenQuad(index, {1, 1, 1, 1}, kRed);
        lines.SetPrimitiveIndices(index, 1, 1);
        EXPECT_EQ(lines.GetVertexColor(index).value, 0u);
    }
    // Vertex 3 does not exist. The valid index 1 is not stored either: a primitive is written
    // completely or not at all.
    lines.SetPrimitiveIndices(0, 1, 3);
    lines.SetTriangle(1, {1, 1, 1}, {1, 1, 1}, {1, 1, 1}, kRed);
    lines.SetStreamVertex(1, 0, longRecord);
    EXPECT_THAT(Read<uint32_t>(lines.LockVertices(), 12), testing::Each(0));
    EXPECT_THAT(Read<uint16_t>(lines.LockIndices(), 4), testing::Each(0));

    // The long record is cut to the 16 bytes of vertex 0, and the short one changes just the first
    // 4 bytes of vertex 2.
    lines.SetVertex(0, longRecord);
    lines.SetVertex(2, std::span(longRecord).first(4));
    constexpr uint32_t set = 0x01010101;
    EXPECT_THAT(Read<uint32_t>(lines.LockVertices(), 12), ElementsAre(set, set, set, set, 0, 0, 0, 0, set, 0, 0, 0));

    lines.SetStreamMask(0, kColored | MaskNormal);
    EXPECT_EQ(lines.GetVertex(0), nullptr) << "larger vertices need new room";
}

TEST_F(PrimitivesTest, CalculatesCounts) {
    IPrimitives &quads = Make(QuadList);
    ASSERT_TRUE(quads.Create(10, -1));
    EXPECT_EQ(quads.GetVerticesInUse(), 40);
    // Six indices per quad put quad 9 at 54. Its vertices start at 36, so the pattern 0, 1, 3, 3,
    // 1, 2 becomes 36, 37, 39, 39, 37, 38.
    EXPECT_THAT(Read<uint16_t>(quads.LockIndices() + 54, 6), ElementsAre(36, 37, 39, 39, 37, 38));
    auto window = [&] { return std::pair(quads.GetPrimitivesInUse(), quads.GetVerticesInUse()); };
    quads.SetDrawRange(-1, 3);
    // Seven quads are left from quad 3 on, but the vertices count from the start of the buffer up
    // to the end of the last quad: (3 + 7) * 4.
    EXPECT_EQ(window(), std::pair(7, 40));
    // There are ten quads, so 11 is no valid start. The range then begins at 0, and two quads need
    // 8 vertices.
    quads.SetDrawRange(2, 11);
    EXPECT_EQ(window(), std::pair(2, 8));
    // 13 vertices hold three full quads. A count above the created 40 is limited to them, as the
    // next step shows.
    quads.SetVertexCount(13);
    EXPECT_EQ(window(), std::pair(3, 13));
    quads.SetVertexCount(99);
    EXPECT_EQ(window(), std::pair(10, 40));

    EXPECT_FALSE(quads.Create(-1, -1));
    EXPECT_FALSE(quads.Create(-1, 3));
    // 16385 * 4 = 65540 vertices, while 16-bit indices reach 65536.
    EXPECT_FALSE(quads.Create(16385, -1)) << "more vertices than indices reach";
    EXPECT_FALSE(Make(TriangleStrip).Create(4, -1, true));
    // One vertex is too few for a triangle.
    EXPECT_FALSE(Make(TriangleStrip).Create(-1, 1));
    EXPECT_FALSE(Make(TriangleList).Create(INT32_MAX, -1));
    EXPECT_TRUE(rig.log.Has("CreateVertexBuffer error!") && rig.log.Has("CreateIndexBuffer error!"));
}

TEST_F(PrimitivesTest, MayChangeOrBeReleasedAfterSubmission) {
    IPrimitives &outline = Make(LineList), &doomed = Make(LineList);
    for (IPrimitives *lines : {&outline, &doomed}) {
        lines->Create(4, -1);
        lines->SetRectLines({At(8, 8).x, At(8, 8).y, At(40, 24).x, At(40, 24).y}, kBlue);
        lines->UnlockStreamVertices(0);
    }
    // From pixel 8 to 40 and from 8 to 24: two sides of 32 pixels and two of 16, with shared
    // corners counted once.
    EXPECT_EQ(Show(outline).Count(kBlue), 2 * (32 + 16u));
    const tests::Picture picture = Show([&] {
        outline.Render();
        doomed.Render();
        // Render only submits the shape, and the drawing happens after this callback. By then
        // `outline` has new, empty room and `doomed` is gone, so neither may draw with the old
        // data.
        outline.Create(1, -1);
        rig.renderer.ReleasePrimitives(&doomed);
    });
    EXPECT_EQ(picture.Count(0), 64 * 64u);
    EXPECT_EQ(g_frameCounters.drawCalls, 0);
}

} // namespace
} // namespace kivo::render
