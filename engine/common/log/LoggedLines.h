#pragma once

#include <mutex>
#include <set>
#include <string>

namespace kivo::common {

// Prevents messages that would be repeated in each frame, or for each variant of a file. Thread-safe.
//
//     if (logged_.Add(text)) common::LogWarning("%s", text.c_str());
class LoggedLines {
public:
    // Returns true if the text is new.
    bool Add(const std::string &text) {
        std::lock_guard lock(lock_);
        if (texts_.size() == kMaxCount) texts_.clear();
        return texts_.insert(text).second;
    }
    // For mistakes in files, which should be logged only once per run.
    static LoggedLines &ForFiles() {
        static auto &lines = *new LoggedLines;
        return lines;
    }
    void Clear() {
        std::lock_guard lock(lock_);
        texts_.clear();
    }

private:
    static constexpr size_t kMaxCount = 1000; // when this number is reached, the set is cleared

    std::mutex lock_;
    std::set<std::string> texts_;
};

} // namespace kivo::common
