/*
 * Passes the scene's on/off state to its decals and fills one vertex pool with the quads of the
 * visible vertex decals. Each BuildVertexDecals call first undoes the previous one, using built_
 * as the list of decals that have a batch.
 */
#include "engine/world/decal/DecalObjMgr.h"

#include "engine/render/IRenderer.h"
#include "engine/render/geometry/IVertexPoolDynamic.h"
#include "engine/world/decal/VertexDecalObject.h"

namespace kivo::world {

DecalObjMgr::DecalObjMgr(Scene &) : SimpleMgr("Decal", kTypeId) {}
DecalObjMgr::~DecalObjMgr() = default;

bool DecalObjMgr::AddObject(ISpaceObject *object) {
    if (!SimpleMgr::AddObject(object)) return false;
    // The scene's decals may have been switched off before this one was added.
    static_cast<DecalObjectBase *>(object)->SetEnabled(isEnabled_);
    return true;
}

bool DecalObjMgr::RemoveObject(ISpaceObject *object) {
    // built_ holds plain pointers, so a removed decal must leave it before the next build calls
    // ClearBatches on it.
    if (const auto found = std::ranges::find(built_, object); found != built_.end()) {
        (*found)->ClearBatches();
        built_.erase(found);
    }
    return SimpleMgr::RemoveObject(object);
}

void DecalObjMgr::SetEnabled(bool on) {
    if (std::exchange(isEnabled_, on) == on) return;
    ObjectQuery query([on](ISpaceObject &decal, int) { static_cast<DecalObjectBase &>(decal).SetEnabled(on); });
    QueryObjects(query);
}

void DecalObjMgr::BuildVertexDecals(std::span<IDecalObject *const> inView) {
    // This comes before the check of isEnabled_, so that no old batch remains when decals are off.
    for (VertexDecalObject *decal : built_) decal->ClearBatches();
    built_.clear();
    if (!isEnabled_) return;
    for (IDecalObject *decal : inView)
        if (built_.size() < kMaxVertexDecals && !static_cast<DecalObjectBase *>(decal)->IsPixelDecal())
            built_.push_back(static_cast<VertexDecalObject *>(decal));

    if (!built_.empty() && !pool_) {
        // Room for the largest view: 5000 decals with 6 vertices are 30000 vertices.
        constexpr uint32_t kBytes = kMaxVertexDecals * VertexDecalObject::kVertexCount * sizeof(render::DecalVertex);
        render::IRenderer &renderer = *common::g_interfaces.renderer;
        format_ = renderer.GetVertexFormat({device::GetPosColorTexStreamAssignment()});
        pool_.reset(renderer.CreateDynamicVertexPool(kBytes, 0, "DecalObjMgr - m_vertex"));
    }
    for (VertexDecalObject *decal : built_) decal->AddBatch(*pool_, *format_);
}

} // namespace kivo::world
