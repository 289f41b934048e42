#pragma once

#include "engine/world/anim/Animator.h"
#include "engine/world/anim/SkelAnimsDataMgr.h"
#include "tests/engine/world/track/TrackFixture.h"
#include "tests/support/AnimFile.h"

namespace kivo::tests {

// A bone without rotation. `offset` is relative to its parent.
struct Joint {
    std::string name;
    uint8_t parent = world::kNoBone;
    math3d::Vector3 offset;
};
inline world::Skeleton MakeSkeleton(const std::vector<Joint> &joints) {
    world::Skeleton skeleton;
    for (const Joint &joint : joints) {
        math3d::Vector3 position;
        for (const Joint *up = &joint; up; up = up->parent == world::kNoBone ? nullptr : &joints[up->parent])
            position += up->offset;
        skeleton.parents.push_back(joint.parent);
        skeleton.names.push_back(joint.name);
        skeleton.nameHashes.push_back(common::HashString(joint.name.c_str()));
        skeleton.bindMatrices.emplace_back().MakeTranslation(position.x, position.y, position.z);
        skeleton.inverseBindMatrices.emplace_back().MakeTranslation(-position.x, -position.y, -position.z);
    }
    return skeleton;
}

// A track that moves at constant speed from one position to another. Stay returns one that does not move.
inline Clip::Track Slide(std::string bone, const math3d::Vector3 &from, const math3d::Vector3 &to) {
    return {std::move(bone), {.positions = {from, to}}};
}
inline Clip::Track Stay(std::string bone, const math3d::Vector3 &position) {
    return {std::move(bone), {.positions = {position}}};
}

// An animator without a model, in a world whose frames take 100 ms. By default it has these bones:
//
//     hip (0) - spine (1) - arm (2)
//             \ leg (3)
class AnimTest : public TrackTest {
protected:
    static constexpr uint8_t kHip = 0, kSpine = 1, kArm = 2, kLeg = 3;

    AnimTest() { common::g_interfaces.frameClock = &time; }

    world::SkelAnimsDataPtr LoadAnims(const AnimFile &file, std::string stem = {}) {
        if (stem.empty()) stem = "anims" + std::to_string(saved_++);
        file.Save(folder.Path() / stem);
        return world::SkelAnimsDataMgr::Instance().Load((stem + ".gis").c_str());
    }
    // Loads the animations into the player. If `library` has clips, it becomes the second file.
    void Use(const AnimFile &file, const AnimFile &library = {}, world::AnimSets sets = {}) {
        sets.files.push_back(LoadAnims(file));
        if (!library.clips.empty()) sets.files.push_back(LoadAnims(library));
        ASSERT_TRUE(sets.files.front() && sets.files.back());
        player.SetRig(std::make_shared<world::Rig>(MakeSkeleton(joints), sets));
    }
    bool Play(const char *name, const world::PlayOptions &options = {}) {
        return player.PlayAnimation(player.GetRig().FindAnim(name), options);
    }
    // Advances by `count` frames. Returns the names of the animation events in them, each followed by a space.
    std::string Frames(int count = 1) {
        std::string names;
        while (count-- > 0) {
            time.now += FrameTimeControl::GetFrameTime();
            world.Update(0);
            player.Update(true, placement);
            for (const world::AnimEventRecord &event : player.GetEvents()) names += event.name + std::string(" ");
        }
        return names;
    }
    // Position of a bone: Local relative to its parent, Place relative to the model.
    math3d::Vector3 Local(uint8_t bone) const { return player.GetBonePrs(bone)->position; }
    math3d::Vector3 Place(uint8_t bone) const { return player.GetBoneMatrices()[bone].GetRow(3); }

    struct Time : IFrameClock {
        double GetFrameClock() const override { return now; }
        void AddFrameTimeControl(IFrameTimeControl *) override {}
        double now = 0;
    } time;
    std::vector<Joint> joints = {
        {"hip"}, {"spine", kHip, {0, 1, 0}}, {"arm", kSpine, {1, 0, 0}}, {"leg", kHip, {0, -1, 0}}};
    math3d::Matrix placement = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    world::Animator player;

private:
    int saved_ = 0;
};

} // namespace kivo::tests
