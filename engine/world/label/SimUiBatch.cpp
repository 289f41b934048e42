/*
 * Gathers textured screen quads into draws that share one dynamic vertex pool. Begin starts a run
 * with its sort layer, AddQuad appends to the current draw or has BeginDraw open another one, and
 * End cleans up the contexts that were not needed. Only neighbors are merged, which keeps the
 * order of the quads: textures A, A, B, A give three draws. The pool, the techniques and the
 * render contexts are kept and reused in later runs.
 */
#include "engine/world/label/SimUiBatch.h"

#include "engine/device/KivoDevice.h"
#include "engine/device/VertexColor.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/font/TextItem.h"
#include "engine/render/geometry/IVertexPoolDynamic.h"
#include "engine/render/pipeline/IRenderContext.h"

namespace kivo::world {

using namespace render;
using common::g_interfaces;

namespace {

constexpr uint32_t kQuadVertices = 6, kQuadTriangles = 2;

// The layout of a TextVertex.
device::SharedAssignment MakeLayout() {
    using device::ComponentType, device::Semantic;
    // Order and types must match the fields of TextVertex: four floats of position, four bytes of
    // color and two floats of texture coordinates. PositionT means that the position is already in
    // pixels, so w is 1.
    device::VertexElements elements;
    elements.Add({Semantic::PositionT, ComponentType::Float, 4, false, false});
    elements.Add({Semantic::Color0, ComponentType::UByte, 4, true, true});
    elements.Add({Semantic::TexCoord0, ComponentType::Float, 2, false, false});
    return std::make_shared<device::StreamAssignment>(elements);
}

} // namespace

SimUiBatch::SimUiBatch() = default;
SimUiBatch::~SimUiBatch() = default;

void SimUiBatch::Begin(uint8_t sortLayer) {
    sortLayer_ = sortLayer;
    contextsUsed_ = 0;
    // No quad's texture has a null address, so the first AddQuad after this opens a new draw.
    texture_ = nullptr;
}

void SimUiBatch::End() {
    // Contexts left over from a longer run would otherwise keep their old textures.
    for (size_t i = contextsUsed_; i < contexts_.size(); ++i) contexts_[i]->SetTexture(0, nullptr);
}

void SimUiBatch::AddQuad(ITexture &texture, bool isGrey, const Quad &quad) {
    // The order matters. A change of texture is found before pool_ is used, which is still null at
    // the very first quad. ExtendDraw comes last because it already reserves the vertices for this
    // quad.
    if (&texture != texture_ || isGrey != isGrey_ || quadCount_ == kMaxQuads ||
        !pool_->ExtendDraw(record_, kQuadVertices, kQuadTriangles))
        BeginDraw(texture, isGrey);
    // The pool had no room for a new draw, so the quad is dropped.
    if (record_ < 0) return;

    // Some devices have pixel centers at whole coordinates. There, x = 10 becomes 9.5, so that
    // texels and pixels line up.
    const float shift = device::KivoDevice::Current()->GetCaps().halfPixelOffset ? 0.5f : 0;
    const uint32_t color = device::ToVertexColor(quad.color);
    const auto vertex = [&](const math3d::Vector2 &position, float u, float v) {
        return TextVertex{position.x - shift, position.y - shift, quad.depth, 1, color, u, v};
    };
    const TextVertex topLeft = vertex(quad.topLeft, quad.uv.left, quad.uv.top);
    const TextVertex bottomRight = vertex(quad.bottomRight, quad.uv.right, quad.uv.bottom);
    // The pointer is to the start of the current draw, so quadCount_ counts from there and not
    // from the start of the pool. The two triangles share the diagonal from top left to bottom
    // right.
    static_cast<TextQuad *>(pool_->GetVertexPointer(record_))[quadCount_++] = {
        {topLeft, vertex(quad.bottomLeft, quad.uv.left, quad.uv.bottom), bottomRight,
         vertex(quad.topRight, quad.uv.right, quad.uv.top), topLeft, bottomRight}};
}

// Submits the draw immediately. The renderer only reads it when the frame is drawn, so quads that are added later are
// included.
void SimUiBatch::BeginDraw(ITexture &texture, bool isGrey) {
    IRenderer &renderer = *g_interfaces.renderer;
    if (!pool_) {
        format_ = renderer.GetVertexFormat({MakeLayout()});
        pool_.reset(renderer.CreateDynamicVertexPool(kMaxQuads * sizeof(TextQuad), 0, "SimUiObjectMgr"));
    }
    TechniquePtr &technique = techniques_[isGrey];
    if (!technique)
        technique = renderer.GetSimpleTechnique(SimplePosition::Screen,
                                                isGrey ? SimpleColor::VertexTextureGrey : SimpleColor::VertexTexture);
    // Contexts are created on demand and get the states that are the same for every draw once. The
    // pool must exist before this, as it is their source.
    if (contextsUsed_ == contexts_.size()) {
        IRenderContext &added = *contexts_.emplace_back(renderer.CreateRenderContext());
        added.SetSource(pool_.get());
        added.SetCullMode(fx::CullNone);
        added.SetDepthStatesShared(renderer.GetStatesCache().GetDepthPreset(DepthPreset::Test));
        added.SetBlendStatesShared(renderer.GetStatesCache().GetBlendPreset(BlendPreset::Alpha));
    }

    texture_ = &texture;
    isGrey_ = isGrey;
    quadCount_ = 0;
    // Already has the space for one quad, so AddQuad does not extend a draw that it has just
    // begun.
    record_ = pool_->AddDraw(kQuadVertices, kQuadTriangles, *format_, device::PrimitiveType::TriangleList);
    IRenderContext &context = *contexts_[contextsUsed_++];
    context.SetTechnique(technique.get());
    context.SetTexture(0, &texture);
    context.SetSortLayer(sortLayer_);
    context.SetIndex(record_);
    renderer.SubmitRenderContext(context);
}

} // namespace kivo::world
