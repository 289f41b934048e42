#include "uikit/texture/ImageLoaderThread.h"

#include "uikit/texture/Image.h"

namespace cocos2d {

void ImageLoaderThread::add(Job &job) {
    _jobs.Push(&job);
    if (!_thread.IsStarted()) _thread.Start([this](std::stop_token stopping) { run(stopping); });
}

void ImageLoaderThread::stop() { _thread = {}; }

void ImageLoaderThread::run(std::stop_token stopping) {
    while (const std::optional<Job *> taken = _jobs.Take(stopping)) {
        Job &job = **taken;
        job.loaded = job.image->initWithImageFileThreadSafe(job.fullPath);
        job.done = true;
    }
}

} // namespace cocos2d
