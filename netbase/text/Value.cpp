#include "netbase/text/Value.h"

#include "netbase/Inside.h"
#include "netbase/text/Coders.h"
#include "netbase/text/Numbers.h"

#include <bit>
#include <climits>
#include <cmath>
#include <cstring>

namespace kivo::netbase {

namespace {

constexpr int kInlineSize = sizeof(Value::inline_bytes);

bool IsOnHeap(const Value *value) { return IsString(value) && value->data.text != value->inline_bytes; }

void MakeEmptyString(Value *value) {
    *value = {.data = {.text = value->inline_bytes}, .type = kString, .tag = value->tag};
}

template <class T>
int Order(const T &a, const T &b) {
    return (b < a) - (a < b);
}

size_t Position(std::string_view text, int position) {
    const auto size = int64_t(text.size());
    return size_t(std::clamp<int64_t>(position < 0 ? size + position : position, 0, size));
}

int CompareSpan(const Value *value, std::string_view pattern, int start, bool ignoreCase) {
    const std::string_view text = TextOf(value).substr(Position(TextOf(value), start));
    return ignoreCase ? Order(UpperCased(text), UpperCased(pattern)) : Order(text, pattern);
}

enum SearchFlags { kExact = 0, kIgnoreCase = 1, kFromEnd = 2 };

int Search(const Value *value, std::string_view pattern, int start, int end, int flags) {
    const size_t first = Position(TextOf(value), start), last = Position(TextOf(value), end);
    if (first >= last) return -1;
    const auto find = [&](std::string_view text, std::string_view wanted) {
        const size_t found = flags & kFromEnd ? text.rfind(wanted) : text.find(wanted);
        return found == text.npos ? -1 : int(first + found);
    };
    const std::string_view text = TextOf(value).substr(first, last - first);
    return flags & kIgnoreCase ? find(UpperCased(text), UpperCased(pattern)) : find(text, pattern);
}

std::string Digits(int64_t number, int base) {
    char text[66];
    netbase_num_format_s64(number, text, base);
    return text;
}

// Adds the missing characters. `halvesBehind` / 2 is the part of them that is added at the end.
Value *Pad(Value *value, int width, char fill, int halvesBehind) {
    if (!IsString(value) || value->size >= width) return value;
    const size_t missing = size_t(width - value->size), behind = missing * halvesBehind / 2;
    return SetText(value, std::string(missing - behind, fill).append(TextOf(value)).append(behind, fill));
}

int NextToken(const Value *value, int *position, Value *token, std::string_view separators) {
    if (!token) return -1;
    if (!IsString(value) || !IsString(token)) return -2;
    const std::string_view text = TextOf(value);
    const size_t start = position ? size_t(*position) : 0;
    if (start > text.size()) return SetText(token, ""), -3;
    const size_t end = position ? std::min(text.find_first_of(separators, start), text.size()) : text.size();
    StoreResult(position, end + 1);
    SetText(token, text.substr(start, end - start));
    return 0;
}

// Replaces everything after the first `kept` bytes by `text`.
Value *Overwrite(Value *value, size_t kept, std::string_view text) {
    if (!IsString(value)) return value;
    const std::string copy(text); // make a copy first, because `text` may be part of the value
    if (kept + copy.size() >= INT_MAX || !netbase_val_resize(value, int(kept + copy.size()))) return nullptr;
    copy.copy(value->data.text + kept, copy.size());
    return value;
}

} // namespace

Value *SetText(Value *value, std::string_view text) { return Overwrite(value, 0, text); }
Value *AppendText(Value *value, std::string_view text) { return Overwrite(value, TextOf(value).size(), text); }

void netbase_val_init(Value *value, int type) {
    *value = {.type = int16_t(type)};
    if (type == kString) MakeEmptyString(value);
}

void netbase_val_init_int(Value *value, int32_t integer) {
    netbase_val_init(value, kInteger);
    value->data.integer = integer;
    netbase_val_hash(value);
}

void netbase_val_init_ptr(Value *value, void *pointer) {
    *value = {.data = {.pointer = pointer}, .type = kPointer};
    netbase_val_hash(value);
}

void netbase_val_init_text(Value *value, const char *text, int length) {
    netbase_val_init(value, kString);
    SetText(value, TextOf(text, length));
}

void netbase_val_view(Value *value, const char *text, int length) {
    const std::string_view view = TextOf(text, length);
    *value = {.data = {.text = const_cast<char *>(view.data())}, .type = kString, .size = int(view.size())};
}

void netbase_val_clear(Value *value) {
    if (IsOnHeap(value)) netbase_kmem_free(value->data.text);
    *value = {.tag = value->tag};
}

Value *netbase_val_resize(Value *value, int size) {
    if (!IsString(value)) return value;
    size = std::max(size, 0);
    const size_t needed = size_t(size) + 1;
    char *text = value->data.text;
    if (!IsOnHeap(value)) {
        if (needed > kInlineSize && !(text = static_cast<char *>(netbase_kmem_malloc(std::bit_ceil(needed)))))
            return nullptr;
        std::memmove(text, value->inline_bytes, kInlineSize);
    } else if (needed <= kInlineSize) {
        std::memcpy(value->inline_bytes, text, size);
        netbase_kmem_free(std::exchange(text, value->inline_bytes));
    } else if (const size_t usable = netbase_kmem_size(text); usable < needed || usable >= 2 * needed) {
        if (!(text = static_cast<char *>(netbase_kmem_realloc(text, std::bit_ceil(needed)))))
            return MakeEmptyString(value), nullptr;
    }
    text[size] = 0;
    value->data.text = text;
    value->size = size;
    value->hashed = 0;
    return value;
}

Value *netbase_val_assign(Value *target, const Value *source) {
    if (target == source) return target;
    if (IsString(source)) {
        if (!IsString(target)) MakeEmptyString(target);
        return SetText(target, TextOf(source));
    }
    const int32_t tag = target->tag;
    netbase_val_clear(target);
    *target = *source;
    target->tag = tag;
    return target;
}

Value *netbase_val_append(Value *value, const Value *other) { return AppendText(value, TextOf(other)); }
Value *netbase_val_append_text(Value *value, const char *text, int length) {
    return AppendText(value, TextOf(text, length));
}
Value *netbase_val_append_cstr(Value *value, const char *text) { return AppendText(value, TextOf(text)); }
Value *netbase_val_append_int(Value *value, int32_t number, int base) {
    return AppendText(value, Digits(number, base));
}
Value *netbase_val_append_uint(Value *value, uint32_t number, int base) {
    return AppendText(value, Digits(number, base));
}
Value *netbase_val_set_text(Value *value, const char *text, int length) { return SetText(value, TextOf(text, length)); }
Value *netbase_val_set_cstr(Value *value, const char *text) { return SetText(value, TextOf(text)); }
Value *netbase_val_set_int(Value *value, int32_t number, int base) { return SetText(value, Digits(number, base)); }
Value *netbase_val_set_uint(Value *value, uint32_t number, int base) { return SetText(value, Digits(number, base)); }

void netbase_val_hash(Value *value) {
    value->hashed = IsString(value);
    if (value->hashed)
        value->hash = netbase_text_hash(value->data.text, value->size);
    else
        std::memcpy(&value->hash, &value->data, sizeof value->hash);
}

int netbase_val_compare(const Value *a, const Value *b) {
    if (a->type != b->type) return Order(a->type, b->type);
    switch (a->type) {
    case kInteger:
        return int(std::clamp<int64_t>(int64_t(a->data.integer) - b->data.integer, INT_MIN, INT_MAX));
    case kFloat:
        if (std::isunordered(a->data.real, b->data.real)) return std::isnan(a->data.real) - std::isnan(b->data.real);
        return Order(a->data.real, b->data.real);
    case kString:
        return Order(TextOf(a), TextOf(b));
    case kPointer:
        return Order(uintptr_t(a->data.pointer), uintptr_t(b->data.pointer));
    default:
        return 0;
    }
}

int netbase_val_compare_span(const Value *value, const Value *pattern, int start, int ignoreCase) {
    return CompareSpan(value, TextOf(pattern), start, ignoreCase);
}
int netbase_val_compare_at(const Value *value, const Value *pattern, int start) {
    return CompareSpan(value, TextOf(pattern), start, false);
}
int netbase_val_compare_at_nocase(const Value *value, const Value *pattern, int start) {
    return CompareSpan(value, TextOf(pattern), start, true);
}
int netbase_val_compare_text_at(const Value *value, const char *text, int length, int start) {
    return CompareSpan(value, TextOf(text, length), start, false);
}
int netbase_val_compare_text_at_nocase(const Value *value, const char *text, int length, int start) {
    return CompareSpan(value, TextOf(text, length), start, true);
}

int netbase_val_search(const Value *value, const Value *pattern, int start, int end, int ignoreCase, int fromEnd) {
    return Search(value, TextOf(pattern), start, end,
                  (ignoreCase ? kIgnoreCase : kExact) | (fromEnd ? kFromEnd : kExact));
}
int netbase_val_find(const Value *value, const Value *pattern, int start, int end) {
    return Search(value, TextOf(pattern), start, end, kExact);
}
int netbase_val_find_from(const Value *value, const Value *pattern, int start) {
    return Search(value, TextOf(pattern), start, INT_MAX, kExact);
}
int netbase_val_find_nocase(const Value *value, const Value *pattern, int start, int end) {
    return Search(value, TextOf(pattern), start, end, kIgnoreCase);
}
int netbase_val_find_nocase_from(const Value *value, const Value *pattern, int start) {
    return Search(value, TextOf(pattern), start, INT_MAX, kIgnoreCase);
}
int netbase_val_find_text(const Value *value, const char *text, int length, int start, int end) {
    return Search(value, TextOf(text, length), start, end, kExact);
}
int netbase_val_find_text_from(const Value *value, const char *text, int length, int start) {
    return Search(value, TextOf(text, length), start, INT_MAX, kExact);
}
int netbase_val_find_text_nocase(const Value *value, const char *text, int length, int start, int end) {
    return Search(value, TextOf(text, length), start, end, kIgnoreCase);
}
int netbase_val_find_text_nocase_from(const Value *value, const char *text, int length, int start) {
    return Search(value, TextOf(text, length), start, INT_MAX, kIgnoreCase);
}
int netbase_val_rfind(const Value *value, const Value *pattern, int start, int end) {
    return Search(value, TextOf(pattern), start, end, kFromEnd);
}
int netbase_val_rfind_nocase(const Value *value, const Value *pattern, int start, int end) {
    return Search(value, TextOf(pattern), start, end, kIgnoreCase | kFromEnd);
}

Value *netbase_val_substr(const Value *source, Value *target, int start, int end) {
    if (!IsString(source)) return target;
    const std::string_view text = TextOf(source);
    const size_t first = Position(text, start);
    return SetText(target, text.substr(first, std::max(Position(text, end), first) - first));
}

Value *netbase_val_strip(Value *value, const Value *characters) {
    return SetText(value, Strip(TextOf(value), TextOf(characters)));
}
Value *netbase_val_strip_text(Value *value, const char *characters) {
    return SetText(value, Strip(TextOf(value), TextOf(characters)));
}
Value *netbase_val_pad_right(Value *value, int width, char fill) { return Pad(value, width, fill, 2); }
Value *netbase_val_pad_left(Value *value, int width, char fill) { return Pad(value, width, fill, 0); }
Value *netbase_val_pad_center(Value *value, int width, char fill) { return Pad(value, width, fill, 1); }

Value *netbase_val_replace(const Value *source, Value *target, const Value *pattern, const Value *replacement,
                           int count) {
    if (!IsString(source) || !IsString(target) || !IsString(pattern) || !IsString(replacement)) return nullptr;
    std::string_view rest = TextOf(source);
    std::string result;
    for (size_t found; count != 0 && pattern->size && (found = rest.find(TextOf(pattern))) != rest.npos;
         count -= count > 0) {
        result.append(rest.substr(0, found)).append(TextOf(replacement));
        rest.remove_prefix(found + pattern->size);
    }
    return SetText(target, result.append(rest));
}

Value *netbase_val_case(Value *value, int toLower) {
    std::string text = UpperCased(TextOf(value));
    for (char &byte : text)
        if (toLower && byte >= 'A' && byte <= 'Z') byte += 'a' - 'A';
    return SetText(value, text);
}

int netbase_val_next_token(const Value *value, int *position, Value *token, const Value *separators) {
    return NextToken(value, position, token, TextOf(separators));
}
int netbase_val_next_token_text(const Value *value, int *position, Value *token, const char *separators, int length) {
    return NextToken(value, position, token, TextOf(separators, length));
}

} // namespace kivo::netbase
