#pragma once

#include "engine/loading/AsyncData.h"

#include <functional>
#include <mutex>
#include <vector>

namespace kivo::render {

// A list of work for the loader thread. Each run of the task does one piece and submits the task again, so that no
// other load waits for the whole list. Lives as long as the process; any thread may call.
class PiecewiseTask : public common::AsyncData {
public:
    using Piece = std::function<void()>;

    PiecewiseTask(const char *name, common::AsyncPriority priority);

    // Starts the task if it does not run.
    void Add(Piece piece);
    // Gives up what is left, and waits for the piece that is being done.
    void Stop();

    int32_t GetProgress() override;
    void StartLoad() override;
    void Execute() override;
    bool IsFor(const void *object) const override { return object == this; }
    common::SharedString GetName() const override { return name_; }

protected:
    // For StartLoad to begin; false while another list is being done.
    bool SetPieces(std::vector<Piece> pieces);
    // Both are 0 while nothing runs.
    struct Count {
        size_t done, total;
    };
    Count CountPieces() const;

private:
    void Destroy() override {} // nobody owns it
    void Clear();              // under the lock

    const common::SharedString name_;
    mutable std::mutex lock_; // for what follows; nothing is done under it
    std::vector<Piece> pieces_;
    size_t done_ = 0;
    bool isRunning_ = false;
};

} // namespace kivo::render
