/*
 * Reports a task's own progress outside recordings and replays, adds it to the recording while one
 * is made, and in a replay returns the recorded progress instead.
 */
#include "engine/loading/AsyncRecordTask.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/ITaskHost.h"
#include "engine/loading/RecordData.h"

namespace kivo::common {

int32_t AsyncRecordTask::GetProgress() {
    int32_t own = progress_.load(std::memory_order_acquire);
    if (own <= 0 && (isRunning || HasWorkLeft())) own = 1;
    if (!g_interfaces.taskHost || g_interfaces.taskHost->GetRecordMode() == game::RecordMode::None) return own;
    const SharedString name = GetName();
    const int32_t progress = RecordOrReplayReply({recordId_, own}, uint32_t(recordDataType_), HashString(name.c_str()));
    // While recording, progress equals own, so this never waits. In a replay, a recorded 0 can
    // meet a task still at 1, and without the wait the game would use an unfinished result.
    if (progress <= 0 && own > 0) g_interfaces.asyncLoader->WaitTask(this);
    LogPrint(-10, "GetProgress: Name: %s Progress:%d", name.c_str(), progress);
    return progress;
}

void AsyncRecordTask::StartLoad() {
    LogPrint(-10, "Start Execute. record_async_id:%d, m_record_data_type:%d jobname:%s", recordId_, recordDataType_,
             GetName().c_str());
    g_interfaces.asyncLoader->Submit(this);
}

bool AsyncRecordTask::CanSkip() const { return cancelled && !game::GetActiveReplay(); }

} // namespace kivo::common
