#include "engine/gl/GLEnumName.h"

#include "engine/gl/Tables.h"

#include <algorithm>

namespace kivo::gl {

// Binary search, so kValueNames must be sorted by ascending value. lower_bound may stop at a
// larger value, hence the final equality test.
const char *GLEnumName(uint32_t value) {
    auto found = std::lower_bound(kValueNames.begin(), kValueNames.end(), value,
                                  [](const ValueName &entry, uint32_t wanted) { return entry.value < wanted; });
    return found != kValueNames.end() && found->value == value ? found->text : nullptr;
}

} // namespace kivo::gl
