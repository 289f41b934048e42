#pragma once

#include <chrono>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace kivo::python {

// Decides which errors are logged completely. An error that keeps coming, for instance in every frame, is logged once
// and then only counted. So are the errors of one place after the first ten different texts. After a pause an error is
// logged again.
class Repetitions {
public:
    using Time = std::chrono::steady_clock::time_point;
    static constexpr std::chrono::seconds kPause{1}, kLogInterval{10};
    static constexpr int kTextsPerPlace = 10;

    struct Count {
        std::string text; // the newest
        int times;        // since the last time it was logged
        bool isSameText;
    };

    bool ShouldLog(const std::string &place, const std::string &text, Time now) {
        return entries_[{place, text}].Admit(1, text, now) && entries_[{place, ""}].Admit(kTextsPerPlace, text, now);
    }
    // Returns the counted errors, and resets their counts. An error is returned when it has stopped, or every ten
    // seconds.
    std::vector<Count> TakeCounts(Time now) {
        std::vector<Count> counts;
        for (auto &[key, entry] : entries_) {
            if (entry.counted == 0 || (now - entry.last <= kPause && now - entry.logged < kLogInterval)) continue;
            counts.push_back({entry.text, std::exchange(entry.counted, 0), !key.second.empty()});
            entry.logged = now;
        }
        std::erase_if(entries_, [&](const auto &entry) { return now - entry.second.last > kPause; });
        return counts;
    }

private:
    struct Entry {
        bool Admit(int maxCount, const std::string &newest, Time now) {
            if (now - std::exchange(last, now) > kPause) admitted = 0;
            if (admitted == maxCount) {
                ++counted;
                text = newest;
                return false;
            }
            ++admitted;
            logged = now;
            return true;
        }

        Time last, logged;
        int admitted = 0, counted = 0;
        std::string text;
    };
    std::map<std::pair<std::string, std::string>, Entry> entries_;
};

} // namespace kivo::python
