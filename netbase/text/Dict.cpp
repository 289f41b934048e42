#include "netbase/text/Dict.h"

#include "netbase/Inside.h"

namespace kivo::netbase {

namespace {

constexpr int kFirstBuckets = 64, kGrowLimit = 8192;

Value Integer(int32_t integer) {
    Value value;
    netbase_val_init_int(&value, integer);
    return value;
}

Value Pointer(void *pointer) {
    Value value;
    netbase_val_init_ptr(&value, pointer);
    return value;
}

Value View(const char *text, int length) {
    Value value;
    netbase_val_view(&value, text, length);
    return value;
}

// A copy of the Value record does not copy the text that it points to.
Value Hashed(Value key) {
    if (!IsString(&key) || !key.hashed) netbase_val_hash(&key);
    return key;
}

DictEntry *&RecentOf(Dict *dict, uint32_t hash) {
    return dict->recent[(hash + (hash >> 16)) % std::size(dict->recent)];
}
DictEntry *&BucketOf(Dict *dict, uint32_t hash) {
    return reinterpret_cast<DictEntry **>(dict->buckets.data)[hash & uint32_t(dict->bucket_count - 1)];
}

bool Matches(const DictEntry *entry, const Value &key) {
    return entry && entry->key.hash == key.hash && netbase_val_compare(&entry->key, &key) == 0;
}

DictEntry *Find(Dict *dict, const Value &given) {
    const Value key = Hashed(given);
    for (DictEntry *entry = BucketOf(dict, key.hash); entry; entry = entry->next)
        if (Matches(entry, key)) return RecentOf(dict, key.hash) = entry;
    return nullptr;
}

void Link(Dict *dict, DictEntry *entry) { entry->next = std::exchange(BucketOf(dict, entry->key.hash), entry); }

// If there is not enough memory, keeps the old buckets.
bool SetBuckets(Dict *dict, int count) {
    if (netbase_vec_resize(&dict->buckets, count * sizeof(DictEntry *)) != 0) return false;
    std::fill_n(reinterpret_cast<DictEntry **>(dict->buckets.data), count, nullptr);
    dict->bucket_count = count;
    for (int i = netbase_dict_first(dict); i >= 0; i = netbase_dict_next(dict, i))
        Link(dict, netbase_dict_entry(dict, i));
    return true;
}

void Release(Dict *dict, DictEntry *entry) {
    netbase_val_clear(&entry->key);
    netbase_val_clear(&entry->value);
    entry->order = -1;
    netbase_pool_free(&dict->entries, entry->index);
}

enum class Present { Keep, Replace };

int Put(Dict *dict, const Value &given, const Value &value, Present present) {
    const Value key = Hashed(given);
    const bool isRecent = Matches(RecentOf(dict, key.hash), key);
    if (DictEntry *entry = Find(dict, key)) {
        if (present == Present::Keep) return isRecent ? -1 : -2;
        return netbase_val_assign(&entry->value, &value) ? entry->index : -3;
    }
    const int index = netbase_pool_alloc(&dict->entries);
    if (index < 0) return -3;
    auto *entry = new (netbase_pool_node(&dict->entries, index)) DictEntry{.index = index};
    if (!netbase_val_assign(&entry->key, &key) || !netbase_val_assign(&entry->value, &value))
        return Release(dict, entry), -3;
    entry->key.hash = key.hash;
    entry->key.hashed = key.hashed;
    entry->order = ++dict->sequence;
    Link(dict, RecentOf(dict, key.hash) = entry);
    if (++dict->entry_count / 2 >= dict->bucket_count) SetBuckets(dict, dict->bucket_count * 2);
    return index;
}

int Erase(Dict *dict, DictEntry *entry) {
    if (!entry) return -1;
    DictEntry **link = &BucketOf(dict, entry->key.hash);
    while (*link != entry) link = &(*link)->next;
    *link = entry->next;
    RecentOf(dict, entry->key.hash) = nullptr;
    Release(dict, entry);
    --dict->entry_count;
    return 0;
}

int Check(const DictEntry *entry, ValueType type) { return !entry ? -1 : entry->value.type != type; }

int GetInteger(const DictEntry *entry, int32_t *value) {
    const int result = Check(entry, kInteger);
    StoreResult(value, result ? 0 : entry->value.data.integer);
    return result;
}

int GetPointer(const DictEntry *entry, void **value) {
    const int result = Check(entry, kPointer);
    StoreResult(value, result ? nullptr : entry->value.data.pointer);
    return result;
}

int GetText(const DictEntry *entry, const char **text, int *length) {
    const int result = Check(entry, kString);
    StoreResult(text, result ? nullptr : entry->value.data.text);
    StoreResult(length, result ? -1 : entry->value.size);
    return result;
}

} // namespace

Dict *netbase_dict_create() {
    Dict *dict = New<Dict>();
    if (!dict) return nullptr;
    netbase_vec_init(&dict->buckets, netbase_kmem_allocator());
    netbase_pool_init(&dict->entries, sizeof(DictEntry), netbase_kmem_allocator());
    dict->entries.grow_limit = kGrowLimit;
    if (SetBuckets(dict, kFirstBuckets)) return dict;
    Delete(dict);
    return nullptr;
}

void netbase_dict_destroy(Dict *dict) {
    if (!dict) return;
    netbase_dict_clear(dict);
    netbase_pool_destroy(&dict->entries);
    netbase_vec_destroy(&dict->buckets);
    Delete(dict);
}

void netbase_dict_clear(Dict *dict) {
    while (dict->entry_count > 0) netbase_dict_delete_at(dict, netbase_dict_first(dict));
}

int netbase_dict_add(Dict *dict, const Value *key, const Value *value) {
    return Put(dict, *key, *value, Present::Keep);
}
int netbase_dict_set(Dict *dict, const Value *key, const Value *value) {
    return Put(dict, *key, *value, Present::Replace);
}
int netbase_dict_add_int_int(Dict *dict, int32_t key, int32_t value) {
    return Put(dict, Integer(key), Integer(value), Present::Keep);
}
int netbase_dict_add_int_ptr(Dict *dict, int32_t key, void *value) {
    return Put(dict, Integer(key), Pointer(value), Present::Keep);
}
int netbase_dict_add_int_text(Dict *dict, int32_t key, const char *text, int length) {
    return Put(dict, Integer(key), View(text, length), Present::Keep);
}
int netbase_dict_add_text_int(Dict *dict, const char *key, int keyLength, int32_t value) {
    return Put(dict, View(key, keyLength), Integer(value), Present::Keep);
}
int netbase_dict_add_text_ptr(Dict *dict, const char *key, int keyLength, void *value) {
    return Put(dict, View(key, keyLength), Pointer(value), Present::Keep);
}
int netbase_dict_add_text_text(Dict *dict, const char *key, int keyLength, const char *text, int length) {
    return Put(dict, View(key, keyLength), View(text, length), Present::Keep);
}
int netbase_dict_set_int_int(Dict *dict, int32_t key, int32_t value) {
    return Put(dict, Integer(key), Integer(value), Present::Replace);
}
int netbase_dict_set_int_ptr(Dict *dict, int32_t key, void *value) {
    return Put(dict, Integer(key), Pointer(value), Present::Replace);
}
int netbase_dict_set_int_text(Dict *dict, int32_t key, const char *text, int length) {
    return Put(dict, Integer(key), View(text, length), Present::Replace);
}
int netbase_dict_set_text_int(Dict *dict, const char *key, int keyLength, int32_t value) {
    return Put(dict, View(key, keyLength), Integer(value), Present::Replace);
}
int netbase_dict_set_text_ptr(Dict *dict, const char *key, int keyLength, void *value) {
    return Put(dict, View(key, keyLength), Pointer(value), Present::Replace);
}
int netbase_dict_set_text_text(Dict *dict, const char *key, int keyLength, const char *text, int length) {
    return Put(dict, View(key, keyLength), View(text, length), Present::Replace);
}

DictEntry *netbase_dict_find(Dict *dict, const Value *key) { return Find(dict, *key); }

Value *netbase_dict_lookup(Dict *dict, const Value *key, int *index) {
    DictEntry *entry = Find(dict, *key);
    StoreResult(index, entry ? entry->index : -1);
    return entry ? &entry->value : nullptr;
}

int netbase_dict_get_int_int(Dict *dict, int32_t key, int32_t *value) {
    return GetInteger(Find(dict, Integer(key)), value);
}
int netbase_dict_get_int_ptr(Dict *dict, int32_t key, void **value) {
    return GetPointer(Find(dict, Integer(key)), value);
}
int netbase_dict_get_int_text(Dict *dict, int32_t key, const char **text, int *length) {
    return GetText(Find(dict, Integer(key)), text, length);
}
int netbase_dict_get_text_int(Dict *dict, const char *key, int keyLength, int32_t *value) {
    return GetInteger(Find(dict, View(key, keyLength)), value);
}
int netbase_dict_get_text_ptr(Dict *dict, const char *key, int keyLength, void **value) {
    return GetPointer(Find(dict, View(key, keyLength)), value);
}
int netbase_dict_get_text_text(Dict *dict, const char *key, int keyLength, const char **text, int *length) {
    return GetText(Find(dict, View(key, keyLength)), text, length);
}

int netbase_dict_delete(Dict *dict, const Value *key) { return Erase(dict, Find(dict, *key)); }
int netbase_dict_delete_int(Dict *dict, int32_t key) { return Erase(dict, Find(dict, Integer(key))); }
int netbase_dict_delete_text(Dict *dict, const char *key, int keyLength) {
    return Erase(dict, Find(dict, View(key, keyLength)));
}
int netbase_dict_delete_at(Dict *dict, int index) { return Erase(dict, netbase_dict_entry(dict, index)); }

int netbase_dict_first(const Dict *dict) { return netbase_pool_head(&dict->entries); }
int netbase_dict_next(const Dict *dict, int index) { return netbase_pool_next(&dict->entries, index); }
DictEntry *netbase_dict_entry(const Dict *dict, int index) {
    return static_cast<DictEntry *>(NodeInUse(&dict->entries, index));
}

Value *netbase_dict_value(const Dict *dict, int index) {
    DictEntry *entry = netbase_dict_entry(dict, index);
    return entry ? &entry->value : nullptr;
}

int netbase_dict_order(const Dict *dict, int index) {
    const DictEntry *entry = netbase_dict_entry(dict, index);
    return entry ? entry->order : -1;
}

int netbase_dict_set_at(Dict *dict, int index, const Value *value) {
    Value *target = netbase_dict_value(dict, index);
    return target && netbase_val_assign(target, value) ? 0 : -1;
}

} // namespace kivo::netbase
