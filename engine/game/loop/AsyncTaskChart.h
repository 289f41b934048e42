#pragma once

#include "engine/loading/IAsyncLoader.h"

#include <atomic>
#include <deque>
#include <mutex>
#include <string>

namespace kivo::utils {
class IChartPainter;
}

namespace kivo::game {

// The chart of the loader's tasks: the latest finished tasks in green, and below them the next ones in red.
class AsyncTaskChart final : public IAsyncTaskListener {
public:
    // Never destroyed, because the loader thread may still call it when the game ends.
    static AsyncTaskChart &Instance();

    // Call in each logic frame. Listens to the loader only while it is active.
    void Update(IAsyncLoader &loader, bool isActive, int frame);
    void Draw(const IAsyncLoader &loader, utils::IChartPainter &painter);

    void OnTaskDone(const char *name, double milliseconds, bool asynchronous) override;

private:
    bool isListening_ = false;
    std::atomic<int> frame_ = 0;
    std::mutex mutex_;
    std::deque<std::string> history_;
};

} // namespace kivo::game
