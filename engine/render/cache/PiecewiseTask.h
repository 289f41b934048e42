#pragma once

#include "engine/loading/AsyncData.h"

#include <functional>
#include <mutex>
#include <vector>

namespace kivo::render {

// A list of work for the loader thread. Each run of the task does one piece and then submits the task again, so that
// other loads do not have to wait for the whole list. Never destroyed. Thread-safe.
class PiecewiseTask : public common::AsyncData {
public:
    using Piece = std::function<void()>;

    PiecewiseTask(const char *name, common::AsyncPriority priority);

    // Appends a piece, and starts the task if it is not running.
    void Add(Piece piece);
    // Drops the remaining pieces, and waits for the one in progress.
    void Stop();

    int32_t GetProgress() override;
    void StartLoad() override;
    void Execute() override;
    bool IsFor(const void *object) const override { return object == this; }
    common::SharedString GetName() const override { return name_; }

protected:
    // Sets the pieces for the next StartLoad. False if the task is still running.
    bool SetPieces(std::vector<Piece> pieces);
    // Both are 0 while the task is not running.
    struct Count {
        size_t done, total;
    };
    Count CountPieces() const;

private:
    void Destroy() override {} // never destroyed
    void Clear();              // call with lock_ held

    const common::SharedString name_;
    mutable std::mutex lock_; // guards the members below; not held while a piece runs
    std::vector<Piece> pieces_;
    size_t done_ = 0;
    bool isRunning_ = false;
};

} // namespace kivo::render
