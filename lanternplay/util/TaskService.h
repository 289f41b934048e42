#pragma once

#include "engine/framework/WorkQueue.h"
#include "platform/Message.h"
#include "platform/Worker.h"

#include <memory>

namespace kivo::lanternplay {

class Task {
public:
    virtual ~Task() = default;
    // Runs on the worker thread. Everything that waits here must end if a stop is requested.
    virtual void Run(std::stop_token stop) = 0;
    // Called after Run, on the thread that dispatches messages.
    virtual void OnDone() {}
};

// Runs tasks in order, on its own thread.
class TaskService {
public:
    TaskService();
    ~TaskService() { Close(); }

    // Thread-safe. Tasks can also add other tasks.
    void AddTask(std::shared_ptr<Task> task) { tasks_.Push(std::move(task)); }
    // Requests a stop of the current task, and waits for it. Its OnDone is still called. No other tasks run.
    void Stop() { worker_ = {}; }
    // Calls Stop, and releases the tasks whose OnDone has not been called yet.
    void Close();

private:
    void WorkerMain(std::stop_token stop);

    framework::WorkQueue<std::shared_ptr<Task>> tasks_;
    const platform::WindowHandle window_;
    platform::Worker worker_;
};

} // namespace kivo::lanternplay
