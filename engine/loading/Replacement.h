#pragma once

#include <mutex>
#include <string>

namespace kivo::game {

// The path of the file that replaces a resource if it cannot be loaded. Thread-safe.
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
