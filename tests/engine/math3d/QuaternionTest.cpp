#include "tests/engine/math3d/Near.h"

#include <numbers>

namespace kivo::math3d {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

Quaternion Turn(const Vector3 &axis, float angle) { return Quaternion().SetAxisAngle(axis, angle); }

TEST(Quaternion, MatchesItsMatrix) {
    // Half turns have a small w, so they test the other three branches of the conversion.
    const Quaternion turns[] = {Turn({0.6f, 0, 0.8f}, 0.9f), Turn({1, 0, 0}, kPi), Turn({0, 1, 0}, kPi),
                                Turn({0, 0, 1}, kPi), Turn({0.36f, 0.48f, 0.8f}, 3.f)};
    for (const Quaternion &turn : turns) {
        Matrix matrix;
        QuaternionToMatrix(turn, matrix);
        Vector3 point = {1, 2, 3};
        const Vector3 rotated = turn.Rotate(point);
        EXPECT_THAT(TransformPointAffine(point, matrix), Near(rotated));
        const Quaternion back = QuaternionFromMatrix(matrix);
        EXPECT_NEAR(std::abs(back.Dot(turn)), 1, 1e-5f);
    }
    EXPECT_THAT(Turn({0, 0, 1}, kPi / 2).Rotate({1, 0, 0}), Near(Vector3{0, 1, 0}));
}

TEST(Quaternion, PostMultiplyAppliesTheArgumentFirst) {
    Quaternion q = Turn({0, 0, 1}, kPi / 2);
    q.PostMultiply(Turn({1, 0, 0}, kPi / 2));
    EXPECT_THAT(q.Rotate({0, 1, 0}), Near(Vector3{0, 0, 1}));
}

TEST(Quaternion, SlerpTakesTheRequestedDirection) {
    const Quaternion start = Turn({0, 0, 1}, 0), end = Turn({0, 0, 1}, 1.5f * kPi);
    Quaternion q;
    q.Slerp(start, end, 0.5f, false);
    EXPECT_THAT(q, Near(Turn({0, 0, 1}, 0.75f * kPi)));
    q.Slerp(start, end, 0.5f, true);
    EXPECT_THAT(q, Near(Turn({0, 0, 1}, -0.25f * kPi)));
    q.Slerp(start, end, 1, true);
    EXPECT_NEAR(std::abs(q.Dot(end)), 1, 1e-5f);
}

TEST(Quaternion, SlerpBetweenEqualRotationsStaysThere) {
    const Quaternion turn = Turn({0.6f, 0, 0.8f}, 0.9f), opposite = {-turn.x, -turn.y, -turn.z, -turn.w};
    for (const Quaternion &end : {turn, opposite}) {
        for (bool shortest : {false, true}) {
            Quaternion q;
            q.Slerp(turn, end, 0.3f, shortest);
            EXPECT_NEAR(std::abs(q.Dot(turn)), 1, 1e-3f) << shortest;
        }
    }
}

} // namespace
} // namespace kivo::math3d
