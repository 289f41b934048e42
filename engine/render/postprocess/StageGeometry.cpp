#include "engine/render/postprocess/StageGeometry.h"

#include "engine/render/effect/StatesCache.h"
#include "engine/render/geometry/PrimitivesMgr.h"
#include "engine/render/pipeline/RenderContext.h"

#include <cmath>

namespace kivo::render {

using math3d::Vector2;

namespace {

constexpr uint32_t kWhite = 0xffffffff;

constexpr math3d::Vector3 kBoxCorners[] = {{-1, -1, -1}, {-1, 1, -1}, {1, 1, -1}, {1, -1, -1},
                                           {-1, -1, 1},  {-1, 1, 1},  {1, 1, 1},  {1, -1, 1}};
constexpr uint16_t kBoxTriangles[][3] = {{0, 1, 2}, {0, 2, 3}, {4, 6, 5}, {4, 7, 6}, {4, 5, 1}, {4, 1, 0},
                                         {3, 2, 6}, {3, 6, 7}, {1, 5, 6}, {1, 6, 2}, {4, 0, 3}, {4, 3, 7}};

} // namespace

Vector2 QuadMapping::GetPosition(float x, float y) const {
    const float shift = halfPixel ? 0.5f : 0;
    return {std::lerp(corners.left, corners.right, x) - shift * (corners.right - corners.left) / float(target.width),
            std::lerp(corners.top, corners.bottom, y) - shift * (corners.bottom - corners.top) / float(target.height)};
}

Vector2 QuadMapping::GetTexCoord(float x, float y) const {
    return {x * shown.x, bottomFirst ? 1 - y * shown.y : y * shown.y};
}

StageGeometry::StageGeometry(IPrimitives &primitives)
    : primitives_(primitives), context_(static_cast<RenderContext &>(*primitives.GetRenderContext())) {
    context_.SetDepthStatesShared(StatesCache::Instance().GetDepthPreset(DepthPreset::Off));
    // A view of a part of the window must not draw over the other views. See RenderTarget::SetClip.
    context_.GetGeometry().SetRasterizerStates(
        StatesCache::Instance().GetRasterizerStates({.scissorTest = true}).get());
}

StageGeometry::~StageGeometry() { PrimitivesMgr::Instance().Destroy(&primitives_); }

std::unique_ptr<StageGeometry> StageGeometry::Make(PrimitiveKind kind, uint32_t mask, int32_t count, int32_t vertices) {
    IPrimitives *primitives = PrimitivesMgr::Instance().Create(kind, mask);
    if (!primitives) return nullptr;
    std::unique_ptr<StageGeometry> geometry(new StageGeometry(*primitives));
    return primitives->Create(count, vertices, true) ? std::move(geometry) : nullptr;
}

std::unique_ptr<StageGeometry> StageGeometry::MakeQuads(VertexMask position, int32_t count) {
    return Make(PrimitiveKind::QuadList, position | MaskColor | MaskTexCoord, count, 4 * count);
}

std::unique_ptr<StageGeometry> StageGeometry::MakeBox() {
    constexpr auto triangles = int32_t(std::size(kBoxTriangles));
    auto box = Make(PrimitiveKind::TriangleList, MaskPosition | MaskColor, triangles, std::size(kBoxCorners));
    if (!box) return nullptr;
    IPrimitives &primitives = box->primitives_;
    for (int32_t index = 0; const math3d::Vector3 &corner : kBoxCorners)
        primitives.SetVertexPC(index++, corner, kWhite);
    for (int32_t index = 0; const auto &[a, b, c] : kBoxTriangles) primitives.SetPrimitiveIndices(index++, a, b, c);
    primitives.UnlockStreamVertices(0);
    primitives.UnlockIndices();
    box->context_.SetRange({.primitiveCount = triangles});
    return box;
}

void StageGeometry::SetQuads(const QuadMapping &mapping, std::span<const math3d::Rect> parts) {
    parts = parts.first(std::min(parts.size(), size_t(primitives_.GetPrimitivesInUse())));
    if (mapping == mapping_ && std::ranges::equal(parts, parts_)) return;
    mapping_ = mapping;
    parts_.assign(parts.begin(), parts.end());

    int32_t vertex = 0;
    for (const auto &[left, top, right, bottom] : parts)
        for (const auto [x, y] : {Vector2{left, top}, {right, top}, {right, bottom}, {left, bottom}}) {
            const Vector2 position = mapping.GetPosition(x, y), uv = mapping.GetTexCoord(x, y);
            primitives_.SetVertexPCT(vertex++, {position.x, position.y, 0}, uv.x, uv.y, kWhite);
        }
    primitives_.UnlockStreamVertices(0);
    context_.SetRange({.primitiveCount = 2 * uint32_t(parts.size())});
}

void StageGeometry::SetTexture(uint32_t slot, ITexture *texture) {
    context_.SetTexture(slot, texture);
    if (!texture || context_.GetSamplerStates(slot)) return;
    const SamplerDesc clamped{.addressU = fx::AddressClamp, .addressV = fx::AddressClamp};
    context_.SetSamplerStates(slot, &clamped);
}

void StageGeometry::DrawOnlyDepth() {
    const BlendDesc noColor{.writeMask = 0};
    context_.SetDepthStatesShared(StatesCache::Instance().GetDepthPreset(DepthPreset::TestAndWrite));
    context_.SetBlendStates(&noColor);
}

void StageGeometry::Draw(IMaterial &material) {
    if (context_.GetMaterial() != &material) context_.SetMaterial(&material);
    context_.Commit();
}

} // namespace kivo::render
