#pragma once

#include "engine/render/geometry/IVertexBuffer.h"
#include "engine/render/material/IMaterial.h"
#include "engine/terrain/ChunkData.h"
#include "engine/terrain/TerrainFile.h"
#include "engine/world/scene/IScene.h"

#include <map>

namespace kivo::terrain {

using Buffer = std::shared_ptr<rm::KVResource>;

struct IndexBuffer {
    Buffer buffer; // null without a triangle, and when the device refuses
    uint32_t triangleCount = 0;

    static IndexBuffer Create(const Indices &indices);
};

// What the chunks of one terrain are drawn with: buffers, materials, and what scripts have set for all of them.
// Terrain and chunks own it together. Main thread only.
class TerrainStyle {
public:
    // A chunk takes these when they change, and whenever it is activated.
    struct Settings {
        bool isVisible = true;
        std::vector<world::SceneMacro> macros;
        bool hasShadows = false; // the world's switch
        std::array<render::TexturePtr, 4> textures;
        uint32_t waterKind = 0;
    };
    Settings settings;

    // Null, or why it has failed. `path` is the terrain's, without an extension.
    const char *Init(const TerrainFile &file, const std::string &path);

    // Without indices. Null when the device refuses.
    common::Held<render::IVertexBuffer> CreateGroundVertices(const ChunkData &data) const;
    common::Held<render::IVertexBuffer> CreateWaterVertices(const ChunkWater &water) const;
    // Made at the first request.
    const IndexBuffer &GetIndices(const Resolutions &resolutions);

    // With the chunk's textures and the settings' macros. Null when its effect has no technique for the ground.
    render::MaterialPtr CreateGroundMaterial(const ChunkData &data);
    // Null for a terrain that leaves its water to the water technique.
    render::MaterialPtr CreateWaterMaterial() const;
    // Takes another technique only if a macro differs.
    void ApplyMacros(render::IMaterial &material) const;

private:
    const char *InitWater(const TerrainFile &file, const std::string &path);
    const render::IMaterial *GetPrototype(const ChunkData &data);

    int dimension_ = 0;
    bool isTransposed_ = false;
    std::array<float, ChunkData::kMostLayers> tilings_ = {};
    render::IVertexFormat *groundFormat_ = nullptr, *waterFormat_ = nullptr;
    Buffer grid_, whiteColors_, waterGrid_;
    render::MaterialPtr water_;
    std::map<Resolutions, IndexBuffer> indices_;
    // By effect, and whether there are a light map and normal textures.
    std::map<std::tuple<std::string, bool, bool>, render::MaterialPtr> prototypes_;
};

} // namespace kivo::terrain
