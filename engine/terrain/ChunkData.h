#pragma once

#include "engine/collision/IColObject.h"
#include "engine/common/memory/Held.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceData.h"
#include "engine/math3d/Rect.h"
#include "engine/render/resource/ITexture.h"
#include "engine/terrain/HeightField.h"

#include <string>

namespace kivo::terrain {

struct GroundVertex {
    math3d::Vector3 position, normal, tangent;
};

// What a chunk adds to the terrain's flat grid of water.
struct WaterVertex {
    math3d::Vector3 flow;
    float groundHeight = 0;
    uint32_t color = 0;
};

struct NamedTexture {
    std::string path;           // empty: there is none
    render::TexturePtr texture; // null too when it does not load
};

// The weights of layers 1 to 3, as the red, green and blue of a square picture.
struct BlendPicture {
    int side = 0;
    image::PixelFormat format = image::PF_A8B8G8R8; // or A8R8G8B8: what the device has
    std::shared_ptr<image::SurfaceData> pixels;     // which the texture shares; rows without gaps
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
    Indices indices; // without the cells that lie under the ground
};

// All that the loader thread makes of a chunk's file: the main thread has only to put it on the device. Colours are
// 0xAARRGGBB until the loading task has converted them.
struct ChunkData {
    static constexpr int kMostLayers = 4;

    std::shared_ptr<const HeightField> ground;
    AABB bounds;
    // These, and the water's, are let go of once they are on the device.
    std::vector<GroundVertex> vertices;
    std::vector<uint32_t> colors; // or none
    // Full detail, without the holes.
    Indices indices;
    bool hasHoles = false;

    int layerCount = 0;
    std::array<NamedTexture, kMostLayers> layerColors, layerNormals;
    BlendPicture blend;
    std::string effect; // empty: the engine's own
    NamedTexture lightMap;
    math3d::Rect lightMapRect = render::kWholeTexture;
    std::array<float, 4> lightMapFactors = {0, 1, 1, 1};
    bool isReflected = false;

    std::optional<ChunkWater> water;
    common::Held<collision::IColObject> collision;

    bool IsWater(GridPoint cell) const {
        return water && water->map[size_t(cell.row * ground->GetDimension() + cell.column)] == 0;
    }
    // The layer that shows most.
    int PickLayer(const HeightField::Spot &spot) const;
};

} // namespace kivo::terrain
