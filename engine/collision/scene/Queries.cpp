// The filters only affect these queries, not wheels and contacts. Bodies are found where they are shown, which is
// extrapolated from their last substep.

#include "engine/collision/scene/Queries.h"

#include "engine/collision/ColSystem.h"
#include "engine/collision/objects/ColMesh.h"
#include "engine/collision/scene/BroadphaseBox.h"
#include "engine/collision/scene/RayTest.h"
#include "engine/common/log/LogPrint.h"

#include <BulletCollision/BroadphaseCollision/btCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btCollisionObjectWrapper.h>
#include <BulletCollision/CollisionDispatch/btManifoldResult.h>
#include <BulletCollision/CollisionShapes/btConvexShape.h>

#include <optional>

namespace kivo::collision {

using Filter = ISceneCol::Filter;
using FilterType = ISceneCol::FilterType;

namespace {

struct ColorFilter {
    uint32_t color = 0;
    FilterType type = FilterType::Exclude;
};
// The color filter of the last ray or sweep test, in any scene. SweepIntersect uses it.
ColorFilter g_lastColorFilter;

bool Passes(uint32_t value, uint32_t flag, FilterType type) {
    switch (type) {
    case FilterType::Include:
        return value & flag;
    case FilterType::Exclude:
        return !(value & flag);
    case FilterType::Inequal:
        return value != flag;
    case FilterType::Equal:
        return value == flag;
    }
    return false;
}

bool TakesPart(const btCollisionObject &body, const Filter &filter, const btCollisionObject *own) {
    const ColUserData *data = ColUserData::Of(body);
    return data && data->IsObject() && &body != own && Passes(data->mask, filter.mask, filter.type) &&
           Passes(data->group, filter.group, filter.type);
}

// Adds a filter for the colors of triangles to one of Bullet's callbacks.
template <class Base>
struct Filtered : Base {
    using Base::Base;

    // Returns the color of what has been hit, or nothing if the filter rejects the triangle.
    std::optional<uint32_t> GetAcceptedColor(const btCollisionObject &body,
                                             const btCollisionWorld::LocalShapeInfo *where) const {
        if (!where) return 0;
        const uint32_t found = ColObject::Of(body)->GetTriangleColor(
            where->m_shapePart * MeshHierarchy::kTrianglesInPart + where->m_triangleIndex);
        return Passes(found, colors.color, colors.type) ? std::optional(found) : std::nullopt;
    }

    ColorFilter colors = g_lastColorFilter;
    uint32_t color = 0;
};

struct RayColorCallback final : Filtered<btCollisionWorld::ClosestRayResultCallback> {
    using Filtered::Filtered;

    btScalar addSingleResult(btCollisionWorld::LocalRayResult &hit, bool isNormalInWorld) override {
        const std::optional<uint32_t> found = GetAcceptedColor(*hit.m_collisionObject, hit.m_localShapeInfo);
        if (!found) return m_closestHitFraction;
        color = *found;
        return ClosestRayResultCallback::addSingleResult(hit, isNormalInWorld);
    }
};

struct ConvexColorCallback final : Filtered<btCollisionWorld::ClosestConvexResultCallback> {
    using Filtered::Filtered;

    btScalar addSingleResult(btCollisionWorld::LocalConvexResult &hit, bool isNormalInWorld) override {
        const std::optional<uint32_t> found = GetAcceptedColor(*hit.m_hitCollisionObject, hit.m_localShapeInfo);
        if (!found) return m_closestHitFraction;
        color = *found;
        return ClosestConvexResultCallback::addSingleResult(hit, isNormalInWorld);
    }
};

// Collects all hits, because it never shortens the sweep.
struct LocalIntersectCallback final : Filtered<btCollisionWorld::ConvexResultCallback> {
    btScalar addSingleResult(btCollisionWorld::LocalConvexResult &hit, bool) override {
        if (GetAcceptedColor(*hit.m_hitCollisionObject, hit.m_localShapeInfo))
            hits.emplace_back(hit.m_hitFraction, ColObject::Of(*hit.m_hitCollisionObject));
        return 1;
    }

    using Hit = std::pair<float, IColObject *>;
    std::vector<Hit> hits;
};

void StoreHit(ColResult &result, const btCollisionObject &body, const auto &callback) {
    result.point = ToWorld(callback.m_hitPointWorld);
    result.normal = ToWorld(callback.m_hitNormalWorld);
    result.fraction = callback.m_closestHitFraction;
    result.color = callback.color;
    result.hitObjects.push_back(ColObject::Of(body));
}

const btTransform &GetShownPose(const btCollisionObject &body) { return ColObject::Of(body)->GetShownPose(); }

// Logs an error and returns false if the object is a mesh.
bool Sweep(btCollisionWorld &world, const IColObject &swept, const Vector3 &start, const Vector3 &end,
           const Filter &filter, auto &callback) {
    const auto &object = static_cast<const ColObject &>(swept);
    if (!object.GetConvexShape()) {
        common::LogError("sweep test only support convex shape");
        return false;
    }
    if (!AreWithinLimits(start, end)) return true;
    const btConvexShape &shape = *object.GetConvexShape();
    const btTransform from = TranslationTo(ToPhysics(start)), to = TranslationTo(ToPhysics(end));
    btVector3 min, max;
    shape.getAabb(btTransform::getIdentity(), min, max);
    ForEachAlongSweep(world, from.getOrigin(), to.getOrigin(), min, max, [&](btCollisionObject &body) {
        if (TakesPart(body, filter, &object))
            world.objectQuerySingle(&shape, from, to, &body, body.getCollisionShape(), GetShownPose(body), callback, 0);
    });
    return true;
}

// Whether two objects touch, or miss each other by no more than the margin. Checks the distance because Bullet also
// reports distant points for balls.
bool Touch(btCollisionWorld &world, const ColObject &a, const ColObject &b) {
    struct AnyContact final : btManifoldResult {
        using btManifoldResult::btManifoldResult;
        void addContactPoint(const btVector3 &, const btVector3 &, btScalar distance) override {
            isFound |= distance <= GetColSystem().GetDefaults().margin;
        }
        bool isFound = false;
    };
    const btCollisionObjectWrapper one(nullptr, a.getCollisionShape(), &a, a.GetShownPose(), -1, -1);
    const btCollisionObjectWrapper other(nullptr, b.getCollisionShape(), &b, b.GetShownPose(), -1, -1);
    btDispatcher &dispatcher = *world.getDispatcher();
    btCollisionAlgorithm *algorithm = dispatcher.findAlgorithm(&one, &other, nullptr, BT_CLOSEST_POINT_ALGORITHMS);
    if (!algorithm) return false;
    AnyContact contact(&one, &other);
    algorithm->processCollision(&one, &other, world.getDispatchInfo(), &contact);
    algorithm->~btCollisionAlgorithm();
    dispatcher.freeCollisionAlgorithm(algorithm);
    return contact.isFound;
}

} // namespace

IColResult *Queries::Clear() {
    result_.Reset();
    return &result_;
}

IColResult *Queries::HitByRay(const Vector3 &start, const Vector3 &end, const Filter &filter) {
    Clear();
    g_lastColorFilter = {filter.color, filter.type};
    RayColorCallback callback(ToPhysics(start), ToPhysics(end));
    const btVector3 &from = callback.m_rayFromWorld, &to = callback.m_rayToWorld;
    if (AreWithinLimits(start, end) && !(to - from).fuzzyZero())
        ForEachAlongSweep(world_, from, to, {0, 0, 0}, {0, 0, 0}, [&](btCollisionObject &body) {
            if (TakesPart(body, filter, nullptr)) TestRay(from, to, body, GetShownPose(body), callback);
        });
    if (callback.hasHit()) StoreHit(result_, *callback.m_collisionObject, callback);
    return &result_;
}

IColResult *Queries::SweepTest(const IColObject &object, const Vector3 &start, const Vector3 &end,
                               const Filter &filter) {
    Clear();
    ConvexColorCallback callback(ToPhysics(start), ToPhysics(end));
    callback.colors = {filter.color, filter.type};
    if (!Sweep(world_, object, start, end, filter, callback)) return nullptr;
    g_lastColorFilter = callback.colors;
    if (callback.hasHit()) StoreHit(result_, *callback.m_hitCollisionObject, callback);
    return &result_;
}

IColResult *Queries::SweepIntersect(const IColObject &object, const Vector3 &start, const Vector3 &end,
                                    const Filter &filter) {
    Clear();
    LocalIntersectCallback callback;
    if (!Sweep(world_, object, start, end, filter, callback)) return nullptr;
    std::ranges::stable_sort(callback.hits, {}, &LocalIntersectCallback::Hit::first);
    for (const auto &[fraction, hit] : callback.hits) result_.hitObjects.push_back(hit);
    return &result_;
}

IColResult *Queries::StaticTest(const IColObject &tested, const Filter &filter) {
    const auto &object = static_cast<const ColObject &>(tested);
    Clear();
    if (!object.getCollisionShape()) return &result_;
    btVector3 min, max;
    object.getCollisionShape()->getAabb(object.GetShownPose(), min, max);
    ForEachInBox(world_, min, max, [&](const btCollisionObject &body) {
        if (TakesPart(body, filter, &object) && Touch(world_, object, *ColObject::Of(body)))
            result_.hitObjects.push_back(ColObject::Of(body));
    });
    return &result_;
}

} // namespace kivo::collision
