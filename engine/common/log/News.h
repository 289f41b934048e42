#pragma once

#include <string>

namespace kivo::common {

// For what is wrong in a file that is read again and again: whether this line has not been told before. After 10,000
// lines none is news. Any thread.
bool IsNews(const std::string &line);

} // namespace kivo::common
