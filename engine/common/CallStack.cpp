/*
 * Splits the work in two: Capture only stores raw addresses, and ResolveIfNeeded later turns them
 * into names.
 */
#include "engine/common/CallStack.h"

#include "platform/CallStack.h"

#include <algorithm>

namespace kivo::common {

CallStack::CallStack(size_t count, size_t framesToSkip) {
    // The extra frame is this constructor, which would otherwise be the first address.
    Capture(count, framesToSkip + 1);
    ResolveIfNeeded();
}

// Must not be inlined, because the walk starts at its stack frame.
[[gnu::noinline]] size_t CallStack::Capture(size_t count, size_t framesToSkip) {
    // Old names would make ResolveIfNeeded believe that the new addresses are already resolved.
    frames_.clear();
    count_ = platform::WalkStack(__builtin_frame_address(0), addresses_, std::min(count, kMaxAddresses), framesToSkip);
    return count_;
}

void CallStack::ResolveIfNeeded() {
    if (!frames_.empty()) return;
    for (size_t i = 0; i < count_; ++i) {
        platform::AddressName name = platform::FindReturnAddress(addresses_[i]);
        frames_.push_back({addresses_[i], std::move(name.function), std::move(name.module)});
    }
}

} // namespace kivo::common
