#pragma once

#include "engine/math3d/Vector.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/resource/ITexture.h"

#include <vector>

namespace kivo::render {

class RenderContext;

// Converts positions in a picture, from 0,0 at the top left to 1,1 at the bottom right, to the vertices of a draw. No
// other code of the pipeline needs to know whether y points up or down.
struct QuadMapping {
    math3d::Rect corners;     // of the whole picture: in pixels or clip space
    TextureSize target;       // size of the covered area in pixels
    math3d::Vector2 shown;    // part of the textures that is used, from their top left
    bool halfPixel = false;   // DeviceCaps::halfPixelOffset
    bool bottomFirst = false; // DeviceCaps::bottomLeftTargets

    math3d::Vector2 GetPosition(float x, float y) const;
    math3d::Vector2 GetTexCoord(float x, float y) const;
    bool operator==(const QuadMapping &) const = default;
};

inline constexpr math3d::Rect kWholePicture{0, 0, 1, 1};
inline constexpr math3d::Rect kClipSpace{-1, 1, 1, -1};

// What one command of a stage draws: quads or a box, with its render context. Draws immediately, without a depth test,
// and with clamped textures. Keeps references to its textures. Main thread only.
class StageGeometry {
public:
    static constexpr uint32_t kTextureSlots = 8;

    // The vertices have a position, a white color, and texture coordinates. `position` is MaskPosition or
    // MaskPositionT. Null if the device fails.
    static std::unique_ptr<StageGeometry> MakeQuads(VertexMask position, int32_t count);
    // A box from -1 to 1 on each axis.
    static std::unique_ptr<StageGeometry> MakeBox();
    StageGeometry(const StageGeometry &) = delete;
    ~StageGeometry();

    // Sets a quad for each part, up to the `count` of MakeQuads. Cheap if nothing has changed.
    void SetQuads(const QuadMapping &mapping, std::span<const math3d::Rect> parts);
    void SetTexture(uint32_t slot, ITexture *texture);
    // From now on draws no color, only the depth from the shader, with a depth test.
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
