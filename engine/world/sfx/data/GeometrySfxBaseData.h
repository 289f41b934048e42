#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/resource/ITexture.h"
#include "engine/world/sfx/data/SfxBaseData.h"
#include "engine/world/sfx/data/SfxShaderComponent.h"

namespace kivo::world {

// The outline of what is not transparent in a texture, which is drawn in place of the whole square. Either it is sound,
// or it is empty.
struct TextureTrimInfo {
    static constexpr size_t kMostVertices = 17, kRingVertices = 8;

    void Load(const utils::XmlDoc &element);

    bool insideTrimming = false; // a ring of four outer and four inner corners; else a convex polygon
    std::vector<math3d::Vector2> vertices;
    std::vector<uint32_t> indices; // of triangles
};

// What the records of all drawn kinds share.
class GeometrySfxBaseData : public SfxBaseData {
public:
    bool HasSheet() const { return texture && texture->GetType() == render::TextureKind::Sprite; }

    float roundRadius = 0;
    float depthBiasWorld = 0;
    bool enableZBuffer = true;
    std::string effectColorName;
    uint32_t blendMode = 1;
    render::TexturePtr texture; // null when it names none
    std::string decalTech;
    render::TechniquePtr technique; // of that name; null without one
    SfxShaderComponent shaderComponent;

protected:
    using SfxBaseData::SfxBaseData;
    bool Load(const utils::XmlDoc &element) override;

    bool HasFramesToBlend() const { return HasSheet() && texture->GetFrameCount() > 1; }
    static bool CanBeSoft(uint32_t dirType);
    void LoadOutline(const utils::XmlDoc &element, TextureTrimInfo &outline) const;
};

} // namespace kivo::world
