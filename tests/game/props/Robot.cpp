/*
 * Builds a robot from boxes and balls, with a skeleton, a ragdoll and animations, and stores it
 * twice, with two sets of animation files. The table of bones is the common base: shapes, physics
 * bodies, joints and animation tracks all take their positions from it, so moving a bone there
 * moves them together. Shapes are placed in model space, while bodies and tracks need positions
 * relative to a bone or to the hip. The hip is the parent of every other bone, and the conversions
 * rely on that.
 */
#include "tests/game/props/Assets.h"
#include "tests/support/AnimFile.h"
#include "tests/support/ModelFile.h"

namespace kivo::props {

using namespace tests;
using math3d::Vector3;

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr Vector3 kSideways = {1, 0, 0}, kUp = {0, 1, 0}, kAhead = {0, 0, 1};

// These are indices into `kBones`, so both lists must keep the same order.
enum : uint8_t { kHip, kHead, kLeftArm, kRightArm, kLeftLeg, kRightLeg };
// Positions are in model space, not relative to the parent. 255 stands for no parent.
const std::vector<Bone> kBones = {
    Bone::At("hip", 255, {0, 0.7f, 0}),          Bone::At("head", kHip, {0, 1.3f, 0}),
    Bone::At("left arm", kHip, {-0.36f, 1.2f}),  Bone::At("right arm", kHip, {0.36f, 1.2f}),
    Bone::At("left leg", kHip, {-0.14f, 0.68f}), Bone::At("right leg", kHip, {0.14f, 0.68f}),
};

MaterialFile Enamel(std::vector<float> color) { return {.values = {{"DiffuseMtl", std::move(color)}}, .mode = 1}; }

// `offset` starts at the bone. Only the bone's position is added, so the bones must not be turned
// in the bind pose.
Shape On(uint8_t bone, const Shape &shape, const Vector3 &offset) {
    return shape.Moved(kBones[bone].bind.GetRow(3) + offset).OnBone(bone);
}

// A body for each bone, and a cone joint between the trunk and each of the others.
PhysicsElement MakeRagdoll() {
    // Center of the trunk's body, relative to the hip.
    constexpr Vector3 kTrunk = {0, 0.28f, 0};
    const struct {
        uint8_t bone;
        const char *type;
        Vector3 size;
        float height, swing; // height of the center above the bone; radians to each side
    } limbs[] = {
        {kHead, "Box", {0.2f, 0.16f, 0.17f}, 0.18f, 0.7f},   {kLeftArm, "Capsule", {0.08f, 0.45f}, -0.3f, 3.6f},
        {kRightArm, "Capsule", {0.08f, 0.45f}, -0.3f, 3.6f}, {kLeftLeg, "Capsule", {0.1f, 0.46f}, -0.35f, 2},
        {kRightLeg, "Capsule", {0.1f, 0.46f}, -0.35f, 2},
    };
    PhysicsElement ragdoll;
    // The bodies are added in the order of the bones, hip first, so a bone's number is also the
    // number of its body in `AddJoint`.
    ragdoll.AddBody("hip", "Box", {0.26f, 0.28f, 0.17f},
                    {{"Position", PhysicsElement::Floats(kTrunk)}, {"Mass", 20.f}});
    for (const auto &[bone, type, size, height, swing] : limbs) {
        // The head stands above its bone; the arms and legs hang below theirs.
        const float up = height > 0 ? 1 : -1;
        // A rotation, row by row, that turns the x axis of the joint along the limb, away from the
        // trunk.
        const std::vector<float> alongLimb = {0, up, 0, -up, 0, 0, 0, 0, 1};
        // Both anchors must meet at the bone. For the head this one is 1.3 - 0.7 - 0.28 = 0.32
        // above the trunk's center, at height 0.98 + 0.32 = 1.3; the other is 0.18 below the
        // head's center, at 1.48 - 0.18 = 1.3.
        const Vector3 onTrunk = kBones[bone].bind.GetRow(3) - kBones[kHip].bind.GetRow(3) - kTrunk;
        ragdoll.AddBody(kBones[bone].name, type, size, {{"Position", std::vector{0.f, height, 0.f}}, {"Mass", 4.f}});
        ragdoll.AddJoint(
            "ConeConstraint", kHip, onTrunk, bone, {0, -height, 0},
            {{"LocalRotationA", alongLimb}, {"LocalRotationB", alongLimb}, {"Limit", std::vector{0.8f, swing, swing}}});
    }
    return ragdoll;
}

ModelFile MakeRobot(const std::string &animations = "robot/robot.gis") {
    Shape shell = On(kHip, Shape::Box({0.26f, 0.28f, 0.17f}), {0, 0.28f});
    shell.Add(On(kHead, Shape::Box({0.2f, 0.16f, 0.17f}), {0, 0.18f}));
    Shape steel, eyes;
    for (const uint8_t arm : {kLeftArm, kRightArm}) {
        steel.Add(On(arm, Shape::Box({0.05f, 0.24f, 0.05f}), {0, -0.24f}));
        shell.Add(On(arm, Shape::Ball(0.1f), {})).Add(On(arm, Shape::Ball(0.085f), {0, -0.52f}));
    }
    for (const uint8_t leg : {kLeftLeg, kRightLeg}) {
        steel.Add(On(leg, Shape::Box({0.07f, 0.3f, 0.07f}), {0, -0.28f}));
        shell.Add(On(leg, Shape::Box({0.1f, 0.05f, 0.16f}), {0, -0.63f, 0.05f}));
    }
    // The front of the robot is at positive z, as with the feet and `kAhead`.
    for (const float x : {-0.09f, 0.09f}) eyes.Add(On(kHead, Shape::Ball(0.05f), {x, 0.2f, 0.16f}));

    ModelFile robot = ModelFile::Of(shell, Enamel({0.2f, 0.68f, 0.72f, 1}), "shell")
                          .Add(steel, Enamel({0.8f, 0.82f, 0.86f, 1}), "steel")
                          .Add(eyes, Enamel({1, 1, 0.85f, 1}), "eyes");
    robot.mesh.bones = kBones;
    robot.physics = MakeRagdoll();
    // A matrix with its translation in the last row. It must match the offset of the ball that
    // forms the hand, -0.52 along the arm.
    const std::vector<float> palm = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, -0.52f, 0, 1};
    robot.sections = {{"GisFiles", {}, {}, {{"Gis", {{"value", animations}}}}},
                      {"Sockets",
                       {{"Version", 4}},
                       {},
                       {{"Socket", {{"Name", "hand"}, {"BoneName", "left arm"}, {"MatrixToBone", palm}}}}}};
    return robot;
}

// `angle` is called with the phase, from 0 to 1.
template <class Angle>
void AddSwing(Clip &clip, uint8_t bone, const Vector3 &axis, Angle angle) {
    // A single position, relative to the parent: the hip keeps its own, the head gets 1.3 - 0.7 =
    // 0.6 in height. The rotations get one key for each time of the clip.
    KeyBlock keys = {{kBones[bone].bind.GetRow(3) - (bone == kHip ? Vector3{} : kBones[kHip].bind.GetRow(3))}, {}};
    // Dividing by the last time gives the phase, so a clip must be longer than 0.
    for (const float time : clip.times)
        keys.rotations.emplace_back().SetAxisAngle(axis, angle(time / clip.times.back()));
    clip.tracks.push_back({kBones[bone].name, keys});
}

// There is a key every 50 units of time. `length` should be a multiple of 50, otherwise the last
// key comes before the end.
Clip MakeClip(std::string name, int length) {
    Clip clip = {std::move(name), {}};
    for (int time = 0; time <= length; time += 50) clip.times.push_back(float(time));
    return clip;
}

// `swing` is the angle of the legs and arms, `lean` how far the body leans forward.
Clip MakeGait(std::string name, int length, float swing, float lean) {
    // One full sine per clip: it is 0 at both ends, so a repeated clip does not jump.
    const auto wave = [](float size) { return [=](float phase) { return size * std::sin(kTurn * phase); }; };
    Clip gait = MakeClip(std::move(name), length);
    // `AddSwing` appends a whole track, so the hip gets either the twist or the lean, not both.
    if (lean == 0)
        AddSwing(gait, kHip, kUp, wave(swing / 5));
    else
        AddSwing(gait, kHip, kSideways, [=](float) { return lean; });
    AddSwing(gait, kHead, kUp, wave(-0.1f));
    AddSwing(gait, kLeftLeg, kSideways, wave(swing));
    AddSwing(gait, kRightLeg, kSideways, wave(-swing));
    // Each arm swings against the leg on its own side, the left one with less than half the angle.
    AddSwing(gait, kLeftArm, kSideways, wave(-0.4f * swing));
    AddSwing(gait, kRightArm, kSideways, wave(swing));
    return gait;
}

AnimFile MakeAnimations() {
    Clip greet = MakeClip("wave", 1600);
    greet.loop = false;
    greet.pivotBone = "right arm";
    // Three swings to and fro around 2.5 radians, between 2.15 and 2.85. The clip has a track for
    // this arm alone.
    AddSwing(greet, kRightArm, kAhead, [](float phase) { return 2.5f + 0.35f * std::sin(3 * kTurn * phase); });
    constexpr int32_t kCrossFade = 3;
    // "walk" must stay first, because `AddRobot` changes `clips[0]`. Its steps at 250 and 750 are
    // the moments when the legs are farthest apart.
    AnimFile file = AnimFile{{MakeGait("walk", 1000, 0.5f, 0), greet, MakeGait("stand", 1500, 0, 0),
                              MakeGait("run", 600, 0.95f, 0.2f)}}
                        .AddEvents("walk", {{"step", 250}, {"step", 750}})
                        .AddEvents("wave", {{"clap", 510}, {"clap", 610}, {"clap", 710}})
                        .AddSequence("greeting", {{{"Name", "wave"}, {"Duration", -1.f}}})
                        .AddTransit("wave", "walk", kCrossFade, 300)
                        .AddTransit("stand", "stand", 0, 0);
    // Reaches the transit that was added last, from "stand" to "stand", so no other may be added
    // in between.
    file.Section("TransitInfo").children.back().attributes["TransitTime"] = 10.f; // less than a frame
    return file;
}

} // namespace

void AddRobot(Assets &assets) {
    Add(assets, "robot/robot", MakeRobot());
    const AnimFile animations = MakeAnimations();
    assets["robot/robot.gis"] = animations.Bytes();
    assets["robot/robot.ags"] = EncodeTextXml(animations.extras);

    // The same robot, but its walk animation moves the model.
    Add(assets, "robot/walker", MakeRobot("robot/walker.gis"));
    AnimFile walking = MakeAnimations();
    walking.version = 0x40005;
    // Moves forward by 1 along z in the course of the clip. The last time must equal the length
    // given to "walk", 1000.
    walking.clips[0].pivotTrack = TrackFile{.times = {0, 1000}, .segments = {{.positions = {{}, {0, 0, 1}}}}};
    assets["robot/walker.gis"] = walking.Bytes();
    assets["robot/walker.ags"] = EncodeTextXml(walking.extras);
}

} // namespace kivo::props
