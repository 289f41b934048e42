/*
 * Writes quads into fixed-size blocks of staged vertices and submits each run with the same
 * texture as one draw. Add in the header is the fast path and calls Prepare when the texture
 * changes or the batch is full. Prepare then flushes the run and begins a new block if needed.
 * Blocks and render contexts are kept between frames and handed out again by the counters
 * blocksUsed_ and contextsUsed_, which BeginFrame sets back to zero. Commit must follow the last
 * Flush of a frame, before its steps run.
 */
#include "engine/render/font/TextQuads.h"

#include "engine/device/KivoDevice.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/geometry/IVertexBuffer.h"
#include "engine/render/geometry/MaskLayout.h"
#include "engine/render/geometry/StagedBuffer.h"
#include "engine/render/pipeline/IRenderContext.h"

#include <cmath>

namespace kivo::render {

// Does not use immediate primitives, because they upload all their vertices in each frame, and most frames have only a
// few words.
struct TextQuads::Block {
    explicit Block(IRenderer &renderer) {
        const MaskLayout layout(MaskPositionT | MaskColor | MaskTexCoord);
        source.reset(renderer.CreateVertexBuffer({MakeAssignment({&layout, 1}), false}, "TextManager"));
        source->SetPrimitiveType(device::PrimitiveType::TriangleList);
    }

    // A vertex has 28 bytes and a quad six vertices, so a block takes 2000 * 168 = 336000 bytes.
    StagedBuffer vertices{rm::ResourceType::VertexBuffer, kBlockSize * sizeof(TextQuad)};
    common::Held<IVertexBuffer> source;
};

TextQuads::TextQuads() = default;
TextQuads::~TextQuads() = default;

void TextQuads::Init(IRenderer &renderer) {
    renderer_ = &renderer;
    hasHalfPixelOffset_ = device::KivoDevice::Current()->GetCaps().halfPixelOffset;
}

// BeginFrame comes first because own_ points into a block. The contexts go before the blocks,
// whose vertex sources they were given.
void TextQuads::Release() {
    BeginFrame();
    contexts_.clear();
    blocks_.clear();
    technique_.reset();
    renderer_ = nullptr;
}

// Commit creates and binds the device buffers again for the blocks that a frame uses.
void TextQuads::OnDeviceLost() {
    for (const auto &block : blocks_) {
        block->source->SetStream(0, nullptr);
        block->vertices.ReleaseDeviceBuffer();
    }
}

void TextQuads::BeginFrame() {
    for (; contextsUsed_ > 0; --contextsUsed_) contexts_[contextsUsed_ - 1]->SetTexture(0, nullptr);
    blocksUsed_ = 0;
    // Count and capacity are now both 0, so the next Add is forced into Prepare, which begins a
    // block.
    own_ = {};
    flushed_ = 0;
    pendingTexture_.reset();
}

uint32_t TextQuads::ConvertColor(uint32_t argb) const {
    return renderer_ ? device::KivoDevice::Current()->ConvertColor(argb) : argb;
}

// On these devices the center of pixel 10 is at 10.0. Edges 10 and 20 become 9.5 and 19.5, which
// cover exactly the pixels 10 to 19. Fractions are dropped, so 10.7 also gives 9.5.
Edges TextQuads::ShiftByHalfPixel(Edges area) {
    return Edges{std::floor(area[Left]), std::floor(area[Top]), std::floor(area[Right]), std::floor(area[Bottom])} -
           0.5f;
}

bool TextQuads::Prepare(ITexture *texture) {
    if (!texture || !renderer_) return false;
    if (batch_ == &own_) {
        // Must run before the block, the held texture and the batch's texture are replaced,
        // because it submits the old run with them.
        Flush();
        if (own_.count == own_.capacity) BeginBlock();
        pendingTexture_ = Hold(texture);
    }
    // Reached with a full batch when the caller supplied it. The quad is dropped.
    if (batch_->count == batch_->capacity) return false;
    batch_->texture = texture;
    return true;
}

void TextQuads::BeginBlock() {
    if (blocksUsed_ == blocks_.size()) blocks_.push_back(std::make_unique<Block>(*renderer_));
    StagedBuffer &vertices = blocks_[blocksUsed_++]->vertices;
    vertices.Reset();
    own_ = {reinterpret_cast<TextQuad *>(vertices.GetData()), int32_t(vertices.GetSize() / sizeof(TextQuad))};
    flushed_ = 0;
}

// A reused context keeps its technique and states. Flush sets the rest for each draw.
IRenderContext &TextQuads::TakeContext() {
    if (contextsUsed_ < contexts_.size()) return *contexts_[contextsUsed_++];
    if (!technique_) { // not earlier, so that a game without texts does not compile the shader
        technique_ = renderer_->GetSimpleTechnique(SimplePosition::Screen, SimpleColor::VertexTexture);
        technique_->SetName("Windows Font Technique");
    }
    IRenderContext &context = *contexts_.emplace_back(renderer_->CreateRenderContext());
    context.SetTechnique(technique_.get());
    context.SetCullMode(fx::CullNone);
    context.SetBlendStatesShared(renderer_->GetStatesCache().GetBlendPreset(BlendPreset::Alpha));
    context.SetDepthStatesShared(renderer_->GetStatesCache().GetDepthPreset(DepthPreset::Test));
    ++contextsUsed_;
    return context;
}

void TextQuads::Flush() {
    // Also covers a frame without a block, where both are 0 and blocksUsed_ - 1 would wrap around.
    if (flushed_ == own_.count) return;
    // With 4 quads submitted and 7 written, first is 4 and count is 3, so the draw starts at
    // vertex 24 and has 6 triangles.
    const auto first = uint32_t(std::exchange(flushed_, own_.count)), count = uint32_t(own_.count) - first;
    Block &block = *blocks_[blocksUsed_ - 1];
    block.vertices.Take(count * uint32_t(sizeof(TextQuad)));
    IRenderContext &context = TakeContext();
    context.SetTexture(0, own_.texture);
    // The layer is read here and not in Add, so quads that should keep their layer must be flushed
    // before SetLayer.
    context.SetSortLayer(layer_);
    context.SetSource(block.source.get());
    context.SetRange({.firstVertex = first * 6, .primitiveCount = count * 2});
    renderer_->SubmitRenderContext(context);
}

void TextQuads::Commit() {
    for (size_t i = 0; i < blocksUsed_; ++i) {
        Block &block = *blocks_[i];
        if (block.vertices.CreateDeviceBuffer()) block.vertices.Flush();
        // Submitted contexts refer to the source and not to the device buffer, so it can still be
        // bound this late.
        block.source->SetStream(0, block.vertices.GetDeviceBuffer());
    }
}

} // namespace kivo::render
