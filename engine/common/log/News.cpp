#include "engine/common/log/News.h"

#include <mutex>
#include <set>

namespace kivo::common {

bool IsNews(const std::string &line) {
    constexpr size_t most = 10'000;
    static std::mutex &lock = *new std::mutex;
    static auto &told = *new std::set<std::string>;
    const std::lock_guard guard(lock);
    return told.size() < most && told.insert(line).second;
}

} // namespace kivo::common
