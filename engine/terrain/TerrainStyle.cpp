/*
 * Builds what the chunks of a terrain are drawn with: vertex and index buffers, and materials for
 * ground and water. Init must succeed first, since it sets the dimension, the vertex formats and
 * the shared grids that the other methods use. A chunk's own vertices are then joined with those
 * grids as parallel streams, and its indices come from a cache keyed by resolution. Ground
 * materials are clones of prototypes kept per effect and texture use, so that each chunk can hold
 * its own textures. The public settings reach the materials through ApplyMacros.
 */
#include "engine/terrain/TerrainStyle.h"

#include "engine/game/IResFileSystem.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/render/material/IMaterialGroupData.h"
#include "engine/render/resource/TexturePart.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::terrain {

using common::g_interfaces;
using device::Semantic;
using math3d::Vector2;
using render::MaterialPtr;
using render::ShaderSemantic;

namespace {

constexpr const char *kGroundEffect = "shader\\terrain.fx";
constexpr const char *kColorParams[] = {"Tex_terrain_color0", "Tex_terrain_color1", "Tex_terrain_color2",
                                        "Tex_terrain_color3"};
constexpr const char *kNormalParams[] = {"Tex_terrain_normal0", "Tex_terrain_normal1", "Tex_terrain_normal2",
                                         "Tex_terrain_normal3"};
constexpr uint32_t kFlatNormal = 0xFF8080FF;

// --- Buffers

struct GridVertex {
    Vector2 layers, lightMap;
};
struct WaterGridVertex {
    math3d::Vector3 position;
    Vector2 uv;
};

struct Element {
    uint32_t stream;
    Semantic semantic;
    uint32_t floats; // 0: a color
};
constexpr auto kSecondUV = Semantic(uint32_t(Semantic::TexCoord0) + 1);
// Stream 0 holds the chunk's own vertices, 1 the colors and 2 the shared grid.
// CreateGroundVertices must list its buffers in this order.
constexpr Element kGroundLayout[] = {{0, Semantic::Position, 3}, {0, Semantic::Normal, 3},    {0, Semantic::Tangent, 3},
                                     {1, Semantic::Color0, 0},   {2, Semantic::TexCoord0, 2}, {2, kSecondUV, 2}};
constexpr Element kWaterLayout[] = {
    {0, Semantic::Position, 3}, {0, Semantic::TexCoord0, 2}, {1, kSecondUV, 4}, {1, Semantic::Color0, 0}};

render::IVertexFormat *GetFormat(std::span<const Element> layout) {
    using device::ComponentType;
    device::VertexElements elements;
    for (const auto &[stream, semantic, floats] : layout)
        elements.Add(
            {semantic, floats ? ComponentType::Float : ComponentType::UByte, floats ? floats : 4, !floats, !floats});
    auto assignment = std::make_shared<device::StreamAssignment>(elements);
    for (uint32_t i = 0; i < layout.size(); ++i)
        if (layout[i].stream != 0) assignment->SetStream(i, layout[i].stream);
    return g_interfaces.renderer->GetVertexFormat({.layout = std::move(assignment), .indexed = true});
}

template <class Vertex>
Buffer CreateBuffer(const std::vector<Vertex> &vertices) {
    return rm::ResourceManager::Instance().CreateResource(
        rm::VertexBufferDesc{uint32_t(vertices.size() * sizeof(Vertex)), vertices.data()});
}

// Creates a vertex with `make(column, row)` for each point of the grid.
template <class Make>
Buffer CreateGrid(int dimension, Make make) {
    // A grid of 32 cells has 33 * 33 = 1089 points, stored row by row. One index reads all
    // streams, so this order must match that of the chunk's vertices.
    std::vector<decltype(make(0.f, 0.f))> vertices;
    for (int row = 0; row <= dimension; ++row)
        for (int column = 0; column <= dimension; ++column) vertices.push_back(make(float(column), float(row)));
    return CreateBuffer(vertices);
}

// The position in the list becomes the stream number. One failed buffer makes the whole result
// null, so that no vertex buffer with a missing stream is returned.
common::Held<render::IVertexBuffer> JoinStreams(render::IVertexFormat *format, const char *name,
                                                std::initializer_list<Buffer> streams) {
    if (std::ranges::count(streams, nullptr) > 0) return nullptr;
    common::Held<render::IVertexBuffer> vertices(g_interfaces.renderer->CreateVertexBuffer(format, name));
    vertices->SetPrimitiveType(device::PrimitiveType::TriangleList);
    for (uint32_t stream = 0; const Buffer &buffer : streams) vertices->SetStream(stream++, buffer);
    return vertices;
}

// --- Materials

MaterialPtr CreateMaterial(std::string_view effect, const char *name) {
    const render::TechniquePtr technique = g_interfaces.renderer->CreateTechniqueByFile(effect, name);
    return technique && !technique->IsNull() ? g_interfaces.renderer->CreateMaterialFromTechnique(*technique) : nullptr;
}

const char *ToMacro(bool on) { return on ? "TRUE" : "FALSE"; }

bool HasNormalTextures(const ChunkData &data) {
    return std::ranges::any_of(data.layerNormals, [](const NamedTexture &normals) { return bool(normals.texture); });
}

void SetLightMap(render::IParamTable &values, const ChunkData &data) {
    if (!values.SetTexture(ShaderSemantic::LightMap, data.lightMap.texture.get())) return;
    values.SetMatrix(ShaderSemantic::LightMapTransform, render::GetPartMatrix(data.lightMapRect).m[0]);
    values.SetVector4(ShaderSemantic::LightMapScale, data.lightMapFactors.data());
}

} // namespace

IndexBuffer IndexBuffer::Create(const Indices &indices) {
    if (indices.empty()) return {};
    Buffer buffer = rm::ResourceManager::Instance().CreateResource(
        rm::IndexBufferDesc{.size = uint32_t(std::span(indices).size_bytes()), .data = indices.data()});
    // After a device failure the count is 0 too, so a count above 0 implies a buffer.
    return {buffer, buffer ? uint32_t(indices.size() / 3) : 0};
}

const char *TerrainStyle::Init(const TerrainFile &file, const std::string &path) {
    if (const char *error = InitWater(file, path)) return error;
    // A chunk with default data serves to test the technique before any vertex buffer is created.
    // Its prototype stays in the cache.
    if (!GetPrototype({})) return "technique TerrainTech not found";
    dimension_ = file.dimension;
    isTransposed_ = file.isTransposed;
    const auto cells = float(dimension_);
    // The file gives repeats per cell, but the grid's coordinates run from 0 to 1 over the chunk:
    // 0.25 repeats on 32 cells make a tiling of 8.
    for (size_t layer = 0; layer < tilings_.size(); ++layer) tilings_[layer] = file.layerScales[layer] * cells;

    groundFormat_ = GetFormat(kGroundLayout);
    waterFormat_ = GetFormat(kWaterLayout);
    grid_ = CreateGrid(dimension_, [&](float column, float row) {
        // In a chunk of 32 cells, column 8 and row 16 give u = 0.25 and v = 0.5. The layers get
        // (0.25, 0.5), or (0.5, 0.25) if transposed, while the light map runs against u and gets
        // (0.75, 0.5).
        const float u = column / cells, v = row / cells;
        return GridVertex{isTransposed_ ? Vector2{v, u} : Vector2{u, v}, {1 - u, v}};
    });
    whiteColors_ = CreateGrid(dimension_, [](float, float) { return ~0u; });
    waterGrid_ = CreateGrid(dimension_, [&](float column, float row) {
        // The surface is centred on its origin, at height 0: with 32 cells of size 20, x and z run
        // from -320 to 320. At a scale of 0.25 the texture repeats 8 times.
        return WaterGridVertex{math3d::Vector3{column - cells / 2, 0, row - cells / 2} * file.unitSize,
                               Vector2{column, row} * file.waterScale};
    });
    return grid_ && whiteColors_ && waterGrid_ ? nullptr : "cannot create the vertex buffers";
}

// A terrain without a water effect is valid and leaves water_ null. A named effect must have its
// technique, but the file of material values is optional, and one that yields no material is
// ignored.
const char *TerrainStyle::InitWater(const TerrainFile &file, const std::string &path) {
    if (file.waterEffect.empty()) return nullptr;
    water_ = CreateMaterial(file.waterEffect, "WaterTech");
    if (!water_) return "the water effect has no technique WaterTech";
    const std::string valuesPath = path + "_water.mtg";
    if (!g_interfaces.resFileSystem->Exists(valuesPath)) return nullptr;
    const auto group = g_interfaces.renderer->LoadMaterialGroupData(valuesPath.c_str());
    if (const render::IMaterial *given = group ? group->GetMaterial(0) : nullptr; given && given->GetParamTable())
        water_->GetParamTable()->CopyValuesFrom(*given->GetParamTable(), false);
    return nullptr;
}

common::Held<render::IVertexBuffer> TerrainStyle::CreateGroundVertices(const ChunkData &data) const {
    return JoinStreams(
        groundFormat_, "ChunkLod - m_kivo_vb",
        {CreateBuffer(data.vertices), data.colors.empty() ? whiteColors_ : CreateBuffer(data.colors), grid_});
}

common::Held<render::IVertexBuffer> TerrainStyle::CreateWaterVertices(const ChunkWater &water) const {
    return JoinStreams(waterFormat_, "ChunkLod - m_water_kivo_vb", {waterGrid_, CreateBuffer(water.vertices)});
}

const IndexBuffer &TerrainStyle::GetIndices(const Resolutions &resolutions) {
    // An entry without a buffer is tried again on the next call, so a device failure is not final.
    // References into the map stay valid when other entries are added.
    IndexBuffer &known = indices_[resolutions];
    if (!known.buffer) known = IndexBuffer::Create(ListLevel(dimension_, resolutions));
    return known;
}

const render::IMaterial *TerrainStyle::GetPrototype(const ChunkData &data) {
    const bool hasLightMap = bool(data.lightMap.texture), hasNormals = HasNormalTextures(data);
    // Both flags are in the key because they choose macros that are set only once, on creation. An
    // effect that failed stays in the map as null and is not loaded again.
    const auto [entry, isNew] = prototypes_.try_emplace({data.effect, hasLightMap, hasNormals});
    MaterialPtr &material = entry->second;
    if (isNew && (material = CreateMaterial(data.effect.empty() ? kGroundEffect : data.effect, "TerrainTech"))) {
        material->GetShaderMacro()->SetMacro("LIGHT_MAP_ENABLE", ToMacro(hasLightMap));
        material->GetShaderMacro()->SetMacro("TERRAIN_NORMAL_MAP_ENABLE", ToMacro(hasNormals));
    }
    // Runs on each call, not just for new prototypes, so that a clone starts from the current
    // settings.
    if (material) ApplyMacros(*material);
    return material.get();
}

MaterialPtr TerrainStyle::CreateGroundMaterial(const ChunkData &data) {
    const render::IMaterial *prototype = GetPrototype(data);
    if (!prototype) return nullptr;
    MaterialPtr material = g_interfaces.renderer->CloneMaterial(*prototype);
    render::IParamTable &values = *material->GetParamTable();
    render::ITexture *flat = g_interfaces.renderer->GetDefaultTexture(kFlatNormal, render::TextureKind::Normal);
    // This array and the parameter names have four entries, so layerCount must not exceed 4.
    // Unused layers keep a tiling of 1.
    std::array tilings = {1.f, 1.f, 1.f, 1.f};
    for (size_t layer = 0; layer < size_t(data.layerCount); ++layer) {
        tilings[layer] = tilings_[layer];
        if (render::ITexture *color = data.layerColors[layer].texture.get())
            values.SetTexture(kColorParams[layer], color);
        // One layer with normals turns normal mapping on for the whole material, so a used layer
        // without them gets the flat texture.
        if (render::ITexture *normals = data.layerNormals[layer].texture.get(); HasNormalTextures(data))
            values.SetTexture(kNormalParams[layer], normals ? normals : flat);
    }
    values.SetTexture("Tex_terrain_blend", data.blend.texture.get());
    values.SetVector4("uv_transform", tilings.data());
    values.SetFloat("uv_transposed", isTransposed_);
    if (data.lightMap.texture) SetLightMap(values, data);
    return material;
}

MaterialPtr TerrainStyle::CreateWaterMaterial() const {
    // Each surface needs its own material, because the advanced technique writes the surface's position into it.
    MaterialPtr material = water_ ? g_interfaces.renderer->CloneMaterial(*water_) : nullptr;
    // ApplyMacros does not touch this macro, so calling it after waterKind changes does not bring
    // an existing material up to date.
    if (material)
        material->GetShaderMacro()->SetMacro("WATER_MIRRORS",
                                             ToMacro(settings.waterKind == render::ext::AdvancedWater));
    if (material) ApplyMacros(*material);
    return material;
}

// An effect may lack some of these macros.
void TerrainStyle::ApplyMacros(render::IMaterial &material) const {
    render::IShaderMacro &macros = *material.GetShaderMacro();
    // These go first, so the shadow macros below win if a name appears twice.
    for (const auto &[name, value] : settings.macros) macros.SetMacro(name, value);
    const render::IRenderer &renderer = *g_interfaces.renderer;
    macros.SetMacro("SHADOW_MAP_ENABLE", ToMacro(settings.hasShadows));
    macros.SetMacro("SHADOW_MAP_ENABLE_DEPTH_TEX", ToMacro(settings.hasShadows && renderer.IsDepthShadowEnabled()));
    macros.SetMacro("SHADOW_MAP_ESM", ToMacro(settings.hasShadows && renderer.IsESMEnabled()));
    // Must come last, so that the technique is chosen from the complete set of macros.
    material.UpdateTechniqueForMacros();
}

} // namespace kivo::terrain
