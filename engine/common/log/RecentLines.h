#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::common {

// The newest lines of a log, for scripts and crash reports. The owner has to lock it, except during a crash: it never
// allocates memory, so lines can be added and read at any time. In the worst case, a line that another thread is
// writing is garbled.
class RecentLines {
public:
    static constexpr size_t kCapacity = 40;

    void Add(std::string_view prefix, std::string_view text); // cut after 4095 characters
    void Clear() { size_ = 0; }

    // Returns at most `count` lines, the oldest first.
    std::vector<std::string> GetNewest(size_t count) const;
    void ForEachNewest(size_t count, void (*callback)(std::string_view line, void *context), void *context) const;

private:
    struct Line {
        size_t length;
        char text[4095];
    };
    Line lines_[kCapacity] = {};
    size_t end_ = 0; // index of the next line
    size_t size_ = 0;
};

} // namespace kivo::common
