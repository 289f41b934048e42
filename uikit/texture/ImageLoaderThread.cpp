#include "uikit/texture/ImageLoaderThread.h"

#include "uikit/texture/Image.h"

namespace cocos2d {

void ImageLoaderThread::add(Job &job) {
    {
        std::lock_guard lock(_mutex);
        _jobs.push_back(&job);
    }
    _wake.notify_one();
    if (!_thread.joinable()) _thread = std::jthread([this](std::stop_token stopping) { run(stopping); });
}

void ImageLoaderThread::stop() { _thread = {}; }

void ImageLoaderThread::run(std::stop_token stopping) {
    for (;;) {
        std::unique_lock lock(_mutex);
        _wake.wait(lock, stopping, [this] { return !_jobs.empty(); });
        if (stopping.stop_requested()) return;
        Job &job = *_jobs.front();
        _jobs.pop_front();
        lock.unlock();
        job.loaded = job.image->initWithImageFileThreadSafe(job.fullPath);
        job.done = true;
    }
}

} // namespace cocos2d
