#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

enum ValueType : int16_t { kNone, kInteger, kFloat, kString, kPointer };

// A number, a pointer or a string of bytes. A string has a zero behind it and may hold others; up to three bytes lie in
// the record, so a value is assigned and never copied as a whole. Longer ones lie in a kmem block of a power of two.
// One thread at a time.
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
    int32_t tag; // the holder's: no assignment changes it
    char inline_bytes[4];
};

NETBASE_BEGIN

// A negative length means up to the zero. A negative position counts from the end. What changes a string answers it,
// or null without memory, and does nothing to a value of another type.

void netbase_val_init(Value *value, int type);
void netbase_val_init_int(Value *value, int32_t integer);
void netbase_val_init_ptr(Value *value, void *pointer);
void netbase_val_init_text(Value *value, const char *text, int length);
void netbase_val_view(Value *value, const char *text, int length); // borrows the text: never to be changed or cleared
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
// By type, then by content: integers by their difference, held to 32 bits; all else -1, 0 or 1. NaN is the last float.
int netbase_val_compare(const Value *a, const Value *b);

// The value from `start` on against the whole pattern: -1, 0 or 1.
int netbase_val_compare_span(const Value *value, const Value *pattern, int start, int ignoreCase);
int netbase_val_compare_at(const Value *value, const Value *pattern, int start);
int netbase_val_compare_at_nocase(const Value *value, const Value *pattern, int start);
int netbase_val_compare_text_at(const Value *value, const char *text, int length, int start);
int netbase_val_compare_text_at_nocase(const Value *value, const char *text, int length, int start);

// Where the pattern lies wholly inside [start, end); -1 for nowhere.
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
// Named by the side that is filled; in the centre, an odd byte goes in front.
Value *netbase_val_pad_right(Value *value, int width, char fill);
Value *netbase_val_pad_left(Value *value, int width, char fill);
Value *netbase_val_pad_center(Value *value, int width, char fill);
// A negative count replaces all; an empty pattern nothing. Null unless all four are strings.
Value *netbase_val_replace(const Value *source, Value *target, const Value *pattern, const Value *replacement,
                           int count);
Value *netbase_val_case(Value *value, int toLower);
// The text from the position to the next of the separators, which the position moves past. 0; -1 without a token; -2
// for a value that is no string; -3 after the last token.
int netbase_val_next_token(const Value *value, int *position, Value *token, const Value *separators);
int netbase_val_next_token_text(const Value *value, int *position, Value *token, const char *separators, int length);

NETBASE_END

} // namespace kivo::netbase
