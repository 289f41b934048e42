#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::common {

// The newest lines of a log: what scripts and crash reports ask for. Whoever owns them guards them. Keeping a line
// allocates nothing once there have been long ones.
class RecentLines {
public:
    static constexpr size_t kCapacity = 40;

    void Add(std::string_view prefix, std::string_view text); // cut at 4095 characters
    void Clear() { size_ = 0; }

    // At most `count`, oldest first.
    std::vector<std::string> GetNewest(size_t count) const;

private:
    std::array<std::string, kCapacity> lines_;
    size_t end_ = 0; // where the next line goes
    size_t size_ = 0;
};

} // namespace kivo::common
