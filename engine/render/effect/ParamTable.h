#pragma once

#include "engine/render/effect/IParamTable.h"

#include <vector>

namespace kivo::render {

struct ParamSchema;

// The only implementation of IParamTable: a schema that the tables of a family share, and one block of values. So a
// copy costs one allocation and one memcpy.
class ParamTable final : public IParamTable {
public:
    // Creates an empty owner. Null if memory runs out.
    static common::Held<ParamTable> Create();

    ParamTable() = default;
    ~ParamTable();
    ParamTable(const ParamTable &) = delete;
    ParamTable &operator=(const ParamTable &) = delete;

    void Release() override;
    int32_t AddParam(ParamItem item) override;
    // Adds all parameters at once, to an empty owner.
    void AddParams(std::vector<ParamItem> items);
    void Clear() override;
    int32_t GetCount() const override { return count_; }
    int32_t Find(ParamKey key) const override;
    const ParamItem *GetItem(int32_t position) const override;
    using IParamTable::GetValue;
    ParamValue GetValue(int32_t position) override;
    using IParamTable::GetEffectiveValue;
    const ParamValue GetEffectiveValue(int32_t position) const override;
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

    // Sets all texture parameters to null.
    void ReleaseTextures();

    // True if the tables are of the same family, and have the same bytes and the same attached values. Hot path.
    bool IsSameAs(const ParamTable &other) const;

    // True if attaching the value would change nothing. An array or a matrix always counts as a change.
    bool IsEffective(const RuntimeParamValue &value) const;
    // True if draws get the same parameters and values from both tables. Ignores the seed, which is different in each
    // table.
    bool HasValuesOf(const ParamTable &other) const;

    // --- For techniques, which read all values in every draw

    // Null if the table is empty. In tables with the same schema, the values have the same offsets.
    const ParamSchema *GetSchema() const { return schema_.get(); }
    const std::byte *GetValueBlock() const { return values_; }
    // The same, but with the attached values.
    const std::byte *GetEffectiveBlock() const { return attached_.empty() ? values_ : MergeAttachedValues(); }
    float GetFloatOr(ShaderSemantic semantic, float absent) const;
    const std::vector<RuntimeParamValuePtr> &GetAttached() const { return attached_; }

private:
    template <class Action>
    void ForEachTexture(Action action) const;
    void SetAttached(std::vector<RuntimeParamValuePtr> attached);
    const std::byte *MergeAttachedValues() const;
    uint64_t ComputeHash() const;

    std::shared_ptr<const ParamSchema> schema_;
    std::byte *values_ = nullptr;
    int32_t count_ = 0; // number of parameters: all of the schema in an owner, the first ones in a copy
    bool owner_ = true;
    uint64_t version_ = 1; // GetVersion adds the versions of the attached values
    uint64_t hashedVersion_ = 0;
    uint64_t hash_ = 0;
    std::vector<RuntimeParamValuePtr> attached_;
    // The values for draws, if there are attached ones. Updated on demand after a change. Does not own the textures.
    mutable std::vector<std::byte> effective_;
    mutable uint64_t effectiveVersion_ = 0;
};

// Floats may differ by 0.0001. A matrix or an array of vectors is never equal to another one, so that it is always
// saved.
bool Equals(const ParamValue &a, const ParamValue &b);

} // namespace kivo::render
