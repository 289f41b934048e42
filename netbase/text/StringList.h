#pragma once

#include "netbase/memory/ByteVector.h"
#include "netbase/text/Value.h"

namespace kivo::netbase {

// A list of strings. Not thread-safe.
struct StringList {
    ByteVector *vector;
    Value **items;
    int count;
};

NETBASE_BEGIN

StringList *netbase_list_create();
void netbase_list_delete(StringList *list);
void netbase_list_clear(StringList *list);
// Inserts a string. A negative position is relative to the end; -1 appends. If the position is beyond the end, the gap
// is filled with empty strings. Returns 0, or -1, -2, or -3 if there is not enough memory (for the list, a string in
// the gap, or the new string). In this case, the list does not change.
int netbase_list_insert(StringList *list, int position, const Value *value);
int netbase_list_insert_text(StringList *list, int position, const char *text, int length);
int netbase_list_append(StringList *list, const Value *value);
int netbase_list_append_text(StringList *list, const char *text, int length);
void netbase_list_remove(StringList *list, int position); // -1: the last string
Value *netbase_list_item(const StringList *list, int index);

// Splits the text at each separator character. So there is one string more than separators.
StringList *netbase_list_split(const char *text, int length, const char *separators, int separatorCount);
Value *netbase_list_join(const StringList *list, const char *separator, int separatorLength, Value *target);

NETBASE_END

} // namespace kivo::netbase
