#pragma once

#include "engine/world/model/Model.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/sfx/models/NeighbourGrid.h"
#include "engine/world/space/ObjectWatch.h"

namespace kivo::world {

// Base class of swarms: copies of a model that move about in a box around the effect, or around a socket that it
// follows. They fade towards the border, and reappear somewhere else after crossing it. Each update moves them by 1/30
// second, however long the frame was, but not while the game is paused. Positions are in the local space of the
// effect's node.
class ClusterSfxBase : public SfxBase {
public:
    struct Member {
        math3d::Vector3 position, forward;
        float scale = 1;
        float speed = 0; // distance per update
    };

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override { followed_.Drop(); }
    void SetPlayRate(float rate) override;
    void SetClusterTarget(IModel *model, int socket) override;

    std::span<const Member> GetMembers() const { return members_; }

protected:
    static constexpr float kUpdate = 1.f / 30; // seconds

    using SfxBase::SfxBase;

    void AdvanceTime() final;
    void OnShown(bool) override { ShowModels(); }
    void OnStateChanged(SfxState) override { ShowModels(); }
    virtual void MoveMembers() = 0;
    // Called when a member has been given a new position, direction and size.
    virtual void Reset(size_t index);

    // Call after moving a member. Fades it and places its model. If it has left the box, brings it back and returns
    // false.
    bool Settle(size_t index);
    math3d::Vector3 RandomHeading() const;
    // Turns the member towards `direction`, as far as one update allows. Does nothing and returns false if it could
    // turn all the way.
    bool RotateTowards(Member &member, const math3d::Vector3 &direction) const;
    bool IsFollowing() const { return bool(followed_); }

    std::vector<Member> members_;
    math3d::Vector3 center_;
    float steepest_ = 0; // sine of the steepest climb or dive

private:
    void ShowModels();
    float RandomScale() const;
    float GetDepth(const math3d::Vector3 &position) const;
    void Respawn(size_t index);

    std::unique_ptr<ObjectWatch<Model>[]> models_; // one for each member
    ObjectWatch<Model> followed_{[](Model &) {}};
    int socket_ = -1;
    float turnAngle_ = 0, turnCosine_ = 1; // largest turn in this update, and its cosine
};

// A flock. Members head for a point in front of the group, take up its direction, and avoid their neighbors.
class GroupCluster final : public ClusterSfxBase {
public:
    GroupCluster() : ClusterSfxBase(SfxType::GroupCluster) {}

    // Applied in the next update.
    const math3d::Vector3 &GetSteering(size_t index) const { return steerings_[index]; }

private:
    void MoveMembers() override;
    void Reset(size_t index) override;
    void Move(Member &member, const math3d::Vector3 &steering) const;
    void Steer();

    std::vector<math3d::Vector3> steerings_;
    std::vector<uint32_t> flock_;         // the members inside the box
    std::vector<math3d::Vector3> places_; // their positions
    NeighbourGrid grid_;
};

// Members that wander on their own: each turns towards a direction close to its own, and then picks the next.
class WanderCluster final : public ClusterSfxBase {
public:
    WanderCluster() : ClusterSfxBase(SfxType::WanderCluster) {}

private:
    struct Wandering {
        math3d::Vector3 goal; // the direction to turn to
        float radius, length; // the next goal lies on a sphere of this radius, this far ahead
    };

    void MoveMembers() override;
    void Reset(size_t index) override;

    std::vector<Wandering> wanderings_;
};

} // namespace kivo::world
