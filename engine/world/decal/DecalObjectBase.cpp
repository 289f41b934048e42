/*
 * Implements what both kinds of decals share: the unit cube as the node's local bounds, the lookup
 * of techniques by name and the optional debug box.
 */
#include "engine/world/decal/DecalObjectBase.h"

#include "engine/math3d/BoxMaking.h"
#include "engine/render/IRenderer.h"

namespace kivo::world {

void DecalObjectBase::OnAttach(ISpaceNode &node) {
    RegisteredObject::OnAttach(node);
    node.SetBounding(CubeAround({}, 0.5f), BoundsSpace::Local);
    // Attaching counts as a move, so that state derived from the node's matrix is right from the
    // start.
    OnMoved();
}

void DecalObjectBase::SetTechniqueByName(const char *name) {
    SetTechnique(name && *name ? common::g_interfaces.renderer->CreateTechniqueByName(name).get() : nullptr);
}

void DecalObjectBase::EnableDebugDraw(bool on) {
    if (on != IsDebugDrawEnabled()) debugBox_ = on ? CreateBoxLinePrimitives() : nullptr;
}

void DecalObjectBase::RenderDebugBox() {
    if (!debugBox_) return;
    DrawBoxEdges(GetSpaceNode()->GetBounding(BoundsSpace::World), *debugBox_);
    debugBox_->Render();
}

} // namespace kivo::world
