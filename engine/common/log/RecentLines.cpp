#include "engine/common/log/RecentLines.h"

#include <algorithm>

namespace kivo::common {

void RecentLines::Add(std::string_view prefix, std::string_view text) {
    Line &line = lines_[end_];
    size_t start = prefix.copy(line.text, sizeof line.text);
    line.length = start + text.copy(line.text + start, sizeof line.text - start);
    end_ = (end_ + 1) % kCapacity;
    size_ = std::min(size_ + 1, kCapacity);
}

void RecentLines::ForEachNewest(size_t count, void (*callback)(std::string_view line, void *context),
                                void *context) const {
    for (size_t back = std::min(count, size_); back > 0; --back) {
        const Line &line = lines_[(end_ + kCapacity - back) % kCapacity];
        callback({line.text, line.length}, context);
    }
}

std::vector<std::string> RecentLines::GetNewest(size_t count) const {
    std::vector<std::string> newest;
    auto append = [](std::string_view line, void *list) {
        static_cast<std::vector<std::string> *>(list)->emplace_back(line);
    };
    ForEachNewest(count, append, &newest);
    return newest;
}

} // namespace kivo::common
