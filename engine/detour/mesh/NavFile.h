#pragma once

#include "engine/detour/mesh/NavConfig.h"

#include <DetourNavMesh.h>

#include <span>
#include <vector>

namespace kivo::detour {

// The header file of a mesh, .nav (docs/navigation.md).
struct NavFile {
    // Up to version 3, the file contains the tiles. In version 4, they are all files in its folder. From version 5 on,
    // it lists their names.
    static constexpr int32_t kOldestVersion = 3, kFolderVersion = 4, kNamingVersion = 5, kVersion = 6;

    struct InnerTile {
        dtTileRef reference;
        std::span<const uint8_t> bytes; // points into the bytes of the file
    };

    int32_t version = kVersion;
    int32_t tileCount = 0;
    dtNavMeshParams params = {};
    std::vector<InnerTile> innerTiles;
    std::vector<std::string> tileNames;
    NavConfig config;

    // Call only for a new object. Logs an error with the path and returns false if the file is invalid.
    bool Read(std::span<const uint8_t> bytes, const char *path);
    // Writes the newest version.
    std::string Write() const;
};

// The folder of a header's tiles: its path without the extension.
std::string GetTileFolder(const std::string &path);

} // namespace kivo::detour
