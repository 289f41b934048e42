#pragma once

#include "engine/framework/WorkQueue.h"
#include "platform/Message.h"
#include "platform/Worker.h"

#include <memory>

namespace kivo::lanternplay {

class Task {
public:
    virtual ~Task() = default;
    // On the worker. Every wait in it must end on the stop request.
    virtual void Run(std::stop_token stop) = 0;
    // Afterwards, on the thread that dispatches messages.
    virtual void OnDone() {}
};

// One thread that runs tasks in their order.
class TaskService {
public:
    TaskService();
    ~TaskService() { Close(); }

    // Any thread, also a task's.
    void AddTask(std::shared_ptr<Task> task) { tasks_.Push(std::move(task)); }
    // Tells the task that runs, and waits for it. Its OnDone still comes; no further task runs.
    void Stop() { worker_ = {}; }
    // Stops, and lets go of the tasks that wait for their OnDone.
    void Close();

private:
    void WorkerMain(std::stop_token stop);

    framework::WorkQueue<std::shared_ptr<Task>> tasks_;
    const platform::WindowHandle window_;
    platform::Worker worker_;
};

} // namespace kivo::lanternplay
