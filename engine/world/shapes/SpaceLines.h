#pragma once

#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/objects/RegisteredObject.h"
#include "engine/world/objects/SimpleMgr.h"
#include "engine/world/shapes/Gizmos.h"
#include "engine/world/shapes/ISpaceLines.h"
#include "engine/world/shapes/OwnPrimitives.h"

namespace kivo::world {

class Scene;

class SpaceLinesFactory final : public ObjectFactory {
public:
    static constexpr uint32_t kTypeId = TypeId::kLine;
    static SpaceLinesFactory &Instance();

    // Creates an object without a node and without vertices. The caller owns it.
    ISpaceLines *CreateSpaceLines(LineType type, bool hasVertexColors, math3d::Color32 color = 0xFFFFFFFF);

private:
    SpaceLinesFactory() : ObjectFactory("Line", "SpaceLines") {}
};

// The shapes are in SpaceLinesShapes.cpp.
class SpaceLines final : public RegisteredObject<ISpaceLines, SpaceLinesFactory> {
public:
    SpaceLines(LineType type, bool hasVertexColors, Color32 color)
        : color_(color), type_(type), hasVertexColors_(hasVertexColors) {}

    void OnAttach(ISpaceNode &node) override;
    void Render(render::ISceneContext &, RenderPass) override;
    void DrawIfTopMost();

    bool Init(int32_t lines, int32_t vertices) override;
    void InitRect(float width, float height) override;
    void InitArc(float radius, float degrees, int32_t segments) override;
    void InitSphere() override;
    void InitBox(const Vector3 &half, const Vector3 &center) override;
    void InitBoxCorners(const Vector3 &half, const Vector3 &center) override;
    void InitCross(float size) override;
    void InitArrow(float length) override;
    void InitAxes(float length, bool simple) override;
    void InitAxesGizmo(float length) override;
    void InitGridXY(float cellWidth, float cellHeight, int32_t columns, int32_t rows) override;
    void InitGridXZ(float cellWidth, float cellDepth, int32_t columns, int32_t rows) override;

    void SetVertex(int32_t index, const Vector3 &position, std::optional<Color32> color = {}) override;
    void GetVertex(int32_t index, Vector3 &position, Color32 *color = nullptr) const override;
    void SetVertexColor(int32_t index, Color32 color) override;
    Color32 GetVertexColor(int32_t index) const override;
    void SetIndex(int32_t index, int32_t vertex) override;
    void GetLine(int32_t line, Vector3 &a, Vector3 &b) const override;
    void Transform(const math3d::Matrix &matrix, int32_t first, int32_t count) override;
    void Clear() override;
    std::span<std::byte> GetVertexData() override { return vertices_; }
    int32_t GetVertexCount() const override { return int32_t(vertices_.size() / GetStride()); }
    std::span<const uint16_t> GetIndexData() const override { return indices_; }

    void SetColor(Color32 color) override;
    Color32 GetColor() const override { return color_; }
    void SetTopMost(bool on) override { isTopMost_ = on; }
    void SetLineCount(int32_t count) override { lineCount_ = std::clamp(count, 0, CountLines()); }
    int32_t GetLineCount() const override { return lineCount_; }

private:
    size_t GetStride() const { return sizeof(Vector3) + (hasVertexColors_ ? sizeof(Color32) : 0); }
    bool HasVertex(int32_t index) const { return index >= 0 && index < GetVertexCount(); }
    // Number of lines in the data.
    int32_t CountLines() const;
    std::pair<int32_t, int32_t> GetEnds(int32_t line) const;
    PrimitivesPtr CreateBatch(int32_t lines, int32_t vertices) const;
    void Draw();

    // Allocates space if there is none.
    void Prepare(LineType type, int64_t lines, int32_t vertices = 0);
    void SetShape(LineType type, std::span<const Vector3> points, std::span<const uint16_t> indices = {});
    void SetAxes(std::span<const Vector3, 7> alongX, std::span<const uint16_t> indices, std::array<Color32, 3> colors);
    void SetGrid(Vector3 across, Vector3 along, int32_t columns, int32_t rows);

    std::vector<std::byte> vertices_;
    std::vector<uint16_t> indices_;
    PrimitivesPtr batch_; // null if there is no space for a line
    int32_t lineCount_ = 0;
    Color32 color_;
    LineType type_;
    bool hasVertexColors_;
    bool isTopMost_ = false;
};

class SpaceLinesMgr final : public SimpleMgr {
public:
    static constexpr uint32_t kTypeId = TypeId::kLine;
    explicit SpaceLinesMgr(Scene &scene) : SimpleMgr("Line", kTypeId), gizmos_(scene) {}

    // Call after the scene's passes, which draw the lines that are not top-most.
    void Render() { ForEachVisible(&SpaceLines::DrawIfTopMost); }
    Gizmos &GetGizmos() { return gizmos_; }

private:
    Gizmos gizmos_;
};

} // namespace kivo::world
