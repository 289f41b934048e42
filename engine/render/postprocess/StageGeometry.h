#pragma once

#include "engine/math3d/Vector.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/resource/ITexture.h"

#include <vector>

namespace kivo::render {

class RenderContext;

// How the parts of a picture, from 0 at its top left to 1 at its bottom right, become the vertices of a draw. The one
// place that knows which way is up.
struct QuadMapping {
    math3d::Rect corners;     // where the whole picture goes: pixels, or clip space
    TextureSize target;       // the pixels that it covers there
    math3d::Vector2 shown;    // how much of the textures it takes, from their top left
    bool halfPixel = false;   // DeviceCaps::halfPixelOffset
    bool bottomFirst = false; // DeviceCaps::bottomLeftTargets

    math3d::Vector2 GetPosition(float x, float y) const;
    math3d::Vector2 GetTexCoord(float x, float y) const;
    bool operator==(const QuadMapping &) const = default;
};

inline constexpr math3d::Rect kWholePicture{0, 0, 1, 1};
inline constexpr math3d::Rect kClipSpace{-1, 1, 1, -1};

// What one command of a stage draws: quads or a box, with the render context that draws them at once, without depth
// and from textures that do not repeat. It holds the textures that it was given. Main thread.
class StageGeometry {
public:
    static constexpr uint32_t kTextureSlots = 8;

    // Null when the device refuses. Vertices have a position, which is of MaskPosition or MaskPositionT, white, and
    // texture coordinates.
    static std::unique_ptr<StageGeometry> MakeQuads(VertexMask position, int32_t count);
    // From -1 to 1.
    static std::unique_ptr<StageGeometry> MakeBox();
    StageGeometry(const StageGeometry &) = delete;
    ~StageGeometry();

    // A quad for each part, as far as there is room. What has not changed costs a comparison.
    void SetQuads(const QuadMapping &mapping, std::span<const math3d::Rect> parts);
    void SetTexture(uint32_t slot, ITexture *texture);
    // Its shader's depth counts, where nothing nearer is there, and no colour.
    void DrawOnlyDepth();
    void Draw(IMaterial &material);

private:
    explicit StageGeometry(IPrimitives &primitives);
    static std::unique_ptr<StageGeometry> Make(PrimitiveKind kind, uint32_t mask, int32_t count, int32_t vertices);

    IPrimitives &primitives_;
    RenderContext &context_;
    QuadMapping mapping_;
    std::vector<math3d::Rect> parts_;
};

} // namespace kivo::render
