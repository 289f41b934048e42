#pragma once

#include <mutex>
#include <string>

namespace kivo::game {

// The path of what stands in for a resource that cannot be loaded. Any thread.
class Replacement {
public:
    explicit Replacement(std::string path) : path_(std::move(path)) {}

    void Set(std::string path) {
        std::lock_guard lock(mutex_);
        path_ = std::move(path);
    }
    std::string Get() const {
        std::lock_guard lock(mutex_);
        return path_;
    }

private:
    mutable std::mutex mutex_;
    std::string path_;
};

} // namespace kivo::game
