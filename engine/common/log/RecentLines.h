#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::common {

// The newest lines of a log: what scripts and crash reports ask for. Whoever owns them guards them, but for a crash: as
// nothing is ever allocated or freed here, lines can then be added and read at any moment, and one that another thread
// writes just now is at worst mixed up.
class RecentLines {
public:
    static constexpr size_t kCapacity = 40;

    void Add(std::string_view prefix, std::string_view text); // cut at 4095 characters
    void Clear() { size_ = 0; }

    // At most `count`, oldest first.
    std::vector<std::string> GetNewest(size_t count) const;
    void ForEachNewest(size_t count, void (*callback)(std::string_view line, void *context), void *context) const;

private:
    struct Line {
        size_t length;
        char text[4095];
    };
    Line lines_[kCapacity] = {};
    size_t end_ = 0; // where the next line goes
    size_t size_ = 0;
};

} // namespace kivo::common
