/*
 * Holds settings for the world module in one shared object and brings some of them into range as
 * they are set, so that readers can use them directly. The choice of water is not kept here: it
 * goes on to the terrain.
 */
#include "engine/world/WorldController.h"

#include "engine/render/IRenderer.h"
#include "engine/render/extended/IWaterTechnique.h"
#include "engine/terrain/ITerrainSystem.h"

#include <algorithm>

namespace kivo::world {

WorldController &WorldController::Instance() {
    static WorldController controller;
    return controller;
}

WorldController::WorldController() {
    seeds_[int(SeedStream::Asynchronous)].Seed(0x12345678);
    seeds_[int(SeedStream::Synchronous)].Seed(0x87654321);
}

uint32_t WorldController::NextSfxSeed(SeedStream stream) { return seeds_[int(stream)].NextInt(0, 1000000); }

// A NaN fails the comparison and becomes 0, as negative values do. 1.5 becomes 1.
void WorldController::SetSpritesPercent(float share) { spritesPercent_ = share > 0 ? std::min(share, 1.f) : 0; }

void WorldController::SetSfxLevel(int level) { sfxLevel_ = std::clamp(level, 0, kMaxSfxLevel); }

void WorldController::SetSamplerFilter(uint32_t filter, uint32_t maxAnisotropy) {
    sampler_.minFilter = sampler_.magFilter = sampler_.mipFilter = filter ? fx::FilterLinear : fx::FilterNearest;
    sampler_.anisotropy = maxAnisotropy;
}

void WorldController::SetWaterTechnique(uint32_t kind) {
    render::IRenderer *renderer = common::g_interfaces.renderer;
    // The cast tests whether the technique of this kind is one for water. If it is not, the
    // terrain is not told and keeps what it has.
    if (renderer && common::g_interfaces.terrain &&
        dynamic_cast<render::IWaterTechnique *>(renderer->GetExtTechnique(int32_t(kind), render::CapsCheck::Allow)))
        common::g_interfaces.terrain->SetWaterTechnique(kind);
}

void WorldController::SetProgressHidingTime(int time) { progressHidingTime_ = std::max(time, 0); }

void WorldController::SetSkeletonDistances(float nearDistance, float farDistance) {
    nearDistance = std::max(nearDistance, 0.f);
    // With 50 and 0, the far distance becomes 100, and the squares 2500 and 10000 are stored.
    if (farDistance == 0) farDistance = 2 * nearDistance;
    skeletonDistancesSq_[0] = nearDistance * nearDistance;
    skeletonDistancesSq_[1] = farDistance * farDistance;
}

} // namespace kivo::world
