/*
 * Runs queued tasks on a worker thread, then hands each one to the window's thread in a message,
 * so that OnDone runs there.
 */
#include "lanternplay/util/TaskService.h"

#include "platform/MessageWindow.h"

namespace kivo::lanternplay {

namespace {

constexpr uint32_t kTaskDone = 2025; // wParam: a Record on the heap
using Record = std::shared_ptr<Task>;

// Takes ownership of the Record, so it is freed when the result goes out of scope. Other messages
// give null.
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
    // Must come first, because the worker posts to the window. Messages still waiting are then
    // freed without OnDone.
    Stop();
    for (const platform::Message &message : platform::DestroyMessageWindow(window_)) TakeRecord(message);
}

void TaskService::WorkerMain(std::stop_token stop) {
    while (std::optional<std::shared_ptr<Task>> task = tasks_.Take(stop)) {
        (*task)->Run(stop);
        platform::PostMessage(window_, kTaskDone, reinterpret_cast<uintptr_t>(new Record(std::move(*task))));
    }
}

} // namespace kivo::lanternplay
