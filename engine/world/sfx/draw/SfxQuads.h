#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/world/sfx/Float4.h"
#include "engine/world/sfx/draw/SfxVertex.h"

#include <array>
#include <cstring>
#include <vector>

// Textured quads for sprites and particles, in one of the three vertex layouts or trimmed to an outline.

namespace kivo::render {
class IParamTable;
}

namespace kivo::world {

class GeometrySfxBaseData;
class ShaderParamSet;
struct TextureTrimInfo;

// The visible part of a texture. For sheets also the next frame, if the two are blended.
struct SheetFrame {
    // `time` is in milliseconds. The next frame is only set if `blends` is.
    static SheetFrame At(render::ITexture &sheet, float time, bool blends);

    math3d::Rect uv = render::kWholeTexture, nextUv = render::kWholeTexture;
    float weight = 1; // of the first frame
};

// The phase at which a sheet starts with the given frame, from 0 to 1.
float GetStartPhase(const render::ITexture &sheet, int32_t startFrame, bool runsByTime);

struct SfxQuad {
    Float4 center;
    Float4 right, up; // from the center to the edges of the picture
    uint32_t color;   // from ToVertexColor
    SheetFrame frame;
};

// Writes the quads of one effect. Hot path.
class SfxQuadWriter {
public:
    // The outline must outlive the writer.
    void Init(const GeometrySfxBaseData &record, const TextureTrimInfo &outline, bool blendsFrames);
    // For SfxLayout::Fade, whose vertices carry the first four float parameters of the table, in alphabetical order.
    void FindFadeParams(const render::IParamTable &table);
    // Sets the parameters of the quads that follow: from `params` at the life fraction `time`, or else from the table.
    void SampleFadeParams(const render::IParamTable &table, const ShaderParamSet *params, float time);

    const SfxShape &GetShape() const { return shape_; }
    bool IsPlain() const { return shape_.layout == SfxLayout::Plain && outline_.empty(); }

    // Writes GetShape().GetBytes() bytes.
    void Write(const SfxQuad &quad, std::byte *out) const;
    // The same for the case that IsPlain() is true.
    static void WritePlain(Float4 center, Float4 right, Float4 up, uint32_t color, const math3d::Rect &uv,
                           std::byte *bytes) {
        const Float4 rising = up + right, falling = up - right;
        const Float4 colors = _mm_castsi128_ps(_mm_cvtsi32_si128(int(color)));
        // Each store but the last overlaps the next vertex, which is written afterwards.
        const auto write = [&](size_t vertex, Float4 position, float u, float v) {
            std::byte *out = bytes + vertex * sizeof(SfxVertex);
            Store4(out, position);
            Store4(out + offsetof(SfxVertex, color), _mm_move_ss(Float4{0, u, v}, colors));
        };
        write(0, center + falling, uv.left, uv.top);
        write(1, center + rising, uv.right, uv.top);
        write(2, center - falling, uv.right, uv.bottom);
        Store4(bytes + 72, center - rising);
        auto &last = reinterpret_cast<SfxVertex *>(bytes)[3];
        last.color = color;
        last.uv = {uv.left, uv.bottom};
    }

private:
    SfxShape shape_ = SfxShape::Quad();
    std::span<const math3d::Vector2> outline_;
    std::vector<std::string> fadeNames_;
    std::array<float, 4> fadeValues_ = {};
};

} // namespace kivo::world
