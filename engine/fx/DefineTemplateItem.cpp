/*
 * Translates the values of defines into small codes counted from 0, which are stored in the fields
 * of the key, and back. A const item uses the distance from its minimum as the code, an enum item
 * the position among its options. The Create functions return null for unusable settings, so the
 * other methods can rely on a valid default and on at least two possible values.
 */
#include "engine/fx/DefineTemplateItem.h"

#include <cjson/cJSON.h>

#include <algorithm>
#include <bit>

namespace kivo::fx {
namespace {

// The order is important for the reader: "type" must come first, and "cache" before "default".
cJSON *NewItemObject(const char *type) {
    cJSON *object = cJSON_CreateObject();
    cJSON_AddStringToObject(object, "type", type);
    return object;
}

} // namespace

std::unique_ptr<DefineTemplateItem> DefineTemplateItemConst::Create(std::string name, bool cache, int min, int max,
                                                                    int defaultValue) {
    // A single value would need no bits. A minimum above the maximum is refused too, because no
    // default can then lie between them.
    if (min == max || defaultValue < min || defaultValue > max) return nullptr;
    return std::unique_ptr<DefineTemplateItem>(
        new DefineTemplateItemConst(std::move(name), cache, min, max, defaultValue));
}

bool DefineTemplateItemConst::EncodeValue(int value, uint64_t *code) const {
    // With a minimum of -2, the value 3 gets the code 5.
    if (value < min_ || value > max_) return false;
    *code = Distance(value);
    return true;
}

bool DefineTemplateItemConst::DecodeValue(uint64_t code, int *value) const {
    // The field can hold codes beyond the maximum. The addition below is unsigned so that it
    // wraps: code 5 with a minimum of -2 gives 3 again.
    if (code > Distance(max_)) return false;
    *value = int(uint32_t(code) + uint32_t(min_));
    return true;
}

// The largest code decides the width: a distance of 7 needs 3 bits, and 8 needs 4.
uint32_t DefineTemplateItemConst::BitCount() const { return uint32_t(std::bit_width(Distance(max_))); }

cJSON *DefineTemplateItemConst::ToJson() const {
    cJSON *object = NewItemObject("const");
    cJSON_AddNumberToObject(object, "min", min_);
    cJSON_AddNumberToObject(object, "max", max_);
    cJSON_AddBoolToObject(object, "cache", IsCached());
    cJSON_AddNumberToObject(object, "default", default_);
    return object;
}

cJSON *DefineTemplateItemEitherOr::ToJson() const {
    cJSON *object = NewItemObject("eitheror");
    cJSON_AddBoolToObject(object, "cache", IsCached());
    cJSON_AddNumberToObject(object, "default", double(DefaultCode()));
    return object;
}

std::unique_ptr<DefineTemplateItem> DefineTemplateItemEnum::Create(std::string name, bool cache,
                                                                   std::vector<int> options, int defaultValue) {
    std::unique_ptr<DefineTemplateItemEnum> item(new DefineTemplateItemEnum(std::move(name), cache));
    item->options_ = std::move(options);
    // Stores the position of the default, not its value: 20 among 10, 20 and 40 becomes 1.
    if (item->options_.size() < 2 || !item->EncodeValue(defaultValue, &item->default_)) return nullptr;
    return item;
}

bool DefineTemplateItemEnum::EncodeValue(int value, uint64_t *code) const {
    // If an option is listed twice, its first position is used.
    auto option = std::find(options_.begin(), options_.end(), value);
    if (option == options_.end()) return false;
    *code = uint64_t(option - options_.begin());
    return true;
}

bool DefineTemplateItemEnum::DecodeValue(uint64_t code, int *value) const {
    if (code >= options_.size()) return false;
    *value = options_[code];
    return true;
}

// The highest code is one less than the count, so 4 options need 2 bits and 5 need 3.
uint32_t DefineTemplateItemEnum::BitCount() const { return uint32_t(std::bit_width(options_.size() - 1)); }

cJSON *DefineTemplateItemEnum::ToJson() const {
    cJSON *object = NewItemObject("enum");
    cJSON_AddItemToObject(object, "options", cJSON_CreateIntArray(options_.data(), int(options_.size())));
    cJSON_AddBoolToObject(object, "cache", IsCached());
    // Writes the value and not the position, because Create expects a value when the text is read
    // again.
    cJSON_AddNumberToObject(object, "default", options_[default_]);
    return object;
}

} // namespace kivo::fx
