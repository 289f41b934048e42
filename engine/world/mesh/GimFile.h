#pragma once

#include "engine/world/mesh/IMeshData.h"
#include "engine/world/mesh/SocketData.h"

// The description of a model, ".gim": an XML document. docs/models.md lists its entries.

namespace kivo::world {

struct GimFile {
    uint8_t compatibleMask = 0;
    uint32_t triSortMethod = 0;
    bool animAccumEnable = false;
    bool hwInstancingEnable = false;
    math3d::BoxSphere bounds;

    std::vector<SubMeshInfo> subMeshes;
    bool namesSlots = false; // the sub-meshes refer to slots of an old material group, not directly to materials
    std::vector<std::pair<std::string, LogicProperty>> properties; // in the order of the document
    std::vector<int32_t> cutBones;
    std::vector<SocketData> sockets;
    int32_t socketVersion = 1;

    // Returns the path of the geometry file that belongs to the description at `path`.
    static std::string GetMeshPath(const utils::XmlDoc &document, std::string_view path);

    // Call on a new object. Returns false if there are no sub-meshes. `meshOwner` is the description beside the
    // geometry file. If it is not empty, the sub-meshes come from there.
    bool Read(const utils::XmlDoc &document, const utils::XmlDoc &meshOwner, bool isSkeletal);

    // Logs entries that nothing has read, which are probably misspelled. Call after everything that reads the
    // description has run, or has failed. Also works for music files, which have the same elements.
    static void LogDiagnostics(const char *path, const utils::XmlDoc &document, const char *kind = "Gim file");
};

} // namespace kivo::world
