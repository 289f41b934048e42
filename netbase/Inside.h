#pragma once

#include "netbase/memory/Kmem.h"
#include "netbase/system/System.h"
#include "netbase/text/Value.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <string>
#include <string_view>
#include <utility>

// Helpers for the library's own source files. Not part of the interface.
namespace kivo::netbase {

// Writes a result to an optional output parameter.
template <class Out, class Result>
void StoreResult(Out *out, Result result) {
    if (out) *out = Out(result);
}

// Allocates and constructs a record. Returns null if there is not enough memory. Threads, timers, locks, and poll
// devices use NetNew, whose allocator can be replaced by the caller. All others use kmem.
template <class Record, auto allocate = netbase_kmem_malloc>
Record *New() {
    void *block = allocate(sizeof(Record));
    return block ? new (block) Record() : nullptr;
}
template <auto free = netbase_kmem_free, class Record>
void Delete(Record *record) {
    if (!record) return;
    record->~Record();
    free(record);
}
template <class Record>
Record *NetNew() {
    return New<Record, netbase_net_malloc>();
}
template <class Record>
void NetDelete(Record *record) {
    Delete<netbase_net_free>(record);
}

inline void *Allocate(Allocator *allocator, size_t size) {
    return allocator ? allocator->allocate(allocator, size) : std::malloc(size);
}
inline void Free(Allocator *allocator, void *block) {
    if (block) allocator ? allocator->free(allocator, block) : std::free(block);
}

inline bool IsString(const Value *value) { return value && value->type == kString; }
// Returns an empty string if the value has another type.
inline std::string_view TextOf(const Value *value) {
    return IsString(value) ? std::string_view(value->data.text, size_t(value->size)) : "";
}
inline std::string_view TextOf(const char *text, int length = -1) {
    return !text ? "" : length < 0 ? std::string_view(text) : std::string_view(text, size_t(length));
}
// Both return null if there is not enough memory. `text` may be part of the value itself.
Value *SetText(Value *value, std::string_view text);
Value *AppendText(Value *value, std::string_view text);

// Copies the text and adds a zero. Returns the length without the zero.
inline int WriteText(char *output, std::string_view text) {
    *std::ranges::copy(text, output).out = 0;
    return int(text.size());
}

inline std::string_view StripEnd(std::string_view text, std::string_view characters) {
    return text.substr(0, text.find_last_not_of(characters) + 1);
}
inline std::string_view Strip(std::string_view text, std::string_view characters = "\r\n\t ") {
    text = StripEnd(text, characters);
    return text.substr(std::min(text.find_first_not_of(characters), text.size()));
}

// Only handles ASCII letters.
constexpr uint8_t Upper(char byte) { return uint8_t(byte >= 'a' && byte <= 'z' ? byte - 32 : byte); }
inline std::string UpperCased(std::string_view text) {
    std::string upper(text);
    for (char &byte : upper) byte = char(Upper(byte));
    return upper;
}

} // namespace kivo::netbase
