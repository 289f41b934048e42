/*
 * Turns effect quads into vertices in the layout that their shader needs. Init chooses the shape
 * once, and Write then emits one vertex per corner or outline point. For the fade layout,
 * FindFadeParams picks the parameter names, and SampleFadeParams must refresh their values before
 * Write copies them into each vertex.
 */
#include "engine/world/sfx/draw/SfxQuads.h"

#include "engine/render/effect/IParamTable.h"
#include "engine/world/sfx/ShaderParamSet.h"
#include "engine/world/sfx/data/GeometrySfxBaseData.h"

namespace kivo::world {

using math3d::Vector2;

namespace {

constexpr Vector2 kCorners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

Vector2 Within(const math3d::Rect &rect, const Vector2 &point) {
    return {rect.left + (rect.right - rect.left) * point.x, rect.top + (rect.bottom - rect.top) * point.y};
}

template <class Vertex>
void Append(std::byte *&out, const Vertex &vertex) {
    std::memcpy(out, &vertex, sizeof vertex);
    out += sizeof vertex;
}

} // namespace

SheetFrame SheetFrame::At(render::ITexture &sheet, float time, bool blends) {
    render::TextureFrame frame, next;
    const float passed = sheet.GetFrameAtTime(time, frame);
    if (blends) sheet.GetNextFrameAtTime(time, next);
    // The weight belongs to the next frame's blend and falls as `passed` grows: 0.25 gives 0.75,
    // and 1 or more gives 0. Without blending, next.uv keeps its default.
    return {frame.uv, next.uv, passed < 1 ? 1 - passed : 0};
}

float GetStartPhase(const render::ITexture &sheet, int32_t startFrame, bool runsByTime) {
    constexpr float kWellInside = 0.01f; // frames; keeps rounding from selecting the previous one
    // Frame 3 of 8 gives 0.375, or 3.01 / 8 = 0.37625 when run by time. A sheet that reports no
    // frames counts as one, which avoids dividing by zero.
    return (float(startFrame) + (runsByTime ? kWellInside : 0)) / float(std::max(sheet.GetFrameCount(), 1));
}

void SfxQuadWriter::Init(const GeometrySfxBaseData &record, const TextureTrimInfo &outline, bool blendsFrames) {
    // The order sets the priority: a fade technique rules out frame blending, and either of them
    // ignores the outline and uses a full quad.
    if (record.decalTech.find("fadeout_shader.fx::TShader") != std::string::npos) {
        shape_ = SfxShape::Quad(SfxLayout::Fade);
    } else if (blendsFrames) {
        shape_ = SfxShape::Quad(SfxLayout::Blend);
    } else if (!outline.vertices.empty()) {
        outline_ = outline.vertices;
        shape_ = {SfxLayout::Plain, uint32_t(outline_.size()), outline.indices};
    }
}

void SfxQuadWriter::FindFadeParams(const render::IParamTable &table) {
    for (int32_t i = 0; const render::ParamItem *item = table.GetItem(i); ++i)
        if (item->type == render::ParamValueType::Float && !item->name.empty()) fadeNames_.push_back(item->name);
    // Sorting makes a parameter's slot depend on its name, not on its place in the table. Only the
    // first four names are kept, as a vertex has room for four values. The list is not cleared
    // first, so it should be empty before the call.
    std::ranges::sort(fadeNames_);
    fadeNames_.resize(std::min(fadeNames_.size(), fadeValues_.size()));
}

void SfxQuadWriter::SampleFadeParams(const render::IParamTable &table, const ShaderParamSet *params, float time) {
    for (size_t i = 0; i < fadeNames_.size(); ++i) {
        // A value that the effect supplies for this time takes precedence over the one in the
        // material's table.
        if (const std::optional value = params ? params->FloatAt(fadeNames_[i], time) : std::nullopt)
            fadeValues_[i] = *value;
        else
            table.GetFloat(fadeNames_[i], fadeValues_[i]);
    }
}

void SfxQuadWriter::Write(const SfxQuad &quad, std::byte *out) const {
    if (IsPlain()) return WritePlain(quad.center, quad.right, quad.up, quad.color, quad.frame.uv, out);
    for (const Vector2 &point : outline_.empty() ? kCorners : outline_) {
        // Points run from 0 to 1 with y downwards, while `right` and `up` are half extents: {0, 0}
        // lands at center - right + up. The same point selects the texture coordinates, so a
        // trimmed outline does not shift the picture.
        const math3d::Vector3 position =
            ToVector3(quad.center + quad.right * (2 * point.x - 1) + quad.up * (1 - 2 * point.y));
        const Vector2 uv = Within(quad.frame.uv, point);
        switch (shape_.layout) {
        case SfxLayout::Plain:
            Append(out, SfxVertex{position, quad.color, uv});
            break;
        case SfxLayout::Blend:
            // The multiplication repeats the weight's byte in all four channels: 0.75 becomes 191,
            // or 0xBF, and then 0xBFBFBFBF.
            Append(out, SfxBlendVertex{position, quad.color, uint32_t(quad.frame.weight * 255) * 0x01010101, uv,
                                       Within(quad.frame.nextUv, point)});
            break;
        case SfxLayout::Fade:
            const auto &[a, b, c, d] = fadeValues_;
            Append(out, SfxFadeVertex{position, quad.color, uv, point, {a, b, c, d}});
            break;
        }
    }
}

} // namespace kivo::world
