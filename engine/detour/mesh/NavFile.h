#pragma once

#include "engine/detour/mesh/NavConfig.h"

#include <DetourNavMesh.h>

#include <span>
#include <vector>

namespace kivo::detour {

// The header file of a mesh, .nav (docs/navigation.md).
struct NavFile {
    // Up to 3 the tiles lie in the file; in 4 they are all that lies in its folder; from 5 on it names them.
    static constexpr int32_t kOldestVersion = 3, kFolderVersion = 4, kNamingVersion = 5, kVersion = 6;

    struct InnerTile {
        dtTileRef reference;
        std::span<const uint8_t> bytes; // borrowed from the file's
    };

    int32_t version = kVersion;
    int32_t tileCount = 0;
    dtNavMeshParams params = {};
    std::vector<InnerTile> innerTiles;
    std::vector<std::string> tileNames;
    NavConfig config;

    // Into a new one. False with an error line; the path is for that.
    bool Read(std::span<const uint8_t> bytes, const char *path);
    // In the newest version.
    std::string Write() const;
};

// The folder of a header's tiles: its path without the extension.
std::string GetTileFolder(const std::string &path);

} // namespace kivo::detour
