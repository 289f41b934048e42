#pragma once

#include "engine/loading/AsyncData.h"

namespace kivo::common {

// A task that stores its own progress, and can be identified in a recording.
class AsyncRecordTask : public AsyncData {
public:
    // Reports that the task is done only when two conditions are met. The loader must have released it, because
    // otherwise the owner's call of Release would block. And the main thread must have finished the work that the task
    // has left. The result is recorded. If the recorded task was done at this point, a replay waits for the task.
    int32_t GetProgress() override;
    void StartLoad() override;

protected:
    // Whether Execute can skip its work, because the task was cancelled. Always false in a replay: the recorded task
    // may have run before it was cancelled, and its result may have been used.
    bool CanSkip() const;

    std::atomic<int32_t> progress_ = 1; // written last by Execute
    int32_t recordId_ = 0;
    int32_t recordDataType_ = 0;
};

} // namespace kivo::common
