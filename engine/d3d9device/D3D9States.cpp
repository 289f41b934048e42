/*
 * Brings Direct3D's render and sampler states in line with the requested ones, with few calls.
 * Setters only record a wanted value and mark it as changed; the Update methods then let Flush
 * pick the real differences, and convert them with the tables below. Cull mode and front face take
 * their own path through UpdateCullMode. All of this relies on `applied` matching the device, so
 * Invalidate is needed after anything else has changed its states.
 */
#include "engine/d3d9device/D3D9States.h"

#include "engine/common/log/LogPrint.h"

#include <bit>
#include <utility>

namespace kivo::device {

using namespace d3d;

namespace {

// --- Conversion of engine values to Direct3D values

uint32_t Translate(uint32_t value, std::initializer_list<uint32_t> table, const char *complaint, uint32_t fallback) {
    // The value is an index, so each table must follow the order of the engine's values. In
    // Compare, 2 gives D3DCMP_LESS, while 8 is past the end, so it is logged and gives
    // D3DCMP_ALWAYS.
    if (value < table.size()) return table.begin()[value];
    common::LogError("%s %d", complaint, int(value));
    return fallback;
}

// Direct3D reads the depth biases and the mipmap bias as the bits of a float, so the value must
// already hold those bits.
uint32_t Same(uint32_t value) { return value; }
uint32_t Switch(uint32_t value) { return value != 0; }
// Counts from zero: 0 becomes 1, which is no anisotropy, and 15 becomes 16.
uint32_t Anisotropy(uint32_t value) { return value + 1; }

uint32_t Compare(uint32_t value) {
    return Translate(value,
                     {D3DCMP_LESSEQUAL, D3DCMP_GREATEREQUAL, D3DCMP_LESS, D3DCMP_GREATER, D3DCMP_EQUAL, D3DCMP_NOTEQUAL,
                      D3DCMP_ALWAYS, D3DCMP_NEVER},
                     "Unknown Compare Func", D3DCMP_ALWAYS);
}

uint32_t StencilOperation(uint32_t value) {
    return Translate(value,
                     {D3DSTENCILOP_KEEP, D3DSTENCILOP_ZERO, D3DSTENCILOP_REPLACE, D3DSTENCILOP_INCRSAT,
                      D3DSTENCILOP_INCR, D3DSTENCILOP_DECRSAT, D3DSTENCILOP_DECR, D3DSTENCILOP_INVERT},
                     "Unknown stencil op", D3DSTENCILOP_KEEP);
}

// Direct3D has no factor for only the alpha of the constant color.
uint32_t Factor(uint32_t value) {
    return Translate(value,
                     {D3DBLEND_ZERO, D3DBLEND_ONE, D3DBLEND_SRCCOLOR, D3DBLEND_INVSRCCOLOR, D3DBLEND_DESTCOLOR,
                      D3DBLEND_INVDESTCOLOR, D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, D3DBLEND_DESTALPHA,
                      D3DBLEND_INVDESTALPHA, D3DBLEND_BLENDFACTOR, D3DBLEND_INVBLENDFACTOR, D3DBLEND_BLENDFACTOR,
                      D3DBLEND_INVBLENDFACTOR, D3DBLEND_SRCALPHASAT},
                     "Unknown blend", D3DBLEND_ONE);
}

uint32_t BlendOperation(uint32_t value) {
    return Translate(value,
                     {D3DBLENDOP_ADD, D3DBLENDOP_SUBTRACT, D3DBLENDOP_REVSUBTRACT, D3DBLENDOP_MIN, D3DBLENDOP_MAX},
                     "Unknown blendop", D3DBLENDOP_ADD);
}

uint32_t Fill(uint32_t value) {
    return Translate(value, {D3DFILL_SOLID, D3DFILL_WIREFRAME}, "Unkown fill mode", D3DFILL_SOLID);
}

uint32_t Filter(uint32_t value) {
    return Translate(value, {D3DTEXF_POINT, D3DTEXF_LINEAR, D3DTEXF_NONE}, "Unknown texture filter mode",
                     D3DTEXF_POINT);
}

uint32_t Address(uint32_t value) {
    return Translate(value, {D3DTADDRESS_CLAMP, D3DTADDRESS_WRAP, D3DTADDRESS_MIRROR, D3DTADDRESS_BORDER},
                     "Unknown texture address", D3DTADDRESS_CLAMP);
}

// --- Conversion of engine states to Direct3D states, indexed by id

template <class State>
struct Counterpart {
    State state{};
    uint32_t (*convert)(uint32_t value) = nullptr; // null: no direct counterpart
};

// The position is the engine's id, so a state without a counterpart needs an empty entry to keep
// the later ones in place. The assertion below checks the number of entries, but not their order.
constexpr Counterpart<D3DRENDERSTATETYPE> kRenderStates[] = {
    {D3DRS_ZENABLE, Switch},
    {D3DRS_ZFUNC, Compare},
    {D3DRS_ZWRITEENABLE, Switch},
    {D3DRS_SLOPESCALEDEPTHBIAS, Same},
    {D3DRS_DEPTHBIAS, Same},
    {D3DRS_STENCILREF, Same},
    {D3DRS_STENCILMASK, Same},
    {D3DRS_STENCILWRITEMASK, Same},
    {D3DRS_STENCILENABLE, Switch},
    {D3DRS_STENCILPASS, StencilOperation},
    {D3DRS_STENCILFAIL, StencilOperation},
    {D3DRS_STENCILZFAIL, StencilOperation},
    {D3DRS_STENCILFUNC, Compare},
    {}, // both sides share one reference value, mask, and write mask
    {},
    {},
    {D3DRS_TWOSIDEDSTENCILMODE, Switch},
    {D3DRS_CCW_STENCILPASS, StencilOperation},
    {D3DRS_CCW_STENCILFAIL, StencilOperation},
    {D3DRS_CCW_STENCILZFAIL, StencilOperation},
    {D3DRS_CCW_STENCILFUNC, Compare},
    {D3DRS_ALPHABLENDENABLE, Switch},
    {D3DRS_BLENDFACTOR, Same},
    {D3DRS_SRCBLEND, Factor},
    {D3DRS_DESTBLEND, Factor},
    {D3DRS_BLENDOP, BlendOperation},
    {D3DRS_SEPARATEALPHABLENDENABLE, Switch},
    {D3DRS_SRCBLENDALPHA, Factor},
    {D3DRS_DESTBLENDALPHA, Factor},
    {D3DRS_BLENDOPALPHA, BlendOperation},
    {D3DRS_SCISSORTESTENABLE, Switch},
    {D3DRS_COLORWRITEENABLE, Same},
    {}, // cull mode and front face are combined into one state
    {},
    {D3DRS_FILLMODE, Fill},
};
static_assert(std::size(kRenderStates) == fx::kRenderStateCount);

constexpr Counterpart<D3DSAMPLERSTATETYPE> kSamplerStates[] = {
    {D3DSAMP_MINFILTER, Filter},   {D3DSAMP_MAGFILTER, Filter},         {D3DSAMP_MIPFILTER, Filter},
    {D3DSAMP_MIPMAPLODBIAS, Same}, {D3DSAMP_ADDRESSU, Address},         {D3DSAMP_ADDRESSV, Address},
    {D3DSAMP_ADDRESSW, Address},   {D3DSAMP_MAXANISOTROPY, Anisotropy}, {D3DSAMP_BORDERCOLOR, Same},
};
static_assert(std::size(kSamplerStates) == fx::kSamplerStateCount);

// Direct3D wants the winding to remove, not the side. If counterclockwise triangles are the front,
// culling the front gives D3DCULL_CCW, and culling the back gives D3DCULL_CW. Otherwise it is the
// reverse.
D3DCULL GetCullMode(uint32_t cull, uint32_t frontFace) {
    if (cull != fx::CullFront && cull != fx::CullBack) return D3DCULL_NONE;
    return (cull == fx::CullFront) == (frontFace == fx::FrontFaceCCW) ? D3DCULL_CCW : D3DCULL_CW;
}

} // namespace

template <uint32_t count>
void D3D9States::Cache<count>::Flush(uint64_t ids, auto send) {
    // Visits the set bits from the lowest, clearing each one after it is handled. Bits outside
    // `ids` stay set for a later call.
    for (uint64_t left = changed & ids; left; left &= left - 1) {
        const auto id = uint32_t(std::countr_zero(left));
        // The exchange comes first because it must always record the value as applied. A state
        // that went from 1 to 2 and back to 1 is marked as changed, but equals `applied`, so it is
        // only sent if the device's value is unknown.
        if (std::exchange(applied[id], wanted[id]) != wanted[id] || unknown >> id & 1) send(id, wanted[id]);
    }
    changed &= ~ids;
    unknown &= ~ids;
}

void D3D9States::Invalidate(IDirect3DDevice9 &device) {
    render_.Invalidate();
    for (auto &sampler : samplers_) sampler.Invalidate();
    changedSamplers_ = (1u << samplers_.size()) - 1;
    // These have no entry in kRenderStates, so no update would send them.
    for (const auto state : {D3DRS_LIGHTING, D3DRS_COLORVERTEX, D3DRS_CLIPPING})
        Check(device.SetRenderState(state, false));
    // Flush can't force this one, because UpdateCullMode compares with cullMode_. Sending the
    // remembered mode makes the device agree with it again.
    Check(device.SetRenderState(D3DRS_CULLMODE, cullMode_));
}

void D3D9States::UpdateRenderStates(IDirect3DDevice9 &device, uint64_t ids) {
    render_.Flush(ids, [&](uint32_t id, uint32_t value) {
        if (const auto [state, convert] = kRenderStates[id]; convert)
            Check(device.SetRenderState(state, convert(value)));
        else if (id == fx::RS_CullMode || id == fx::RS_FrontFace)
            UpdateCullMode(device);
    });
}

void D3D9States::UpdateCullMode(IDirect3DDevice9 &device) {
    // Needs both wanted values, even if only one has changed. If both have, the second call finds
    // the same mode and sends nothing.
    const D3DCULL mode = GetCullMode(render_.wanted[fx::RS_CullMode], render_.wanted[fx::RS_FrontFace]);
    if (std::exchange(cullMode_, mode) != mode) Check(device.SetRenderState(D3DRS_CULLMODE, mode));
}

void D3D9States::UpdateSamplerStates(IDirect3DDevice9 &device) {
    for (; changedSamplers_; changedSamplers_ &= changedSamplers_ - 1) {
        const auto sampler = uint32_t(std::countr_zero(changedSamplers_));
        const bool topLevelOnly = topLevelSamplers_ >> sampler & 1;
        samplers_[sampler].Flush(fx::kAllSamplerStates, [&](uint32_t id, uint32_t value) {
            // Replaces only what is sent, while `applied` keeps the requested filter. That is why
            // SetTopLevelOnly marks the filter as unknown: switching back would otherwise look
            // like no change.
            if (id == fx::SS_MipFilter && topLevelOnly) value = fx::FilterNone;
            Check(device.SetSamplerState(sampler, kSamplerStates[id].state, kSamplerStates[id].convert(value)));
        });
    }
}

} // namespace kivo::device
