#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct cJSON;

namespace kivo::fx {

// One define of a template. Each allowed value has a code, which is stored in the item's field of the variant key.
class DefineTemplateItem {
public:
    DefineTemplateItem(std::string name, bool cache) : name_(std::move(name)), cache_(cache) {}
    virtual ~DefineTemplateItem() = default;

    virtual uint64_t DefaultCode() const = 0;
    // If the value is not allowed, or the code has no value, these return false and do not change the output.
    virtual bool EncodeValue(int value, uint64_t *code) const = 0;
    virtual bool DecodeValue(uint64_t code, int *value) const = 0;
    virtual uint32_t BitCount() const = 0;
    virtual uint64_t ValueCount() const = 0;
    // Returns the item in the form of the template file. The caller owns the object.
    virtual cJSON *ToJson() const = 0;

    const std::string &GetName() const { return name_; }
    // Whether DefineTemplate::EnumerateKeys lists the values of this item.
    bool IsCached() const { return cache_; }
    void SetBitOffset(uint32_t offset) { offset_ = offset; }

    uint64_t DefaultBits() const { return CodeBits(DefaultCode()); }
    // Shifts a code to the item's position in the key. Bits above 63 are lost.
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
    uint32_t offset_ = 0; // lowest bit in the key
    bool cache_;
};

// Any value from min to max. The code is the value minus min.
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
    // Unsigned, because the range may be wider than an int.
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

// One value from a list. The code is its first position in the list.
class DefineTemplateItemEnum : public DefineTemplateItem {
public:
    // Null unless there are at least two options and the default is one of them.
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
