/*
 * Checks matrices, boxes, curves and lines against values worked out by hand or by a slower,
 * simpler calculation. Points are row vectors: a point is multiplied from the left, the position
 * is in row 3, and the left factor of a product acts first. Angles are in radians. Near compares
 * with a tolerance where rounding is expected, and EXPECT_EQ is used where the result must be
 * exact. The Euler tests run once for each of the six axis orders.
 */
#include "engine/math3d/AABB.h"
#include "engine/math3d/Box.h"
#include "engine/math3d/Line.h"
#include "tests/engine/math3d/Near.h"

#include <cmath>
#include <numbers>

namespace kivo::math3d {
namespace {

constexpr float kHalfPi = std::numbers::pi_v<float> / 2;

Matrix Translation(float x, float y, float z) {
    Matrix matrix;
    matrix.MakeTranslation(x, y, z);
    return matrix;
}

// Without special values, so that any wrong index or sign changes the result.
Matrix AnyPlacement() {
    Matrix matrix;
    EulerToMatrix(0.3f, -0.4f, 1.2f, matrix, EulerOrder::YZX);
    // Comes last because EulerToMatrix also clears row 3.
    matrix.SetRow(3, {5, -6, 7});
    return matrix;
}

TEST(Matrix, ProductAppliesTheLeftFactorFirst) {
    Matrix turn = Matrix::MakeRotation({0, 0, 1}, kHalfPi), product;
    // The turn takes (1, 0, 0) to (0, 1, 0), then the translation gives (10, 1, 0). The other
    // order would give (0, 11, 0).
    Multiply(turn, Translation(10, 0, 0), product);
    Vector3 point = {1, 0, 0};
    EXPECT_THAT(TransformPointAffine(point, product), Near(Vector3{10, 1, 0}));
}

TEST(Matrix, ProductMayReplaceEitherFactor) {
    const Matrix a = AnyPlacement(), b = Matrix::MakeRotation({0, 1, 0}, 0.7f);
    // The sums below start from this matrix, so they rely on a new Matrix being zero.
    Matrix expected;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            for (int i = 0; i < 4; ++i) expected.m[row][column] += a.m[row][i] * b.m[i][column];
        }
    }
    Matrix left = a, right = b;
    left.PostMultiply(b);
    // The result overwrites a factor. Without a copy, later elements would be calculated from
    // values already replaced.
    Multiply(a, right, right);
    EXPECT_THAT(left, Near(expected));
    EXPECT_EQ(left, right);
}

TEST(Matrix, ProjectiveTransformDividesByW) {
    Matrix half = Translation(2, 0, 0);
    // W becomes 2: (4 + 2, 6, 8) / 2 is (3, 3, 4), and the function returns 1 / w, here 0.5.
    half.m[3][3] = 2;
    Vector3 point = {4, 6, 8};
    EXPECT_EQ(TransformPointProjective(point, half), 0.5f);
    EXPECT_EQ(point, (Vector3{3, 3, 4}));
}

TEST(Matrix, InverseUndoesAPlacementAndRefusesASingularMatrix) {
    const Matrix placement = AnyPlacement();
    Matrix inverse = placement, identity;
    ASSERT_TRUE(inverse.Inverse());
    inverse.PostMultiply(placement);
    identity.SetIdentity();
    EXPECT_THAT(inverse, Near(identity));

    Matrix swapped = {{{0, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}, {0, 0, 2, 0}}}; // every pivot needs a row exchange
    ASSERT_TRUE(swapped.Inverse());
    EXPECT_EQ(swapped, (Matrix{{{0, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 0, 0.5f}, {0, 0, 1, 0}}}));

    Matrix singular = placement;
    // A column of zeros makes the determinant zero. Inverse then returns false and must leave the
    // matrix untouched.
    for (auto &row : singular.m) row[1] = 0;
    const Matrix before = singular;
    EXPECT_FALSE(singular.Inverse());
    EXPECT_EQ(singular, before);
}

// The position is a kilometer away, and the points are as far from it.
TEST(Matrix, InverseIsExactFarFromTheOrigin) {
    Matrix transform = Matrix::MakeRotation({0, 0, 1}, 1.37f);
    transform.SetRow(3, {-1.18f, 292, 730});
    Matrix inverse = transform;
    ASSERT_TRUE(inverse.Inverse());
    for (const Vector3 &point : {Vector3{1000, 0, 0}, {0, 1000, 0}, {0, 0, 1000}, {600, -700, 300}}) {
        Vector3 moved = point;
        // The inner call changes moved and returns it, so the outer call takes the same vector
        // back to its start.
        TransformPointAffine(TransformPointAffine(moved, transform), inverse);
        // Floats near 1000 are about 0.00006 apart, so this allows roughly 16 such steps of
        // rounding.
        EXPECT_THAT(moved, Near(point, 1e-3f));
    }
}

TEST(Matrix, DecomposesIntoTranslationRotationAndScale) {
    for (float x : {2.f, -2.f}) { // a mirroring matrix keeps the sign in the x scale
        const Matrix rotation = Matrix::MakeRotation({0.6f, 0, 0.8f}, 0.9f);
        const Matrix scale = {{{x, 0, 0, 0}, {0, 3, 0, 0}, {0, 0, 0.5f, 0}, {0, 0, 0, 1}}};
        Matrix placement;
        // With the scale on the left, each row of the rotation is multiplied by its own factor, so
        // the row lengths are 2, 3 and 0.5. Lengths cannot show a mirroring, hence the separate
        // sign.
        Multiply(scale, rotation, placement);
        placement.SetRow(3, {1, 2, 3});

        Vector3 position, size;
        Matrix turn;
        placement.Decompose(position, turn, size);
        EXPECT_EQ(position, (Vector3{1, 2, 3}));
        EXPECT_THAT(size, Near(Vector3{x, 3, 0.5f}));
        EXPECT_THAT(turn, Near(rotation));

        Matrix unscaled = placement;
        unscaled.RemoveScale();
        // RemoveScale divides by the length and keeps the mirroring: for x = -2 the row is the
        // negative of the rotation's row. NormalizeAxes below removes the mirroring too.
        EXPECT_THAT(unscaled.GetRow(0) * x, Near(placement.GetRow(0) * (x < 0 ? -1.f : 1.f)));
        Matrix normalized = placement;
        normalized.NormalizeAxes();
        EXPECT_THAT(normalized.GetAxes(), Near(rotation.GetAxes()));
        EXPECT_EQ(normalized.GetRow(3), position);
    }
}

TEST(Matrix, DecomposingAFlatMatrixGivesFiniteNumbers) {
    Matrix flat = AnyPlacement();
    // The Y axis has length zero, so dividing by its length would give NaN.
    flat.SetRow(1, {});
    Vector3 position, size;
    Matrix3 turn;
    flat.DecomposeTRS(position, turn, size);
    EXPECT_EQ(size.y, 0);
    EXPECT_THAT(Elements(turn), testing::Each(testing::Truly([](float f) { return std::isfinite(f); })));
}

TEST(Matrix, MakeOrientUsesForwardAndUp) {
    struct {
        Vector3 forward, up;
        Matrix3 expected;
    } const cases[] = {
        {{0, 0, 2}, {0, 5, 0}, {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}}},
        {{1, 0, 0}, {0, 1, 0}, {{{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}}},
        // If both are parallel, an axis replaces the up vector.
        {{0, 0, 1}, {0, 0, 1}, {{{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}}},
        {{0, 1, 0}, {0, -1, 0}, {{{0, 0, 1}, {1, 0, 0}, {0, 1, 0}}}},
    };
    // Forward becomes row 2, up becomes row 1, and row 0 is up × forward: for forward X and up Y
    // that is (0, 0, -1). The lengths 2 and 5 in the first case must not matter.
    for (const auto &[forward, up, expected] : cases) {
        Matrix3 small;
        small.MakeOrient(forward, up);
        EXPECT_THAT(small, Near(expected));
        // Starts with a position, to show that MakeOrient clears it.
        Matrix large = AnyPlacement();
        large.MakeOrient(forward, up);
        EXPECT_THAT(large.GetAxes(), Near(expected));
        EXPECT_EQ(large.GetRow(3), Vector3());
    }
}

TEST(Matrix, DirectionAndRollMakeARotation) {
    for (const Vector3 &direction : {Vector3{0, 0, 0}, {0, 0, -3}, {0, 2, 0}, {1, 2, 3}}) {
        Matrix3 plain, rolled, product;
        plain.MakeDirectionRoll(direction, 0);
        // A zero direction counts as the Z axis.
        EXPECT_THAT(plain.GetRow(2), Near(direction.IsZero() ? Vector3{0, 0, 1} : direction.Normalized()));
        EXPECT_THAT(plain.GetRow(0).Cross(plain.GetRow(1)), Near(plain.GetRow(2)));
        rolled.MakeDirectionRoll(direction, kHalfPi); // the X axis is now where the Y axis was
        EXPECT_THAT(rolled.GetRow(0), Near(plain.GetRow(1)));
        EXPECT_THAT(rolled.GetRow(2), Near(plain.GetRow(2)));
    }
}

class EulerOrders : public testing::TestWithParam<int> {
protected:
    // The axes in the order in which their rotations apply.
    const char *Sequence() const {
        // The index is the EulerOrder value minus 1, so the strings must stay in the order of the
        // enum's values.
        static constexpr const char *sequences[] = {"XYZ", "YZX", "ZXY", "XZY", "YXZ", "ZYX"};
        return sequences[GetParam() - 1];
    }
};
// Range leaves out its end, so the parameter runs from 1 to 6.
INSTANTIATE_TEST_SUITE_P(All, EulerOrders, testing::Range(1, 7));

TEST_P(EulerOrders, MatchesTheProductOfTheAxisRotations) {
    const Vector3 angles = {0.3f, -0.4f, 1.2f};
    Matrix expected;
    expected.SetIdentity();
    // PostMultiply appends on the right, so the first letter is the rotation that applies first.
    for (const char *axis = Sequence(); *axis; ++axis) {
        expected.PostMultiply(*axis == 'X'   ? Matrix::MakeRotation({1, 0, 0}, angles.x)
                              : *axis == 'Y' ? Matrix::MakeRotation({0, 1, 0}, angles.y)
                                             : Matrix::MakeRotation({0, 0, 1}, angles.z));
    }
    Matrix matrix;
    EulerToMatrix(angles.x, angles.y, angles.z, matrix, EulerOrder(GetParam()));
    EXPECT_THAT(matrix, Near(expected));
    Vector3 back;
    matrix.ToEuler(back.x, back.y, back.z, EulerOrder(GetParam()));
    // The angles come back unchanged because each is smaller than a quarter turn, about 1.571.
    EXPECT_THAT(back, Near(angles));
}

// At a quarter turn of the middle angle, the two outer angles are ambiguous, but they must still give the same
// matrix. A quaternion only comes close to the quarter turn.
TEST_P(EulerOrders, AnglesRestoreTheMatrixAtAQuarterTurn) {
    const EulerOrder order = EulerOrder(GetParam());
    for (float middle : {kHalfPi, -kHalfPi}) {
        float angles[3] = {0.5f, 0.5f, 0.5f};
        // Turns the middle letter into an index: for "YZX" it is Z, which gives 2.
        angles[Sequence()[1] - 'X'] = middle;
        Matrix3 matrix, rebuilt;
        matrix.FromEuler(angles[0], angles[1], angles[2], order);
        Vector3 direct, through;
        matrix.ToEuler(direct.x, direct.y, direct.z, order);
        rebuilt.FromEuler(direct.x, direct.y, direct.z, order);
        EXPECT_THAT(rebuilt, Near(matrix));

        QuaternionToEuler(QuaternionFromMatrix3(matrix), through.x, through.y, through.z, order);
        rebuilt.FromEuler(through.x, through.y, through.z, order);
        EXPECT_THAT(rebuilt, Near(matrix, 2e-3f));
    }
}

TEST_P(EulerOrders, AnglesRestoreTheMatrixNearAQuarterTurn) {
    const EulerOrder order = EulerOrder(GetParam());
    // Covers about 300 angles close to the quarter turn, where a switch to the special case could
    // leave a gap. The message shows the first one that fails.
    for (float nearly = 0; nearly < 0.03f; nearly += 0.0001f) {
        float angles[3] = {0.5f, 0.5f, 0.5f};
        angles[Sequence()[1] - 'X'] = kHalfPi - nearly;
        Matrix3 matrix, rebuilt;
        matrix.FromEuler(angles[0], angles[1], angles[2], order);
        Vector3 back;
        QuaternionToEuler(QuaternionFromMatrix3(matrix), back.x, back.y, back.z, order);
        rebuilt.FromEuler(back.x, back.y, back.z, order);
        ASSERT_THAT(rebuilt, Near(matrix, 2e-3f)) << nearly;
    }
}

TEST(Matrix, UnknownEulerOrderKeepsTheRotation) {
    const Matrix before = AnyPlacement();
    // The values just outside 1 to 6, and a negative one. The axes stay, the position is cleared,
    // and ToEuler leaves its arguments alone.
    for (int order : {0, 7, -1}) {
        Matrix matrix = before;
        EulerToMatrix(1, 2, 3, matrix, EulerOrder(order));
        EXPECT_EQ(matrix.GetAxes(), before.GetAxes());
        EXPECT_EQ(matrix.GetRow(3), Vector3());
        Vector3 angles = {4, 5, 6};
        matrix.ToEuler(angles.x, angles.y, angles.z, EulerOrder(order));
        EXPECT_EQ(angles, (Vector3{4, 5, 6}));
    }
}

TEST(Matrix3, ProductStaysARotation) {
    Matrix3 sum, step;
    sum.SetIdentity();
    step.MakeAxisAngle({0.6f, 0, 0.8f}, 0.001f);
    // Adds up to 100 radians, almost 16 turns. Rounding errors would pile up over so many products
    // if PostMultiply did not correct the axes.
    for (int i = 0; i < 100000; ++i) sum.PostMultiply(step);
    EXPECT_THAT(sum.GetRow(0).Cross(sum.GetRow(1)), Near(sum.GetRow(2), 1e-6f));
}

TEST(AABB, TransformContainsTheRotatedCorners) {
    AABB box;
    box.valid = 0;
    box.SetMinMax({-1, -2, -3}, {1, 2, 3});
    Matrix placement = Matrix::MakeRotation({0, 0, 1}, kHalfPi);
    placement.SetRow(3, {10, 20, 30});
    // The quarter turn swaps the half sizes 1 and 2, and the center moves to (10, 20, 30), so
    // min.x is 10 - 2 = 8.
    box.Transform(placement);
    EXPECT_THAT(box.min, Near(Vector3{8, 19, 27}));
    EXPECT_THAT(box.max, Near(Vector3{12, 21, 33}));
    EXPECT_THAT(box.half, Near(Vector3{2, 1, 3}));
    EXPECT_EQ(box.valid, 0u);

    // Leaves out the position in row 3: the center (10, 20, 30) turns to (-20, 10, 30), so min.x
    // is -20 - 1 = -21.
    box.TransformRotation(placement);
    EXPECT_THAT(box.min, Near(Vector3{-21, 8, 27}));
    EXPECT_THAT(box.half, Near(Vector3{1, 2, 3}));
}

TEST(AABB, BoxesThatTouchIntersect) {
    AABB box, other;
    box.SetMinMax({0, 0, 0}, {1, 1, 1});
    // Touches the first box at x = 1 and at y = 0.
    other.SetMinMax({1, -1, 0.5f}, {2, 0, 0.6f});
    EXPECT_TRUE(box.Intersects(other) && other.Intersects(box));
    other.SetMinMax({1.01f, -1, 0}, {2, 2, 1});
    EXPECT_FALSE(box.Intersects(other) || other.Intersects(box));
}

TEST(Box, KeepsItsCornersAndComparesWithATolerance) {
    // The corners may come in any order; the smaller value of each axis becomes the minimum, and 4
    // - 1, 5 - 1 and 6 - 3 are the sizes.
    EXPECT_EQ(IntBox({4, 1, 6}, {1, 5, 3}), IntBox(1, 1, 3, 3, 4, 3));
    IntBox whole(1, 2, 3, -4, 5, 6);
    // A negative size is kept, so the maximum can be below the minimum: 1 - 4 = -3.
    EXPECT_EQ(whole.GetMax(), (_Vector3<int>{-3, 7, 9}));
    whole.SetMinX(2);
    whole.SetWidth(10);
    EXPECT_EQ(whole.GetMaxX(), 12);
    EXPECT_NE(whole, IntBox(2, 2, 3, 10, 5, 7));

    const Box box(0, 0, 0, 2, 4, 6);
    EXPECT_EQ(box.GetCenter(), (Vector3{1, 2, 3}));
    // A difference of 0.00005 is within the tolerance, 0.0002 is not. Integer boxes differ as soon
    // as one value does.
    EXPECT_EQ(box, Box(0, 0, 0, 2, 4, 6.00005f));
    EXPECT_NE(box, Box(0, 0, 0, 2, 4, 6.0002f));
}

TEST(Vector, CalculatesACubicCurve) {
    const Vector3 p[] = {{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 8}};
    EXPECT_EQ(BezierPoint(p[0], p[1], p[2], p[3], 0), p[0]);
    EXPECT_EQ(BezierPoint(p[0], p[1], p[2], p[3], 1), p[3]);
    // The weights at 0.5 are 1/8, 3/8, 3/8 and 1/8, so x is (0 + 3 + 9 + 4) / 8 = 2.
    EXPECT_THAT(BezierPoint(p[0], p[1], p[2], p[3], 0.5f), Near(Vector3{2, 1.5f, 1}));
}

TEST(Line, RotatesPointsAroundIt) {
    // A point on the line and a direction, whose length of 5 must not affect the result.
    const Line3 axis = {{1, 0, 0}, {0, 0, 5}};
    EXPECT_THAT(RotatePointAroundAxis({2, 0, 0}, axis, kHalfPi), Near(Vector3{1, 1, 0}));
    // This point lies on the line, so it stays where it is.
    EXPECT_THAT(RotatePointAroundAxis({1, 0, 9}, axis, 0.3f), Near(Vector3{1, 0, 9}));
}

} // namespace
} // namespace kivo::math3d
