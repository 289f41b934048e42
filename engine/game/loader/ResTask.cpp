#include "engine/game/loader/ResTask.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/ObjectPool.h"
#include "engine/game/IGame.h"
#include "engine/game/loader/AsyncLoader.h"
#include "engine/loading/RecordData.h"
#include "engine/loading/SharedObject.h"

namespace kivo::game {

using common::g_interfaces;
using common::LogPrint;

static common::ObjectPool<ResTask> s_pool;

static constexpr uint32_t kDataType = 0; // of recorded replies

ResTask *ResTask::ForResource(AsyncLoader &loader, SharedObject &resource, common::AsyncPriority priority) {
    ResTask *task = s_pool.Alloc(loader, resource.GetName(), false);
    task->priority = priority;
    loader.Attach(*task, resource);
    return task;
}

ResTask *ResTask::ByName(AsyncLoader &loader, const char *name) { return s_pool.Alloc(loader, name, true); }

void ResTask::Destroy() {
    if (!findsByName_)
        loader_.Detach(*this);
    else if (resource_)
        resource_.load()->Release();
    s_pool.Free(this);
}

void ResTask::StartLoad() {
    LogPrint(-10, "Now ResTask StartLoad: %s", name_.c_str());
    loader_.Submit(this);
}

void ResTask::Execute() {
    if (!findsByName_) {
        // A thread that destroys the resource waits for this task.
        if (SharedObject *resource = resource_) resource->EnsureLoaded();
        return;
    }
    if (resource_) return; // the task was started again
    resource_ = loader_.LoadImmediate(name_.c_str(), ResType::Unknown);
    if (!resource_) progress_ = -1;
}

int32_t ResTask::GetProgress() {
    const int32_t own = loader_.GetLoadCode(*this);
    RecordMode mode = g_interfaces.game ? g_interfaces.game->GetRecordMode() : RecordMode::None;
    // Tasks that find their resource by name are recorded from the start, because the loader thread may run them at any
    // time.
    if (mode == RecordMode::None || (!resource_ && !findsByName_)) return own;
    const int32_t code = common::RecordOrReplayReply({recordId_, own}, kDataType, common::HashString(name_.c_str()));
    if (code <= 0 && own > 0) findsByName_ ? loader_.WaitTask(this) : loader_.WaitResTask(resource_);
    LogPrint(-10, "ResTask load [%s], id:%d, progress:%d\n", name_.c_str(), recordId_, code);
    return code;
}

} // namespace kivo::game
