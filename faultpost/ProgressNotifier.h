#pragma once

#include <algorithm>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

namespace kivo::faultpost {

// The progress of an upload. Written by the upload thread, and read by the dialog.
class ProgressNotifier {
public:
    struct Progress {
        int percent = 0;
        std::vector<std::string> lines;
    };

    void Reset() {
        std::lock_guard lock(mutex_);
        progress_ = {};
    }
    // If `percent` is left out, only adds the line.
    void SetProgress(std::string line, int percent = 0, bool relative = true) {
        SetPercent(percent, relative);
        std::lock_guard lock(mutex_);
        progress_.lines.push_back(std::move(line));
    }
    void SetPercent(int percent, bool relative) {
        std::lock_guard lock(mutex_);
        progress_.percent = relative ? std::min(progress_.percent + percent, 100) : percent;
    }
    // Returns each line only once.
    Progress GetProgress() {
        std::lock_guard lock(mutex_);
        return {progress_.percent, std::exchange(progress_.lines, {})};
    }

private:
    std::mutex mutex_;
    Progress progress_;
};

} // namespace kivo::faultpost
