#include "engine/world/model/ModelCache.h"

#include "engine/loading/IAsyncLoader.h"
#include "engine/utils/profiling/IPerfSystem.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/script/SpaceObjectCreationTask.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sound/Speaker.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

#include <algorithm>

namespace kivo::world {

namespace {

bool IsSoundEvent(const BoundObjectKey &key) { return key.path.find(':') != std::string::npos; }

ISpaceObject *LoadBoundObject(const BoundObjectKey &key) {
    game::IAsyncLoader &loader = *common::g_interfaces.asyncLoader;
    const ResType type = loader.GetResType(key.path.c_str());
    if (type != ResType::Mesh && type != ResType::Sfx) {
        common::LogError("Invalid object loading %s", key.path.c_str());
        return nullptr;
    }
    const common::Held<SharedObject> resource(loader.LoadRes(key.path.c_str(), type, common::AsyncPriority::None, {}));
    return CreateBoundObject(key, resource.get());
}

// Speakers also play outside a scene, so they have to be disabled in the cache.
void EnableSpeakers(const ISpaceNode &node, bool enable) {
    if (Speaker *speaker = Speaker::Of(node.GetObject())) speaker->SetEnabled(enable);
    for (uint32_t i = 0; const ISpaceNode *child = node.GetChild(i); ++i) EnableSpeakers(*child, enable);
}

// Resets what the object and everything attached to it have taken over from their last model. Starts at the top,
// because SetRenderLevel also changes all objects below.
void ResetForReuse(ISpaceObject &object) {
    if (ISfxBase *effect = AsSfx(&object)) return static_cast<SfxGroup *>(effect)->ResetForReuse();
    if (IVisibleObject *visible = object.GetVisibleObject()) {
        visible->SetAffectByCamera(true);
        visible->SetPostProcessEnable(true);
        visible->SetRenderLevel(0);
    }
    const ISpaceNode *node = object.GetSpaceNode();
    for (uint32_t i = 0; const ISpaceNode *child = node ? node->GetChild(i) : nullptr; ++i)
        if (child->GetObject()) ResetForReuse(*child->GetObject());
}

} // namespace

ISpaceObject *CreateBoundObject(const BoundObjectKey &key, SharedObject *resource) {
    SpeakerFactory &speakers = SpeakerFactory::Instance();
    if (!resource) {
        const char *event = key.path.c_str() + key.path.rfind(':') + 1;
        return IsSoundEvent(key) ? speakers.CreateSpeaker(event, false, audio::kSound3D, false) : nullptr;
    }
    switch (resource->GetResType()) {
    case ResType::Mesh:
        return ModelFactory::Instance().CreateModel(resource, {true, key.effectLevel, key.shaderLevel});
    case ResType::Sfx:
        return SfxFactory::Instance().CreateFromData(resource, {key.effectLevel});
    case ResType::Sound:
        return speakers.CreateSpeaker(key.path.c_str(), false, audio::kSound3D | audio::kSoundLooped, false);
    default:
        return nullptr;
    }
}

ModelCache::ModelCache() = default;
ModelCache::~ModelCache() = default;

ModelCache &ModelCache::Instance() {
    static auto &cache = *new ModelCache;
    return cache;
}

ISpaceObject *ModelCache::Take(const BoundObjectKey &key) {
    AddLoaded();
    const auto found =
        std::ranges::find_if(entries_, [&](const Entry &entry) { return entry.object && entry.key == key; });
    if (found == entries_.end()) return nullptr;
    ISpaceObject *object = found->object.Get();
    entries_.erase(found);
    object->GetSpaceNode()->SetLocalTransform({});
    EnableSpeakers(*object->GetSpaceNode(), true);
    if (IVisibleObject *visible = object->GetVisibleObject()) visible->SetVisible(true);
    return object;
}

ISpaceObject *ModelCache::Get(const BoundObjectKey &key, bool isSynchronous) {
    if (ISpaceObject *object = Take(key)) return object;
    if (key.path.empty() || pending_.size() >= capacity || std::ranges::count(pending_, key, &Pending::key))
        return nullptr;
    if (IsSoundEvent(key)) return CreateBoundObject(key, nullptr);
    if (isSynchronous) return LoadBoundObject(key);

    auto *task = new SpaceObjectCreationTask({key.path.c_str(), ResType::Unknown, key.effectLevel, key.shaderLevel});
    pending_.push_back({key, common::Held<SpaceObjectCreationTask>(task)});
    task->StartLoad();
    return nullptr;
}

void ModelCache::Put(ISpaceObject &object, BoundObjectKey key) {
    if (object.GetScriptObject()) return SafeReleaseWithChildren(object);
    const GraphOperation operation;
    ISpaceNode &node = *EnsureSpaceNode(object);
    if (node.GetParent()) node.RemoveFromParent();
    // A listener may have destroyed the object, or attached it elsewhere.
    if (node.GetObject() != &object || node.GetParent()) return;
    EnableSpeakers(node, false);
    ResetForReuse(object);
    KeepNewest(capacity);
    entries_.emplace_back(std::move(key)).object.Watch(&object);
}

void ModelCache::AddLoaded() {
    // MakeObject may call this function again.
    for (Pending &pending : std::exchange(pending_, {})) {
        if (pending.task->GetProgress() > 0)
            pending_.push_back(std::move(pending));
        else if (ISpaceObject *object = pending.task->MakeObject())
            Put(*object, std::move(pending.key));
    }
}

void ModelCache::KeepNewest(size_t count) {
    while (entries_.size() > count) {
        ISpaceObject *oldest = entries_.front().object.Get();
        entries_.pop_front();
        if (oldest) SafeReleaseWithChildren(*oldest);
    }
}

void ModelCache::Clear() {
    for (const Pending &pending : std::exchange(pending_, {})) pending.task->cancelled = true;
    KeepNewest(0);
}

} // namespace kivo::world
