#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct cJSON;

namespace kivo::fx {

// One define of a template: the values it may take, each with a code that fits the item's field of the variant key.
class DefineTemplateItem {
public:
    DefineTemplateItem(std::string name, bool cache) : name_(std::move(name)), cache_(cache) {}
    virtual ~DefineTemplateItem() = default;

    virtual uint64_t DefaultCode() const = 0;
    // False, with the output unwritten, for a value that is not allowed, or a code that stands for none.
    virtual bool EncodeValue(int value, uint64_t *code) const = 0;
    virtual bool DecodeValue(uint64_t code, int *value) const = 0;
    virtual uint32_t BitCount() const = 0;
    virtual uint64_t ValueCount() const = 0;
    // The item as the template file describes it; the caller owns the object.
    virtual cJSON *ToJson() const = 0;

    const std::string &GetName() const { return name_; }
    // Whether the item's values take part in the enumeration of keys.
    bool IsCached() const { return cache_; }
    void SetBitOffset(uint32_t offset) { offset_ = offset; }

    uint64_t DefaultBits() const { return CodeBits(DefaultCode()); }
    // A code at the item's place in a key. What lies beyond bit 63 is lost.
    uint64_t CodeBits(uint64_t code) const { return offset_ < 64 ? code << offset_ : 0; }
    uint64_t FieldMask() const { return CodeBits((uint64_t(1) << BitCount()) - 1); }
    bool DecodeFromKey(uint64_t key, int *value) const {
        return DecodeValue(offset_ < 64 ? (key & FieldMask()) >> offset_ : 0, value);
    }
    bool EncodeIntoKey(int value, uint64_t *key) const {
        uint64_t code;
        if (!EncodeValue(value, &code)) return false;
        *key |= CodeBits(code);
        return true;
    }

private:
    std::string name_;
    uint32_t offset_ = 0; // of the lowest bit in the key
    bool cache_;
};

// Any value from min to max; the code is the distance from min.
class DefineTemplateItemConst : public DefineTemplateItem {
public:
    // Null unless min <= defaultValue <= max and min < max.
    static std::unique_ptr<DefineTemplateItem> Create(std::string name, bool cache, int min, int max, int defaultValue);

    uint64_t DefaultCode() const override { return Distance(default_); }
    bool EncodeValue(int value, uint64_t *code) const override;
    bool DecodeValue(uint64_t code, int *value) const override;
    uint32_t BitCount() const override;
    uint64_t ValueCount() const override { return uint64_t(Distance(max_)) + 1; }
    cJSON *ToJson() const override;

protected:
    DefineTemplateItemConst(std::string name, bool cache, int min, int max, int defaultValue)
        : DefineTemplateItem(std::move(name), cache), min_(min), max_(max), default_(defaultValue) {}

private:
    // The range may be wider than an int.
    uint32_t Distance(int value) const { return uint32_t(value) - uint32_t(min_); }

    int min_, max_, default_;
};

// 0 or 1.
class DefineTemplateItemEitherOr : public DefineTemplateItemConst {
public:
    DefineTemplateItemEitherOr(std::string name, bool cache, bool defaultValue)
        : DefineTemplateItemConst(std::move(name), cache, 0, 1, defaultValue) {}

    cJSON *ToJson() const override;
};

// One of a list of values; the code is the first position in the list.
class DefineTemplateItemEnum : public DefineTemplateItem {
public:
    // Null unless the default is one of at least two options.
    static std::unique_ptr<DefineTemplateItem> Create(std::string name, bool cache, std::vector<int> options,
                                                      int defaultValue);

    uint64_t DefaultCode() const override { return default_; }
    bool EncodeValue(int value, uint64_t *code) const override;
    bool DecodeValue(uint64_t code, int *value) const override;
    uint32_t BitCount() const override;
    uint64_t ValueCount() const override { return options_.size(); }
    cJSON *ToJson() const override;

private:
    using DefineTemplateItem::DefineTemplateItem;

    std::vector<int> options_;
    uint64_t default_ = 0; // position in the options
};

} // namespace kivo::fx
