/*
 * Turns a chunk's file into a complete ChunkData, or into nothing. Execute lets Load fill a local
 * object step by step: file, water texture, blend map, ground textures, colors, collision. If a
 * required step fails, the partly filled object is dropped and the error logged.
 */
#include "engine/terrain/AsyncChunkLoading.h"

#include "engine/collision/IColSystem.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/game/ResourceFiles.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/resource/RealTexture.h"
#include "engine/terrain/ChunkFile.h"

namespace kivo::terrain {

using common::g_interfaces;

namespace {

constexpr int32_t kChunkRecord = 4;

bool Fetch(NamedTexture &named) {
    if (!named.path.empty()) named.texture = render::LoadRealTexture(named.path.c_str());
    return bool(named.texture);
}

// A missing ground texture leaves a null pointer and does not fail the chunk. Only a missing color
// texture is logged here.
void LoadGroundTextures(ChunkData &data) {
    for (size_t layer = 0; layer < size_t(data.layerCount); ++layer) {
        NamedTexture &color = data.layerColors[layer];
        if (!Fetch(color) && !color.path.empty()) common::LogError("Unable to load texture %s", color.path.c_str());
        Fetch(data.layerNormals[layer]);
    }
    Fetch(data.lightMap);
}

void ConvertColors(ChunkData &data, const device::KivoDevice &device) {
    for (uint32_t &color : data.colors) color = device.ConvertColor(color);
    if (!data.water) return;
    for (WaterVertex &vertex : data.water->vertices) vertex.color = device.ConvertColor(vertex.color);
}

} // namespace

AsyncChunkLoading::AsyncChunkLoading(ChunkId chunk, const std::string &path, int dimension)
    : chunk_(chunk), path_(path), dimension_(dimension) {
    progress_ = kQueued;
    recordDataType_ = kChunkRecord;
}

void AsyncChunkLoading::Execute() {
    if (CanSkip()) return progress_.store(kCancelled, std::memory_order_release);
    progress_ = kRunning;
    const common::TraceLogScope trace("loading terrain {chunk:(%d,%d)}", chunk_.column, chunk_.row);
    auto data = std::make_unique<ChunkData>();
    if (const char *error = Load(*data))
        common::LogError("Unable to load the terrain's chunk %s: %s", path_.c_str(), error);
    else
        data_ = std::move(data);
    // The release store comes after the write of data_, so a thread that sees kDone with an
    // acquire load also sees the data.
    progress_.store(data_ ? kDone : kFailed, std::memory_order_release);
}

const char *AsyncChunkLoading::Load(ChunkData &data) const {
    const game::FilePtr file = g_interfaces.resFileSystem->Open(path_.c_str());
    if (!file) return "file not found";
    const device::KivoDevice *device = device::KivoDevice::Current();
    // Has to be set before the file is read, because ReadChunkFile writes the blend weights in
    // this byte order.
    if (device) data.blend.format = device->GetColorFormat(true);
    if (const char *error = ReadChunkFile(game::GetBytes(*file), dimension_, data)) return error;
    // Also fails for water whose texture name is empty, since Fetch then returns false.
    if (data.water && !Fetch(data.water->texture)) return "cannot load the water texture";
    data.blend.texture = g_interfaces.renderer->CreateFilledTexture("terrain_blend", data.blend.pixels);
    if (!data.blend.texture) return "cannot create the blend map texture";
    LoadGroundTextures(data);
    if (device) ConvertColors(data, *device);
    // A chunk whose cells are all holes has no triangles, and gets no collision surface.
    if (g_interfaces.collision && !data.indices.empty())
        data.collision.reset(g_interfaces.collision->CreateSurface(data.ground));
    return nullptr;
}

} // namespace kivo::terrain
