/*
 * Reads a JSON list of defines and packs one value of each into a 64-bit key. FromText walks the
 * members of the root object, picks a creating function by the type, and passes each item to
 * AddItem, which assigns the next free bits. Encoding, decoding and enumerating all walk the same
 * items_, so the order of the members in the text decides the layout of the key. ToText writes the
 * items in that order too.
 */
#include "engine/fx/DefineTemplate.h"

#include "engine/fx/DefineMap.h"
#include "engine/fx/DefineTemplateItem.h"
#include "engine/fx/EffectLog.h"

#include <cjson/cJSON.h>

#include <cstdlib>
#include <cstring>
#include <optional>

namespace kivo::fx {
namespace {

// Stored in the same object as the defines, so no define can have this name.
constexpr char kCheckCodeKey[] = "__check_code__";

struct JsonDeleter {
    void operator()(cJSON *json) const { cJSON_Delete(json); }
};
using Json = std::unique_ptr<cJSON, JsonDeleter>;
using ItemPtr = std::unique_ptr<DefineTemplateItem>;

// `member` must belong to an object, since cJSON gives array elements no key.
bool HasKey(const cJSON *member, const char *key) { return !std::strcmp(member->string, key); }

std::optional<int> IntegerOf(const cJSON *value) {
    // Booleans count as 1 and 0, so a default or an option may be written as true or false.
    if (cJSON_IsBool(value)) return cJSON_IsTrue(value);
    return cJSON_IsNumber(value) ? std::optional(value->valueint) : std::nullopt;
}

std::vector<int> IntegersOf(const cJSON *array) {
    std::vector<int> integers;
    if (!cJSON_IsArray(array)) return integers;
    for (const cJSON *element = array->child; element; element = element->next) {
        std::optional<int> integer = IntegerOf(element);
        // One bad element discards the whole list, so that NewEnum refuses the define. Skipping
        // the element would shift the codes of the options after it.
        if (!integer) return {};
        integers.push_back(*integer);
    }
    return integers;
}

// The members that can follow "type" in the object of a define.
struct ItemMembers {
    bool cache = false;
    std::optional<int> defaultValue, min, max;
    std::vector<int> options;
};

// With `untilDefault`, ignores everything after the first "default".
ItemMembers ReadMembers(const cJSON *member, bool untilDefault) {
    ItemMembers members;
    for (; member; member = member->next) {
        // Only a JSON true counts; the number 1 leaves the item uncached.
        if (HasKey(member, "cache")) members.cache = cJSON_IsTrue(member);
        if (HasKey(member, "min")) members.min = IntegerOf(member);
        if (HasKey(member, "max")) members.max = IntegerOf(member);
        if (HasKey(member, "options")) members.options = IntegersOf(member);
        if (HasKey(member, "default")) {
            members.defaultValue = IntegerOf(member);
            if (untilDefault) break;
        }
    }
    return members;
}

ItemPtr NewEitherOr(const char *name, const cJSON *first) {
    // A "cache" that follows "default" has no effect here, unlike for the other types.
    ItemMembers members = ReadMembers(first, true);
    if (!members.defaultValue) {
        LogError("DefineTemplate::FromText Error: eitheror item %s without default value!", name);
        return nullptr;
    }
    return std::make_unique<DefineTemplateItemEitherOr>(name, members.cache, *members.defaultValue != 0);
}

ItemPtr NewConst(const char *name, const cJSON *first) {
    ItemMembers members = ReadMembers(first, false);
    if (!members.defaultValue || !members.min || !members.max) {
        LogError("DefineTemplate::FromText Error: const item %s without default/min/max value!", name);
        return nullptr;
    }
    ItemPtr item =
        DefineTemplateItemConst::Create(name, members.cache, *members.min, *members.max, *members.defaultValue);
    if (!item) LogError("DefineTemplate::FromText Error: Failed to add const item %s!", name);
    return item;
}

ItemPtr NewEnum(const char *name, const cJSON *first) {
    ItemMembers members = ReadMembers(first, false);
    if (!members.defaultValue || members.options.empty()) {
        LogError("DefineTemplate::FromText Error: enum item %s without default/options!", name);
        return nullptr;
    }
    ItemPtr item =
        DefineTemplateItemEnum::Create(name, members.cache, std::move(members.options), *members.defaultValue);
    if (!item) LogError("DefineTemplate::FromText Error: Failed to add enum item %s!", name);
    return item;
}

constexpr struct {
    const char *type;
    ItemPtr (*create)(const char *name, const cJSON *first);
} kItemKinds[] = {{"eitheror", NewEitherOr}, {"const", NewConst}, {"enum", NewEnum}};

// If the member does not describe a valid define, logs the reason and returns null.
ItemPtr NewItem(const cJSON *member) {
    // "type" must be the first member, because the creating functions only see the members after
    // it.
    const cJSON *type = cJSON_IsObject(member) ? member->child : nullptr;
    if (!type || !HasKey(type, "type") || !cJSON_IsString(type)) {
        LogError("DefineTemplate::FromText Error: item without type!");
        return nullptr;
    }
    for (const auto &kind : kItemKinds)
        if (!std::strcmp(kind.type, type->valuestring)) return kind.create(member->string, type->next);
    LogError("DefineTemplate::FromText Error: unknown item type %s!", type->valuestring);
    return nullptr;
}

} // namespace

// Defined here because the header only declares DefineTemplateItem, and destroying items_ needs
// the complete type.
DefineTemplate::DefineTemplate() = default;
DefineTemplate::~DefineTemplate() = default;

std::shared_ptr<DefineTemplate> DefineTemplate::FromText(const char *text) {
    const char *errorPosition = text;
    // With false, cJSON accepts further text after the JSON value.
    Json root(cJSON_ParseWithOpts(text, &errorPosition, false));
    if (!cJSON_IsObject(root.get())) {
        // If the text is valid JSON but not an object, there is no error position, so the whole
        // text is logged.
        LogError("Error before: [%s]", root ? text : errorPosition);
        return nullptr;
    }
    // The constructor is private, so std::make_shared cannot call it.
    std::shared_ptr<DefineTemplate> result(new DefineTemplate);
    for (const cJSON *member = root->child; member; member = member->next) {
        if (!HasKey(member, kCheckCodeKey))
            result->AddItem(NewItem(member));
        else if (cJSON_IsString(member))
            ParseCheckCode(member->valuestring, &result->checkCode_);
    }
    return result;
}

void DefineTemplate::AddItem(ItemPtr item) {
    // A rejected item takes no bits, so the items after it get lower offsets than they would have
    // with a valid one.
    if (!item) return;
    item->SetBitOffset(totalWidth_);
    // After a const item from 0 to 5, which needs 3 bits, the next offset is 3 higher.
    totalWidth_ += item->BitCount();
    items_.push_back(std::move(item));
}

uint64_t DefineTemplate::Encode(const DefineMap &defines) const {
    uint64_t key = 0;
    for (const ItemPtr &item : items_) {
        int value;
        bool defined = defines.Get(item->GetName(), &value);
        if (defined && item->EncodeIntoKey(value, &key)) continue;
        // A missing define takes its default silently; only a refused value is logged.
        if (defined) LogError("Encode #define %s %d failed, use default!", item->GetName().c_str(), value);
        key |= item->DefaultBits();
    }
    return key;
}

uint64_t DefineTemplate::DefaultKey() const {
    uint64_t key = 0;
    for (const ItemPtr &item : items_) key |= item->DefaultBits();
    return key;
}

std::shared_ptr<DefineMap> DefineTemplate::Decode(uint64_t key) const {
    // The new map already holds TRUE and FALSE. As Set does not overwrite, an item cannot change
    // them, and the first of two items with the same name wins.
    auto defines = std::make_shared<DefineMap>();
    for (const ItemPtr &item : items_) {
        int value;
        // Fails for codes that fit the field but have no value, such as 6 and 7 for a const item
        // from 0 to 5. The define is then left out.
        if (item->DecodeFromKey(key, &value))
            defines->Set(item->GetName(), value, false);
        else
            LogError("Decode #define %s failed", item->GetName().c_str());
    }
    return defines;
}

void DefineTemplate::EnumerateKeys(std::vector<uint64_t> *keys) const {
    // Starts from the default key, so uncached items keep their defaults. Cached items with 2 and
    // 3 codes make the list grow from 1 to 2 to 6 keys; the length is the product of all their
    // counts.
    keys->assign(1, DefaultKey());
    for (const ItemPtr &item : items_) {
        if (!item->IsCached()) continue;
        // Replace each key by one key for each code of this item.
        std::vector<uint64_t> shorter = std::move(*keys);
        // The contents of a moved-from vector are unspecified, so it must be cleared before it is
        // filled again.
        keys->clear();
        // Each key still contains the default of this item. Its field is cleared first, since code
        // 1 combined with a default of 2 would give 3.
        for (uint64_t key : shorter)
            for (uint64_t code = 0; code < item->ValueCount(); ++code)
                keys->push_back((key & ~item->FieldMask()) | item->CodeBits(code));
    }
}

std::shared_ptr<char> DefineTemplate::ToText(uint32_t *size) const {
    // Without items there is no text, even if a check code was read, and `size` stays unchanged.
    if (items_.empty()) return nullptr;
    Json root(cJSON_CreateObject());
    cJSON_AddStringToObject(root.get(), kCheckCodeKey, FormatCheckCode(checkCode_).c_str());
    // The root object takes ownership of each item's JSON and deletes it with itself.
    for (const ItemPtr &item : items_) cJSON_AddItemToObject(root.get(), item->GetName().c_str(), item->ToJson());
    // cJSON_Print allocates with malloc by default, so the text must be released with free, not
    // delete.
    std::shared_ptr<char> text(cJSON_Print(root.get()), std::free);
    if (text) *size = uint32_t(std::strlen(text.get()) + 1);
    return text;
}

} // namespace kivo::fx
