#pragma once

#include "netbase/memory/NodePool.h"
#include "netbase/text/Value.h"

namespace kivo::netbase {

struct DictEntry {
    Value key;
    Value value;
    DictEntry *next; // in its bucket
    int index;       // the entry's own for as long as it lives
    int order;       // of its insertion, from 1
};

// Values by keys of any type; both are copied in. The buckets double when there are two entries for each. One thread
// at a time, also for reading.
struct Dict {
    ByteVector buckets;
    NodePool entries;
    int entry_count;
    int sequence;
    int bucket_count;
    DictEntry *recent[16]; // those last found or inserted, by their hash
};

NETBASE_BEGIN

Dict *netbase_dict_create();
void netbase_dict_destroy(Dict *dict);
void netbase_dict_clear(Dict *dict);

// The entry's index; -3 without memory. For a key that is there, `add` changes nothing and answers -1 (a recent one) or
// -2. The variants are named by the type of the key, then that of the value.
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
// 0; 1 when the value has another type; -1 without the key. The result is then 0, null, or a length of -1.
int netbase_dict_get_int_int(Dict *dict, int32_t key, int32_t *value);
int netbase_dict_get_int_ptr(Dict *dict, int32_t key, void **value);
int netbase_dict_get_int_text(Dict *dict, int32_t key, const char **text, int *length);
int netbase_dict_get_text_int(Dict *dict, const char *key, int keyLength, int32_t *value);
int netbase_dict_get_text_ptr(Dict *dict, const char *key, int keyLength, void **value);
int netbase_dict_get_text_text(Dict *dict, const char *key, int keyLength, const char **text, int *length);

// 0; -1 when there is no such entry.
int netbase_dict_delete(Dict *dict, const Value *key);
int netbase_dict_delete_int(Dict *dict, int32_t key);
int netbase_dict_delete_text(Dict *dict, const char *key, int keyLength);
int netbase_dict_delete_at(Dict *dict, int index);

// By index, the newest entry first. -1 or null at the end, and for an index that has no entry.
int netbase_dict_first(const Dict *dict);
int netbase_dict_next(const Dict *dict, int index);
DictEntry *netbase_dict_entry(const Dict *dict, int index);
Value *netbase_dict_value(const Dict *dict, int index);
int netbase_dict_order(const Dict *dict, int index);
int netbase_dict_set_at(Dict *dict, int index, const Value *value);

NETBASE_END

} // namespace kivo::netbase
