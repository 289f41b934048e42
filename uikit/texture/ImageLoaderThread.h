#pragma once

#include "engine/framework/WorkQueue.h"
#include "platform/Worker.h"

#include <atomic>
#include <string>

namespace cocos2d {

class Image;

// Decodes picture files in the order in which they were added. Only the owner's thread may call it.
class ImageLoaderThread {
public:
    // The owner may access the job again when `done` is true, or when the thread has ended.
    struct Job {
        std::string fullPath;
        Image *image = nullptr;
        bool loaded = false;
        std::atomic<bool> done = false;
    };

    ~ImageLoaderThread() { stop(); }

    // Starts the thread if it is not running.
    void add(Job &job);
    // Waits for the current job. The others stay in the queue.
    void stop();

private:
    void run(std::stop_token stopping);

    kivo::framework::WorkQueue<Job *> _jobs;
    platform::Worker _thread;
};

} // namespace cocos2d
