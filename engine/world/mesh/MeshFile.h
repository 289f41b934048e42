#pragma once

#include "engine/utils/curves/KeyTimeList.h"
#include "engine/world/mesh/Skeleton.h"

#include <memory>
#include <optional>

// The geometry file of a model, ".mesh". docs/models.md has its layout.

namespace kivo::world {

class TrackData;

struct MeshFileHeader {
    static constexpr size_t kSize = 10;
    static constexpr uint32_t kOldestVersion = 0x30019, kNewestVersion = 0x50002;
    static constexpr uint8_t kHalfFloats = 1;                  // a value of `encoding`
    static constexpr uint16_t kSkeletal = 1, kNoType = 0xFFFF; // all other types are static

    uint32_t version = 0;
    uint8_t encoding = 0;
    uint16_t type = kNoType;

    static bool HasMagic(std::span<const uint8_t> bytes);
    // Does not check the magic. Returns nothing if there are too few bytes.
    static std::optional<MeshFileHeader> Read(std::span<const uint8_t> bytes);
};

// What a geometry part is for.
enum class BlockUsage : uint32_t { Collision = 0, Picking = 3, Render = 4 };

struct MeshFile {
    // Part numbers start at 1; -1 means none.
    struct Usage {
        BlockUsage type;
        int16_t part;
    };
    // Information that the file itself does not contain.
    struct Context {
        uint32_t subMeshCount = 0;
        uint32_t animationFileCount = 0;
        bool swapRedAndBlue = false;
    };

    MeshFileHeader header;
    std::optional<utils::KeyTimeList> keyTimes; // of the vertex frames
    bool loopsFrames = false;
    std::vector<std::shared_ptr<TrackData>> tracks; // none, or one for each sub-mesh
    Skeleton skeleton;
    MeshVertexData vertices;
    std::vector<MeshGeometryPart> parts;
    std::vector<Usage> usages;

    // Call on a new object. Returns null, or the name of the section that is truncated or invalid. Never allocates an
    // array before checking that the file contains its bytes.
    [[nodiscard]] const char *Read(std::span<const uint8_t> bytes, const Context &context);
};

} // namespace kivo::world
