#pragma once

#include <chrono>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace kivo::python {

// Which errors are told in full. What comes again and again, as in every frame, is told once and then counted. So is
// what one place has to say beyond ten different texts. After a pause it is news again.
class Repetitions {
public:
    using Time = std::chrono::steady_clock::time_point;
    static constexpr std::chrono::seconds kPause{1}, kRhythm{10};
    static constexpr int kTextsOfPlace = 10;

    struct Count {
        std::string text; // the newest
        int times;        // since it was last told
        bool isSameText;
    };

    bool IsNews(const std::string &place, const std::string &text, Time now) {
        return entries_[{place, text}].Admit(1, text, now) && entries_[{place, ""}].Admit(kTextsOfPlace, text, now);
    }
    // What has been counted: at once when it has stopped, else every ten seconds.
    std::vector<Count> TakeCounts(Time now) {
        std::vector<Count> counts;
        for (auto &[key, entry] : entries_) {
            if (entry.counted == 0 || (now - entry.last <= kPause && now - entry.told < kRhythm)) continue;
            counts.push_back({entry.text, std::exchange(entry.counted, 0), !key.second.empty()});
            entry.told = now;
        }
        std::erase_if(entries_, [&](const auto &entry) { return now - entry.second.last > kPause; });
        return counts;
    }

private:
    struct Entry {
        bool Admit(int most, const std::string &newest, Time now) {
            if (now - std::exchange(last, now) > kPause) admitted = 0;
            if (admitted == most) {
                ++counted;
                text = newest;
                return false;
            }
            ++admitted;
            told = now;
            return true;
        }

        Time last, told;
        int admitted = 0, counted = 0;
        std::string text;
    };
    std::map<std::pair<std::string, std::string>, Entry> entries_;
};

} // namespace kivo::python
