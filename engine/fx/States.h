#pragma once

#include "engine/fx/UInt128.h"

#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>

namespace kivo::fx {

class IApplied;

// These values are stored in state blocks, compiled effects, and caches. The names are also used in kfx sources.
enum RenderStateId : uint32_t {
    RS_ZTest,
    RS_ZFunc, // CompareFunc
    RS_ZWritable,
    RS_ZOffsetScale, // float: slope-scaled depth bias
    RS_ZOffsetUnit,  // float: constant depth bias
    RS_StencilRef,
    RS_StencilMask,
    RS_StencilWriteMask,
    RS_StencilTest,
    RS_StencilPassOp, // StencilOp; also for the next two
    RS_StencilFailOp,
    RS_StencilZFailOp,
    RS_StencilFunc, // CompareFunc
    RS_BackStencilRef,
    RS_BackStencilMask,
    RS_BackStencilWriteMask,
    RS_BackStencilTest, // two-sided stencil
    RS_BackStencilPassOp,
    RS_BackStencilFailOp,
    RS_BackStencilZFailOp,
    RS_BackStencilFunc,
    RS_Blend,
    RS_BlendColor,     // 32-bit color
    RS_BlendSrcFactor, // BlendFactor
    RS_BlendDstFactor,
    RS_BlendOp, // BlendOp
    RS_BlendSeparateAlpha,
    RS_BlendSrcAlphaFactor,
    RS_BlendDstAlphaFactor,
    RS_BlendAlphaOp,
    RS_ScissorTest,
    RS_ColorWriteMask, // ColorMask bits
    RS_CullMode,       // CullMode
    RS_FrontFace,      // FrontFace
    RS_FillMode,       // FillMode
    kRenderStateCount
};

enum SamplerStateId : uint32_t {
    SS_MinFilter, // TextureFilter
    SS_MagFilter,
    SS_MipFilter,
    SS_LodBias,  // float
    SS_AddressU, // TextureAddress
    SS_AddressV,
    SS_AddressW,
    SS_Anisotropy,  // maximum anisotropy minus one
    SS_BorderColor, // 32-bit color
    kSamplerStateCount
};

constexpr uint64_t kAllRenderStates = (uint64_t(1) << kRenderStateCount) - 1;
constexpr uint64_t kAllSamplerStates = (uint64_t(1) << kSamplerStateCount) - 1;

enum CompareFunc : uint32_t { CmpLEqual, CmpGEqual, CmpLess, CmpGreater, CmpEqual, CmpNotEqual, CmpAlways, CmpNever };

enum StencilOp : uint32_t {
    StencilKeep,
    StencilZero,
    StencilReplace,
    StencilIncr, // clamps, unlike the next one
    StencilIncrWrap,
    StencilDecr,
    StencilDecrWrap,
    StencilInvert
};

enum BlendFactor : uint32_t {
    FactorZero,
    FactorOne,
    FactorSrcColor,
    FactorInvSrcColor,
    FactorDstColor,
    FactorInvDstColor,
    FactorSrcAlpha,
    FactorInvSrcAlpha,
    FactorDstAlpha,
    FactorInvDstAlpha,
    FactorConstantColor,
    FactorInvConstantColor,
    FactorConstantAlpha,
    FactorInvConstantAlpha,
    FactorAlphaSaturate
};

enum BlendOp : uint32_t {
    BlendAdd,
    BlendSub,    // source minus destination
    BlendInvSub, // destination minus source
    BlendMin,
    BlendMax
};

enum ColorMask : uint32_t {
    ColorMaskRed = 1,
    ColorMaskGreen = 2,
    ColorMaskBlue = 4,
    ColorMaskAlpha = 8,
    ColorMaskRGB = 7,
    ColorMaskAll = 15
};

enum CullMode : uint32_t { CullNone, CullFront, CullBack };
enum FrontFace : uint32_t { FrontFaceCCW, FrontFaceCW };
enum FillMode : uint32_t { FillTriangle, FillLine };
enum TextureFilter : uint32_t { FilterNearest, FilterLinear, FilterNone /* as mip filter: no mipmapping */ };
enum TextureAddress : uint32_t { AddressClamp, AddressWrap, AddressMirror, AddressBorder };

enum class StateKind : uint32_t { Render, Sampler };

// A selection of the render states, or of the sampler states of one texture unit, with a 32-bit value for each. The ids
// in a block never change, only the values. Blocks are often hashed, compared, and copied, so the values are stored
// without gaps, in ascending order of their ids. Only create and free blocks with the functions below.
struct States {
    uint64_t mask;      // bit n: state id n is present
    StateKind kind;     // decides which ids and widths apply
    uint32_t count;     // number of ids present
    uint32_t totalBits; // sum of the widths of the ids present
    void *owner;        // for the creator of the block; not used here
    uint32_t *values;   // `count` values; null in an empty block
    uint8_t *positions; // bit offset of each value in a packed key; null if empty
};

// Create a block. All values are 0, unless `values` is given. It must contain a value for each bit of the mask, in
// ascending order of the ids. Ids of 64 and more are skipped, and duplicate ids are ignored.
States *NewStates(const uint32_t *ids, size_t count, StateKind kind = StateKind::Render);
States *NewStatesOfKind(uint64_t mask, StateKind kind);
States *NewStatesOfKindValues(uint64_t mask, StateKind kind, const uint32_t *values);
States *NewRenderStatesFromMask(uint64_t mask);
States *NewRenderStatesFromMaskValues(uint64_t mask, const uint32_t *values);
States *NewStatesFromMask(uint64_t mask); // sampler states
States *NewStatesFromMaskValues(uint64_t mask, const uint32_t *values);
States *NewAllRenderStates();
States *NewAllSamplerStates();
States *CopyStates(const States *source);
void FreeStates(States *states);
void FreeStatesIfAny(States *states);

// The same functions with shared ownership.
std::shared_ptr<States> MakeStates(const uint32_t *ids, size_t count, StateKind kind = StateKind::Render);
std::shared_ptr<States> MakeStatesOfKind(uint64_t mask, StateKind kind);
std::shared_ptr<States> MakeStatesOfKindValues(uint64_t mask, StateKind kind, const uint32_t *values);
std::shared_ptr<States> MakeRenderStatesFromMask(uint64_t mask);
std::shared_ptr<States> MakeStatesFromMask(uint64_t mask); // sampler states
std::shared_ptr<States> MakeAllRenderStates();
std::shared_ptr<States> MakeAllSamplerStates();
std::shared_ptr<States> MakeStatesCopy(const States *source);

inline bool HasStateId(uint64_t mask, uint32_t id) { return id < 64 && (mask >> id & 1); }
inline uint64_t GetStatesMask(const States *states) { return states->mask; }
inline const uint32_t *GetStateValuesData(const States *states, uint32_t *byteSize) {
    *byteSize = 4 * states->count;
    return states->values;
}
// Memory of a block, for the statistics of effects. 0 if it is null.
size_t GetStatesMemorySize(const States *states);

// If the block does not contain the id, returns false and does not change `index`.
inline bool FindStateIndex(const States *states, uint32_t id, uint32_t *index) {
    if (!HasStateId(states->mask, id)) return false;
    *index = uint32_t(std::popcount(states->mask & ((uint64_t(1) << id) - 1)));
    return true;
}

// If the block does not contain the id, these functions return false and change nothing.
inline bool GetStateValue(const States *states, uint32_t id, uint32_t *value) {
    uint32_t index;
    if (!FindStateIndex(states, id, &index)) return false;
    *value = states->values[index];
    return true;
}
inline bool SetStateValue(States *states, uint32_t id, uint32_t value) {
    uint32_t index;
    if (!FindStateIndex(states, id, &index)) return false;
    states->values[index] = value;
    return true;
}
template <class T>
concept StateNumber = (std::is_integral_v<T> || std::is_enum_v<T>)&&sizeof(T) == 4;
template <StateNumber T>
bool GetState(const States *states, uint32_t id, T *value) {
    uint32_t raw;
    if (!GetStateValue(states, id, &raw)) return false;
    *value = T(raw);
    return true;
}
template <StateNumber T>
bool SetState(States *states, uint32_t id, T value) {
    return SetStateValue(states, id, uint32_t(value));
}
inline bool GetStateFloat(const States *states, uint32_t id, float *value) {
    uint32_t raw;
    if (!GetStateValue(states, id, &raw)) return false;
    *value = std::bit_cast<float>(raw);
    return true;
}
inline bool SetStateFloat(States *states, uint32_t id, float value) {
    return SetStateValue(states, id, std::bit_cast<uint32_t>(value));
}

// Copies the values of all ids that are in both blocks. Does nothing if the blocks have different kinds.
void CopyStateValues(States *destination, const States *source);

// Number of bits of a state in a packed key. 0 if the id does not exist.
uint32_t GetRenderStateBits(uint32_t id);
uint32_t GetSamplerStateBits(uint32_t id);
// Whether a value fits the bits of its state. False if the id does not exist.
bool IsValidRenderStateValue(uint32_t id, uint32_t value);
bool IsValidSamplerStateValue(uint32_t id, uint32_t value);

// Pack all values of a block into one key, each at its position. The key is 0 for an empty block. It only identifies
// the block if every value fits the bits of its state, and if the key has at least totalBits. PackStateValues* only use
// the positions from the block, and take the values from an array in the same order.
uint8_t GetPackedStates8(const States *states);
uint16_t GetPackedStates16(const States *states);
uint32_t GetPackedStates32(const States *states);
uint64_t GetPackedStates64(const States *states);
UInt128 GetPackedStates128(const States *states);
uint8_t PackStateValues8(const States *states, const uint32_t *values);
uint16_t PackStateValues16(const States *states, const uint32_t *values);
uint32_t PackStateValues32(const States *states, const uint32_t *values);
uint64_t PackStateValues64(const States *states, const uint32_t *values);
UInt128 PackStateValues128(const States *states, const uint32_t *values);

// Send all states of the block to the device, in ascending order. Hot path: runs for every pass that is drawn.
void ApplyStateBlock(const States *states, IApplied *device);
void ApplySamplerStateBlock(uint32_t sampler, const States *states, IApplied *device);

} // namespace kivo::fx
