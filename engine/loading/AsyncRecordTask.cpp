#include "engine/loading/AsyncRecordTask.h"

#include "engine/common/log/LogPrint.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/ITaskHost.h"

namespace kivo::common {

int32_t AsyncRecordTask::GetProgress() {
    int32_t progress = progress_.load(std::memory_order_acquire);
    if (progress <= 0 && isRunning) progress = 1;
    if (g_interfaces.taskHost && g_interfaces.taskHost->GetRecordMode() != game::RecordMode::None)
        LogPrint(-10, "GetProgress: Name: %s Progress:%d", GetName().c_str(), progress);
    return progress;
}

void AsyncRecordTask::StartLoad() {
    LogPrint(-10, "Start Execute. record_async_id:%d, m_record_data_type:%d jobname:%s", recordId_, recordDataType_,
             GetName().c_str());
    g_interfaces.asyncLoader->Submit(this);
}

} // namespace kivo::common
