#include "engine/world2d/draw/RenderQueue2D.h"

#include "engine/device/VertexColor.h"
#include "engine/math3d/Affine.h"
#include "engine/render/IRenderer.h"
#include "engine/render/geometry/IVertexPool.h"
#include "engine/render/geometry/IVertexPoolDynamic.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world2d/World2D.h"
#include "engine/world2d/draw/VertexPoolMgr.h"
#include "engine/world2d/tree/Transform2D.h"

#include <cmath>
#include <cstring>

namespace kivo::world2d {

using common::g_interfaces;
using device::PrimitiveType;
using math3d::Matrix;

namespace {

constexpr float kCameraDistance = 2500;
constexpr size_t kMaxQuads = VertexPoolMgr::kMaxIndices / 6; // per draw call

// Writes the indices of these quads of a draw call.
void WriteIndices(uint16_t *draw, size_t first, size_t count) {
    static const std::vector<uint16_t> indices = [] {
        std::vector<uint16_t> all;
        for (size_t quad = 0; quad < kMaxQuads; ++quad)
            for (size_t corner : {0, 3, 1, 3, 2, 1}) all.push_back(uint16_t(4 * quad + corner));
        return all;
    }();
    std::copy_n(&indices[6 * first], 6 * count, draw + 6 * first);
}

void WriteVertices(const Quad &quad, Vertex2D *out) {
    const math3d::Rect uv = quad.uv;
    math3d::TransformCorners(quad.corners, *quad.world, [&](size_t corner, auto point) {
        std::memcpy(static_cast<void *>(out + corner), &point, sizeof point); // the color replaces its fourth float
        out[corner].color = quad.colors[corner];
        out[corner].u = corner < 2 ? uv.left : uv.right;
        out[corner].v = corner == 0 || corner == 3 ? uv.top : uv.bottom;
    });
}

const VertexPoolMgr::DynamicPool &GetDynamicPool() { return World2D::Instance().GetVertexPools().GetDynamicPool(); }
QuadBatchPool2D &GetBatchPool() { return World2D::Instance().GetBatchPool(); }

} // namespace

RenderQueue2D::RenderQueue2D() = default;
RenderQueue2D::~RenderQueue2D() = default;

void RenderQueue2D::Shutdown() {
    scenes_.clear();
    camera_.reset();
}

// --- Passes

void RenderQueue2D::Begin(const View &view) {
    view_ = view;
    const math3d::Vector2 reach = {std::abs(view.size.x) / 2, std::abs(view.size.y) / 2};
    region_ = {view.center.x - reach.x, view.center.y - reach.y, view.center.x + reach.x, view.center.y + reach.y};
    passCount_ = 0;
    needsPass_ = true;
}

void RenderQueue2D::EndPass() {
    Flush();
    needsPass_ = true;
}

void RenderQueue2D::BeginPass() {
    render::IRenderer &renderer = *g_interfaces.renderer;
    if (!camera_) camera_ = renderer.CreateCamera();
    if (passCount_ == scenes_.size()) scenes_.emplace_back(renderer.CreateSceneContext())->SetCamera(camera_.get());
    render::ISceneContext &scene = *scenes_[passCount_++];
    scene.Reset();
    renderer.AddRenderStep(view_.isGui ? render::StepType::UI : render::StepType::Forward, render::kNoTarget, &scene,
                           view_.command);
    PlaceCamera();
}

// The camera looks at the plane from behind and is upside down, so that y points down.
void RenderQueue2D::PlaceCamera() {
    math3d::Vector2 center = view_.center;
    // If the device has the centers of pixels at whole numbers, draw everything half a pixel further up and to the
    // left.
    if (int32_t width, height; device::KivoDevice::Current()->GetCaps().halfPixelOffset &&
                               g_interfaces.renderer->GetCurrentTargetSize(width, height))
        center = center + math3d::Vector2{view_.size.x / float(width), view_.size.y / float(height)} * 0.5f;
    Matrix transform;
    transform.MakeOrient({0, 0, -1}, {0, -1, 0});
    transform.SetRow(3, {center.x, center.y, kCameraDistance});
    camera_->SetWorldMatrix(transform);
    camera_->SetOrtho(view_.size.x, view_.size.y, 0, 2 * kCameraDistance);
}

// --- Draw calls

void RenderQueue2D::Submit(render::IRenderContext &context, const Matrix &world) {
    if (std::exchange(needsPass_, false)) BeginPass();
    context.SetWorldMatrix(world);
    context.SetSortLayer(view_.isGui ? render::layer::Gui : render::layer::Scene2D);
    g_interfaces.renderer->SubmitRenderContext(context);
}

RenderQueue2D::Room RenderQueue2D::SubmitDynamic(render::IRenderContext &context, const Matrix &world,
                                                 PrimitiveType type, uint32_t vertexCount, uint32_t primitiveCount) {
    const auto &[pool, format] = GetDynamicPool();
    const int32_t record = pool->AddDraw(vertexCount, primitiveCount, *format, type);
    if (record < 0) return {};
    context.SetSource(pool.get());
    context.SetIndex(record);
    Submit(context, world);
    return {record, static_cast<Vertex2D *>(pool->GetVertexPointer(record)), pool->GetIndexPointer(record)};
}

RenderQueue2D::Room RenderQueue2D::SubmitQuads(uint32_t count, const DrawState &state, const Matrix &world) {
    return SubmitDynamic(GetBatchPool().Acquire(state), world, PrimitiveType::TriangleList, 4 * count, 2 * count);
}

void RenderQueue2D::BeginBatch(const DrawState &state) {
    Flush();
    drawState_ = state;
}

void RenderQueue2D::FlushQuads() {
    const uint32_t count = std::exchange(pendingCount_, 0);
    if (!GetDynamicPool().pool->ExtendDraw(batch_.record, 4 * count, 2 * count)) {
        batch_ = SubmitQuads(count, drawState_, math3d::kIdentity);
        batchSize_ = 0;
        if (!batch_.vertices) return;
    }
    WriteIndices(batch_.indices, batchSize_, count);
    Vertex2D *vertices = batch_.vertices + 4 * batchSize_;
    for (uint32_t i = 0; i < count; ++i) WriteVertices(*pendingQuads_[i], vertices + 4 * i);
    batchSize_ += count;
}

void RenderQueue2D::Flush() {
    if (pendingCount_) FlushQuads();
    batch_ = {};
}

std::span<Vertex2D> RenderQueue2D::DrawQuads(size_t count, const DrawState &state, const Matrix &world) {
    Flush();
    const auto taken = uint32_t(std::min(count, kMaxQuads));
    const Room room = SubmitQuads(taken, state, world);
    if (!room.vertices) return {};
    WriteIndices(room.indices, 0, taken);
    return {room.vertices, 4 * taken};
}

void RenderQueue2D::DrawBlock(const PoolBlock &block, math3d::Color32 color, const Matrix &world) {
    Flush();
    if (!block.GetPool()) return;
    render::IRenderContext &context = GetBatchPool().Acquire(color);
    context.SetSource(block.GetPool());
    context.SetIndex(block.GetId());
    Submit(context, world);
}

void RenderQueue2D::DrawOutline(const math3d::Rect &rect) {
    Flush();
    const Room room =
        SubmitDynamic(GetBatchPool().Acquire(DrawState()), math3d::kIdentity, PrimitiveType::LineStrip, 4, 4);
    if (!room.vertices) return;
    const uint32_t grey = device::ToVertexColor(0xffaaaaaa);
    WriteVertices({&math3d::kIdentity, rect, {}, {grey, grey, grey, grey}}, room.vertices);
    std::ranges::copy(std::array<uint16_t, 5>{0, 1, 2, 3, 0}, room.indices);
}

} // namespace kivo::world2d
