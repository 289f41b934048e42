#pragma once

#include "netbase/memory/ByteVector.h"
#include "netbase/text/Value.h"

namespace kivo::netbase {

// Strings in a row, each a value of its own. One thread at a time.
struct StringList {
    ByteVector *vector;
    Value **items;
    int count;
};

NETBASE_BEGIN

StringList *netbase_list_create();
void netbase_list_delete(StringList *list);
void netbase_list_clear(StringList *list);
// A negative position counts from the end, so that -1 appends; a gap before one beyond the end is filled with empty
// strings. 0; without memory -1 (for the row), -2 (a filler) or -3 (the item), and the list is as it was.
int netbase_list_insert(StringList *list, int position, const Value *value);
int netbase_list_insert_text(StringList *list, int position, const char *text, int length);
int netbase_list_append(StringList *list, const Value *value);
int netbase_list_append_text(StringList *list, const char *text, int length);
void netbase_list_remove(StringList *list, int position); // -1 is the last
Value *netbase_list_item(const StringList *list, int index);

// Cuts at each of the separators: there is one item more than separators.
StringList *netbase_list_split(const char *text, int length, const char *separators, int separatorCount);
Value *netbase_list_join(const StringList *list, const char *separator, int separatorLength, Value *target);

NETBASE_END

} // namespace kivo::netbase
