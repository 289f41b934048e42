#include "platform/LargePages.h"

#include <sys/mman.h>

namespace platform {

// A system without them refuses, and nothing is lost.
void PreferLargePages(void *start, size_t size) { madvise(start, size, MADV_HUGEPAGE); }

} // namespace platform
