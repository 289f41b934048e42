#pragma once

#include <mutex>
#include <set>
#include <string>

namespace kivo::common {

// For lines that would come back with every frame, or with every variant of a file. Any thread.
//
//     if (told_.Add(text)) common::LogWarning("%s", text.c_str());
class ToldLines {
public:
    // Whether the text is news.
    bool Add(const std::string &text) {
        std::lock_guard lock(lock_);
        if (texts_.size() == kMost) texts_.clear();
        return texts_.insert(text).second;
    }
    // For the whole run: what is wrong in files, which are read again and again.
    static ToldLines &OfFiles() {
        static auto &told = *new ToldLines;
        return told;
    }
    void Clear() {
        std::lock_guard lock(lock_);
        texts_.clear();
    }

private:
    static constexpr size_t kMost = 1000; // to remember; then they begin anew

    std::mutex lock_;
    std::set<std::string> texts_;
};

} // namespace kivo::common
