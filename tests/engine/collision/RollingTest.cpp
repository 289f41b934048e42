#include "tests/engine/collision/CollisionFixture.h"

#include <numbers>

namespace kivo::collision {
namespace {

// Round bodies roll, come to rest, and fall over.
class Rolling : public CollisionTest {
protected:
    void Run(float seconds) {
        for (int frame = 0; frame < int(seconds * 60); ++frame) scene->Update(1.f / 60);
    }
    // The upper side of the slope goes through the origin. Returns the up vector of the slope.
    Vector3 AddSlope(float degrees = 0) {
        IColObject &slope = Add(system.CreateBox({100, 1, 9}), {});
        slope.SetRotation(Turn(degrees));
        const Vector3 up = GetUp(slope);
        slope.SetPosition(up * -1);
        return up;
    }
    IColObject *Make(int kind) {
        if (kind == 0) return system.CreateSphere(kRadius);
        return kind == 1 ? system.CreateCylinder(kRadius, kRadius) : system.CreateCapsule(kRadius, 2 * kRadius);
    }
    static math3d::Matrix3 Turn(float degrees, const Vector3 &axis = {0, 0, 1}) {
        math3d::Matrix3 turn;
        turn.MakeAxisAngle(axis, degrees * std::numbers::pi_v<float> / 180);
        return turn;
    }
    static Vector3 GetUp(const IColObject &body) { return body.GetRotation().GetRow(1); }

    static constexpr float kRadius = 0.1f;
};

TEST_F(Rolling, BodiesThatLeanTooFarFallOver) {
    const struct {
        const char *what;
        IColObject *body;
        float height, degrees;
    } cases[] = {
        {"barrel", system.CreateCylinder(0.45f, 0.3f), 0.54f, 45},
        {"pole", system.CreateCylinder(1, 0.05f), 1, 12},
        {"bottle", system.CreateCylinder(0.12f, 0.04f), 0.125f, 22},
        {"capsule", system.CreateCapsule(0.3f, 1.2f), 0.9f, 13},
    };
    AddSlope();
    for (float x = 0; const auto &[what, body, height, degrees] : cases) {
        body->SetRotation(Turn(degrees));
        Add(body, {x += 5, height, 0}, 10);
    }
    Run(5);
    for (const auto &[what, body, height, degrees] : cases) EXPECT_NEAR(GetUp(*body).y, 0, 0.05) << what;
}

TEST_F(Rolling, APoleLeansAgainstAWall) {
    AddSlope();
    Add(system.CreateBox({1, 9, 9}), {1, 9, 0});
    std::vector<const IColObject *> poles;
    for (int i = 0; i < 32; ++i) {
        const float half = 0.5f + 0.25f * float(i % 4), radius = 0.02f * half, degrees = 6 + float(i / 4) * 2;
        IColObject &pole = Add(system.CreateCylinder(half, radius), {}, 5);
        pole.SetRotation(Turn(-degrees));
        const Vector3 up = GetUp(pole);
        pole.SetPosition({-half * up.x - radius * up.y, half * up.y + radius * up.x, 0.5f * float(i) - 8});
        poles.push_back(&pole);
    }
    Run(10);
    for (size_t i = 0; i < poles.size(); ++i) EXPECT_GT(GetUp(*poles[i]).y, 0.9f) << i;
}

TEST_F(Rolling, AStackOfBarrelsStands) {
    AddSlope();
    std::vector<IColObject *> barrels;
    for (const float x : {0.f, 0.03f, -0.01f, 0.02f, -0.03f})
        barrels.push_back(&Add(system.CreateCylinder(0.4f, 0.3f), {x, 0.4f + 0.8f * float(barrels.size()), -x}, 40));
    Run(20);
    EXPECT_NEAR(barrels.back()->GetPosition().y, 0.4f + 0.8f * 4, 0.05);
}

TEST_F(Rolling, CollisionsInFlightKeepTheMomentum) {
    scene->SetGravity({});
    for (const int kind : {0, 1, 2}) {
        IColObject &flying = Add(Make(kind), {0, 0, -1}, 5), &resting = Add(Make(kind), {}, 5);
        flying.SetLinearVelocity({0, 0, 6});
        flying.SetAngularVelocity({40, 50, -30});
        Run(0.5f);
        EXPECT_GT(VelocityOf(resting).z, 1) << kind;
        EXPECT_THAT(VelocityOf(flying) + VelocityOf(resting), IsNear({0, 0, 6}, 0.01f)) << kind;
        scene->RemoveAllColObjects();
    }
}

TEST_F(Rolling, RoundBodiesRestOnFlatGroundAndRollDownSlopes) {
    for (const int kind : {0, 1, 2}) {
        const auto put = [&](float degrees) -> IColObject & {
            IColObject &body = Add(Make(kind), AddSlope(degrees) * kRadius, 10);
            body.SetRotation(Turn(90, {1, 0, 0}));
            return body;
        };
        for (const auto &[degrees, rolls] : {std::pair(2.f, false), {5.f, true}}) {
            const IColObject &body = put(degrees);
            Run(4);
            EXPECT_EQ(body.GetPosition().Length() > 1, rolls) << kind << " on " << degrees;
            scene->RemoveAllColObjects();
        }
        IColObject &body = put(0);
        body.SetLinearVelocity({2, 0, 0});
        body.SetAngularVelocity({0, 0, -2 / kRadius});
        Run(12);
        EXPECT_NEAR(body.GetPosition().x, 6, 1) << kind;
        EXPECT_FALSE(static_cast<ColObject &>(body).isActive()) << kind;
        scene->RemoveAllColObjects();
    }
}

TEST_F(Rolling, AHeapOfBallsComesToRest) {
    AddSlope();
    for (const float side : {-1.f, 1.f}) {
        Add(system.CreateBox({0.1f, 1, 1}), {side * 0.5f, 1, 0});
        Add(system.CreateBox({1, 1, 0.1f}), {0, 1, side * 0.5f});
    }
    std::vector<IColObject *> balls;
    for (int i = 0; i < 40; ++i) {
        const Vector3 position = {float(i % 3) * 0.2f - 0.2f, 0.2f + float(i) * 0.08f, float(i % 5) * 0.1f - 0.2f};
        balls.push_back(&Add(system.CreateSphere(0.05f + float(i % 7) * 0.01f), position, 3));
    }
    Add(system.CreateBox({20, 0.2f, 1}), {30, 0.2f, 0}, 1000);
    balls.push_back(&Add(system.CreateSphere(kRadius), {20, 0.4f + kRadius, 0}, 5));
    balls.back()->SetLinearVelocity({2, 0, 0});
    balls.back()->SetAngularVelocity({0, 0, -2 / kRadius});
    Run(20);
    for (const IColObject *ball : balls) EXPECT_FALSE(static_cast<const ColObject *>(ball)->isActive());
    EXPECT_NEAR(balls.back()->GetPosition().x, 26, 1);
}

} // namespace
} // namespace kivo::collision
