#pragma once

#include "engine/world/model/Model.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/sfx/models/NeighbourGrid.h"
#include "engine/world/space/ObjectWatch.h"

namespace kivo::world {

// Copies of a model that move about in a box round the effect, or round a socket that it follows. They fade towards its
// border, and one that has crossed it comes in again somewhere else. They move by the update, which counts as a
// thirtieth of a second however long it took, and rest while the game's time does. Places are in the space of the
// effect's node.
class ClusterSfxBase : public SfxBase {
public:
    struct Member {
        math3d::Vector3 position, forward;
        float scale = 1;
        float speed = 0; // an update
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
    // It has a new place, direction and size.
    virtual void Reset(size_t index);

    // After it has moved: brings it back if it is outside, fades it and places its model. False if it was outside.
    bool Settle(size_t index);
    math3d::Vector3 DrawHeading() const;
    // By no more than an update allows. False, and nothing happens, when it can turn all the way at once.
    bool TurnPartly(Member &member, const math3d::Vector3 &direction) const;
    bool IsFollowing() const { return bool(followed_); }

    std::vector<Member> members_;
    math3d::Vector3 center_;
    float steepest_ = 0; // the sine of a climb or dive

private:
    void ShowModels();
    float DrawScale() const;
    float GetDepth(const math3d::Vector3 &position) const;
    void Respawn(size_t index);

    std::unique_ptr<ObjectWatch<Model>[]> models_; // one for each member
    ObjectWatch<Model> followed_{[](Model &) {}};
    int socket_ = -1;
    float turnAngle_ = 0, turnCosine_ = 1; // in this update
};

// A flock: each makes for a point ahead of them all, takes up their heading, and keeps off its neighbours.
class GroupCluster final : public ClusterSfxBase {
public:
    GroupCluster() : ClusterSfxBase(SfxType::GroupCluster) {}

    // For the next update.
    const math3d::Vector3 &GetSteering(size_t index) const { return steerings_[index]; }

private:
    void MoveMembers() override;
    void Reset(size_t index) override;
    void Move(Member &member, const math3d::Vector3 &steering) const;
    void Steer();

    std::vector<math3d::Vector3> steerings_;
    std::vector<uint32_t> flock_;         // the members that are inside
    std::vector<math3d::Vector3> places_; // of those
    NeighbourGrid grid_;
};

// Each goes its own way: it turns towards a direction near its own, and then chooses another.
class WanderCluster final : public ClusterSfxBase {
public:
    WanderCluster() : ClusterSfxBase(SfxType::WanderCluster) {}

private:
    struct Wandering {
        math3d::Vector3 goal; // a direction
        float radius, length; // of the ball ahead on which the next one lies, and the way to that
    };

    void MoveMembers() override;
    void Reset(size_t index) override;

    std::vector<Wandering> wanderings_;
};

} // namespace kivo::world
