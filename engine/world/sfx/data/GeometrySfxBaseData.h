#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/resource/ITexture.h"
#include "engine/world/sfx/data/SfxBaseData.h"
#include "engine/world/sfx/data/SfxShaderComponent.h"

namespace kivo::world {

// Outline of the opaque part of a texture, which is drawn instead of the full quad. Either valid or empty.
struct TextureTrimInfo {
    static constexpr size_t kMaxVertices = 17, kRingVertices = 8;

    void Load(const utils::XmlDoc &element);

    bool insideTrimming = false; // a ring of four outer and four inner corners; else a convex polygon
    std::vector<math3d::Vector2> vertices;
    std::vector<uint32_t> indices; // triangle list
};

// Base class of the records of all drawn effects.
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
    render::TechniquePtr technique; // named by decalTech, or null
    SfxShaderComponent shaderComponent;

protected:
    using SfxBaseData::SfxBaseData;
    bool Load(const utils::XmlDoc &element) override;

    bool HasFramesToBlend() const { return HasSheet() && texture->GetFrameCount() > 1; }
    static bool CanBeSoft(uint32_t dirType);
    void LoadOutline(const utils::XmlDoc &element, TextureTrimInfo &outline) const;
};

} // namespace kivo::world
