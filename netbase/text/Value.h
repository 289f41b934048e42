#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

enum ValueType : int16_t { kNone, kInteger, kFloat, kString, kPointer };

// A number, a pointer, or a string of bytes. Strings end with a zero, but may also contain zeros. Up to three bytes are
// stored inside the record. So use netbase_val_assign instead of copying the record. Longer strings are in a kmem block
// whose size is a power of two. Not thread-safe.
struct Value {
    union {
        void *pointer;
        char *text;
        int32_t integer;
        float real;
    } data;
    int16_t type;
    int16_t hashed; // whether a string's hash is up to date
    uint32_t hash;
    int32_t size;
    int32_t tag; // for the owner's use; not changed by assignments
    char inline_bytes[4];
};

NETBASE_BEGIN

// A negative length means that the text ends at its first zero. Negative positions are relative to the end. Functions
// that change a string return it, or null if there is not enough memory. They do nothing if the value has another type.

void netbase_val_init(Value *value, int type);
void netbase_val_init_int(Value *value, int32_t integer);
void netbase_val_init_ptr(Value *value, void *pointer);
void netbase_val_init_text(Value *value, const char *text, int length);
// Does not copy the text, so the value must not be changed or cleared.
void netbase_val_view(Value *value, const char *text, int length);
void netbase_val_clear(Value *value);
Value *netbase_val_resize(Value *value, int size);
Value *netbase_val_assign(Value *target, const Value *source);

Value *netbase_val_append(Value *value, const Value *other);
Value *netbase_val_append_text(Value *value, const char *text, int length);
Value *netbase_val_append_cstr(Value *value, const char *text);
Value *netbase_val_append_int(Value *value, int32_t number, int base);
Value *netbase_val_append_uint(Value *value, uint32_t number, int base);
Value *netbase_val_set_text(Value *value, const char *text, int length);
Value *netbase_val_set_cstr(Value *value, const char *text);
Value *netbase_val_set_int(Value *value, int32_t number, int base);
Value *netbase_val_set_uint(Value *value, uint32_t number, int base);

void netbase_val_hash(Value *value);
// Compares the type, then the content. For integers, returns the difference, clamped to 32 bits; otherwise -1, 0, or 1.
// NaN is greater than all other floats.
int netbase_val_compare(const Value *a, const Value *b);

// Compares the part of the value from `start` on with the whole pattern. Returns -1, 0, or 1.
int netbase_val_compare_span(const Value *value, const Value *pattern, int start, int ignoreCase);
int netbase_val_compare_at(const Value *value, const Value *pattern, int start);
int netbase_val_compare_at_nocase(const Value *value, const Value *pattern, int start);
int netbase_val_compare_text_at(const Value *value, const char *text, int length, int start);
int netbase_val_compare_text_at_nocase(const Value *value, const char *text, int length, int start);

// Return the position of the pattern, which must be completely inside [start, end), or -1 if there is none.
int netbase_val_search(const Value *value, const Value *pattern, int start, int end, int ignoreCase, int fromEnd);
int netbase_val_find(const Value *value, const Value *pattern, int start, int end);
int netbase_val_find_from(const Value *value, const Value *pattern, int start);
int netbase_val_find_nocase(const Value *value, const Value *pattern, int start, int end);
int netbase_val_find_nocase_from(const Value *value, const Value *pattern, int start);
int netbase_val_find_text(const Value *value, const char *text, int length, int start, int end);
int netbase_val_find_text_from(const Value *value, const char *text, int length, int start);
int netbase_val_find_text_nocase(const Value *value, const char *text, int length, int start, int end);
int netbase_val_find_text_nocase_from(const Value *value, const char *text, int length, int start);
int netbase_val_rfind(const Value *value, const Value *pattern, int start, int end);
int netbase_val_rfind_nocase(const Value *value, const Value *pattern, int start, int end);

Value *netbase_val_substr(const Value *source, Value *target, int start, int end);
Value *netbase_val_strip(Value *value, const Value *characters);
Value *netbase_val_strip_text(Value *value, const char *characters);
// The names refer to the side where characters are added. pad_center adds one more on the left if the number is odd.
Value *netbase_val_pad_right(Value *value, int width, char fill);
Value *netbase_val_pad_left(Value *value, int width, char fill);
Value *netbase_val_pad_center(Value *value, int width, char fill);
// If `count` is negative, replaces all occurrences. An empty pattern is never found. Returns null unless all four
// values are strings.
Value *netbase_val_replace(const Value *source, Value *target, const Value *pattern, const Value *replacement,
                           int count);
Value *netbase_val_case(Value *value, int toLower);
// Reads the text from `position` up to the next separator character, and moves `position` behind it. Returns 0, -1 if
// `token` is null, -2 if a value is not a string, or -3 after the last token.
int netbase_val_next_token(const Value *value, int *position, Value *token, const Value *separators);
int netbase_val_next_token_text(const Value *value, int *position, Value *token, const char *separators, int length);

NETBASE_END

} // namespace kivo::netbase
