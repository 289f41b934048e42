/*
 * Keeps a node's local and world transforms in step. Local setters write local_ and end in
 * OnPlacementSet, which walks the subtree and rebuilds world_ from the local transform, the track
 * and the inherited transform; world setters first solve that equation for local_. The walk marks
 * the world matrix, its inverse and the world box stale, and they are computed when next read. Far
 * from the parent, the part of a position that local_ cannot hold is kept as a world-space error,
 * which the walk adds back.
 */
#include "engine/common/log/LogPrint.h"
#include "engine/math3d/Line.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/ISpaceObject.h"
#include "engine/world/space/NodeTracks.h"
#include "engine/world/space/SpaceNodeExtras.h"

namespace kivo::world {

using math3d::Matrix;
using math3d::Matrix3;
using math3d::Vector3;

Transform SpaceNode::GetParentTransform() const {
    if (isBound_) {
        const ModelBinding &binding = extras_->binding;
        Matrix matrix;
        // If the model yields no matrix, the node falls back to its parent's world transform.
        if (binding.model->GetAttachmentMatrix(binding.mode, binding.index, matrix))
            return Transform::FromMatrix(matrix);
    }
    return parent_ ? parent_->world_ : Transform{};
}

// The world transform is the local one combined with this. All setters of the world transform undo exactly this.
Transform SpaceNode::GetInheritedTransform() const {
    if (!parent_) return {};
    const Transform parent = GetParentTransform();
    // Parts missing from the flags stay at identity. With a parent at x = 10 and scale 2, a local
    // x of 3 gives 16 if all is inherited, but 13 with kPosition alone.
    Transform inherited;
    if (inherit_ & Inherit::kPosition) inherited.position = parent.position;
    if (inherit_ & Inherit::kRotation) inherited.SetRotation(parent.rotation);
    if (inherit_ & Inherit::kScale) inherited.scale = parent.scale;
    return inherited;
}

inline const Transform *SpaceNode::GetTrackTransform() const {
    return tracks_ ? tracks_->GetTrackTransform() : nullptr;
}

// Sets the local transform that results in the current world transform.
void SpaceNode::TakeWorldPlacement() {
    // The error belongs to the old local position. The world transform is local, then track, then
    // inherited, so the inherited part is undone first and the track second.
    hasRoundingError_ = false;
    local_ = world_;
    local_.CombineInverse(GetInheritedTransform());
    if (const Transform *track = GetTrackTransform()) local_ = Transform::GetFrame(*track, local_);
}

// Hot path.
void SpaceNode::UpdateSubtree() {
    // Must precede OnMoved, so that an object asking for its matrix there does not get the old
    // one.
    stale_ = kAllCaches;
    if (parent_) {
        const Transform *track = GetTrackTransform();
        world_ = track ? *track : local_;
        if (track) world_.Combine(local_);
        // The usual case gives the same result as GetInheritedTransform without building a copy.
        if (!isBound_ && (inherit_ & Inherit::kPlacement) == Inherit::kPlacement) [[likely]]
            world_.Combine(parent_->world_);
        else
            world_.Combine(GetInheritedTransform());
        if (hasRoundingError_) [[unlikely]]
            world_.position += extras_->roundingError;
    }
    if (sphere_ != SphereHandle::None) scene_->GetHierarchy().MoveSphere(sphere_, GetWorldCenter(), GetWorldRadius());
    if (object_) object_->OnMoved();
    // Children combine with this node's world_, so it must be final before they are visited.
    for (size_t i = 0; i < children_.size(); ++i) children_[i].node->UpdateSubtree();
}

void SpaceNode::OnTransformChanged() {
    GraphOperation operation;
    UpdateSubtree();
}

// The last step of every setter.
void SpaceNode::OnPlacementSet(const Vector3 &roundingError) {
    // A zero or non-finite error is dropped, so extras_ is not allocated for it. The track is told
    // before the walk, because UpdateSubtree reads the track's transform.
    const float square = roundingError.Dot(roundingError);
    hasRoundingError_ = square > 0 && std::isfinite(square);
    if (hasRoundingError_) GetExtras().roundingError = roundingError;
    if (tracks_) tracks_->OnNodeMoved();
    OnTransformChanged();
}

void SpaceNode::SetPosition(const Vector3 &position) {
    local_.position = position;
    OnPlacementSet();
}

void SpaceNode::SetRotation(const Matrix3 &rotation) {
    local_.SetRotation(rotation);
    // The position stays, so its error is still valid. Without passing it on, OnPlacementSet would
    // clear it.
    OnPlacementSet(GetRoundingError());
}

void SpaceNode::SetScale(const Vector3 &scale) {
    local_.scale = scale;
    OnPlacementSet(GetRoundingError());
}

void SpaceNode::SetLocalTransform(const Transform &transform) {
    // Has to be read before local_ is overwritten. The error is kept only with the position it was
    // computed for.
    const Vector3 roundingError = transform.position == local_.position ? GetRoundingError() : Vector3();
    local_ = transform;
    OnPlacementSet(roundingError);
}

// Close to the parent, the rounding error (Extras::roundingError) is too small to matter.
bool SpaceNode::IsFarFromParent() const {
    // Compares squares: (6000, 8000, 0) gives exactly 100000000 and is still near, (8000, 8000, 0)
    // gives 128000000 and is far.
    constexpr float far = 10000;
    return local_.position.Dot(local_.position) > far * far;
}

// Valid until the local position changes.
Vector3 SpaceNode::GetRoundingError() const { return hasRoundingError_ ? extras_->roundingError : Vector3(); }

Vector3 SpaceNode::ComputeRoundingError(const Vector3 &position) const {
    // Needs the new local position in place. With an unscaled, unrotated parent at x = -20000, a
    // world x of 1.0003 needs a local 20001.0003, which a float stores as 20001. That leads back
    // to 1, so the error is 0.0003.
    return IsFarFromParent() ? position - GetInheritedTransform().TransformPoint(local_.position) : Vector3();
}

void SpaceNode::Slide(const Vector3 &offset) {
    if (!IsFarFromParent()) return SetPosition(local_.TransformPoint(offset));
    const Vector3 from = local_.position;
    const Transform turn = {{}, local_.scale, local_.rotation, local_.flags};
    Transform parent = GetInheritedTransform();
    parent.position = {};
    // The offset and the error left by earlier steps are summed while both are small. At x =
    // 100000 floats are 0.0078125 apart, so a step of 0.01 moves local_ by 0.0078125 and leaves
    // about 0.0022 for the next call. Otherwise many small steps would drift or not move the node
    // at all.
    const Vector3 step = turn.TransformPoint(offset) + parent.InverseTransformPoint(GetRoundingError());
    local_.position = from + step;
    OnPlacementSet(parent.TransformPoint(step - (local_.position - from)));
}

void SpaceNode::RotateAxis(const Vector3 &direction, float angle) { RotateAround({local_.position, direction}, angle); }

void SpaceNode::RotateAround(const math3d::Line3 &line, float angle) {
    if (line.vector.IsZero()) return;
    Matrix3 turn;
    turn.MakeAxisAngle(line.vector.Normalized(), angle);
    // RotateAxis passes the node's own position, which then stays bit for bit the same and keeps
    // its error.
    const bool staysInPlace = local_.position == line.start;
    if (!staysInPlace) local_.position = line.start + Rotated(local_.position - line.start, turn);
    local_.rotation.PostMultiply(turn);
    // The matrix was changed directly, not through SetRotation, so the flag has to be updated
    // here.
    local_.UpdateRotationFlag();
    OnPlacementSet(staysInPlace ? GetRoundingError() : Vector3());
}

void SpaceNode::RotateAxisInWorld(const math3d::Line3 &line, float angle) {
    if (line.vector.IsZero()) return;
    const Transform parent = GetInheritedTransform();
    // Do not compute the direction from two points, because their difference is imprecise far from the origin.
    const Vector3 direction = Unscaled(InverseRotated(line.vector, parent.rotation), parent.scale).Normalized();
    if (!IsFarFromParent()) return RotateAround({parent.InverseTransformPoint(line.start), direction}, angle);
    Transform axes = parent;
    axes.position = {};
    Matrix3 turn;
    turn.MakeAxisAngle(direction, angle);
    // Far away, the node is turned as an arm from the line's start, using axes without a position,
    // so the parent's large offset does not enter the rotation.
    const Vector3 arm = parent.TransformPoint(local_.position) + GetRoundingError() - line.start;
    const Vector3 position = line.start + axes.TransformPoint(Rotated(axes.InverseTransformPoint(arm), turn));
    // Turns only the rotation and already updates the subtree once. The position follows, and the
    // second OnPlacementSet brings the subtree to its final place.
    RotateAxis(direction, angle);
    local_.position = parent.InverseTransformPoint(position);
    OnPlacementSet(ComputeRoundingError(position));
}

void SpaceNode::SetWorldPosition(const Vector3 &position) {
    world_.position = position;
    // With a track, the local transform is relative to the track's frame, so all of it has to be
    // solved again. Otherwise only the position changes, and rotation and scale gather no
    // rounding.
    if (GetTrackTransform()) return SetWorldTransform(world_);
    local_.position = GetInheritedTransform().InverseTransformPoint(position);
    OnPlacementSet(ComputeRoundingError(position));
}

void SpaceNode::SetWorldRotation(const Matrix3 &rotation) {
    world_.SetRotation(rotation);
    if (GetTrackTransform()) return SetWorldTransform(world_);
    Transform local = world_;
    local.CombineInverse(GetInheritedTransform());
    SetRotation(local.rotation);
}

void SpaceNode::SetWorldScale(const Vector3 &scale) {
    world_.scale = scale;
    if (GetTrackTransform()) return SetWorldTransform(world_);
    // A world scale of 6 under an inherited scale of 2 becomes a local scale of 3.
    SetScale(Unscaled(scale, GetInheritedTransform().scale));
}

void SpaceNode::SetWorldOrientation(const Vector3 &position, const Vector3 &forward, const Vector3 &up) {
    Transform world = {position, world_.scale};
    world.SetOrient(forward, up);
    SetWorldTransform(world);
}

void SpaceNode::SetWorldTransform(const Transform &transform) {
    world_ = transform;
    TakeWorldPlacement();
    // The argument may be world_ itself, which TakeWorldPlacement leaves unchanged, so its
    // position can still be read here.
    OnPlacementSet(GetTrackTransform() ? Vector3() : ComputeRoundingError(transform.position));
}

const Matrix &SpaceNode::GetInverseWorldMatrix() const {
    Matrix &inverse = GetExtras().inverseWorldMatrix;
    if (Refresh(kInverseWorldMatrix)) inverse = Inverted(GetWorldMatrix());
    return inverse;
}

void SpaceNode::GetInverseLocalMatrix(Matrix &out) const {
    local_.ToMatrix(out);
    out.Inverse();
}

void SpaceNode::LocalToWorld(const Vector3 &point, Vector3 &out) const { out = world_.TransformPoint(point); }
void SpaceNode::WorldToLocal(const Vector3 &point, Vector3 &out) const { out = world_.InverseTransformPoint(point); }
void SpaceNode::LocalToParent(const Vector3 &point, Vector3 &out) const { out = local_.TransformPoint(point); }
void SpaceNode::ParentToLocal(const Vector3 &point, Vector3 &out) const { out = local_.InverseTransformPoint(point); }

void SpaceNode::SetBounding(const AABB &box, BoundsSpace space) {
    hasBounding_ = box.valid;
    if (!hasBounding_) {
        // Without a box, the world box is the same huge one wherever the node is, and the radius
        // becomes kEverywhere.
        localBox_ = kUnboundedBox;
        localBox_.valid = 0;
        GetCaches().box = localBox_;
        Refresh(kWorldBox);
    } else if (space == BoundsSpace::Local) {
        localBox_ = box;
        stale_ |= kWorldBox;
    } else {
        // The given world box is cached as it is. After the next move it is derived from the local
        // box instead, and can then be larger.
        localBox_ = GetCaches().box = box;
        localBox_.Transform(GetInverseWorldMatrix());
        Refresh(kWorldBox);
    }
    localCenter_ = localBox_.GetCenter();
    // Half extents of 2, 3 and 6 give a radius of 7, which reaches the corners.
    localRadius_ = hasBounding_ ? localBox_.half.Length() : kEverywhere;
    if (sphere_ != SphereHandle::None) {
        scene_->GetHierarchy().MoveSphere(sphere_, GetWorldCenter(), GetWorldRadius());
    } else if (extras_ && !extras_->instanceSpheres.empty()) {
        // Instance spheres are derived from the local center and radius, so they are built anew.
        RemoveSpheres();
        AddSpheres();
    }
}

const AABB &SpaceNode::GetBounding(BoundsSpace space) const {
    if (space == BoundsSpace::Local) return localBox_;
    if (space == BoundsSpace::Parent) common::LogError("We don't support get aabb in parent space currently!");
    if (Refresh(kWorldBox)) {
        // GetWorldMatrix uses the same Caches object, so this reference stays valid. A box that is
        // not stale implies that caches_ exists.
        AABB &worldBox = GetCaches().box = localBox_;
        worldBox.Transform(GetWorldMatrix());
    }
    return caches_->box;
}

} // namespace kivo::world
