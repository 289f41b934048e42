#pragma once

#include "engine/fx/CheckCode.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace kivo::fx {

class DefineMap;
class DefineTemplateItem;

// The defines that select an effect's variants, as the JSON file beside the effect lists them: which values each may
// take and its default. Packs one value of each into the 64-bit key that names a variant in memory and in the cache.
// Fields that start at bit 64 or beyond change no key; stored caches rest on that.
class DefineTemplate {
public:
    // Null only when the text is not a JSON object; a member that can't be used is logged and skipped.
    static std::shared_ptr<DefineTemplate> FromText(const char *text);
    ~DefineTemplate();

    // A define that is absent, or has a value that the template does not allow, counts with its default.
    uint64_t Encode(const DefineMap &defines) const;
    uint64_t DefaultKey() const;
    // The key of a stage's defines; null defines give the default key.
    uint64_t KeyOf(const DefineMap *defines) const { return defines ? Encode(*defines) : DefaultKey(); }
    std::shared_ptr<DefineMap> Decode(uint64_t key) const;
    // Every key over the values of the items marked "cache", the first item varying slowest.
    void EnumerateKeys(std::vector<uint64_t> *keys) const;

    // As JSON; the size counts the terminating zero.
    std::shared_ptr<char> ToText(uint32_t *size) const;

    const CheckCode &GetCheckCode() const { return checkCode_; }
    // Position in the order in which the factory loaded its templates; for reports only.
    uint32_t GetIndex() const { return index_; }
    void SetIndex(uint32_t index) { index_ = index; }

private:
    DefineTemplate();
    void AddItem(std::unique_ptr<DefineTemplateItem> item);

    std::vector<std::unique_ptr<DefineTemplateItem>> items_;
    uint32_t totalWidth_ = 0; // bits of all items; where the next one starts
    uint32_t index_ = 0;
    CheckCode checkCode_{};
};

} // namespace kivo::fx
