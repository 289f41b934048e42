#include "platform/LargePages.h"

#include <sys/mman.h>

namespace platform {

// Fails if the system has no large pages. That does not matter.
void PreferLargePages(void *start, size_t size) { madvise(start, size, MADV_HUGEPAGE); }

} // namespace platform
