#pragma once

#include "engine/fx/CheckCode.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace kivo::fx {

class DefineMap;
class DefineTemplateItem;

// The defines that select the variants of an effect, with their defaults and allowed values. They are listed in the
// JSON file next to the effect. One value of each define is packed into a 64-bit key, which identifies the variant in
// memory and in the cache. Fields from bit 64 on are ignored in the key, and stored caches depend on this.
class DefineTemplate {
public:
    // Returns null only if the text is not a JSON object. Invalid members are logged and skipped.
    static std::shared_ptr<DefineTemplate> FromText(const char *text);
    ~DefineTemplate();

    // If a define is missing or has a value that is not allowed, its default is used.
    uint64_t Encode(const DefineMap &defines) const;
    uint64_t DefaultKey() const;
    // Returns the key for the defines of a shader stage, or the default key if `defines` is null.
    uint64_t KeyOf(const DefineMap *defines) const { return defines ? Encode(*defines) : DefaultKey(); }
    std::shared_ptr<DefineMap> Decode(uint64_t key) const;
    // Lists the keys for all combinations of the items marked "cache". The first item changes slowest.
    void EnumerateKeys(std::vector<uint64_t> *keys) const;

    // Returns the template as JSON. `size` includes the terminating zero.
    std::shared_ptr<char> ToText(uint32_t *size) const;

    const CheckCode &GetCheckCode() const { return checkCode_; }
    // The order in which the factory has loaded its templates. Only used for reports.
    uint32_t GetIndex() const { return index_; }
    void SetIndex(uint32_t index) { index_ = index; }

private:
    DefineTemplate();
    void AddItem(std::unique_ptr<DefineTemplateItem> item);

    std::vector<std::unique_ptr<DefineTemplateItem>> items_;
    uint32_t totalWidth_ = 0; // bits of all items, and the offset of the next item
    uint32_t index_ = 0;
    CheckCode checkCode_{};
};

} // namespace kivo::fx
