/*
 * Keeps one map entry per kind, with a flag that tells whether Init has succeeded. RegisterAll
 * fills the map, GetExtTechnique sets the flag, and ReleaseAll empties the map, so the flags are
 * lost with it. The ends of views and frames are passed to all registered techniques, but device
 * events only to initialized ones.
 */
#include "engine/render/extended/ExtTechniqueRegistry.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/decal/DecalShared.h"
#include "engine/render/extended/GlowTechnique.h"
#include "engine/render/extended/MaterialTechniques.h"
#include "engine/render/extended/OutlineTechnique.h"
#include "engine/render/extended/PlanarShadows.h"
#include "engine/render/extended/TintTechniques.h"
#include "engine/render/extended/WaterTechniques.h"
#include "engine/render/postprocess/VFTechnique.h"

namespace kivo::render {

ExtTechniqueRegistry &ExtTechniqueRegistry::Instance() {
    // Not deleted, so no destructor runs at exit while other static objects may still use it.
    static ExtTechniqueRegistry &registry = *new ExtTechniqueRegistry;
    return registry;
}

void ExtTechniqueRegistry::RegisterAll() {
    ExtTechnique *const all[] = {&ReflectTechnique::Instance(),
                                 &BloomTechnique::Instance(),
                                 &GlowTechnique::Instance(),
                                 &HaloTechnique::Instance(),
                                 &OutlineTechnique::Instance(),
                                 &XRayTechnique::Instance(),
                                 &ShadowOnPlaneTechnique::Instance(),
                                 &SimpleWaterTechnique::Instance(),
                                 &AdvancedWaterTechnique::Instance(),
                                 &EmphasizeTechnique::Instance(),
                                 &VFTechnique::Instance(),
                                 &SmoothOutline::Instance(),
                                 &ShadowOnPlaneShaderTechnique::Instance()};
    for (ExtTechnique *technique : all) Register(*technique);
    // Initializes these two right away. The result is not needed: a failure is logged, and the
    // next request tries again.
    for (ext::Kind eager : {ext::ShadowOnPlane, ext::SimpleWater}) GetExtTechnique(eager, CapsCheck::None);
}

void ExtTechniqueRegistry::ReleaseAll() {
    DecalShared::Instance().ReleaseResources();
    // Only the techniques' resources are released here. The map does not own the objects, so
    // clear() just forgets the pointers.
    for (auto &[kind, entry] : entries_) entry.technique->Release();
    entries_.clear();
}

ExtTechnique *ExtTechniqueRegistry::GetExtTechnique(int32_t kind, CapsCheck check) {
    const auto found = entries_.find(kind);
    if (found == entries_.end()) return nullptr;
    auto &[technique, initialized] = found->second;
    // Both names refer to the map entry, so the flag is kept. Once it is true, Init is not called
    // again.
    initialized = initialized || technique->Init();
    if (!initialized) {
        common::LogError("ExtTechnique %s init failed.", technique->GetName());
        return nullptr;
    }
    // Tested at each request and after Init, so FindInitialized still returns a technique that was
    // refused here. None and Allow both skip the test.
    if (check == CapsCheck::Refuse && !technique->CheckDeviceCaps()) {
        common::LogWarning("ExtTechnique %s exceed the device caps.", technique->GetName());
        return nullptr;
    }
    return technique;
}

ExtTechnique *ExtTechniqueRegistry::FindInitialized(int32_t kind) const {
    const auto found = entries_.find(kind);
    // Unlike GetExtTechnique, this neither calls Init nor tests the device.
    return found != entries_.end() && found->second.initialized ? found->second.technique : nullptr;
}

void ExtTechniqueRegistry::EndViewsAll() {
    for (auto &[kind, entry] : entries_) entry.technique->OnViewsEnd();
}

void ExtTechniqueRegistry::EndFrameAll() {
    for (auto &[kind, entry] : entries_) entry.technique->OnFrameEnd();
}

void ExtTechniqueRegistry::DeviceLostAll() {
    for (auto &[kind, entry] : entries_)
        if (entry.initialized) entry.technique->OnDeviceLost();
}

void ExtTechniqueRegistry::DeviceResetAll() {
    for (auto &[kind, entry] : entries_)
        if (entry.initialized) entry.technique->OnDeviceReset();
}

} // namespace kivo::render
