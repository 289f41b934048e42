// The objects that a mesh description defines for its sockets.

#include "engine/world/WorldController.h"
#include "engine/world/WorldState.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/mesh/MeshData.h"
#include "engine/world/model/ModelCache.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/sound/Speaker.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using common::LogError;

namespace {

// The sockets whose objects are being created, each inside the one before. Detects files that contain each other.
std::vector<const SocketData *> g_socketsBeingCreated;

} // namespace

int Model::GetEffectLevel() const {
    return IsSkeletal() ? options_.effectLevel
                        : std::min(options_.effectLevel, WorldController::Instance().GetSfxLevel());
}

SocketObjectData *Model::GetBoundObject(uint32_t socket, uint16_t slot) const {
    SocketData *data = GetSocket(socket);
    return data ? data->GetBoundObject(slot) : nullptr;
}

BoundObjectKey Model::GetKey(const SocketObjectData &bound) {
    return {bound.path, renderer_.GetMaterialLevel(), GetEffectLevel()};
}

ISpaceObject *Model::FindSocketObj(uint32_t socket, uint16_t slot) const {
    const SpaceNode *node = SpaceNode::Of(GetSpaceNode());
    const SpaceNode *child = node && GetSocket(socket) ? node->FindChildByBinding(uint16_t(socket), slot) : nullptr;
    return child ? child->GetObject() : nullptr;
}

ISpaceObject *Model::AttachToSocketOrRelease(ISpaceObject *object, uint32_t socket, uint16_t slot) {
    if (!object) return nullptr;
    if (!AttachToSocket(object, socket, slot, 0)) {
        SafeReleaseWithChildren(*object);
        return nullptr;
    }
    if (const ModelSkeletal *character = ModelSkeletal::Of(this); character && g_worldSettings.inheritSpeedRate)
        PropagateSpeed(object, character->GetAnimPlayer().GetAnimRate(), character->GetAnimPlayer().GetTimeScale());
    PropagatePostProcess(object);
    return object;
}

void Model::PropagateSpeed(ISpaceObject *object, float animRate, float timeScale) {
    if (ModelSkeletal *character = ModelSkeletal::Of(object)) {
        character->SetAnimRate(animRate);
        character->SetPlayRate(timeScale);
    }
    if (ISfxBase *effect = AsSfx(object); effect && animRate > 0) effect->SetPlayRate(animRate * timeScale);
}

ISpaceObject *Model::GetSocketObj(uint32_t socket, uint16_t slot, bool make) {
    if (!options_.naturalChildren) return nullptr;
    if (ISpaceObject *object = FindSocketObj(socket, slot)) return object;
    const SocketObjectData *bound = GetBoundObject(socket, slot);
    if (!make || !bound || !bound->active) return nullptr;

    const GraphOperation operation;
    const BoundObjectKey key = GetKey(*bound);
    ModelCache &cache = ModelCache::Instance();
    // An effect that has been used can only restart in a scene.
    ISpaceObject *object = GetScene() ? cache.Take(key) : nullptr;
    if (!object && bound->resource) object = CreateBoundObject(key, bound->resource.get());
    if (!object) object = cache.Get(key, !LoadsInBackground());
    object = AttachToSocketOrRelease(object, socket, slot);
    if (ISfxBase *effect = AsSfx(object); effect && effect->GetState() != SfxState::Inactive && GetScene())
        effect->Restart();
    return object;
}

bool Model::LoadsInBackground() const { return asyncSocket && g_worldSettings.asyncSocketLoading; }

void Model::CreateSocketObj(uint32_t socket, uint16_t slot) {
    const SocketObjectData *bound = GetBoundObject(socket, slot);
    if (!bound || !GetSpaceNode() || FindSocketObj(socket, slot)) return;
    const BoundObjectKey key = GetKey(*bound);
    ModelCache &cache = ModelCache::Instance();
    ISpaceObject *object = bound->resource ? CreateBoundObject(key, bound->resource.get()) : cache.Get(key, false);
    if (object) cache.Put(*object, key);
}

void Model::ReleaseSocketObj(uint32_t socket, uint16_t slot) {
    ISpaceObject *object = FindSocketObj(socket, slot);
    const SocketObjectData *bound = GetBoundObject(socket, slot);
    if (object && bound) ModelCache::Instance().Put(*object, GetKey(*bound));
}

void Model::ActiveSocketBoundObj(uint32_t socket, uint16_t slot, bool active) {
    if (!GetBoundObject(socket, slot)) return;
    GetSocket(socket)->SetBoundObjectActive(slot, active);
    GetSocket(socket)->LoadSoundEvents();
    if (!GetSpaceNode()) return LogError("Model::OnActiveSocketBoundObj failed: model has no space node!");
    const GraphOperation operation;
    ISpaceObject *object = FindSocketObj(socket, slot);
    if (IVisibleObject *visible = object ? object->GetVisibleObject() : nullptr) visible->SetVisible(active);
    if (Speaker *speaker = Speaker::Of(object)) active ? speaker->Play() : speaker->Stop();
    if (!object && active) CreateNaturalChild(socket, slot);
}

void Model::CreateNaturalChild(uint32_t socket, uint16_t slot) {
    const SocketObjectData *bound = GetBoundObject(socket, slot);
    if (!bound || !bound->active || FindSocketObj(socket, slot)) return;
    // If a file is missing or contains itself, loading it has already logged that.
    if (!bound->resource && !bound->IsSoundEvent()) return;
    if (bound->GetKind() == SocketObjectData::Kind::Sfx && GetEffectLevel() < 0) return;

    const BoundObjectKey key = GetKey(*bound);
    const bool isCircle = std::ranges::count(g_socketsBeingCreated, GetSocket(socket));
    g_socketsBeingCreated.push_back(GetSocket(socket));
    ISpaceObject *object =
        AttachToSocketOrRelease(isCircle ? nullptr : CreateBoundObject(key, bound->resource.get()), socket, slot);
    g_socketsBeingCreated.pop_back();
    if (!object) LogError("Failed to create natural child object %s on model %s!", key.path.c_str(), GetName().c_str());
    if (Speaker *speaker = Speaker::Of(object)) {
        speaker->SetStandalone(true);
        speaker->Play();
    }
}

void Model::CreateSocketObjects(uint32_t firstSocket) {
    if (!options_.naturalChildren) return;
    const GraphOperation operation;
    const auto countShown = [&](uint32_t socket) {
        const SocketData *data = GetSocket(socket);
        return data && data->mustShow ? data->boundObjects.size() : 0;
    };
    for (uint32_t socket = firstSocket; GetSpaceNode() && GetSocket(socket); ++socket)
        for (size_t slot = 0; slot < std::min<size_t>(countShown(socket), ModelBinding::kNone); ++slot)
            CreateNaturalChild(socket, uint16_t(slot));
}

void Model::EnablePostProcess(bool enable, bool onSockets) {
    SetPostProcessEnable(enable);
    if (!onSockets) return;
    passesPostProcess_ = true;
    const SpaceNode *node = SpaceNode::Of(GetSpaceNode());
    for (uint32_t i = 0; const SpaceNode *child = node ? node->GetChild(i) : nullptr; ++i)
        if (const ModelBinding binding = child->GetAttachment(); binding.model && binding.mode == Mode::Socket)
            PropagatePostProcess(child->GetObject());
}

void Model::PropagatePostProcess(ISpaceObject *object) const {
    if (!passesPostProcess_) return;
    if (Model *model = Model::Of(object)) model->EnablePostProcess(hasPostProcess_, true);
    if (ISfxBase *effect = AsSfx(object)) effect->SetPostProcessEnable(hasPostProcess_);
}

} // namespace kivo::world
