#include "engine/world/sfx/SfxCache.h"

#include "engine/common/Hash.h"
#include "engine/framework/Text.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/IRenderer.h"
#include "engine/world/script/SpaceObjectCreationTask.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/Transform.h"

#include <algorithm>

namespace kivo::world {

SfxCache::SfxCache() = default;
SfxCache::~SfxCache() = default;

SfxCache &SfxCache::Instance() {
    static auto &cache = *new SfxCache;
    return cache;
}

uint32_t SfxCache::GetKey(const char *path, int level) {
    if (!path) {
        common::LogError("SfxCache::GetKey(), Invalid Sfx filename!");
        return 0;
    }
    return common::HashString(
        (sys::ToLowerCopy(game::NormalizeResourcePath(path)) + '_' + std::to_string(level)).c_str());
}

bool SfxCache::Contains(uint32_t key) const {
    return std::ranges::any_of(entries_, [&](const Entry &entry) { return entry.effect && entry.key == key; });
}

ISfxBase *SfxCache::Get(const char *path, int level) {
    if (!path || !*path) return nullptr;
    const uint32_t key = GetKey(path, level);
    const auto found =
        std::ranges::find_if(entries_, [&](const Entry &entry) { return entry.effect && entry.key == key; });
    if (found == entries_.end()) {
        StartCreation(path, key, level);
        return nullptr;
    }
    ISfxBase *effect = found->effect.Get();
    entries_.erase(found);
    effect->GetSpaceNode()->SetLocalTransform({});
    effect->GetSpaceNode()->SetWorldTransform({});
    return effect;
}

void SfxCache::Put(ISfxBase *effect, int level) {
    ISpaceNode *node = effect ? effect->GetSpaceNode() : nullptr;
    if (!node) return;
    const GraphOperation operation;
    if (effect->GetScriptObject()) {
        const common::SharedString path = effect->GetResName();
        SafeReleaseWithChildren(*effect);
        return Prefetch(path.c_str(), level);
    }
    node->RemoveFromParent();
    // A listener may have destroyed the effect, or attached it elsewhere.
    if (node->GetObject() != effect || node->GetParent()) return;
    static_cast<SfxGroup *>(effect)->ResetForReuse();
    KeepNewest(capacity_);
    entries_.emplace_back(GetKey(effect->GetResName().c_str(), level)).effect.Watch(effect);
}

void SfxCache::KeepNewest(size_t count) {
    while (entries_.size() > count) {
        ISfxBase *oldest = entries_.front().effect.Get();
        entries_.pop_front();
        if (oldest) SafeReleaseWithChildren(*oldest);
    }
}

void SfxCache::Prefetch(const char *path, int level) {
    if (!path || !*path) return;
    if (const uint32_t key = GetKey(path, level); !Contains(key)) StartCreation(path, key, level);
}

void SfxCache::StartCreation(const char *path, uint32_t key, int level) {
    if (pending_.size() > capacity_ / 2 || pending_.contains(key)) return;
    auto *task =
        new SpaceObjectCreationTask({path, ResType::Sfx, level, common::g_interfaces.renderer->GetShaderLevel()});
    task->priority = common::AsyncPriority::High;
    pending_[key] = {common::Held<SpaceObjectCreationTask>(task), level};
    task->StartLoad();
}

void SfxCache::Poll() {
    for (auto entry = pending_.begin(); entry != pending_.end();) {
        const auto &[task, level] = entry->second;
        if (task->GetProgress() > 0) {
            ++entry;
            continue;
        }
        Put(AsSfx(task->MakeObject()), level);
        entry = pending_.erase(entry);
    }
}

void SfxCache::Clear() { KeepNewest(0); }
void SfxCache::CancelPending() { pending_.clear(); }
void SfxCache::SetCapacity(uint32_t capacity) { capacity_ = std::max(capacity, kMinCapacity); }

} // namespace kivo::world
