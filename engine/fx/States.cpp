#include "engine/fx/States.h"

#include "engine/fx/IApplied.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <span>

namespace kivo::fx {
namespace {

constexpr uint8_t kRenderStateBits[kRenderStateCount] = {
    1, 3,  1, 32, 32,          // ZTest, ZFunc, ZWritable, ZOffsetScale, ZOffsetUnit
    8, 8,  8, 1,  3,  3, 3, 3, // Stencil: Ref, Mask, WriteMask, Test, PassOp, FailOp, ZFailOp, Func
    8, 8,  8, 1,  3,  3, 3, 3, // the same for back faces
    1, 32, 4, 4,  3,           // Blend, BlendColor, SrcFactor, DstFactor, Op
    1, 4,  4, 3,               // SeparateAlpha, SrcAlphaFactor, DstAlphaFactor, AlphaOp
    1, 4,  2, 1,  1,           // ScissorTest, ColorWriteMask, CullMode, FrontFace, FillMode
};
constexpr uint8_t kSamplerStateBits[kSamplerStateCount] = {
    2, 2, 2, 32,     // MinFilter, MagFilter, MipFilter, LodBias
    2, 2, 2, 4,  32, // AddressU, AddressV, AddressW, Anisotropy, BorderColor
};

std::span<const uint8_t> BitsOf(StateKind kind) {
    return kind == StateKind::Render ? std::span<const uint8_t>(kRenderStateBits) : kSamplerStateBits;
}

uint32_t Width(std::span<const uint8_t> bits, uint32_t id) { return id < bits.size() ? bits[id] : 0; }

bool IsValid(std::span<const uint8_t> bits, uint32_t id, uint32_t value) {
    return id < bits.size() && uint64_t(value) >> bits[id] == 0;
}

// Calls visit(id, index of its value) for every id of a mask, ascending.
template <class Visitor>
void ForEachId(uint64_t mask, Visitor visit) {
    for (uint32_t index = 0; mask; mask &= mask - 1) visit(uint32_t(std::countr_zero(mask)), index++);
}

template <class Key>
Key Pack(const States *states, const uint32_t *values) {
    constexpr uint32_t width = std::is_same_v<Key, UInt128> ? 128 : 8 * sizeof(Key);
    Key key{};
    for (uint32_t i = 0; i < states->count && states->positions[i] < width; ++i)
        key = Key(key | Key(Key(uint64_t(values[i])) << states->positions[i]));
    return key;
}

std::shared_ptr<States> Share(States *states) { return {states, FreeStatesIfAny}; }

} // namespace

States *NewStatesOfKindValues(uint64_t mask, StateKind kind, const uint32_t *values) {
    // Use a single allocation for the States object, the values, and the positions.
    uint32_t count = uint32_t(std::popcount(mask));
    void *memory = std::malloc(sizeof(States) + size_t(count) * (sizeof(uint32_t) + 1));
    if (!memory) throw std::bad_alloc();
    States *states = new (memory) States{mask, kind, count, 0, nullptr, nullptr, nullptr};
    if (!count) return states;
    states->values = reinterpret_cast<uint32_t *>(states + 1);
    states->positions = reinterpret_cast<uint8_t *>(states->values + count);
    if (values)
        std::copy_n(values, count, states->values);
    else
        std::fill_n(states->values, count, 0);
    ForEachId(mask, [states, bits = BitsOf(kind)](uint32_t id, uint32_t index) {
        states->positions[index] = uint8_t(states->totalBits);
        states->totalBits += Width(bits, id);
    });
    return states;
}

States *NewStates(const uint32_t *ids, size_t count, StateKind kind) {
    uint64_t mask = 0;
    for (uint32_t id : std::span(ids, count))
        if (id < 64) mask |= uint64_t(1) << id;
    return NewStatesOfKind(mask, kind);
}

States *NewStatesOfKind(uint64_t mask, StateKind kind) { return NewStatesOfKindValues(mask, kind, nullptr); }
States *NewRenderStatesFromMask(uint64_t mask) { return NewStatesOfKind(mask, StateKind::Render); }
States *NewRenderStatesFromMaskValues(uint64_t mask, const uint32_t *values) {
    return NewStatesOfKindValues(mask, StateKind::Render, values);
}
States *NewStatesFromMask(uint64_t mask) { return NewStatesOfKind(mask, StateKind::Sampler); }
States *NewStatesFromMaskValues(uint64_t mask, const uint32_t *values) {
    return NewStatesOfKindValues(mask, StateKind::Sampler, values);
}
States *NewAllRenderStates() { return NewRenderStatesFromMask(kAllRenderStates); }
States *NewAllSamplerStates() { return NewStatesFromMask(kAllSamplerStates); }

States *CopyStates(const States *source) {
    States *copy = NewStatesOfKindValues(source->mask, source->kind, source->values);
    copy->owner = source->owner;
    return copy;
}

void FreeStates(States *states) { std::free(states); }
void FreeStatesIfAny(States *states) {
    if (states) FreeStates(states);
}

std::shared_ptr<States> MakeStates(const uint32_t *ids, size_t count, StateKind kind) {
    return Share(NewStates(ids, count, kind));
}
std::shared_ptr<States> MakeStatesOfKind(uint64_t mask, StateKind kind) { return Share(NewStatesOfKind(mask, kind)); }
std::shared_ptr<States> MakeStatesOfKindValues(uint64_t mask, StateKind kind, const uint32_t *values) {
    return Share(NewStatesOfKindValues(mask, kind, values));
}
std::shared_ptr<States> MakeRenderStatesFromMask(uint64_t mask) { return Share(NewRenderStatesFromMask(mask)); }
std::shared_ptr<States> MakeStatesFromMask(uint64_t mask) { return Share(NewStatesFromMask(mask)); }
std::shared_ptr<States> MakeAllRenderStates() { return Share(NewAllRenderStates()); }
std::shared_ptr<States> MakeAllSamplerStates() { return Share(NewAllSamplerStates()); }
std::shared_ptr<States> MakeStatesCopy(const States *source) { return Share(CopyStates(source)); }

size_t GetStatesMemorySize(const States *states) {
    return states ? sizeof(States) + states->count * (sizeof(uint32_t) + 1) : 0;
}

void CopyStateValues(States *destination, const States *source) {
    if (destination->kind != source->kind) return;
    if (destination->mask == source->mask) {
        std::copy_n(source->values, source->count, destination->values);
        return;
    }
    ForEachId(destination->mask,
              [=](uint32_t id, uint32_t index) { GetStateValue(source, id, &destination->values[index]); });
}

uint32_t GetRenderStateBits(uint32_t id) { return Width(kRenderStateBits, id); }
uint32_t GetSamplerStateBits(uint32_t id) { return Width(kSamplerStateBits, id); }
bool IsValidRenderStateValue(uint32_t id, uint32_t value) { return IsValid(kRenderStateBits, id, value); }
bool IsValidSamplerStateValue(uint32_t id, uint32_t value) { return IsValid(kSamplerStateBits, id, value); }

uint8_t GetPackedStates8(const States *states) { return Pack<uint8_t>(states, states->values); }
uint16_t GetPackedStates16(const States *states) { return Pack<uint16_t>(states, states->values); }
uint32_t GetPackedStates32(const States *states) { return Pack<uint32_t>(states, states->values); }
uint64_t GetPackedStates64(const States *states) { return Pack<uint64_t>(states, states->values); }
UInt128 GetPackedStates128(const States *states) { return Pack<UInt128>(states, states->values); }
uint8_t PackStateValues8(const States *states, const uint32_t *values) { return Pack<uint8_t>(states, values); }
uint16_t PackStateValues16(const States *states, const uint32_t *values) { return Pack<uint16_t>(states, values); }
uint32_t PackStateValues32(const States *states, const uint32_t *values) { return Pack<uint32_t>(states, values); }
uint64_t PackStateValues64(const States *states, const uint32_t *values) { return Pack<uint64_t>(states, values); }
UInt128 PackStateValues128(const States *states, const uint32_t *values) { return Pack<UInt128>(states, values); }

void ApplyStateBlock(const States *states, IApplied *device) {
    ForEachId(states->mask, [=](uint32_t id, uint32_t index) { device->ApplyRenderState(id, states->values[index]); });
}

void ApplySamplerStateBlock(uint32_t sampler, const States *states, IApplied *device) {
    ForEachId(states->mask,
              [=](uint32_t id, uint32_t index) { device->ApplySamplerState(sampler, id, states->values[index]); });
}

} // namespace kivo::fx
