/*
 * Brings Direct3D up to date with the engine's state and issues the draw calls. Draw applies
 * shaders, rectangles, render states, textures and sampler states before it hands the parameters
 * to KivoDevice::Draw. The methods for the single kinds of draw then deal with declaration,
 * streams and indices. bound_ remembers what Direct3D was last given, so that an unchanged object
 * costs no call. Code that changes such an object directly on the device has to correct bound_
 * too, or a needed call is left out.
 */
#include "engine/common/log/LogPrint.h"
#include "engine/d3d9device/D3D9Buffers.h"
#include "engine/d3d9device/D3D9Device.h"
#include "engine/d3d9device/D3D9Pipeline.h"
#include "engine/d3d9device/D3D9Texture.h"
#include "engine/d3d9device/D3D9VertexFormat.h"
#include "engine/rm/KVResource.h"

#include <bit>

// Everything in this file is on the hot path.

namespace kivo::device {

using namespace d3d;
using common::LogError;

namespace {

// An empty reference with static lifetime, so that the functions below can return or bind a
// reference to "nothing" without a temporary.
template <class Native>
const Ref<Native> kNone;

// Returns an empty reference if `buffer` is null.
template <class Own, class Impl>
const auto &GetNative(const Impl *buffer) {
    using Native = typename std::remove_cvref_t<decltype(std::declval<Own>().GetNative())>::element_type;
    return buffer ? static_cast<const Own *>(buffer)->GetNative() : kNone<Native>;
}

// Returns null for a null format and for one of another implementation, because the type ID is
// compared before the cast.
const D3D9VertexFormat *AsOwn(const IVertexFormat *format) {
    const bool isOwn = format && format->GetTypeId() == D3D9VertexFormat::kTypeId;
    return isOwn ? static_cast<const D3D9VertexFormat *>(format) : nullptr;
}

D3DPRIMITIVETYPE ToD3D(PrimitiveType type) {
    // The order has to match the values of PrimitiveType, which serve as the index.
    constexpr D3DPRIMITIVETYPE types[] = {D3DPT_POINTLIST,    D3DPT_LINELIST,      D3DPT_LINESTRIP,
                                          D3DPT_TRIANGLELIST, D3DPT_TRIANGLESTRIP, D3DPT_TRIANGLEFAN};
    // The unsigned cast turns a negative value into a huge one, so one comparison catches both
    // ends. An unknown type is logged and then drawn as a triangle list.
    if (size_t(type) < std::size(types)) return types[size_t(type)];
    LogError("Unsupport prim type %d", int(type));
    return D3DPT_TRIANGLELIST;
}

// Avoids overflow. Negative if `end` is before `begin`.
int32_t GetLength(int32_t begin, int32_t end) {
    // From -2000000000 to 2000000000 the difference is 4000000000, which does not fit in 32 bits
    // and becomes INT32_MAX.
    return int32_t(std::clamp<int64_t>(int64_t(end) - begin, INT32_MIN, INT32_MAX));
}

} // namespace

void D3D9Device::Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) {
    // Direct3D clears inside the viewport, and inside the scissor rectangle while its test is on,
    // so both have to be current first.
    UpdateScissorAndViewPort();
    // Direct3D may still have the scissor test of the last draw.
    states_.UpdateRenderStates(*device_, uint64_t(1) << fx::RS_ScissorTest);
    Check(device_->Clear(flags, color.value, depth, stencil));
}

void D3D9Device::Draw(const std::shared_ptr<DrawParam> &param, bool clone) {
    UpdateShaders();
    UpdateScissorAndViewPort();
    states_.UpdateRenderStates(*device_);
    // Has to run before UpdateSamplerStates, because it tells states_ which units show a top level
    // only.
    UpdateTextures();
    states_.UpdateSamplerStates(*device_);
    const D3D9VertexFormat *format = AsOwn(param->format.get());
    // By now UpdateTextures has removed the units without a texture from unitsInUse_, so CheckDraw
    // does not take them for filled ones.
    if (pipeline_ && format && param->primitiveCount)
        pipeline_->CheckDraw(*param, {format->GetSemantics(), unitsInUse_});
    KivoDevice::Draw(param, clone);
    // DoSetRenderTarget reads this to decide whether it has to split the scene.
    drawnInScene_ = true;
}

// --- What has changed since the last draw

void D3D9Device::UpdateShaders() {
    if (!pipeline_) return;
    // std::exchange records the new pointer and yields the old one, so the call is made just when
    // the shader differs.
    if (const auto &shader = pipeline_->GetVertexShader();
        std::exchange(bound_.vertexShader, shader.get()) != shader.get())
        Check(device_->SetVertexShader(shader));
    if (const auto &shader = pipeline_->GetPixelShader();
        std::exchange(bound_.pixelShader, shader.get()) != shader.get())
        Check(device_->SetPixelShader(shader));
}

void D3D9Device::UpdateScissorAndViewPort() {
    // An empty or inverted scissor stands for the whole target. The result is kept in scissor_,
    // not worked out again for each draw.
    if (scissor_.left >= scissor_.right || scissor_.top >= scissor_.bottom) scissor_ = GetWholeTarget();
    // Bind empties bound_.scissor, and an empty optional differs from any rectangle, so the next
    // update is sent in any case.
    if (bound_.scissor != scissor_) {
        Check(device_->SetScissorRect({scissor_.left, scissor_.top, scissor_.right, scissor_.bottom}));
        bound_.scissor = scissor_;
    }

    if (viewport_.left == viewport_.right || viewport_.top == viewport_.bottom) {
        const math3d::IntRect whole = GetWholeTarget();
        // Left, top and the depth range take the defaults of the type here.
        viewport_ = {.right = whole.right, .bottom = whole.bottom};
    }
    if (bound_.viewport != viewport_) {
        const auto [left, top, right, bottom, minDepth, maxDepth] = viewport_;
        // Direct3D takes a size instead of the right and bottom edges: left 100 and right 740 give
        // a width of 640.
        Check(device_->SetViewport({left, top, GetLength(left, right), GetLength(top, bottom), minDepth, maxDepth}));
        bound_.viewport = viewport_;
    }
}

void D3D9Device::UpdateTextures() {
    // Visits the set bits from low to high, as `left & (left - 1)` drops the lowest one: 0b1010
    // gives unit 1 and then unit 3. `left` is a copy, so clearing bits of unitsInUse_ below does
    // not disturb the loop.
    for (uint32_t left = unitsInUse_; left; left &= left - 1) {
        const auto unit = uint32_t(std::countr_zero(left));
        const D3D9Texture *texture = textures_[unit] ? rm::As<D3D9Texture>(textures_[unit]->Commit()) : nullptr;
        const Ref<IDirect3DBaseTexture9> &native = texture ? texture->GetNativeTexture() : kNone<IDirect3DBaseTexture9>;
        if (std::exchange(bound_.textures[unit], native.get()) != native.get())
            Check(device_->SetTexture(unit, native));
        states_.SetTopLevelOnly(unit, texture && texture->IsTopLevelView());
        // Null is bound to this unit now, so later draws can skip it until its bit is set again.
        if (!texture) unitsInUse_ &= ~(1u << unit);
    }
}

// --- Vertices

bool D3D9Device::SetupDeclaration(const IVertexFormat *format) {
    const D3D9VertexFormat *own = AsOwn(format);
    const auto &declaration = own ? own->GetDeclaration() : kNone<IDirect3DVertexDeclaration9>;
    // There is nothing to send if the declaration is unchanged, but an empty one still counts as a
    // failure.
    if (declaration.get() == bound_.declaration) return declaration != nullptr;
    if (Failed(device_->SetVertexDeclaration(declaration))) return false;
    // Recorded after success only, so that the next draw tries a refused declaration again.
    bound_.declaration = declaration.get();
    return true;
}

// Returns the number of vertices in the first stream, or 0 if it fails.
uint32_t D3D9Device::SetupStreams(const BufferSlots *slots, const rm::IndexBufferImpl *indices) {
    if (!slots) return 0;
    std::optional<uint32_t> vertexCount;
    for (uint32_t stream = 0; stream < kStreamCount; ++stream) {
        const BufferSlots::Slot &slot = slots->GetSlot(stream);
        // A stream that is unused now but still bound from an earlier draw is not skipped, or its
        // old buffer would stay attached.
        if (!slot.used && !bound_.streams[stream].buffer) continue;
        const Ref<IDirect3DVertexBuffer9> &buffer = GetNative<D3D9VertexBuffer>(slot.impl);
        const Bound::Stream wanted{buffer.get(), slot.offset, slot.stride};
        if (wanted != bound_.streams[stream]) {
            if (Failed(device_->SetStreamSource(stream, buffer, slot.offset, slot.stride))) return 0;
            bound_.streams[stream] = wanted;
        }
        // The lowest used stream decides: if streams 1 and 2 are used, the count comes from stream
        // 1.
        if (slot.used && !vertexCount) vertexCount = slots->GetVertexCount(stream);
    }
    return Failed(SetupIndices(indices)) ? 0 : vertexCount.value_or(0);
}

// Null `indices` unbinds the index buffer, which is what DrawVertice asks for. A failed call
// leaves bound_ as it was.
HRESULT D3D9Device::SetupIndices(const rm::IndexBufferImpl *indices) {
    const Ref<IDirect3DIndexBuffer9> &buffer = GetNative<D3D9IndexBuffer>(indices);
    const HRESULT result = buffer.get() == bound_.indexBuffer ? D3D_OK : device_->SetIndices(buffer);
    if (!Failed(result)) bound_.indexBuffer = buffer.get();
    return result;
}

// Returns the same as SetupStreams.
uint32_t D3D9Device::SetupDraw(const char *operation, const DrawVerticeParam &param,
                               const rm::IndexBufferImpl *indices) {
    if (!SetupDeclaration(param.format.get())) {
        LogError("[D3D9Device::%s] Failed to set up d3d declaration.", operation);
        return 0;
    }
    const uint32_t vertexCount = SetupStreams(param.slots.get(), indices);
    if (!vertexCount) LogError("[D3D9Device::%s] Failed to set up d3d streams.", operation);
    return vertexCount;
}

// Stops at the first failure, so some streams may already have the new frequency. An empty list
// succeeds.
bool D3D9Device::SetFrequencies(const std::vector<uint16_t> &streams, uint32_t frequency) {
    return std::ranges::none_of(
        streams, [&](uint16_t stream) { return Failed(device_->SetStreamSourceFreq(stream, frequency)); });
}

// --- The draws

void D3D9Device::LogFailedDraw(const char *message) const {
    LogError("%s", message);
    if (const std::string errors = device_->GetShaderErrors(); !errors.empty())
        LogError("The driver refuses the shaders %s: %s", pipeline_->GetFileNames().c_str(), errors.c_str());
}

void D3D9Device::DrawVertice(const DrawVerticeParam &param) {
    if (!SetupDraw("DrawVertice", param, nullptr)) return;
    if (Failed(device_->DrawPrimitive(ToD3D(param.primitiveType), uint32_t(param.baseVertex), param.primitiveCount)))
        LogFailedDraw("[D3D9Device::DrawVertice] Failed to DrawPrimitive.");
}

// `minIndex` and `vertexCount` are only used if `param` has no range itself.
void D3D9Device::DrawIndexed(const DrawIndiceParam &param, uint32_t minIndex, uint32_t vertexCount) {
    if (Failed(device_->DrawIndexedPrimitive(
            ToD3D(param.primitiveType), param.baseVertex, param.vertexCount ? param.minIndex : minIndex,
            param.vertexCount ? param.vertexCount : vertexCount, param.startIndex, param.primitiveCount)))
        LogFailedDraw("[D3D9Device::DrawIndice] Failed to DrawIndexedPrimitive.");
}

void D3D9Device::DrawIndice(const DrawIndiceParam &param) {
    // The range starts at vertex 0 and covers the whole first stream.
    if (const uint32_t vertexCount = SetupDraw("DrawIndice", param, param.indexImpl))
        DrawIndexed(param, 0, vertexCount);
}

void D3D9Device::DrawCloneIndice(const DrawIndiceParam &param) {
    // Sets the index buffer alone. The declaration and the streams have to be bound already.
    Check(SetupIndices(param.indexImpl));
    DrawIndexed(param, param.minIndex, GetPrimitiveVertexCount(param.primitiveType, param.primitiveCount));
}

void D3D9Device::DrawIndiceInstance(const DrawIndiceInstanceParam &param) {
    const uint32_t vertexCount = SetupDraw("DrawIndiceInstance", param, param.indexImpl);
    if (!vertexCount) return;
    const D3D9VertexFormat *format = AsOwn(param.format.get());
    if (!format) return DrawIndexed(param, 0, vertexCount); // this logs the error

    // The indexed geometry is repeated instanceCount times, while the instance streams move on by
    // one element per instance. With 50 instances, each vertex is processed 50 times, with
    // instance elements 0 to 49.
    if (!SetFrequencies(format->GetVertexStreams(), D3DSTREAMSOURCE_INDEXEDDATA | param.instanceCount))
        LogError("[D3D9Device::DrawIndiceInstance]Failed to set indexed data.");
    else if (!SetFrequencies(format->GetInstanceStreams(), D3DSTREAMSOURCE_INSTANCEDATA | 1))
        LogError("[D3D9Device::DrawIndiceInstance]Failed to set instance data.");
    else
        DrawIndexed(param, 0, vertexCount);
    // The device keeps frequencies until they are changed, so they go back to 1 even after a
    // failure. Otherwise later plain draws would still read these streams as instanced.
    for (const auto *streams : {&format->GetVertexStreams(), &format->GetInstanceStreams()})
        for (const uint16_t stream : *streams) Check(device_->SetStreamSourceFreq(stream, 1));
}

} // namespace kivo::device
