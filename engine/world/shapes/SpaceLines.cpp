/*
 * Keeps vertices and indices in main memory, next to a batch of the renderer that draws them. Init
 * sizes both. The editing functions change only the copy in memory, and Draw uploads it, so an
 * edit needs no commit and shows at the next draw. Render and DrawIfTopMost divide the drawing by
 * isTopMost_, so that one of them skips the object.
 */
#include "engine/world/shapes/SpaceLines.h"

#include "engine/device/VertexColor.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/pipeline/IRenderContext.h"

#include <cfloat>

namespace kivo::world {

using namespace render;

SpaceLinesFactory &SpaceLinesFactory::Instance() {
    static auto &factory = *new SpaceLinesFactory;
    return factory;
}

ISpaceLines *SpaceLinesFactory::CreateSpaceLines(LineType type, bool hasVertexColors, math3d::Color32 color) {
    auto *lines = new SpaceLines(type, hasVertexColors, color);
    Adopt(*lines);
    return lines;
}

void SpaceLines::OnAttach(ISpaceNode &node) {
    // Practically infinite, but the radius still fits a float.
    constexpr float kFar = 1e15f;
    RegisteredObject::OnAttach(node);
    // With bounds this large, the lines can be edited freely without updating the bounds of the
    // node.
    node.SetBounding(CubeAround({}, kFar), BoundsSpace::Local);
}

// --- Allocation

bool SpaceLines::Init(int32_t lines, int32_t vertices) {
    constexpr int32_t kMax = 1 << 24;
    if (lines < 0 || vertices < 0 || lines > kMax || vertices > kMax) return false;
    if (type_ == LineType::List || type_ == LineType::Strip) {
        const bool isList = type_ == LineType::List;
        // Three lines need 6 vertices as a list, but 4 as a strip, where neighbors share one.
        if (lines > 0) vertices = isList ? 2 * lines : lines + 1;
        // Five vertices make 2 lines as a list, with one left over, and 4 as a strip.
        lines = isList ? vertices / 2 : vertices - 1;
    } else if ((type_ == LineType::Indexed) != (lines > 0)) {
        // Indexed lines need a line count. An unknown type must not have one: it gets vertices,
        // but no batch.
        return false;
    }
    // Also catches a strip without vertices, for which `lines` is -1 by now.
    if (vertices == 0) return false;

    // The new batch is created before anything is replaced, so a failure here leaves the old lines
    // intact. A single vertex makes no line and needs no batch.
    PrimitivesPtr batch = lines > 0 ? CreateBatch(lines, vertices) : nullptr;
    if (lines > 0 && !batch) return false;
    batch_ = std::move(batch);
    lineCount_ = lines;
    vertices_.assign(size_t(vertices) * GetStride(), {});
    indices_.assign(type_ == LineType::Indexed ? 2 * size_t(lines) : 0, 0);
    // The new vertices are all zero, including their colors, so they get the object's color here.
    SetColor(color_);
    return true;
}

PrimitivesPtr SpaceLines::CreateBatch(int32_t lines, int32_t vertices) const {
    PrimitivesPtr batch =
        CreatePrimitives(type_ == LineType::Strip ? PrimitiveKind::LineStrip : PrimitiveKind::LineList,
                         hasVertexColors_ ? MaskPosition | MaskColor : MaskPosition);
    if (!batch) return nullptr;
    batch->SetName("SpaceLines - m_vertex");
    if (!batch->Create(lines, vertices, type_ == LineType::Indexed)) return nullptr;
    // The constant color is the one that Draw passes to the batch.
    const SimpleColor color = hasVertexColors_ ? SimpleColor::Vertex : SimpleColor::Constant;
    batch->SetTechnique(common::g_interfaces.renderer->GetSimpleTechnique(SimplePosition::World, color).get());
    return batch;
}

// Counts the lines that the stored data can form. This is independent of lineCount_, which Draw
// checks, so lines can still be read and transformed while their drawing is off.
int32_t SpaceLines::CountLines() const {
    if (!batch_) return 0;
    if (type_ == LineType::Indexed) return GetIndexCount() / 2;
    return type_ == LineType::List ? GetVertexCount() / 2 : GetVertexCount() - 1;
}

// --- Editing

void SpaceLines::SetVertex(int32_t index, const Vector3 &position, std::optional<Color32> color) {
    if (!HasVertex(index)) return;
    std::memcpy(&vertices_[index * GetStride()], &position, sizeof position);
    if (color) SetVertexColor(index, *color);
}

void SpaceLines::GetVertex(int32_t index, Vector3 &position, Color32 *color) const {
    if (!HasVertex(index)) return;
    std::memcpy(&position, &vertices_[index * GetStride()], sizeof position);
    if (color && hasVertexColors_) *color = GetVertexColor(index);
}

void SpaceLines::SetVertexColor(int32_t index, Color32 color) {
    if (!hasVertexColors_ || !HasVertex(index)) return;
    const uint32_t stored = device::ToVertexColor(color);
    // The color directly follows the position in the record of a vertex.
    std::memcpy(&vertices_[index * GetStride() + sizeof(Vector3)], &stored, sizeof stored);
}

math3d::Color32 SpaceLines::GetVertexColor(int32_t index) const {
    if (!hasVertexColors_ || !HasVertex(index)) return color_;
    uint32_t stored = 0;
    std::memcpy(&stored, &vertices_[index * GetStride() + sizeof(Vector3)], sizeof stored);
    // The same conversion serves both directions, so it must be its own inverse.
    return device::ToVertexColor(stored);
}

void SpaceLines::SetColor(Color32 color) {
    color_ = color;
    for (int32_t i = 0; hasVertexColors_ && i < GetVertexCount(); ++i) SetVertexColor(i, color);
}

void SpaceLines::SetIndex(int32_t index, int32_t vertex) {
    if (index >= 0 && index < GetIndexCount() && HasVertex(vertex)) indices_[index] = uint16_t(vertex);
}

std::pair<int32_t, int32_t> SpaceLines::GetEnds(int32_t line) const {
    if (type_ == LineType::Indexed) return {indices_[2 * line], indices_[2 * line + 1]};
    return type_ == LineType::List ? std::pair(2 * line, 2 * line + 1) : std::pair(line, line + 1);
}

void SpaceLines::GetLine(int32_t line, Vector3 &a, Vector3 &b) const {
    if (line < 0 || line >= CountLines()) return;
    GetVertex(GetEnds(line).first, a);
    GetVertex(GetEnds(line).second, b);
}

void SpaceLines::Transform(const math3d::Matrix &matrix, int32_t first, int32_t count) {
    // A `first` equal to the number of lines is kept, and then nothing is transformed.
    if (first < 0 || first > CountLines()) first = 0;
    // Comparing with the remaining lines, instead of adding `first` and `count`, cannot overflow.
    if (count < 0 || count > CountLines() - first) count = CountLines() - first;
    std::vector<bool> isDone(GetVertexCount());
    for (int32_t line = first; line < first + count; ++line)
        for (const int32_t vertex : {GetEnds(line).first, GetEnds(line).second}) {
            if (isDone[vertex]) continue;
            isDone[vertex] = true;
            Vector3 position;
            GetVertex(vertex, position);
            SetVertex(vertex, TransformPointAffine(position, matrix));
        }
}

// The space and the counts stay. All vertices move to the origin, and stored colors become 0
// rather than color_.
void SpaceLines::Clear() {
    std::ranges::fill(vertices_, std::byte());
    std::ranges::fill(indices_, 0);
}

// --- Drawing

void SpaceLines::Render(ISceneContext &, RenderPass) {
    if (!isTopMost_) Draw();
}

void SpaceLines::DrawIfTopMost() {
    if (isTopMost_) Draw();
}

void SpaceLines::Draw() {
    // Init sets the count to 0 if it creates no batch, and the code below needs one.
    if (lineCount_ == 0) return;
    // If a list has an odd number of vertices, the batch does not have the last one.
    std::memcpy(batch_->LockVertices(), vertices_.data(), batch_->GetVerticesInUse() * GetStride());
    batch_->UnlockStreamVertices(0);
    if (!indices_.empty()) {
        std::ranges::copy(indices_, batch_->LockIndices());
        batch_->UnlockIndices();
    }
    batch_->SetColor(color_);
    // Set for each draw, since Init replaces the batch and its states with it. Top-most lines
    // ignore the depth of the scene and leave it unchanged.
    batch_->SetDepthState({.test = !isTopMost_, .write = !isTopMost_});
    batch_->GetRenderContext()->SetSortLayer(isTopMost_ ? layer::TopMost : layer::Opaque);
    // Needs a node, unlike PrimObject::Draw.
    batch_->SetWorldMatrix(GetSpaceNode()->GetWorldMatrix());
    batch_->Render();
}

} // namespace kivo::world
