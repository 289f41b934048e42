#include "engine/physics2d/box/Queries.h"

#include "engine/physics2d/box/Limits.h"
#include "engine/physics2d/box/PhyObject2D.h"

#include <box2d/b2_time_of_impact.h>
#include <box2d/b2_world.h>

#include <algorithm>

namespace kivo::physics2d {

namespace {

// CastRay calls `report` for each fixture on the ray. `report` returns the fraction at which to cut off the ray, or
// kIgnoreFixture.
constexpr float kIgnoreFixture = -1;

template <class Report>
void CastRay(const b2World &world, const Vector2 &from, const Vector2 &to, uint16_t filter, Report report) {
    struct Callback final : b2RayCastCallback {
        Callback(uint16_t filter, Report &report) : filter(filter), report(report) {}
        float ReportFixture(b2Fixture *fixture, const b2Vec2 &point, const b2Vec2 &normal, float fraction) override {
            if (!(fixture->GetFilterData().categoryBits & filter)) return kIgnoreFixture;
            return report(PhyObject2D::Of(*fixture), point, normal, fraction);
        }
        uint16_t filter;
        Report &report;
    } callback(filter, report);
    if (filter && b2DistanceSquared(ToBox(from), ToBox(to)) > 0) world.RayCast(&callback, ToBox(from), ToBox(to));
}

b2Sweep MakeSweep(b2Vec2 from, b2Vec2 to, float angle) { return {b2Vec2_zero, from, to, angle, angle, 0}; }

class SweepTestQuery final : public b2QueryCallback {
public:
    SweepTestQuery(const PhyObject2D &object, b2Vec2 from, b2Vec2 to, uint16_t filter, uint16_t group,
                   ColResult2D &result)
        : own_(object.GetBody()), filter_(filter), group_(group), result_(result) {
        impact_.proxyA.Set(&object.GetShape(), 0);
        impact_.sweepA = MakeSweep(from, to, 0);
    }

    bool ReportFixture(b2Fixture *fixture) override {
        const b2Body &body = *fixture->GetBody();
        const b2Filter &bits = fixture->GetFilterData();
        if (&body == own_ || !(bits.categoryBits & filter_) || !(bits.maskBits & group_)) return true;
        impact_.proxyB.Set(fixture->GetShape(), 0);
        impact_.sweepB = MakeSweep(body.GetPosition(), body.GetPosition(), body.GetAngle());
        impact_.tMax = result_.fraction;
        b2TOIOutput outcome;
        b2TimeOfImpact(&outcome, &impact_);
        if (outcome.state != b2TOIOutput::e_overlapped && outcome.state != b2TOIOutput::e_touching) return true;
        result_.fraction = outcome.t;
        result_.objects.push_back(&PhyObject2D::Of(*fixture));
        FindTouch(body.GetTransform());
        return true;
    }

private:
    // The skins of the two shapes touch, so the direction has to come from the cores below the skins.
    void FindTouch(const b2Transform &obstacle) {
        b2DistanceInput input{impact_.proxyA, impact_.proxyB, {}, obstacle, false};
        impact_.sweepA.GetTransform(&input.transformA, result_.fraction);
        b2SimplexCache cache{};
        b2DistanceOutput nearest;
        b2Distance(&nearest, &cache, &input);
        // If the cores overlap, there is none: use the direction back along the way, or up.
        b2Vec2 normal;
        for (b2Vec2 direction : {nearest.pointA - nearest.pointB, impact_.sweepA.c0 - impact_.sweepA.c, b2Vec2(0, 1)})
            if ((normal = direction).Normalize() > 0) break;
        result_.normal = FromBox(normal);
        result_.hitPoint = FromBox(nearest.pointB + std::min(impact_.proxyB.m_radius, nearest.distance) * normal);
    }

    const b2Body *own_;
    uint16_t filter_, group_;
    ColResult2D &result_;
    b2TOIInput impact_;
};

} // namespace

bool Queries::Begin(const Vector2 &from, const Vector2 &to) {
    result_.hit = false;
    result_.fraction = 1;
    result_.objects.clear();
    return IsWithin(from, kMaxCoordinate) && IsWithin(to, kMaxCoordinate);
}

IColResult2D *Queries::HitByRay(const Vector2 &from, const Vector2 &to, uint16_t filter) {
    if (!Begin(from, to)) return nullptr;
    crossings_.clear();
    CastRay(world_, from, to, filter, [&](PhyObject2D &object, b2Vec2 point, b2Vec2 normal, float fraction) {
        if (fraction <= result_.fraction) {
            result_.fraction = fraction;
            result_.hitPoint = FromBox(point);
            result_.normal = FromBox(normal);
        }
        // Sorted from far to near, by insertion because a ray crosses few objects. Of several at the same distance, the
        // hit has to stay the last.
        const auto found = std::ranges::upper_bound(crossings_, fraction, std::greater(), &Crossing::fraction);
        crossings_.insert(found, {fraction, &object});
        return kIgnoreFixture;
    });
    for (const Crossing &crossing : crossings_) result_.objects.push_back(crossing.object);
    result_.hit = !crossings_.empty();
    return &result_;
}

IColResult2D *Queries::RayIntersect(const Vector2 &from, const Vector2 &to, uint16_t filter) {
    if (!Begin(from, to)) return nullptr;
    CastRay(world_, from, to, filter, [&](PhyObject2D &object, b2Vec2, b2Vec2, float fraction) {
        result_.objects.push_back(&object);
        return fraction;
    });
    return &result_;
}

IColResult2D *Queries::SweepTest(const PhyObject2D &object, const Vector2 &from, const Vector2 &to, uint16_t filter,
                                 uint16_t group) {
    if (!Begin(from, to)) return nullptr;
    b2AABB start, end;
    object.GetShape().ComputeAABB(&start, {ToBox(from), b2Rot(0)}, 0);
    object.GetShape().ComputeAABB(&end, {ToBox(to), b2Rot(0)}, 0);
    start.Combine(end);
    SweepTestQuery query(object, ToBox(from), ToBox(to), filter, group, result_);
    world_.QueryAABB(&query, start);
    result_.hit = result_.fraction != 1;
    return &result_;
}

} // namespace kivo::physics2d
