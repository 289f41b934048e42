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
    Buffer buffer; // null if there are no triangles, or if the device fails
    uint32_t triangleCount = 0;

    static IndexBuffer Create(const Indices &indices);
};

// The buffers, materials, and settings with which the chunks of one terrain are drawn. Shared by the terrain and its
// chunks. Main thread only.
class TerrainStyle {
public:
    // A chunk applies these when they change, and when it is activated.
    struct Settings {
        bool isVisible = true;
        std::vector<world::SceneMacro> macros;
        bool hasShadows = false; // the world's setting
        std::array<render::TexturePtr, 4> textures;
        uint32_t waterKind = 0;
    };
    Settings settings;

    // Returns null, or an error message. `path` is the terrain's, without an extension.
    const char *Init(const TerrainFile &file, const std::string &path);

    // Without indices. Return null if the device fails.
    common::Held<render::IVertexBuffer> CreateGroundVertices(const ChunkData &data) const;
    common::Held<render::IVertexBuffer> CreateWaterVertices(const ChunkWater &water) const;
    // Created when first needed.
    const IndexBuffer &GetIndices(const Resolutions &resolutions);

    // Sets the chunk's textures and the macros of the settings. Returns null if the effect has no technique for the
    // ground.
    render::MaterialPtr CreateGroundMaterial(const ChunkData &data);
    // Returns null if the terrain leaves its water to the water technique.
    render::MaterialPtr CreateWaterMaterial() const;
    // Only changes the technique if a macro has changed.
    void ApplyMacros(render::IMaterial &material) const;

private:
    const char *InitWater(const TerrainFile &file, const std::string &path);
    const render::IMaterial *GetPrototype(const ChunkData &data);

    int dimension_ = 0;
    bool isTransposed_ = false;
    std::array<float, ChunkData::kMaxLayers> tilings_ = {};
    render::IVertexFormat *groundFormat_ = nullptr, *waterFormat_ = nullptr;
    Buffer grid_, whiteColors_, waterGrid_;
    render::MaterialPtr water_;
    std::map<Resolutions, IndexBuffer> indices_;
    // The key is the effect, and whether there are a light map and normal textures.
    std::map<std::tuple<std::string, bool, bool>, render::MaterialPtr> prototypes_;
};

} // namespace kivo::terrain
