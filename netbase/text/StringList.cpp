#include "netbase/text/StringList.h"

#include "netbase/Inside.h"

namespace kivo::netbase {

namespace {

// Returns null if there is not enough memory.
Value *NewItem(const Value *value) {
    Value *item = New<Value>();
    if (item && !netbase_val_assign(item, value)) Delete(std::exchange(item, nullptr));
    return item;
}

void DeleteItem(Value *item) {
    netbase_val_clear(item);
    Delete(item);
}

void SyncWithVector(StringList *list) {
    list->items = reinterpret_cast<Value **>(list->vector->data);
    list->count = int(list->vector->size / sizeof(Value *));
}

void Truncate(StringList *list, int count) {
    while (list->count > count) netbase_list_remove(list, -1);
}

int Insert(StringList *list, int position, const Value *value, int withoutItem) {
    Value *item = NewItem(value);
    if (!item) return withoutItem;
    if (netbase_vec_insert(list->vector, position * sizeof item, &item, sizeof item) != 0) return DeleteItem(item), -1;
    SyncWithVector(list);
    return 0;
}

} // namespace

StringList *netbase_list_create() {
    auto *list = New<StringList>();
    if (list && !(list->vector = netbase_vec_create())) Delete(std::exchange(list, nullptr));
    return list;
}

void netbase_list_delete(StringList *list) {
    if (!list) return;
    netbase_list_clear(list);
    netbase_vec_delete(list->vector);
    Delete(list);
}

void netbase_list_clear(StringList *list) { Truncate(list, 0); }

int netbase_list_insert(StringList *list, int position, const Value *value) {
    const int oldCount = list->count;
    if (position < 0) position = std::max(oldCount + position + 1, 0);
    Value empty;
    netbase_val_init(&empty, kString);
    int result = 0;
    while (result == 0 && list->count < position) result = Insert(list, list->count, &empty, -2);
    if (result == 0) result = Insert(list, position, value, -3);
    if (result != 0) Truncate(list, oldCount);
    return result;
}

int netbase_list_insert_text(StringList *list, int position, const char *text, int length) {
    Value view;
    netbase_val_view(&view, text, length);
    return netbase_list_insert(list, position, &view);
}

int netbase_list_append(StringList *list, const Value *value) { return netbase_list_insert(list, -1, value); }
int netbase_list_append_text(StringList *list, const char *text, int length) {
    return netbase_list_insert_text(list, -1, text, length);
}

void netbase_list_remove(StringList *list, int position) {
    if (position < 0) position += list->count;
    Value *item = netbase_list_item(list, position);
    if (!item) return;
    DeleteItem(item);
    netbase_vec_erase(list->vector, position * sizeof item, sizeof item);
    SyncWithVector(list);
}

Value *netbase_list_item(const StringList *list, int index) {
    return list && index >= 0 && index < list->count ? list->items[index] : nullptr;
}

StringList *netbase_list_split(const char *text, int length, const char *separators, int separatorCount) {
    StringList *list = netbase_list_create();
    Value whole, token;
    netbase_val_view(&whole, text, length);
    netbase_val_init(&token, kString);
    for (int position = 0;
         list && netbase_val_next_token_text(&whole, &position, &token, separators, separatorCount) == 0;)
        if (netbase_list_append(list, &token) != 0) netbase_list_delete(std::exchange(list, nullptr));
    netbase_val_clear(&token);
    return list;
}

Value *netbase_list_join(const StringList *list, const char *separator, int separatorLength, Value *target) {
    std::string joined;
    for (int i = 0; i < list->count; ++i)
        joined.append(i ? TextOf(separator, separatorLength) : "").append(TextOf(list->items[i]));
    return SetText(target, joined);
}

} // namespace kivo::netbase
