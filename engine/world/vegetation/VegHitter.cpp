#include "engine/world/vegetation/VegHitter.h"

#include "engine/common/memory/ObjectPool.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/vegetation/VegetationMgr.h"

#include <cmath>

namespace kivo::world {

namespace {

constexpr float kMinStep = 0.0001f;

common::ObjectPool<VegHitter> &GetPool() {
    static auto &pool = *new common::ObjectPool<VegHitter>;
    return pool;
}

} // namespace

VegHitterPtr AllocHitter() { return VegHitterPtr(GetPool().Alloc()); }

void FreeHitter::operator()(VegHitter *hitter) const { GetPool().Free(hitter); }

void VegHitter::Enter(IScene &scene) { Scene::Of(&scene)->GetVegetation().AddHitter(*this); }

void VegHitter::Leave() {
    if (owner_) owner_->RemoveHitter(*this);
}

bool VegHitter::SetPosition(const math3d::Vector3 &position) {
    const auto [x, y, z] = position - position_;
    if (std::abs(x) <= kMinStep && std::abs(y) <= kMinStep && std::abs(z) <= kMinStep) return false;
    position_ = position;
    MarkMoved();
    return true;
}

void VegHitter::SetRadius(float radius) {
    if (std::exchange(radius_, radius) != radius) MarkMoved();
}

void VegHitter::MarkMoved() {
    if (!std::exchange(hasMoved_, true) && owner_) owner_->OnHitterMoved(*this);
}

} // namespace kivo::world
