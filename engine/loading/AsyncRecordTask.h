#pragma once

#include "engine/loading/AsyncData.h"

namespace kivo::common {

// A task that keeps its own progress and can be told apart in a recording.
class AsyncRecordTask : public AsyncData {
public:
    // Done only when the loader has let go of it: else its owner, who releases it then, would wait for that.
    int32_t GetProgress() override;
    void StartLoad() override;

protected:
    std::atomic<int32_t> progress_ = 1; // the last thing that Execute writes
    int32_t recordId_ = 0;
    int32_t recordDataType_ = 0;
};

} // namespace kivo::common
