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
    bool namesSlots = false; // the sub-meshes name slots of an old material group, and not its materials
    std::vector<std::pair<std::string, LogicProperty>> properties; // in the order of the document
    std::vector<int32_t> cutBones;
    std::vector<SocketData> sockets;
    int32_t socketVersion = 1;

    // The geometry file of the description at `path`.
    static std::string GetMeshPath(const utils::XmlDoc &document, std::string_view path);

    // Into a new record; false without sub-meshes. They are those of `meshOwner`, the description that lies beside the
    // geometry file, if that holds a document.
    bool Read(const utils::XmlDoc &document, const utils::XmlDoc &meshOwner, bool isSkeletal);

    // Once all who read the description have done so, or one has failed. Also for a music file, whose elements are the
    // same.
    static void WarnOfSlips(const char *path, const utils::XmlDoc &document, const char *kind = "Gim file");
};

} // namespace kivo::world
