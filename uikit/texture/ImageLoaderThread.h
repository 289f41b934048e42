#pragma once

#include "engine/framework/WorkQueue.h"
#include "platform/Worker.h"

#include <atomic>
#include <string>

namespace cocos2d {

class Image;

// Decodes picture files in the order of their coming. Its owner's thread alone calls it.
class ImageLoaderThread {
public:
    // The owner's again when it is done, or when the thread has ended.
    struct Job {
        std::string fullPath;
        Image *image = nullptr;
        bool loaded = false;
        std::atomic<bool> done = false;
    };

    ~ImageLoaderThread() { stop(); }

    // Starts the thread unless it runs.
    void add(Job &job);
    // Waits for the job in hand; the others stay in line.
    void stop();

private:
    void run(std::stop_token stopping);

    kivo::framework::WorkQueue<Job *> _jobs;
    platform::Worker _thread;
};

} // namespace cocos2d
