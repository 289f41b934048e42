#pragma once

#include "engine/common/memory/Held.h"
#include "engine/render/effect/IParamValue.h"

#include <cfloat>
#include <optional>

namespace kivo::render {

class IParamTable;
class ISerializer;

using ParamTablePtr = common::Held<IParamTable>;

// Set or get a single number, whether the value is an integer or a Float. Integers drop the fraction.
inline bool SetNumber(ParamValue value, double number) {
    const bool fits = number > -2147483649.0 && number < 2147483648.0;
    return value.SetFloat(float(number)) || (fits && value.SetInt(int32_t(number)));
}
inline std::optional<double> GetNumber(const ParamValue &value) {
    int32_t whole;
    float number;
    if (value.GetInt(whole)) return whole;
    return value.GetFloat(number) ? std::optional<double>(number) : std::nullopt;
}

// How an editor shows a parameter, from its "SasUi..." annotations.
struct ParamUiDesc {
    std::string control = "None";
    std::string label;
    float max = FLT_MAX;
    float min = -FLT_MAX;
    uint32_t steps = 0; // the 32 bits of the annotation, as in `stride`
    float stepsPower = 1;
    uint32_t stride = 0;
};

// Describes a parameter, without its value. Shared by a table and all its copies.
struct ParamItem {
    std::string name;
    ShaderSemantic semantic = ShaderSemantic::None;
    ParamValueType type = ParamValueType::None;
    uint32_t count = 1;    // 32-bit elements
    bool committed = true; // draws write the value to the effect
    uint32_t id = 0;       // the number of the effect's parameter; 0 without one
    std::shared_ptr<const ParamUiDesc> uiDesc;

    // Only visible parameters are saved with a material.
    bool IsVisible() const { return uiDesc && uiDesc->control != "None"; }
};

// The shader parameters of an effect, a technique, or a material. The effect's table is the owner, and has all
// parameters. A copy has its own values, but only for parameters that the engine does not set. Only copies can search
// by semantic. Not thread-safe, but different threads may use tables of the same family, and release them in any order.
//
//     table.SetFloat("alphaRef", 0.5f);
//     table.SetTexture(ShaderSemantic::DiffuseMap, texture);
class IParamTable {
public:
    virtual void Release() = 0;

    // Returns the position, or -1 for a copy, and for a name that exists already. The values of later positions move.
    virtual int32_t AddParam(ParamItem item) = 0;
    virtual void Clear() = 0;

    virtual int32_t GetCount() const = 0;
    // Returns -1 if the table has no such parameter.
    virtual int32_t Find(ParamKey key) const = 0;
    // Return null and an empty value, respectively, if `position` is out of range.
    virtual const ParamItem *GetItem(int32_t position) const = 0;
    virtual ParamValue GetValue(int32_t position) = 0;
    const ParamValue GetValue(int32_t position) const { return const_cast<IParamTable *>(this)->GetValue(position); }
    // The value for draws: the last attached value for the parameter, as far as it fits, or else the table's own. Valid
    // until one of them changes.
    virtual const ParamValue GetEffectiveValue(int32_t position) const = 0;
    const ParamValue GetEffectiveValue(ParamKey key) const { return GetEffectiveValue(Find(key)); }
    // The value as text, as in a material file.
    virtual std::string ToString(int32_t position) const = 0;

    const ParamItem *GetItemByName(std::string_view name) const { return GetItem(Find(name)); }
    const ParamItem *GetItemBySemantic(ShaderSemantic semantic) const { return GetItem(Find(semantic)); }
    ParamValue operator[](ParamKey key) { return GetValue(Find(key)); }
    const ParamValue operator[](ParamKey key) const { return GetValue(Find(key)); }

    // Like the functions of ParamValue, these return false if the parameter is missing or has another type. Setters
    // write the table's own value, and getters read the value for draws.
    bool SetBool(ParamKey key, bool value) { return (*this)[key].SetBool(value); }
    bool GetBool(ParamKey key, bool &out) const { return GetEffectiveValue(key).GetBool(out); }
    bool SetInt(ParamKey key, int32_t value) { return (*this)[key].SetInt(value); }
    bool GetInt(ParamKey key, int32_t &out) const { return GetEffectiveValue(key).GetInt(out); }
    bool SetFloat(ParamKey key, float value) { return (*this)[key].SetFloat(value); }
    bool GetFloat(ParamKey key, float &out) const { return GetEffectiveValue(key).GetFloat(out); }
    bool SetFloats(ParamKey key, const float *values, uint32_t count) { return (*this)[key].SetFloats(values, count); }
    bool GetFloats(ParamKey key, float *out, uint32_t count) const {
        return GetEffectiveValue(key).GetFloats(out, count);
    }
    bool SetVector3(ParamKey key, const float *values) { return SetFloats(key, values, 3); }
    bool GetVector3(ParamKey key, float *out) const { return GetFloats(key, out, 3); }
    bool SetVector4(ParamKey key, const float *values) { return SetFloats(key, values, 4); }
    bool GetVector4(ParamKey key, float *out) const { return GetFloats(key, out, 4); }
    bool SetMatrix(ParamKey key, const float *values) { return (*this)[key].SetMatrix(values); }
    bool GetMatrix(ParamKey key, float *out) const { return GetEffectiveValue(key).GetMatrix(out); }
    bool SetTexture(ParamKey key, ITexture *texture) { return (*this)[key].SetTexture(texture); }
    ITexture *GetTexture(ParamKey key) const { return GetEffectiveValue(key).GetTexture(); }
    bool SetVector4Array(ParamKey key, const float *values, uint32_t rows) {
        return (*this)[key].SetVector4Array(values, rows);
    }
    bool GetVector4Array(ParamKey key, float *out, uint32_t rows) const {
        return GetEffectiveValue(key).GetVector4Array(out, rows);
    }

    // Makes this table a copy of `source`, without its attached values. Each copy gets its own random "MaterialSeed".
    virtual void CopyFrom(const IParamTable &source) = 0;
    virtual ParamTablePtr Clone() const = 0;
    // Copies the values whose name, type, and count are the same in both tables, which may belong to different effects.
    // `withAttached` also replaces the attached values.
    virtual void CopyValuesFrom(const IParamTable &other, bool withAttached) = 0;

    // If two values are attached for one parameter, the later one applies. Attaching a value again has no effect.
    virtual void AttachValue(const RuntimeParamValuePtr &value) = 0;
    virtual void DetachValue(const RuntimeParamValue *value) = 0;
    virtual void DetachValues() = 0;

    // The element "ParamTable", with the visible parameters that differ from `defaults`, which may be null.
    virtual bool Save(ISerializer &serializer, const IParamTable *defaults) const = 0;
    virtual bool Load(ISerializer &serializer, bool mipmaps) = 0;

    // Increases with every change of the table or of an attached value.
    virtual uint64_t GetVersion() const = 0;
    // A hash of names and numbers, whatever their order. Textures, strings, attached values, and the position on the
    // light map do not count.
    virtual uint64_t GetHash() = 0;
    // True if anything has changed since GetHash.
    virtual bool IsDirty() const = 0;

protected:
    ~IParamTable() = default;
};

} // namespace kivo::render
