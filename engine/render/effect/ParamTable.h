#pragma once

#include "engine/render/effect/IParamTable.h"

#include <vector>

namespace kivo::render {

struct ParamSchema;

// A schema, which the tables of a family share, and one flat block of values: a copy costs one allocation and one
// memcpy. The only kind of IParamTable.
class ParamTable final : public IParamTable {
public:
    // An empty owner. Null when the heap has no more.
    static common::Held<ParamTable> Create();

    ParamTable() = default;
    ~ParamTable();
    ParamTable(const ParamTable &) = delete;
    ParamTable &operator=(const ParamTable &) = delete;

    void Release() override;
    int32_t AddParam(ParamItem item) override;
    // All at once, into an empty owner.
    void AddParams(std::vector<ParamItem> items);
    void Clear() override;
    int32_t GetCount() const override { return count_; }
    int32_t Find(ParamKey key) const override;
    const ParamItem *GetItem(int32_t position) const override;
    using IParamTable::GetValue;
    ParamValue GetValue(int32_t position) override;
    using IParamTable::GetShown;
    const ParamValue GetShown(int32_t position) const override;
    std::string ToString(int32_t position) const override;
    void CopyFrom(const IParamTable &source) override;
    ParamTablePtr Clone() const override;
    void CopyValuesFrom(const IParamTable &other, bool withAttached) override;
    void AttachValue(const RuntimeParamValuePtr &value) override;
    void DetachValue(const RuntimeParamValue *value) override;
    void DetachValues() override { SetAttached({}); }
    bool Save(ISerializer &serializer, const IParamTable *defaults) const override;
    bool Load(ISerializer &serializer, bool mipmaps) override;
    uint64_t GetVersion() const override;
    uint64_t GetHash() override;
    bool IsDirty() const override { return hashedVersion_ != GetVersion(); }

    // Every texture parameter holds none from now on.
    void ReleaseTextures();

    // Of one family, with the same bytes and the same attached values. Hot.
    bool IsSameAs(const ParamTable &other) const;

    // Whether the value would change nothing here. An array or a matrix always does.
    bool Shows(const RuntimeParamValue &value) const;
    // The same parameters with the same values to a draw, but for the seed, of which each table has its own.
    bool HasValuesOf(const ParamTable &other) const;

    // --- For techniques, which walk the values in every draw.

    // Null while the table is empty. Tables with one schema have their values at the same places.
    const ParamSchema *GetSchema() const { return schema_.get(); }
    const std::byte *GetValueBlock() const { return values_; }
    // With the attached values laid over it.
    const std::byte *GetShownBlock() const { return attached_.empty() ? values_ : LayAttachedOver(); }
    float GetFloatOr(ShaderSemantic semantic, float absent) const;
    const std::vector<RuntimeParamValuePtr> &GetAttached() const { return attached_; }

private:
    template <class Action>
    void ForEachTexture(Action action) const;
    void SetAttached(std::vector<RuntimeParamValuePtr> attached);
    const std::byte *LayAttachedOver() const;
    uint64_t ComputeHash() const;

    std::shared_ptr<const ParamSchema> schema_;
    std::byte *values_ = nullptr;
    int32_t count_ = 0; // of the schema's parameters: all in an owner, the front ones in a copy
    bool owner_ = true;
    uint64_t version_ = 1; // with those of the attached values it is GetVersion
    uint64_t hashedVersion_ = 0;
    uint64_t hash_ = 0;
    std::vector<RuntimeParamValuePtr> attached_;
    // Made when somebody looks after a change; textures are borrowed.
    mutable std::vector<std::byte> shown_;
    mutable uint64_t shownVersion_ = 0;
};

// Floats may differ by 0.0001. A matrix or an array of vectors equals nothing, so that it is always saved.
bool Equals(const ParamValue &a, const ParamValue &b);

} // namespace kivo::render
