#pragma once

#include "engine/loading/AsyncData.h"

namespace kivo::common {

// A task that keeps its own progress and can be told apart in a recording.
class AsyncRecordTask : public AsyncData {
public:
    // Done only when the loader has let go of it, for else its owner, who releases it then, would wait for that; and
    // when the main thread has done what it has left. Recorded, and a replay waits for a task that was done by then.
    int32_t GetProgress() override;
    void StartLoad() override;

protected:
    // Whether Execute may leave out its work. Not in a replay, where a task may be cancelled before it runs though the
    // recorded one had run by then, and what it brought was used.
    bool IsNeedless() const;

    std::atomic<int32_t> progress_ = 1; // the last thing that Execute writes
    int32_t recordId_ = 0;
    int32_t recordDataType_ = 0;
};

} // namespace kivo::common
