#include "engine/world/sfx/models/Clusters.h"

#include "engine/math3d/Angles.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/sfx/SfxFileChain.h"
#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ModelFxData.h"
#include "engine/world/sfx/models/SfxModels.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

using math3d::kPi;
using math3d::Vector3;

namespace {

// `pitch` is measured from straight up.
Vector3 ToDirection(float yaw, float pitch) {
    return {std::cos(yaw) * std::sin(pitch), std::cos(pitch), std::sin(yaw) * std::sin(pitch)};
}

// Leaves `forward` unchanged if `direction` is zero or not finite.
void Face(Vector3 &forward, const Vector3 &direction) {
    if (const float length = direction.Length(); length > 0 && std::isfinite(length)) forward = direction / length;
}

} // namespace

// --- Creation

bool ClusterSfxBase::InitFromData(const SfxBaseData &base, int level) {
    if (!SfxBase::InitFromData(base, level)) return false;
    const auto &record = GetRecord<ClusterSfxBaseData>();
    if (!SfxFileChain::Affords(uint32_t(record.modelCount))) return false;
    const Vector3 &half = record.regionSize;
    utils::Random &random = root_->GetRandom();
    steepest_ = std::sin(record.updownAngle);
    members_.resize(size_t(record.modelCount));
    models_ = std::make_unique<ObjectWatch<Model>[]>(members_.size());
    for (size_t i = 0; i < members_.size(); ++i) {
        Model *model = ModelFactory::Instance().CreateModel(record.mesh.get(), {.effectLevel = level});
        if (!model) common::LogError("ClusterSfxBase's model create error!");
        if (!AddHidden(*this, model)) return false;
        models_[i].Watch(model);
        members_[i] = {
            {random.NextFloat(-half.x, half.x), random.NextFloat(-half.y, half.y), random.NextFloat(-half.z, half.z)},
            RandomHeading(),
            RandomScale()};
        Reset(i);
    }
    GetSpaceNode()->SetBounding(BoxBetween(-Abs(half), Abs(half)), BoundsSpace::Local);
    return true;
}

Vector3 ClusterSfxBase::RandomHeading() const {
    const float steepest = GetRecord<ClusterSfxBaseData>().updownAngle;
    const float yaw = root_->GetRandom().NextFloat(0, math3d::kTurn);
    return ToDirection(yaw, root_->GetRandom().NextFloat(kPi / 2 - steepest, kPi / 2 + steepest));
}

float ClusterSfxBase::RandomScale() const {
    const float more = GetRecord<ClusterSfxBaseData>().modelSizeRandom;
    return more > 0 ? root_->GetRandom().NextFloat(1, 1 + more) : 1;
}

void ClusterSfxBase::Reset(size_t index) {
    const auto &record = GetRecord<ClusterSfxBaseData>();
    members_[index].speed = root_->GetRandom().NextFloat(record.speedMin, record.speedMax) * kUpdate;
}

// --- Models

void ClusterSfxBase::ShowModels() {
    for (size_t i = 0; i < members_.size(); ++i) Show(models_[i].Get(), IsPlaying() && IsVisible());
}

void ClusterSfxBase::SetPlayRate(float rate) {
    SfxBase::SetPlayRate(rate);
    for (size_t i = 0; i < members_.size(); ++i)
        if (ModelSkeletal *character = ModelSkeletal::Of(models_[i].Get())) character->SetPlayRate(rate);
}

// --- Region

void ClusterSfxBase::SetClusterTarget(IModel *model, int socket) {
    followed_.Watch(Model::Of(model));
    socket_ = socket;
}

void ClusterSfxBase::AdvanceTime() {
    SfxBase::AdvanceTime();
    turnAngle_ = root_->GetPlayRate() * GetRecord<ClusterSfxBaseData>().turningSpeed * kUpdate;
    turnCosine_ = std::cos(turnAngle_);
    center_ = {};
    if (followed_) {
        math3d::Matrix socket = followed_->GetSpaceNode()->GetWorldMatrix();
        followed_->GetSocketMatrix(uint32_t(socket_), socket, BoundsSpace::World);
        GetSpaceNode()->WorldToLocal(socket.GetRow(3), center_);
    }
    if (SfxFrame::GetTime() > 0) MoveMembers();
}

// Distance to the nearest face of the box, or 0 outside.
float ClusterSfxBase::GetDepth(const Vector3 &position) const {
    const Vector3 offset = position - center_;
    const Vector3 room = GetRecord<ClusterSfxBaseData>().regionSize - Abs(offset);
    return room.x > 0 && room.y > 0 && room.z > 0 ? std::min({room.x, room.y, room.z}) : 0;
}

// Puts the member on a sphere around the box, facing the center. The sphere is flattened, so that the way in is not too
// steep.
void ClusterSfxBase::Respawn(size_t index) {
    const Vector3 &half = GetRecord<ClusterSfxBaseData>().regionSize;
    Member &member = members_[index];
    member.scale = RandomScale();
    const float yaw = root_->GetRandom().NextFloat(0, math3d::kTurn);
    Vector3 offset = ToDirection(yaw, root_->GetRandom().NextFloat(0, kPi)) * std::max({half.x, half.y, half.z});
    offset.y *= steepest_;
    member.position = center_ + offset;
    Face(member.forward, -offset);
    Reset(index);
}

bool ClusterSfxBase::Settle(size_t index) {
    const Member &member = members_[index];
    const float depth = GetDepth(member.position), band = GetRecord<ClusterSfxBaseData>().viewHideDist;
    if (depth <= 0) Respawn(index);
    if (Model *model = models_[index].Get()) {
        if (band > math3d::kTolerance) {
            SetEffectMode(*model, depth <= band ? kBlendedMode : 0);
            SetEffectAlpha(*model, depth / band);
        }
        Transform placement = {member.position, Vector3{1, 1, 1} * member.scale};
        placement.SetOrient(member.forward, {0, 1, 0});
        model->GetSpaceNode()->SetLocalTransform(placement);
    }
    return depth > 0;
}

// The rotation axis is not normalized, so a turn slows down towards its end.
bool ClusterSfxBase::RotateTowards(Member &member, const Vector3 &direction) const {
    if (direction.Dot(member.forward) >= turnCosine_) return false;
    math3d::Matrix3 turn;
    turn.MakeAxisAngle(member.forward.Cross(direction), turnAngle_);
    Face(member.forward, Rotated(member.forward, turn));
    return true;
}

// --- GroupCluster

void GroupCluster::Reset(size_t index) {
    ClusterSfxBase::Reset(index);
    steerings_.resize(members_.size());
    steerings_[index] = {};
}

void GroupCluster::MoveMembers() {
    flock_.clear();
    places_.clear();
    for (uint32_t i = 0; i < members_.size(); ++i) {
        Move(members_[i], steerings_[i]);
        if (!Settle(i)) continue;
        flock_.push_back(i);
        places_.push_back(members_[i].position);
    }
    if (!flock_.empty()) Steer();
}

void GroupCluster::Move(Member &member, const Vector3 &steering) const {
    const float rate = root_->GetPlayRate();
    const Vector3 desired = rate > 0 ? (member.forward * member.speed + steering) * rate : member.forward;
    member.speed = std::min(GetRecord<GroupClusterData>().speedMax * kUpdate, desired.Length());
    Vector3 direction = desired.Normalized();
    if (std::abs(direction.y) > steepest_) direction.y = 0;
    if (!RotateTowards(member, direction)) Face(member.forward, direction);
    member.position += member.forward * (member.speed * rate);
}

void GroupCluster::Steer() {
    constexpr float kCohesionUnit = 100;
    const auto &record = GetRecord<GroupClusterData>();
    const float spacing = record.separationSpaceFactor, share = 1 / float(flock_.size());
    Vector3 middle, heading;
    float largest = 0;
    for (const uint32_t i : flock_) {
        middle += members_[i].position * share;
        heading += members_[i].forward * share;
        largest = std::max(largest, members_[i].scale);
    }
    const Vector3 target = (IsFollowing() ? center_ : middle) + heading.Normalized() * record.alignment;

    grid_.Build(places_, 2 * spacing * largest);
    for (uint32_t i = 0; i < flock_.size(); ++i) {
        const Member &member = members_[flock_[i]];
        Vector3 away;
        grid_.ForEachNear(i, [&](uint32_t other) {
            const Vector3 offset = member.position - places_[other];
            const float overlap = spacing * (member.scale + members_[flock_[other]].scale) - offset.Length();
            if (overlap > 0) away += offset * (overlap * overlap);
        });
        const Vector3 towards = (target - member.position) * (record.cohesion * kCohesionUnit);
        steerings_[flock_[i]] = (towards + heading * record.alignment + away * spacing) * kUpdate;
    }
}

// --- WanderCluster

void WanderCluster::Reset(size_t index) {
    ClusterSfxBase::Reset(index);
    const auto &record = GetRecord<WanderClusterData>();
    utils::Random &random = root_->GetRandom();
    wanderings_.resize(members_.size());
    wanderings_[index] = {members_[index].forward,
                          random.NextFloat(record.wanderRadiusMin, record.wanderRadiusMax) * kUpdate,
                          random.NextFloat(record.wanderLenMin, record.wanderLenMax) * kUpdate};
}

void WanderCluster::MoveMembers() {
    for (size_t i = 0; i < members_.size(); ++i) {
        Member &member = members_[i];
        Wandering &wandering = wanderings_[i];
        member.position += member.forward * (member.speed * root_->GetPlayRate());
        if (!RotateTowards(member, wandering.goal)) {
            Vector3 next = member.forward * wandering.length + RandomHeading() * wandering.radius;
            if (std::abs(member.forward.y) > steepest_) next.y = 0;
            Face(wandering.goal, next);
        }
        Settle(i);
    }
}

} // namespace kivo::world
