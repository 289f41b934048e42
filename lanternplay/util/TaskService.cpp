#include "lanternplay/util/TaskService.h"

#include "platform/MessageWindow.h"

namespace kivo::lanternplay {

namespace {

constexpr uint32_t kTaskDone = 2025; // wParam: a Record on the heap
using Record = std::shared_ptr<Task>;

std::unique_ptr<Record> TakeRecord(const platform::Message &message) {
    return std::unique_ptr<Record>(message.id == kTaskDone ? reinterpret_cast<Record *>(message.wParam) : nullptr);
}

void WindowProc(const platform::Message &message) {
    if (const auto record = TakeRecord(message)) (*record)->OnDone();
}

} // namespace

TaskService::TaskService()
    : window_(platform::CreateMessageWindow(WindowProc)), worker_([this](std::stop_token stop) { WorkerMain(stop); }) {}

void TaskService::Close() {
    Stop();
    for (const platform::Message &message : platform::DestroyMessageWindow(window_)) TakeRecord(message);
}

void TaskService::AddTask(std::shared_ptr<Task> task) {
    std::lock_guard lock(mutex_);
    tasks_.push_back(std::move(task));
    added_.notify_one();
}

std::shared_ptr<Task> TaskService::TakeTask(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    added_.wait(lock, stop, [this] { return !tasks_.empty(); });
    if (stop.stop_requested()) return nullptr;
    std::shared_ptr<Task> task = std::move(tasks_.front());
    tasks_.pop_front();
    return task;
}

void TaskService::WorkerMain(std::stop_token stop) {
    while (std::shared_ptr<Task> task = TakeTask(stop)) {
        task->Run(stop);
        platform::PostMessage(window_, kTaskDone, reinterpret_cast<uintptr_t>(new Record(std::move(task))));
    }
}

} // namespace kivo::lanternplay
