// How the loader finds resources, and how its tasks point to them.
#include "engine/common/log/LogPrint.h"
#include "engine/game/IGame.h"
#include "engine/game/loader/AsyncLoader.h"
#include "engine/game/loader/AsyncRequestRecordData.h"
#include "engine/game/loader/ResTask.h"
#include "engine/loading/SharedObject.h"

#include <algorithm>
#include <cstring>

namespace kivo::game {

using common::AsyncData;
using common::AsyncPriority;
using common::g_interfaces;

static constexpr struct {
    std::string_view extension;
    ResType type;
} kResTypes[] = {
    {".mtl", ResType::Material},     {".mtg", ResType::MaterialGroup},
    {".txg", ResType::TextureGroup}, {".scn", ResType::Scene},
    {".gim", ResType::Mesh},         {".gis", ResType::SkeletalAnim},
    {".sfx", ResType::Sfx},          {".fx", ResType::Sfx},
    {".cmp", ResType::Compound},     {".wav", ResType::Sound},
    {".mp3", ResType::Sound},        {".ogg", ResType::Sound},
    {".wma", ResType::Sound},        {".fev", ResType::SoundEvent},
};

ResType AsyncLoader::GetResType(const char *path) const {
    // A sound event is named after its file: "a/b.fev:group/event".
    const char *extension = std::strrchr(path, '.');
    if (!extension) return ResType::Unknown;
    const char *colon = std::strrchr(extension, ':');
    std::string_view text = colon ? std::string_view(extension, colon) : extension;
    auto found = std::ranges::find(kResTypes, text, [](const auto &known) { return known.extension; });
    return found == std::end(kResTypes) ? ResType::Unknown : found->type;
}

void AsyncLoader::RegisterFactory(ResType type, IResFactory *factory) {
    Lock lock(mutex_);
    factories_[type] = factory;
}

IResFactory *AsyncLoader::FindFactory(const char *path, ResType type) const {
    if (type == ResType::Unknown) type = GetResType(path);
    if (type == ResType::Unknown && std::strchr(path, ':')) type = ResType::SoundEvent;
    {
        Lock lock(mutex_);
        auto found = factories_.find(type);
        if (found != factories_.end()) return found->second;
    }
    common::LogError("Unknown res file type [%d][%s]", int(type), path);
    return nullptr;
}

SharedObject *AsyncLoader::LoadByType(const char *path, ResType type, AsyncPriority priority, AsyncData **task,
                                      bool immediate) {
    if (task) *task = nullptr;
    if (!path || !*path) return nullptr;
    IResFactory *factory = FindFactory(path, type);
    SharedObject *resource = factory ? factory->Create(path, false) : nullptr;
    if (!resource) return nullptr;
    if (priority != AsyncPriority::None) {
        *task = ResTask::ForResource(*this, *resource, priority);
        return resource;
    }
    if (resource->IsSettled()) return resource;
    if (immediate || IsLoaderThread())
        resource->EnsureLoaded();
    else
        LoadAndWait(*resource);
    return resource;
}

SharedObject *AsyncLoader::LoadImmediate(const char *path, ResType type) {
    return LoadByType(path, type, AsyncPriority::None, nullptr, true);
}

SharedObject *AsyncLoader::LoadRes(const char *path, ResType type, AsyncPriority priority, AsyncData **task) {
    RecordMode mode = g_interfaces.game ? g_interfaces.game->GetRecordMode() : RecordMode::None;
    if (mode == RecordMode::None || priority == AsyncPriority::None)
        return LoadByType(path, type, priority, task, false);
    if (mode == RecordMode::Recording)
        g_interfaces.eventRecorder->Record(AsyncRequestRecordData::kKind,
                                           new AsyncRequestRecordData(path ? path : "", type, priority), task);
    else
        *task = AsyncRequestRecordData::TakeReplayed();
    return *task ? (*task)->GetResource() : nullptr;
}

AsyncData *AsyncLoader::CreateResTask(const char *name) { return ResTask::ByName(*this, name); }

// Tasks and the resources they point to.

void AsyncLoader::Attach(ResTask &task, SharedObject &resource) {
    Lock lock(mutex_);
    task.resource_ = &resource;
    attached_.emplace(&resource, &task);
    resource.taskLoader = this;
}

void AsyncLoader::Detach(ResTask &task) {
    Lock lock(mutex_);
    SharedObject *resource = task.resource_.exchange(nullptr);
    if (!resource) return;
    auto [first, last] = attached_.equal_range(resource);
    attached_.erase(std::find_if(first, last, [&](const auto &entry) { return entry.second == &task; }));
    if (!attached_.contains(resource)) resource->taskLoader = nullptr;
}

void AsyncLoader::DetachAll(const void *object) {
    auto [first, last] = attached_.equal_range(object);
    for (auto entry = first; entry != last; ++entry) {
        ResTask &task = *entry->second;
        SharedObject &resource = *task.resource_.exchange(nullptr);
        task.progress_ = resource.IsSettled() ? resource.GetLoadCode() : -1;
        resource.taskLoader = nullptr;
    }
    attached_.erase(first, last);
}

int32_t AsyncLoader::GetLoadCode(const ResTask &task) const {
    Lock lock(mutex_);
    const SharedObject *resource = task.resource_;
    return resource ? resource->GetLoadCode() : task.progress_.load();
}

} // namespace kivo::game
