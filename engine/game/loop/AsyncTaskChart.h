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

// What stands in the chart of the loader's tasks: the last that have ended, in green, and below them the next, in red.
class AsyncTaskChart final : public IAsyncTaskListener {
public:
    // The loader's thread may still be telling it of a task when the game ends, so it lives as long as the process.
    static AsyncTaskChart &Instance();

    // In each logic frame. It listens to the loader only while it is active.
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
