#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <string>

namespace kivo::python {

// What comes again and again, as in every frame, is told in full once, or a few times, and then counted. After a pause
// it is news again.
class Repetitions {
public:
    using Time = std::chrono::steady_clock::time_point;
    static constexpr std::chrono::seconds kPause{1}, kRhythm{10};

    explicit Repetitions(int toldInFull = 1) : toldInFull_(toldInFull) {}

    // What to tell of it: all for 0, how often it has come again for another number, else nothing.
    std::optional<int> Count(const std::string &text, Time now) {
        std::erase_if(entries_, [&](const auto &entry) { return now - entry.second.last > kPause; });
        const auto [found, isNew] = entries_.try_emplace(text, Entry{now, now});
        if (isNew) return 0;
        Entry &entry = found->second;
        entry.last = now;
        if (++entry.times < toldInFull_) return 0;
        if (now - entry.told < kRhythm) return std::nullopt;
        entry.told = now;
        return entry.times;
    }

private:
    struct Entry {
        Time last, told;
        int times = 0;
    };
    const int toldInFull_;
    std::map<std::string, Entry> entries_;
};

} // namespace kivo::python
