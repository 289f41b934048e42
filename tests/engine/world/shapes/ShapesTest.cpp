/*
 * Checks line objects, primitives, the debug shapes of models and the gizmos, partly through their
 * geometry and partly by counting colours in a picture of 128 by 64 pixels. The tests build on two
 * fixtures: one adds red lines to the scene, and the other adds a camera that can be aimed and a
 * projection from points to pixels. Gizmo tests place the node, show the gizmo and call Update for
 * the current camera, then go through SnapTest, StartDragging, DoDragging and EndDragging. The
 * matrix from DoDragging is applied to the touched point, which must land under the pointer. The
 * gizmo scale is a static value, so the fixture puts it back after each test.
 */
#include "engine/math3d/Angles.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/world/shapes/Gizmos.h"
#include "engine/world/shapes/IPrimObject.h"
#include "engine/world/shapes/ISpaceLines.h"
#include "tests/support/VectorMatchers.h"
#include "tests/support/world/ModelStage.h"

#include <random>

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Vector2, math3d::Vector3;

class Shapes : public ModelStage {
protected:
    // The scene creates the lines, and they stay in the picture of later calls to Show until their
    // node is released. Tests that count pixels of one shape must therefore release the one
    // before.
    ISpaceLines &AddLines(LineType type = LineType::List, const Vector3 &position = {0, 0, 4}) {
        ISpaceLines &lines = *scene->CreateSpaceLines(type, false, kRed);
        lines.GetSpaceNode()->SetPosition(position);
        return lines;
    }
    static std::pair<Vector3, Vector3> Line(const ISpaceLines &lines, int32_t index) {
        Vector3 a, b;
        lines.GetLine(index, a, b);
        return {a, b};
    }
    // Counts the pixels that aren't black, so anything painted black is treated as not drawn.
    uint32_t CountDrawn() { return 128 * 64 - Show().Count(0); }
};

class Gizmo : public Shapes {
protected:
    Gizmo() { Gizmos::s_scale = 0.8f; }
    ~Gizmo() override { Gizmos::s_scale = usualScale_; }

    Vector2 ToPixel(const Vector3 &point) {
        Vector2 pixel;
        EXPECT_TRUE(camera->WorldToScreen(point, pixel, render::kBackBuffer));
        return pixel;
    }
    // Also stores the normalized direction, which the drag test needs as the line of sight of an
    // orthographic camera. Both projections have the aspect ratio of the picture: 16 / 8 = 128 /
    // 64 = 2.
    void LookFrom(const Vector3 &eye, const Vector3 &direction, const Vector3 &up, bool isOrtho) {
        camera->GetSpaceNode()->SetWorldOrientation(eye, direction, up);
        forward = direction.Normalized();
        isOrtho ? camera->SetOrtho(16, 8, 0.1f, 100) : camera->SetPerspect(60, 2, 0.1f, 100);
    }

    const Vector3 place = {0.5f, 0, 6};
    Vector3 forward;

private:
    // Member initializers run before the constructor's body, so this holds the scale from before
    // 0.8 was set. The destructor can then restore it, even if a test has set another value.
    const float usualScale_ = Gizmos::s_scale;
};

TEST_F(Shapes, LinesSupportAllShapes) {
    const struct {
        void (*init)(ISpaceLines &);
        int32_t lines, vertices;
        int32_t line;
        Vector3 from, to;
    } cases[] = {
        {[](ISpaceLines &l) { l.InitRect(4, 2); }, 4, 5, 3, {2, -1, 0}, {2, 1, 0}},
        {[](ISpaceLines &l) { l.InitCircle(1, 4); }, 4, 5, 1, {0, 1, 0}, {-1, 0, 0}},
        {[](ISpaceLines &l) { l.InitArc(2, 90, 1); }, 1, 2, 0, {2, 0, 0}, {0, 2, 0}},
        {[](ISpaceLines &l) { l.InitSphere(); }, 384, 768, 0, {1, 0, 0}, {0.92388f, 0.38268f, 0}},
        {[](ISpaceLines &l) {
             // The first vector holds half sizes and the second is the centre, so x runs from 0 to
             // 2. The 12 edges share 8 corners.
             l.InitBox({1, 2, 1}, {1, 0, 0});
         },
         12,
         8,
         10,
         {0, -2, 1},
         {0, -2, -1}},
        {[](ISpaceLines &l) {
             // Three short lines leave each of the 8 corners, which gives 24 lines. The 32
             // vertices are 4 per corner: the corner itself and the three ends.
             l.InitBoxCorners({1, 2, 1});
         },
         24,
         32,
         9,
         {-1, 2, 1},
         {-1, 1, 1}},
        {[](ISpaceLines &l) { l.InitCross(2); }, 3, 6, 2, {0, 0, -1}, {0, 0, 1}},
        {[](ISpaceLines &l) { l.InitArrow(4); }, 9, 7, 3, {4, 0, 0}, {3.5f, 0, 0.1f}},
        {[](ISpaceLines &l) { l.InitAxes(2, true); }, 3, 6, 1, {0, 0, 0}, {0, 2, 0}},
        {[](ISpaceLines &l) { l.InitAxes(4, false); }, 27, 21, 20, {0, 4, 0}, {-0.1f, 3.5f, 0.1f}},
        {[](ISpaceLines &l) { l.InitAxesGizmo(3); }, 39, 21, 5, {0, 0, 3}, {0.3f, 0.3f, 2.5f}},
        {[](ISpaceLines &l) { l.InitGridXY(1, 2, 2, 1); }, 5, 10, 4, {-1, 1, 0}, {1, 1, 0}},
        {[](ISpaceLines &l) { l.InitGridXZ(1, 2, 2, 1); }, 5, 10, 2, {1, 0, -1}, {1, 0, 1}},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        // The node lies below y = 0, so the XZ grid isn't seen edge-on by a camera at that height.
        ISpaceLines &lines = AddLines(LineType::List, {0.1f, -0.6f, 4});
        c.init(lines);
        EXPECT_EQ(std::pair(lines.GetLineCount(), lines.GetVertexCount()), std::pair(c.lines, c.vertices));
        // The expected ends leave out the node's position, because GetLine reports local
        // coordinates. The errors of both ends are added up and share one tolerance.
        EXPECT_LT((Line(lines, c.line).first - c.from).Length() + (Line(lines, c.line).second - c.to).Length(), 1e-4);
        EXPECT_GT(CountDrawn(), 15u);
        lines.GetSpaceNode()->Release();
    }
}

TEST_F(Shapes, InitAcceptsCountsOfLinesOrVertices) {
    // With 0 lines, the count follows from the vertices: 7 make 3 separate lines or a strip of 6.
    // With lines given, a list ignores the vertex count, so 2 lines get 4 vertices and not 7.
    // Indexed lines need both counts. A strip of INT32_MAX lines would need one vertex more than
    // the type can hold, so it is refused. Failed calls leave both counts at 0.
    const struct {
        LineType type;
        int32_t lines, vertices;
        std::tuple<bool, int32_t, int32_t> result;
    } cases[] = {
        {LineType::List, 0, 7, {true, 3, 7}},
        {LineType::Strip, 0, 7, {true, 6, 7}},
        {LineType::List, 2, 7, {true, 2, 4}},
        {LineType::List, 0, 0, {false, 0, 0}},
        {LineType::Indexed, 2, 0, {false, 0, 0}},
        {LineType::Indexed, 0, 2, {false, 0, 0}},
        {LineType(9), 1, 2, {false, 0, 0}},
        {LineType(9), 0, 2, {true, 0, 2}},
        {LineType::Strip, INT32_MAX, 0, {false, 0, 0}},
    };
    for (const auto &c : cases) {
        ISpaceLines &lines = AddLines(c.type);
        const bool isMade = lines.Init(c.lines, c.vertices);
        EXPECT_EQ(std::tuple(isMade, lines.GetLineCount(), lines.GetVertexCount()), c.result) << &c - cases;
    }
    // Draws all of them together, including those that failed or have vertices but no lines.
    Show();
}

TEST_F(Shapes, LinesCanBeEdited) {
    ISpaceLines &lines = AddLines();
    lines.InitAxes(1, true);
    // Each axis has two vertices, so vertex 3 is the far end of the second axis, which is green.
    EXPECT_EQ(lines.GetVertexColor(3), 0xFF00B000);
    lines.InitBox({1, 2, 3});
    // A new box has 8 vertices, but this object keeps the 6 that it got from InitAxes. InitSphere
    // refuses an object that is already in use and logs an error instead.
    EXPECT_EQ(lines.GetVertexCount(), 6);
    EXPECT_EQ(Line(lines, 2), std::pair(Vector3(1, 2, -3), Vector3(-1, 2, -3)));
    lines.InitSphere();
    EXPECT_EQ(TakeWarnings(), "[ERROR] SpaceLines::InitSphere() failed: Do not init again!\n");

    ISpaceLines &box = AddLines();
    box.InitBox({1, 1, 1});
    math3d::Matrix shift;
    shift.SetIdentity();
    shift.SetRow(3, {10, 0, 0});
    box.Transform(shift, 20, 2); // lines 0 and 1 have a common corner
    EXPECT_EQ(Line(box, 1), std::pair(Vector3(9, 1, 1), Vector3(9, -1, 1)));
    EXPECT_EQ(Line(box, 2).second, Vector3(1, -1, 1));
}

TEST_F(Shapes, LinesAreHiddenByNearerObjectsUnlessTopMost) {
    Add(ModelFile::Of(Shape::Square(), Paint(kBlue)), {0, 0, 2});
    // The node is far behind the camera, and rotated.
    ISpaceLines &lines = AddLines(LineType::List, {0, 0, -3e5f});
    lines.GetSpaceNode()->RotateZ(0.3f);
    // The huge offsets cancel out: -3e5 + 3e5 + 8 puts the box at z = 8, behind the square at z =
    // 2. Turning about z doesn't change that depth.
    lines.InitBox({1, 1, 0}, {0, 0, 3e5f + 8});
    EXPECT_EQ(Show().Count(kRed), 0u);
    lines.SetTopMost(true);
    const uint32_t shown = Show().Count(kRed);
    EXPECT_GT(shown, 20u);
    // A count of 3 leaves the number of red pixels as it was, while 0 hides the lines. The 100
    // below is limited to the 12 lines that the box has.
    lines.SetLineCount(3);
    EXPECT_EQ(Show().Count(kRed), shown);
    lines.SetLineCount(0);
    EXPECT_EQ(Show().Count(kRed), 0u);
    lines.SetLineCount(100);
    lines.SetTopMost(false);
    EXPECT_EQ(std::pair(lines.GetLineCount(), Show().Count(kRed)), std::pair(12, 0u));
}

TEST_F(Shapes, TransparentPrimitivesAreDrawnInBothPasses) {
    using namespace render;
    IPrimObject &shape = *scene->CreatePrimObject(PrimitiveKind::TriangleList, MaskPosition | MaskColor, true);
    ASSERT_TRUE(shape.Init(1, -1, false));
    shape.SetTriangle(0, {0, 3, 4}, {3, -3, 4}, {-3, -3, 4}, 0x80FF0000);
    shape.CommitVertices(0);
    EXPECT_EQ(Show().At(64, 32), Rgb(kRed));
    shape.SetBlendDesc({.enable = true});
    // The blended colour shows that there are two passes. Half-transparent red over black gives
    // about 0x80, and the second pass adds half of the remaining 0x7F, which makes about 0xC0. One
    // pass alone would stop at 0x80.
    EXPECT_EQ(Show().At(64, 32), Rgb(0xC00000, 2));

    // No technique is found for vertices without a colour, nor when the last argument is false.
    EXPECT_EQ(scene->CreatePrimObject(PrimitiveKind::LineList, MaskPosition, true)->GetTechnique(), nullptr);
    EXPECT_EQ(scene->CreatePrimObject(PrimitiveKind::LineList, MaskPosition | MaskColor, false)->GetTechnique(),
              nullptr);
}

TEST_F(Shapes, ModelsShowTheirDebugShapes) {
    // The model is black like the background, so every other colour in the picture comes from a
    // debug shape.
    ModelFile file = ModelFile::Of(Shape::Square(), Paint(0xFF000000));
    file.mesh.parts = {{MeshFile::Part::kCollision, Shape::Box({2, 2, 0.1f})},
                       {MeshFile::Part::kPicking, Shape::Box({3, 1, 0.1f})}};
    Model &model = Add(file);
    const auto show = [&](bool on, uint32_t shapes) { return model.EnableDebugDraw(on, shapes), Show(); };

    EXPECT_EQ(show(true, DebugShape::kOccludee | DebugShape::kOccluder).Count(0), 128u * 64);
    EXPECT_GT(show(true, DebugShape::kBox).Count(0xFF00FF), 30u);
    // The picking box is wide and low and is probed 20 pixels to the right of the centre. The
    // collision box is as high as it is wide and is probed 13 pixels below it.
    EXPECT_EQ(show(true, DebugShape::kPicker).At(64 + 20, 32), Rgb(0x000087, 3));
    EXPECT_EQ(show(true, DebugShape::kCollision).At(64, 32 + 13), Rgb(0x878787, 3));
    show(false, ~0u);
    // Hiding and showing the model must not bring back debug shapes that were switched off.
    model.SetVisible(false);
    model.SetVisible(true);
    EXPECT_EQ(CountDrawn(), 0u);

    // Shows the same objects again. If one of them has been deleted, it is created again.
    model.GetSpaceNode()->GetChild(0)->Release();
    EXPECT_GT(show(true, ~0u).Count(0), 0u);
    EXPECT_EQ(model.GetSpaceNode()->GetChildCount(), 3);
}

TEST_F(Shapes, DraggingUsesTheHoveredPart) {
    // Takes the hovered part straight from the pointer's x, so the test can choose a part without
    // any geometry. The using line makes the inherited drag state readable.
    struct Handle : HandleBase {
        void Update(float) override {}
        bool SnapTest(const math3d::Vector2 &pointer) override { return (hoverAxis_ = int32_t(pointer.x)) != 0; }
        void DoDragging(const math3d::Vector2 &, math3d::Matrix &) override {}
        using HandleBase::dragAxis_, HandleBase::startMatrix_;
    } handle;
    handle.Init(*scene);
    handle.GetNode()->SetPosition({1, 2, 3});
    // Part 0 means that nothing is hovered, so no drag starts. Part 24 drags along axis 2, which
    // shows that the hovered part and the dragged axis can be different numbers.
    for (const auto &[part, isDragging, axis] : {std::tuple(0, false, 0), {2, true, 2}, {24, true, 2}}) {
        handle.SnapTest({float(part), 0});
        handle.StartDragging({});
        EXPECT_EQ(std::pair(handle.IsDragging(), handle.dragAxis_), std::pair(isDragging, axis));
        handle.EndDragging();
    }
    // The matrix is still that of the last StartDragging, with the node's position in row 3.
    EXPECT_EQ(handle.startMatrix_.GetRow(3), Vector3(1, 2, 3));

    ISpaceLines &carried = AddLines();
    ASSERT_TRUE(handle.Attach(&carried));
    handle.SetVisible(false);
    EXPECT_FALSE(carried.IsVisible());
}

// Uses random cameras and motions, and an object that is aligned with the handles. Leaves out axes that are seen end-on
// and rings that are seen from the side, because the motion of the pointer means nothing for them.
TEST_F(Gizmo, DraggingMovesAnObjectToThePointer) {
    // The constant seed repeats the same sequence in each run, so a failure can be reproduced. An
    // added or removed random call changes all the cases after it.
    std::mt19937 random(1);
    const auto between = [&](float from, float to) { return std::uniform_real_distribution(from, to)(random); };
    const auto anywhere = [&] { return Vector3{between(-1, 1), between(-1, 1), between(-1, 1)}; };
    ISpaceNode &thing = *AddLines().GetSpaceNode();
    for (const auto index : {Gizmos::Move, Gizmos::Turn, Gizmos::Scale}) {
        HandleBase &gizmo = *scene->GetGizmo(index);
        gizmo.SetVisible(true);
        // Only cases that pass all the filters below are counted, so each gizmo gets 200 real
        // drags however many views are rejected.
        for (int drags = 0; drags < 200;) {
            const Vector3 eye = place + anywhere() * 9;
            LookFrom(eye, place + anywhere() - eye, anywhere(), random() % 3 == 0);
            gizmo.GetNode()->SetWorldOrientation(place, anywhere(), anywhere());
            // Must come after the camera and the node are set and before the matrix is read. The
            // rows then hold the axes at their current size, and the factors below are fractions
            // of an arm or ring radius.
            gizmo.Update(64);
            const math3d::Matrix &world = gizmo.GetNode()->GetWorldMatrix();
            thing.SetWorldMatrix(world);
            const int axis = int(random() % 3);
            // Takes the rows in cyclic order, so y and z span the plane of the ring around x. For
            // axis 2 they are rows 0 and 1.
            const Vector3 x = world.GetRow(axis), y = world.GetRow((axis + 1) % 3), z = world.GetRow((axis + 2) % 3);
            Vector3 from, to;
            if (index == Gizmos::Turn) {
                const auto onRing = [&](float angle) { return y * std::cos(angle) + z * std::sin(angle); };
                const float angle = math3d::kTurn * float(random() % 48) / 48; // at a corner of the ring as it is drawn
                from = place + onRing(angle), to = place + onRing(angle + between(0, math3d::kTurn));
            } else {
                const bool moves = index == Gizmos::Move; // a point on the line itself
                from = place + x * (moves ? between(0.1f, 0.27f) : between(0.3f, 0.6f));
                // A move may pass through the centre to the other side. A scale stays above 0,
                // because a target at or beyond the centre would flatten or mirror the object.
                to = place + x * between(moves ? -2.f : 0.1f, 3);
            }
            const auto isPlain = [&](const Vector3 &point) {
                // Orthographic rays all run along the camera's direction, while perspective rays
                // start at the eye. An arm is rejected within about 18 degrees of the ray (cosine
                // 0.95). For a ring, x is the normal, so a cosine below 0.15 means that the ring
                // is seen almost from the side.
                const Vector3 sight = camera->IsOrtho() ? forward : (point - eye).Normalized();
                const float cosine = std::abs(sight.Dot(x.Normalized()));
                return (point - eye).Dot(forward) > 0.5f && (index == Gizmos::Turn ? cosine > 0.15f : cosine < 0.95f);
            };
            if (!isPlain(from) || !isPlain(to) || !isPlain(place)) continue;
            const Vector2 start = ToPixel(from), end = ToPixel(to);
            if (end.x < 0 || end.x > 128 || end.y < 0 || end.y > 64) continue;
            ASSERT_TRUE(gizmo.SnapTest(start));
            if (gizmo.GetHoverAxis() != axis + 1) continue; // another handle is in front of it
            ++drags;
            math3d::Matrix change;
            gizmo.StartDragging(start);
            gizmo.DoDragging(end, change);
            gizmo.EndDragging();
            TransformPointAffine(from, change);
            EXPECT_LT((ToPixel(from) - end).Length(), 1) << "gizmo " << index << ", drag " << drags;
            if (index != Gizmos::Scale) continue;
            // The object's own matrix is applied first and the change after it. The normalized
            // rows must stay the same, so scaling along a handle may neither turn nor skew an
            // object that is aligned with it.
            thing.SetWorldMatrix(Product(world, change));
            for (int row = 0; row < 3; ++row)
                EXPECT_THAT(thing.GetWorldRotation().GetRow(row), IsNear(world.GetRow(row).Normalized()));
        }
        gizmo.SetVisible(false);
    }
}

// Uses the fixed views of an editor.
TEST_F(Gizmo, ArmsCanBeGrabbedAnywhere) {
    Gizmos::s_scale = 6;
    for (const auto index : {Gizmos::Move, Gizmos::Scale}) {
        HandleBase &gizmo = *scene->GetGizmo(index);
        gizmo.GetNode()->SetWorldPosition(place);
        gizmo.SetVisible(true);
        for (const int view : {0, 1, 2}) {
            for (const bool isOrtho : {false, true}) {
                // The remainder lets callers pass view + 1 and view + 2 without wrapping them. For
                // view 2, the arms 3 and 4 are x and y, and the expected hover axes are 1 and 2.
                const auto axis = [](int i) {
                    return Vector3{float(i % 3 == 0), float(i % 3 == 1), float(i % 3 == 2)};
                };
                // The camera looks along one axis, which is then seen end-on, so only the other
                // two arms are tested.
                LookFrom(place - axis(view) * 8, axis(view), axis(view + 1), isOrtho);
                gizmo.Update(64);
                const float size = gizmo.GetNode()->GetScale().x;
                for (const int arm : {view + 1, view + 2}) {
                    for (int percent = 5; percent <= 100; percent += 5) {
                        gizmo.SnapTest(ToPixel(place + axis(arm) * (size * float(percent) / 100)));
                        EXPECT_EQ(gizmo.GetHoverAxis(), 1 + arm % 3) << index << ", view " << view << ", " << percent;
                    }
                }
            }
        }
        gizmo.SetVisible(false);
    }
}

// Moves the pointer to a visible part of each handle, and drags it by some pixels. The touched point must follow the
// pointer.
TEST_F(Gizmo, VisiblePartsFollowThePointer) {
    // From y = 2 the camera looks down on the gizmo at y = 0. At equal height, the ring around y
    // would be seen from the side and couldn't be dragged sensibly.
    camera->GetSpaceNode()->SetPosition({1, 2, 0});
    // The ring rows keep both points at a distance of about 1 from the centre. In the first, the
    // angle goes from 45 to about 33 degrees, a turn of nearly 12 degrees.
    const struct {
        Gizmos::Index index;
        Vector3 part;   // in multiples of an axis length
        Vector3 pulled; // along the handle's direction
        int32_t axis;
    } cases[] = {
        {Gizmos::Move, {0.7f, 0, 0}, {1.2f, 0, 0}, 1},
        {Gizmos::Move, {0, 0.7f, 0}, {0, 0.3f, 0}, 2},
        {Gizmos::Turn, {0.707f, 0, -0.707f}, {0.835f, 0, -0.55f}, 2},
        {Gizmos::Turn, {0.707f, 0.707f, 0}, {0.55f, 0.835f, 0}, 3},
        {Gizmos::Scale, {0.8f, 0, 0}, {1.3f, 0, 0}, 1},
    };
    for (const auto &[index, part, pulled, axis] : cases) {
        SCOPED_TRACE(testing::Message() << "gizmo " << index << ", axis " << axis);
        HandleBase &gizmo = *scene->GetGizmo(index);
        EXPECT_FALSE(gizmo.IsVisible());
        gizmo.GetNode()->SetWorldPosition(place);
        gizmo.Update(64);
        const float size = gizmo.GetNode()->GetScale().x;
        const Vector2 start = ToPixel(place + part * size), end = ToPixel(place + pulled * size);
        EXPECT_FALSE(gizmo.SnapTest(start)) << "it is hidden";

        gizmo.SetVisible(true);
        EXPECT_FALSE(gizmo.SnapTest({2, 2}));
        ASSERT_TRUE(gizmo.SnapTest(start));
        EXPECT_EQ(gizmo.GetHoverAxis(), axis);
        // The hovered part is drawn in yellow, so SnapTest has to come before this picture.
        EXPECT_GT(Show().Count(0xFFFF00), 3u);
        math3d::Matrix change;
        gizmo.StartDragging(start);
        gizmo.DoDragging(end, change);
        Vector3 moved = place + part * size;
        TransformPointAffine(moved, change);
        EXPECT_LT((ToPixel(moved) - end).Length(), 1.5f);
        Vector3 still = place;
        TransformPointAffine(still, change);
        // Turning and scaling keep the centre in place, and only moving shifts it.
        EXPECT_EQ(still.IsEqual(place, 1e-3f), index != Gizmos::Move);
        // A pointer that isn't a number gives the identity, so the dragged object stays where it
        // is. After EndDragging, a further call must not turn or scale along the first row either.
        gizmo.DoDragging({NAN, 0}, change);
        EXPECT_EQ(change, math3d::kIdentity);
        gizmo.EndDragging();
        gizmo.DoDragging(start, change);
        EXPECT_EQ(change.GetRow(0), Vector3(1, 0, 0));
        gizmo.SetVisible(false);
    }
    EXPECT_EQ(scene->GetGizmo(3), nullptr);
    EXPECT_EQ(scene->GetGizmo(-1), nullptr);

    // If the gizmo's lines have been deleted with another object, they are created again.
    scene->GetGizmo(0)->SetVisible(true);
    scene->GetGizmo(0)->GetNode()->Release();
    // The gizmo was visible before its node was released, but the new one starts hidden.
    EXPECT_FALSE(scene->GetGizmo(0)->IsVisible());
}

} // namespace
} // namespace kivo::tests
