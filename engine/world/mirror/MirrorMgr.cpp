/*
 * Holds a scene's mirrors and draws what they show. Each visible mirror calls back during its own
 * render, and the manager then draws the sky and, depending on the mode, a freshly collected list
 * of flagged objects into that mirror's context. Once per update it collects the mirrors that were
 * drawn since the previous one. The lists are members, so their memory is reused between calls.
 */
#include "engine/world/mirror/MirrorMgr.h"

#include "engine/common/NumberText.h"
#include "engine/world/mirror/Mirror.h"
#include "engine/world/model/SkyBox.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::world {

namespace {

Mirror *AsMirror(ISpaceObject *object) {
    return object && object->GetTypeId() == TypeId::kMirror ? static_cast<Mirror *>(object) : nullptr;
}

} // namespace

bool MirrorMgr::AddObject(ISpaceObject *object) { return mirrors_.Add(AsMirror(object)); }

bool MirrorMgr::RemoveObject(ISpaceObject *object) { return mirrors_.Remove(AsMirror(object)); }

ISpaceObject *MirrorMgr::FindObject(const char *uuid) const {
    GroupMask wanted;
    // Only text that yields all four words of the group mask can match.
    if (!uuid || common::ReadIdentifier(uuid, wanted.words) != 4) return nullptr;
    return mirrors_.FindIf(
        [&](const Mirror &mirror) { return mirror.GetSpaceNode() && mirror.GetSpaceNode()->GetGroupMask() == wanted; });
}

void MirrorMgr::QueryObjects(IObjectQuery &query, const char *) {
    GraphOperation operation;
    // FindIf serves as a loop that can be stopped: a Visit that returns false counts as the match
    // and ends it.
    mirrors_.FindIf([&](Mirror &mirror) { return !query.Visit(mirror, -1); });
}

void MirrorMgr::SetReflectMode(int mode) {
    // The mode is stored first, because the mirrors read it back through GetReflectMode.
    mode_ = mode;
    mirrors_.ForEach([](Mirror &mirror) { mirror.OnReflectModeChanged(); });
}

void MirrorMgr::Update() {
    drawn_.clear();
    mirrors_.ForEach([&](Mirror &mirror) {
        if (mirror.TakeWasDrawn()) drawn_.push_back(&mirror);
    });
    if (drawn_.size() < 2) return;
    common::LogWarning("more than 1 mirror : %d", int(drawn_.size()));
    for (const Mirror *mirror : drawn_) common::LogWarning("mirror name: %s", mirror->GetName().c_str());
}

// Both lists are cleared before the mode is checked, so in any mode but kAll nothing is left from
// an earlier call. The active camera is not tested here: PrepareReflection has already returned
// false if there is none.
void MirrorMgr::QueryReflectObj() {
    hits_.clear();
    reflected_.clear();
    if (mode_ != kAll) return;
    scene_.GetHierarchy().TestFrustum(scene_.GetActiveCamera()->GetFrustum(), hits_);
    for (const SphereHandle hit : hits_) {
        const BSHierarchy::Entry &entry = scene_.GetHierarchy().GetEntry(hit);
        if (entry.typeId != TypeId::kModel && (entry.object->GetSpaceNode()->GetFlag() & NodeFlag::kReflected))
            reflected_.push_back(entry.object->GetVisibleObject());
    }
}

void MirrorMgr::RenderReflected(render::ISceneContext &context) {
    if (SkyBox *sky = scene_.GetSkyBox()) sky->Render(context);
    QueryReflectObj();
    for (const RenderPass pass : {RenderPass::Opaque, RenderPass::Transparent})
        for (IVisibleObject *object : reflected_) object->Render(context, pass);
}

} // namespace kivo::world
