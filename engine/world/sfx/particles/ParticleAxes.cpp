#include "engine/world/sfx/particles/ParticleAxes.h"

#include "engine/world/sfx/data/ParticleFxData.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

using math3d::kTolerance;
using math3d::Matrix3;
using math3d::Vector3;

namespace {

bool IsNoDirection(const Vector3 &v) { return std::abs(v.x) + std::abs(v.y) + std::abs(v.z) < kTolerance; }

ParticleAxes FacingCamera(const math3d::Matrix &view) {
    const auto column = [&](int i) { return Vector3{view.m[0][i], view.m[1][i], view.m[2][i]}.Normalized(); };
    return {column(0), column(1), column(2)};
}

ParticleAxes MakeUpright(const ParticleAxes &axes) {
    Matrix3 turn;
    turn.MakeAxisAngle(axes.right, std::asin(std::clamp(axes.facing.y, -1.f, 1.f)));
    return {axes.right, Rotated(axes.up, turn), Rotated(axes.facing, turn)};
}

// `direction` is in the local space of `rotation`.
ParticleAxes Facing(const Vector3 &direction, const Matrix3 &rotation) {
    if (IsNoDirection(direction)) return {};
    const Vector3 facing = Rotated(direction, rotation).Normalized();
    if (std::abs(facing.Dot(rotation.GetRow(1))) >= 1 - kTolerance) {
        const Vector3 up = facing.Cross(rotation.GetRow(0)).Normalized();
        return {facing.Cross(up), up, facing};
    }
    const Vector3 right = facing.Cross(rotation.GetRow(1)).Normalized();
    return {right, right.Cross(facing), facing};
}

ParticleAxes Along(const Vector3 &direction) {
    if (IsNoDirection(direction)) return {};
    Matrix3 frame;
    frame.MakeDirectionRoll(direction, 0);
    return {frame.GetRow(1), direction.Normalized(), frame.GetRow(0)};
}

} // namespace

ParticleAxes ParticleAxes::Of(const ParticlePolyFxData &record, const math3d::Matrix &view,
                              const Matrix3 &nodeRotation) {
    switch (record.dirType) {
    case Camera:
        return FacingCamera(view);
    case Upright:
        return MakeUpright(FacingCamera(view));
    case NodePlane:
        return Facing(record.planeDir, nodeRotation);
    case NodeDirection:
        return Facing(record.particleDir, nodeRotation);
    case WorldDirection:
        return Facing(record.particleDir, Transform::kNoRotation);
    case AlongDirection:
        return Along(record.particleDir);
    default:
        return {};
    }
}

} // namespace kivo::world
