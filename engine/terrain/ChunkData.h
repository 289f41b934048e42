#pragma once

#include "engine/collision/IColObject.h"
#include "engine/common/memory/Held.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceData.h"
#include "engine/math3d/Rect.h"
#include "engine/render/resource/ITexture.h"
#include "engine/terrain/HeightField.h"

#include <string>
#include <utility>

namespace kivo::terrain {

struct GroundVertex {
    math3d::Vector3 position, normal, tangent;
};

// The chunk's own data for water. Its positions come from a flat grid that all chunks of the terrain share.
struct WaterVertex {
    math3d::Vector3 flow;
    float groundHeight = 0;
    uint32_t color = 0;
};

struct NamedTexture {
    std::string path;           // empty if there is none
    render::TexturePtr texture; // null if there is none, or if it does not load
};

// The weights of layers 1 to 3, stored as red, green, and blue of a square image.
struct BlendPicture {
    int side = 0;
    image::PixelFormat format = image::PF_A8B8G8R8; // or A8R8G8B8, depending on the device
    std::shared_ptr<image::SurfaceData> pixels;     // shared with the texture; rows without padding
    render::TexturePtr texture;

    size_t GetByte(int layer) const { return size_t(format == image::PF_A8B8G8R8 ? layer - 1 : 3 - layer); }
    float GetWeight(int x, int y, int layer) const {
        return std::as_const(*pixels).GetData()[4 * size_t(y * side + x) + GetByte(layer)] / 255.f;
    }
};

struct ChunkWater {
    float height = 0;
    std::vector<uint8_t> map; // row by row; 0 is water
    NamedTexture texture;
    std::vector<WaterVertex> vertices;
    Indices indices; // without the cells that are under the ground
};

// What the loader thread creates from a chunk's file. The main thread only has to put it on the device. Colors are
// 0xAARRGGBB until the loading task has converted them for the device.
struct ChunkData {
    static constexpr int kMaxLayers = 4;

    std::shared_ptr<const HeightField> ground;
    AABB bounds;
    // Freed once they are on the device, like those of the water.
    std::vector<GroundVertex> vertices;
    std::vector<uint32_t> colors; // may be empty
    // Triangles at full detail, without the holes.
    Indices indices;
    bool hasHoles = false;

    int layerCount = 0;
    std::array<NamedTexture, kMaxLayers> layerColors, layerNormals;
    BlendPicture blend;
    std::string effect; // empty: the engine's default
    NamedTexture lightMap;
    math3d::Rect lightMapRect = render::kWholeTexture;
    std::array<float, 4> lightMapFactors = {0, 1, 1, 1};
    bool isReflected = false;

    std::optional<ChunkWater> water;
    common::Held<collision::IColObject> collision;

    bool IsWater(GridPoint cell) const {
        return water && water->map[size_t(cell.row * ground->GetDimension() + cell.column)] == 0;
    }
    // Returns the most visible layer at this position.
    int PickLayer(const HeightField::Spot &spot) const;
};

} // namespace kivo::terrain
