/*
 * Creates, replaces and releases counted strings with the library's allocator, falling back to one
 * static empty block. Until BindAllocator has run, each allocation yields null, which OrEmpty
 * turns into that block.
 */
#include "engine/social/farrowsdk/SdkText.h"

#include <utility>

namespace kivo::farrowsdk {

using QzFarrowSDK::QzStringBlock;

namespace {

decltype(&FarrowSDKMalloc) s_allocate;
decltype(&FarrowSDKFree) s_free;
QzStringBlock s_empty = {2, ""}; // balanced use never brings it to 0

QzString OrEmpty(QzString text) {
    if (text) return text;
    ++s_empty.count;
    return &s_empty;
}

} // namespace

void BindAllocator(decltype(&FarrowSDKMalloc) allocate, decltype(&FarrowSDKFree) free) {
    s_allocate = allocate;
    s_free = free;
}

QzString MakeOwnText(std::string_view text) {
    // For "abc", 4 + 3 + 1 = 8 bytes are allocated, and the zero lands at index 7.
    constexpr size_t start = offsetof(QzStringBlock, text);
    auto *bytes = static_cast<char *>(s_allocate ? s_allocate(start + text.size() + 1) : nullptr);
    if (!bytes) return nullptr;
    *reinterpret_cast<int32_t *>(bytes) = 1;
    bytes[start + text.copy(bytes + start, text.size())] = '\0';
    return reinterpret_cast<QzString>(bytes);
}

QzString MakeText(std::string_view text) { return OrEmpty(text.empty() ? nullptr : MakeOwnText(text)); }

// `text` must not point into the field's own block, which may be freed before the copy.
void AssignText(QzString &field, std::string_view text) {
    ReleaseText(field);
    field = OrEmpty(MakeOwnText(text));
}

void ReleaseText(QzString &text) {
    const QzString block = std::exchange(text, nullptr);
    if (block && --block->count == 0 && block != &s_empty) s_free(block);
}

} // namespace kivo::farrowsdk
