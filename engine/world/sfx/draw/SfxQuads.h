#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/world/sfx/Float4.h"
#include "engine/world/sfx/draw/SfxVertex.h"

#include <array>
#include <cstring>
#include <vector>

// What sprites and particles share: a picture on a parallelogram, in one of the three layouts or cut to its outline.

namespace kivo::render {
class IParamTable;
}

namespace kivo::world {

class GeometrySfxBaseData;
class ShaderParamSet;
struct TextureTrimInfo;

// The part of a texture that shows.
struct SheetFrame {
    // Milliseconds. The next frame is only found where it is blended in.
    static SheetFrame At(render::ITexture &sheet, float time, bool blends);

    math3d::Rect uv = render::kWholeTexture, nextUv = render::kWholeTexture;
    float weight = 1; // of the first
};

// Where a sheet begins that starts at that frame, as a share of its length.
float GetStartPhase(const render::ITexture &sheet, int32_t startFrame, bool runsByTime);

struct SfxQuad {
    Float4 center;
    Float4 right, up; // from there to the picture's edges
    uint32_t color;   // of ToVertexColor
    SheetFrame frame;
};

// Writes the quads of one effect. Hot.
class SfxQuadWriter {
public:
    // The outline is borrowed.
    void Init(const GeometrySfxBaseData &record, const TextureTrimInfo &outline, bool blendsFrames);
    // The layout Fade carries the first four of the table's floats, by their names.
    void FindFadeParams(const render::IParamTable &table);
    // For the quads from now on: as the parameters are at that time of a life, or else as they stand in the table.
    void SampleFadeParams(const render::IParamTable &table, const ShaderParamSet *params, float time);

    const SfxShape &GetShape() const { return shape_; }
    bool IsPlain() const { return shape_.layout == SfxLayout::Plain && outline_.empty(); }

    // GetShape().GetBytes() of them.
    void Write(const SfxQuad &quad, std::byte *out) const;
    // What that does where IsPlain.
    static void WritePlain(Float4 center, Float4 right, Float4 up, uint32_t color, const math3d::Rect &uv,
                           std::byte *bytes) {
        const Float4 rising = up + right, falling = up - right;
        const Float4 colors = _mm_castsi128_ps(_mm_cvtsi32_si128(int(color)));
        // Each store but the last reaches into the next vertex, which comes after it.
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
