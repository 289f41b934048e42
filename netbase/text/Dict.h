#pragma once

#include "netbase/memory/NodePool.h"
#include "netbase/text/Value.h"

namespace kivo::netbase {

struct DictEntry {
    Value key;
    Value value;
    DictEntry *next; // next entry in the same bucket
    int index;       // does not change while the entry exists
    int order;       // number of its insertion, starting at 1
};

// A hash table with keys and values of any type. Keys and values are copied. The number of buckets doubles when there
// are two entries per bucket. Not thread-safe, even for reading.
struct Dict {
    ByteVector buckets;
    NodePool entries;
    int entry_count;
    int sequence;
    int bucket_count;
    DictEntry *recent[16]; // recently found or inserted entries, indexed by hash
};

NETBASE_BEGIN

Dict *netbase_dict_create();
void netbase_dict_destroy(Dict *dict);
void netbase_dict_clear(Dict *dict);

// Return the entry's index, or -3 if there is not enough memory. If the key already exists, the `add` functions change
// nothing and return -1 (if the entry was used recently) or -2. Function names contain the type of the key, followed by
// the type of the value.
int netbase_dict_add(Dict *dict, const Value *key, const Value *value);
int netbase_dict_set(Dict *dict, const Value *key, const Value *value);
int netbase_dict_add_int_int(Dict *dict, int32_t key, int32_t value);
int netbase_dict_add_int_ptr(Dict *dict, int32_t key, void *value);
int netbase_dict_add_int_text(Dict *dict, int32_t key, const char *text, int length);
int netbase_dict_add_text_int(Dict *dict, const char *key, int keyLength, int32_t value);
int netbase_dict_add_text_ptr(Dict *dict, const char *key, int keyLength, void *value);
int netbase_dict_add_text_text(Dict *dict, const char *key, int keyLength, const char *text, int length);
int netbase_dict_set_int_int(Dict *dict, int32_t key, int32_t value);
int netbase_dict_set_int_ptr(Dict *dict, int32_t key, void *value);
int netbase_dict_set_int_text(Dict *dict, int32_t key, const char *text, int length);
int netbase_dict_set_text_int(Dict *dict, const char *key, int keyLength, int32_t value);
int netbase_dict_set_text_ptr(Dict *dict, const char *key, int keyLength, void *value);
int netbase_dict_set_text_text(Dict *dict, const char *key, int keyLength, const char *text, int length);

DictEntry *netbase_dict_find(Dict *dict, const Value *key);
Value *netbase_dict_lookup(Dict *dict, const Value *key, int *index);
// Return 0, 1 if the value has another type, or -1 if the key does not exist. In the last two cases, the output is set
// to 0, null, or a length of -1.
int netbase_dict_get_int_int(Dict *dict, int32_t key, int32_t *value);
int netbase_dict_get_int_ptr(Dict *dict, int32_t key, void **value);
int netbase_dict_get_int_text(Dict *dict, int32_t key, const char **text, int *length);
int netbase_dict_get_text_int(Dict *dict, const char *key, int keyLength, int32_t *value);
int netbase_dict_get_text_ptr(Dict *dict, const char *key, int keyLength, void **value);
int netbase_dict_get_text_text(Dict *dict, const char *key, int keyLength, const char **text, int *length);

// Return 0, or -1 if the entry does not exist.
int netbase_dict_delete(Dict *dict, const Value *key);
int netbase_dict_delete_int(Dict *dict, int32_t key);
int netbase_dict_delete_text(Dict *dict, const char *key, int keyLength);
int netbase_dict_delete_at(Dict *dict, int index);

// Access entries by index, starting with the newest. Return -1 or null at the end, and if there is no entry with this
// index.
int netbase_dict_first(const Dict *dict);
int netbase_dict_next(const Dict *dict, int index);
DictEntry *netbase_dict_entry(const Dict *dict, int index);
Value *netbase_dict_value(const Dict *dict, int index);
int netbase_dict_order(const Dict *dict, int index);
int netbase_dict_set_at(Dict *dict, int index, const Value *value);

NETBASE_END

} // namespace kivo::netbase
