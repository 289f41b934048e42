#include "samples/assets/Forms.h"
#include "tests/support/AnimFile.h"
#include "tests/support/Pictures.h"

namespace kivo::samples {

using namespace tests;
using math3d::Quaternion;

namespace {

constexpr Vector3 kSideways = {1, 0, 0}, kUp = {0, 1, 0}, kAhead = {0, 0, 1};
constexpr float kThigh = 0.37f, kShin = 0.36f, kAnkle = 0.07f; // lengths of thigh and shin, height of the ankle
constexpr float kHeel = -0.07f, kToes = 0.13f;                 // distance ahead of the ankle, on the ground

enum Joint : uint8_t {
    kHip,
    kChest,
    kHead,
    kLeftArm,
    kLeftHand,
    kRightArm,
    kRightHand,
    kLeftThigh,
    kLeftShin,
    kLeftFoot,
    kLeftSkirt,
    kRightThigh,
    kRightShin,
    kRightFoot,
    kRightSkirt
};
const std::vector<Bone> kBones = {
    Bone::At("hip", 255, {0, 0.82f, 0}),
    Bone::At("chest", kHip, {0, 1.02f, 0}),
    Bone::At("head", kChest, {0, 1.32f, 0}),
    Bone::At("left arm", kChest, {-0.17f, 1.24f, 0}),
    Bone::At("left hand", kLeftArm, {-0.24f, 0.99f, 0}),
    Bone::At("right arm", kChest, {0.17f, 1.24f, 0}),
    Bone::At("right hand", kRightArm, {0.24f, 0.99f, 0}),
    Bone::At("left thigh", kHip, {-0.1f, 0.8f, 0}),
    Bone::At("left shin", kLeftThigh, {-0.1f, 0.8f - kThigh, 0}),
    Bone::At("left foot", kLeftShin, {-0.1f, 0.8f - kThigh - kShin, 0}),
    Bone::At("left skirt", kHip, {-0.1f, 0.95f, 0.18f}),
    Bone::At("right thigh", kHip, {0.1f, 0.8f, 0}),
    Bone::At("right shin", kRightThigh, {0.1f, 0.8f - kThigh, 0}),
    Bone::At("right foot", kRightShin, {0.1f, 0.8f - kThigh - kShin, 0}),
    Bone::At("right skirt", kHip, {0.1f, 0.95f, 0.18f}),
};
Vector3 Place(Joint joint) { return kBones[joint].bind.GetRow(3); }

// --- The body

// In front, the lower part follows two bones at the waist, which swing with the legs. With the bones of the legs, the
// knees would come through.
Shape MakeCoat() {
    const Shape coat =
        Revolved({{0.09f, 1.34f}, {0.17f, 1.27f}, {0.21f, 1.12f}, {0.215f, 0.95f}, {0.245f, 0.78f}, {0.3f, 0.56f}}, 16);
    return Dyed(coat, kScarlet).With([](ShapeVertex &vertex) {
        vertex.position.z *= 0.86f;
        const auto [x, y, z] = vertex.position;
        const bool isLow = y < 0.9f;
        const float share = isLow ? Ramp(-0.25f, 0.05f, z) : 0, right = Ramp(-0.15f, 0.15f, x);
        vertex.bones = {uint8_t(isLow ? kHip : kChest), kLeftSkirt, kRightSkirt, 255};
        vertex.weights = {1 - share, share * (1 - right), share * right, 0};
    });
}

Shape MakeHead() {
    const Vector3 middle = Place(kHead) + Vector3{0, 0.17f, 0};
    // The hood has a point at the back.
    const Shape hood = Egg({0.2f, 0.215f, 0.2f}, 16, 11).With([](ShapeVertex &vertex) {
        const float point = std::max(vertex.position.Normalized().Dot(Vector3{0, 0.35f, -0.94f}), 0.f);
        vertex.position += Vector3{0, 0.03f, -0.12f} * std::pow(point, 12.f);
    });
    Shape head = Dyed(hood.Moved(middle + Vector3{0, 0, -0.03f}), kScarlet);
    head.Add(Dyed(Egg({0.155f, 0.165f, 0.15f}).Moved(middle + Vector3{0, -0.015f, 0.055f}), kSkin));
    for (const float x : {-0.058f, 0.058f})
        head.Add(Dyed(Egg({0.02f, 0.028f, 0.014f}, 8, 5).Moved(middle + Vector3{x, 0, 0.195f}), kInk));
    return head.OnBone(kHead);
}

// A backpack, with a lantern at its side.
Shape MakePack() {
    Shape pack = Dyed(Egg({0.17f, 0.2f, 0.11f}, 12, 8)
                          .With([](ShapeVertex &vertex) {
                              for (float *at : {&vertex.position.x, &vertex.position.y})
                                  *at = std::clamp(*at * 1.25f, -0.16f, 0.17f);
                          })
                          .Moved({0, 1.06f, -0.25f}),
                      kLeather);
    pack.Add(Dyed(Rod({-0.2f, 1.3f, -0.24f}, {0.2f, 1.3f, -0.24f}, 0.075f, 0.075f, 10), kCream));
    pack.Add(Dyed(Revolved({{0, 1.11f}, {0.045f, 1.08f}, {0.03f, 1.05f}}, 8).Moved({0.25f, -0.04f, -0.24f}), kCoal));
    pack.Add(Dyed(Egg({0.04f, 0.06f, 0.04f}, 8, 6).Moved({0.25f, 0.95f, -0.24f}), kLight));
    return pack.OnBone(kChest);
}

Shape MakeLimbs() {
    Shape limbs;
    const std::array<Joint, 5> sides[] = {{kLeftArm, kLeftHand, kLeftThigh, kLeftShin, kLeftFoot},
                                          {kRightArm, kRightHand, kRightThigh, kRightShin, kRightFoot}};
    for (const auto &[arm, hand, thigh, shin, foot] : sides) {
        const Vector3 palm = Place(hand) + (Place(hand) - Place(arm)) * 0.85f, ankle = Place(foot);
        limbs.Add(Dyed(Rod(Place(arm), Place(hand), 0.07f, 0.06f), kCream).OnBone(arm));
        limbs.Add(Dyed(Rod(Place(hand), palm, 0.051f, 0.053f), kCream).OnBone(hand));
        limbs.Add(Dyed(Egg({0.05f, 0.06f, 0.05f}, 8, 6).Moved(palm + Vector3{0, -0.05f, 0.01f}), kSkin).OnBone(hand));
        limbs.Add(Dyed(Rod(Place(thigh), Place(shin), 0.095f, 0.075f), kIndigo).OnBone(thigh));
        limbs.Add(Dyed(Rod(Place(shin), ankle + Vector3{0, 0.12f, 0}, 0.065f, 0.063f), kIndigo).OnBone(shin));
        limbs.Add(Dyed(Rod(ankle + Vector3{0, 0.15f, 0}, ankle, 0.075f, 0.065f), kLeather).OnBone(shin));
        limbs.Add(Dyed(Egg({0.07f, 0.07f, 0.135f}, 10, 7)
                           .With([](ShapeVertex &vertex) {
                               vertex.position.y = std::max(vertex.position.y, -0.05f); // the sole
                           })
                           .Moved({ankle.x, 0.05f, 0.045f}),
                       kLeather)
                      .OnBone(foot));
    }
    return limbs;
}

// A physics body for each of these bones, and a cone joint that connects it to the trunk or to the limb above.
PhysicsElement MakeRagdoll() {
    const struct {
        Joint bone, above;
        Vector3 size;
        float height, swing; // height of the body's center above the bone; limit of the joint in radians
    } limbs[] = {
        {kHead, kHip, {0.17f, 0.05f}, 0.15f, 0.8f},
        {kLeftArm, kHip, {0.06f, 0.3f}, -0.2f, 3},
        {kRightArm, kHip, {0.06f, 0.3f}, -0.2f, 3},
        {kLeftThigh, kHip, {0.08f, 0.2f}, -0.18f, 1.8f},
        {kRightThigh, kHip, {0.08f, 0.2f}, -0.18f, 1.8f},
        {kLeftShin, kLeftThigh, {0.07f, 0.24f}, -0.2f, 1.2f},
        {kRightShin, kRightThigh, {0.07f, 0.24f}, -0.2f, 1.2f},
    };
    constexpr Vector3 kTrunk = {0, 0.2f, -0.04f};
    PhysicsElement ragdoll;
    std::vector<std::pair<Joint, Vector3>> bodies = {{kHip, kTrunk}}; // with their centers relative to the bones
    ragdoll.AddBody("hip", "Box", {0.18f, 0.26f, 0.18f},
                    {{"Position", PhysicsElement::Floats(kTrunk)}, {"Mass", 20.f}});
    for (const auto &[bone, above, size, height, swing] : limbs) {
        const float up = height > 0 ? 1 : -1;
        const std::vector<float> alongLimb = {0, up, 0, -up, 0, 0, 0, 0, 1};
        const auto holder = std::ranges::find(bodies, above, &std::pair<Joint, Vector3>::first);
        const Vector3 onHolder = Place(bone) - Place(above) - holder->second;
        ragdoll.AddBody(kBones[bone].name, "Capsule", size,
                        {{"Position", std::vector{0.f, height, 0.f}}, {"Mass", 4.f}});
        ragdoll.AddJoint(
            "ConeConstraint", int32_t(holder - bodies.begin()), onHolder, int32_t(bodies.size()), {0, -height, 0},
            {{"LocalRotationA", alongLimb}, {"LocalRotationB", alongLimb}, {"Limit", std::vector{0.5f, swing, swing}}});
        bodies.push_back({bone, {0, height, 0}});
    }
    return ragdoll;
}

ModelFile MakeHero() {
    const Shape scarf =
        Dyed(Revolved({{0.1f, 1.37f}, {0.145f, 1.33f}, {0.14f, 1.27f}, {0.1f, 1.25f}}, 14), kGold).OnBone(kChest);
    ModelFile hero = Painted(MakeCoat().Add(scarf).Add(MakeHead()).Add(MakePack()).Add(MakeLimbs()));
    hero.mesh.bones = kBones;
    hero.physics = MakeRagdoll();
    const std::vector<float> lantern = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0.25f, -0.07f, -0.24f, 1};
    hero.sections = {{"GisFiles", {}, {}, {{"Gis", {{"value", "hero/hero.gis"}}}}},
                     {"Sockets",
                      {{"Version", 4}},
                      {},
                      {{"Socket", {{"Name", "lantern"}, {"BoneName", "chest"}, {"MatrixToBone", lantern}}}}}};
    return hero;
}

// --- Animations

// `grounded` is the part of a cycle in which a foot is on the ground, `stride` is how far it moves back in that time,
// and `lift` is how high it is raised. `bob` is how much the hip is higher while one foot passes the other.
struct Gait {
    std::string name;
    float milliseconds, grounded, stride, lift;
    float hipHeight, bob, lean, swing, elbow;
};

struct Sole {
    float pitch; // radians, positive if the toes point up
    Vector2 ankle;
};

// `phase` is 0 when the heel touches the ground in front of the body.
Sole PlaceFoot(const Gait &gait, float phase) {
    const float half = gait.stride / 2;
    if (gait.stride == 0) return {0, {0, kAnkle}};
    const float heelUp = -0.75f, toesUp = 0.35f;
    if (phase < gait.grounded) {
        const float part = phase / gait.grounded, at = half * (1 - 2 * part);
        const float pitch = toesUp * Ramp(0.16f, 0, part) + heelUp * Ramp(0.6f, 1, part);
        const float pivot = pitch > 0 ? kHeel : kToes, c = std::cos(pitch), s = std::sin(pitch);
        return {pitch, {at + pivot - pivot * c - kAnkle * s, kAnkle * c - pivot * s}};
    }
    const float part = (phase - gait.grounded) / (1 - gait.grounded), smooth = Ramp(0, 1, part);
    const Sole from = PlaceFoot(gait, std::nextafter(gait.grounded, 0.f)), to = PlaceFoot(gait, 0);
    return {std::lerp(from.pitch, to.pitch, smooth),
            {std::lerp(from.ankle.x, to.ankle.x, smooth),
             std::lerp(from.ankle.y, to.ankle.y, part) + gait.lift * std::sin(kTurn / 2 * std::pow(part, 0.8f))}};
}

class Motion {
public:
    explicit Motion(const Gait &gait) : clip_{gait.name, {}}, gait_(gait) {
        constexpr int kKeys = 24;
        for (int key = 0; key <= kKeys; ++key) clip_.times.push_back(gait.milliseconds * float(key) / kKeys);
        Turn(kHip, [&](float) { return About(kSideways, gait.lean); });
        Turn(kChest, [&](float phase) { return About(kUp, -0.25f * gait.swing * Wave(phase)); });
        Turn(kHead, [&](float phase) { return About(kUp, 0.2f * gait.swing * Wave(phase)); });
        Swing(kLeftArm, kLeftHand, 1);
        Swing(kRightArm, kRightHand, -1);
        Step(kLeftThigh, 0);
        Step(kRightThigh, 0.5f);
    }
    operator Clip() const { return clip_; }

private:
    static Quaternion About(const Vector3 &axis, float angle) {
        Quaternion turned;
        turned.SetAxisAngle(axis, angle);
        return turned;
    }
    static float Wave(float phase) { return std::cos(kTurn * phase); }
    float GetHipHeight(float phase) const {
        return gait_.hipHeight + gait_.bob * std::cos(2 * kTurn * (phase - gait_.grounded / 2));
    }

    template <class At>
    void Turn(Joint joint, At at) {
        const Vector3 rest = Place(joint) - (joint == kHip ? Vector3{} : Place(Joint(kBones[joint].parent)));
        KeyBlock keys = {{}, {}};
        for (const float time : clip_.times) {
            // Each cycle starts when the right foot is about to pass the left.
            const float phase = time / gait_.milliseconds + gait_.grounded / 2 - 0.06f;
            keys.rotations.push_back(at(phase));
            keys.positions.push_back(joint == kHip ? Vector3{0, GetHipHeight(phase), 0} : rest);
        }
        clip_.tracks.push_back({kBones[joint].name, keys});
    }
    // Swings the arm against the leg on the same side.
    void Swing(Joint arm, Joint hand, float side) {
        Turn(arm, [=, this](float phase) { return About(kSideways, side * gait_.swing * Wave(phase)); });
        Turn(hand, [=, this](float phase) { return About(kSideways, -gait_.elbow * (1 - 0.3f * side * Wave(phase))); });
    }
    // Bends the leg so that the foot is where PlaceFoot puts it.
    void Step(Joint thigh, float offset) {
        const auto solve = [=, this](float phase) {
            const Sole sole = PlaceFoot(gait_, std::fmod(phase + offset, 1.f));
            const float down = GetHipHeight(phase) - 0.02f - sole.ankle.y, ahead = sole.ankle.x;
            const float far = std::min(std::hypot(down, ahead), kThigh + kShin - 0.002f), aim = std::atan2(ahead, down);
            const auto corner = [far](float near, float other) {
                return std::acos(std::clamp((near * near + far * far - other * other) / (2 * near * far), -1.f, 1.f));
            };
            return std::array{aim + corner(kThigh, kShin), aim - corner(kShin, kThigh), sole.pitch};
        };
        Turn(thigh, [=, this](float phase) { return About(kSideways, -solve(phase)[0] - gait_.lean); });
        Turn(Joint(thigh + 1), [=](float phase) { return About(kSideways, solve(phase)[0] - solve(phase)[1]); });
        Turn(Joint(thigh + 2), [=](float phase) { return About(kSideways, solve(phase)[1] - solve(phase)[2]); });
        Turn(Joint(thigh + 3),
             [=, this](float phase) { return About(kSideways, -0.75f * (solve(phase)[0] + gait_.lean)); });
    }

    Clip clip_;
    Gait gait_;
};

} // namespace

void AddHero(Assets &assets) {
    Add(assets, "hero/hero", MakeHero());
    // A cycle covers 0.72 / 0.6 meters when walking and 0.736 / 0.32 when running. hero.py uses these values.
    AnimFile motion = {{Motion({"stand", 3000, 1, 0, 0, 0.808f, 0.003f, 0, 0.03f, 0.25f}),
                        Motion({"get up", 3200, 1, 0, 0, 0.596f, -0.214f, 0, 0.03f, 0.25f}),
                        Motion({"walk", 1000, 0.6f, 0.72f, 0.09f, 0.78f, 0.022f, 0.05f, 0.45f, 0.35f}),
                        Motion({"run", 640, 0.32f, 0.736f, 0.26f, 0.75f, -0.03f, 0.22f, 0.75f, 1.25f})}};
    motion.AddEvents("walk", {{"step", 310}, {"step", 810}}).AddEvents("run", {{"step", 290}, {"step", 610}});
    assets["hero/hero.gis"] = motion.Bytes();
    assets["hero/hero.ags"] = EncodeTextXml(motion.extras);
}

} // namespace kivo::samples
