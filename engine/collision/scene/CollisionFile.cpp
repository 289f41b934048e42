// A collision file is a sequence of records: a 32-bit tag, then its data.

#include "engine/collision/scene/CollisionFile.h"

#include "engine/collision/ISceneCol.h"
#include "engine/collision/objects/ColMesh.h"
#include "engine/common/ByteWriter.h"
#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/Held.h"
#include "engine/game/ResourceFiles.h"
#include "platform/Files.h"

#include <map>

namespace kivo::collision {

using common::ByteReader;
using common::ByteWriter;
using common::LogError;

namespace {

enum class Tag : uint32_t { Mesh = 1, Position = 3, Rotation = 4 };
enum class Chunk : uint32_t { Mesh = 1, Obsolete = 2, MeshWithHierarchy = 3 };

constexpr float kSharedMeshFriction = 0.5f;
constexpr Matrix3 kUnturned = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

using MeshPtr = common::Held<ColMesh>;

// --- Cache: the meshes of each loaded path, for as long as all of them are in use. Main thread only

struct CachedMesh {
    std::weak_ptr<ColMeshData> data;
    Vector3 position = {};
    Matrix3 rotation = kUnturned;
};
using CachedFile = std::vector<CachedMesh>;

std::map<std::string, CachedFile> &GetCache() {
    static std::map<std::string, CachedFile> cache;
    std::erase_if(cache, [](const auto &entry) {
        return std::ranges::any_of(entry.second, [](const CachedMesh &mesh) { return mesh.data.expired(); });
    });
    return cache;
}

void Place(ColMesh &mesh, const CachedMesh &entry, const Vector3 &offset) {
    mesh.SetPosition(entry.position + offset);
    mesh.SetRotation(entry.rotation);
    mesh.ForceUpdate();
}

// --- Reading

// If there are several chunks, the last one counts. Returns null if there is none, or if it is damaged.
MeshPtr ReadMeshObject(ByteReader &reader) {
    MeshPtr mesh;
    const int64_t size = reader.Read<int32_t>();
    for (const size_t start = reader.Position(); int64_t(reader.Position() - start) < size;) {
        const auto chunk = reader.Read<Chunk>();
        if (!reader.Ok()) return nullptr;
        if (chunk != Chunk::Mesh && chunk != Chunk::MeshWithHierarchy) {
            LogError(chunk == Chunk::Obsolete ? "file too old! we don't support loading collision chunk object anymore!"
                                              : "we only support loading collision mesh object!");
            break;
        }
        const auto data = std::make_shared<ColMeshData>();
        if (!(chunk == Chunk::Mesh ? data->ReadMeshRecord(reader) : data->ReadMeshRecordWithBvh(reader)))
            return nullptr;
        mesh.reset(new ColMesh(data, ColMesh::kFriction));
        mesh->Finalize();
    }
    return mesh;
}

bool ReadPlacement(ByteReader &reader, Tag tag, CachedMesh &entry) {
    if (tag == Tag::Position) {
        for (float *value : {&entry.position.x, &entry.position.y, &entry.position.z}) reader.Read(*value);
    } else {
        Matrix matrix;
        for (auto &row : matrix.m)
            for (float &value : row) reader.Read(value);
        entry.rotation = matrix.GetAxes();
    }
    return reader.Ok() && AreWithinLimits(entry.position, entry.rotation);
}

bool ReadFile(ByteReader reader, ISceneCol &scene, const Vector3 &offset, CachedFile &entries) {
    MeshPtr mesh;
    // A tag without data at the end of the file is ignored.
    while (reader.Remaining() > sizeof(Tag)) {
        const auto tag = reader.Read<Tag>();
        if (tag == Tag::Mesh) {
            mesh = ReadMeshObject(reader);
            if (!scene.AddColObject(mesh.get())) return false;
            entries.push_back({mesh->GetMeshData()});
        } else if (tag == Tag::Position || tag == Tag::Rotation) {
            if (!mesh || !ReadPlacement(reader, tag, entries.back())) return false;
        } else {
            continue;
        }
        Place(*mesh, entries.back(), offset);
    }
    return true;
}

// --- Writing

void WriteMesh(ByteWriter &writer, const ColObject &mesh, const ColMeshData &data) {
    writer.Write<Tag>(Tag::Mesh);
    const size_t sizeField = writer.Size();
    writer.Write<uint32_t>(0);
    writer.Write<Chunk>(Chunk::MeshWithHierarchy);
    data.Write(writer);
    writer.Overwrite<uint32_t>(sizeField, uint32_t(writer.Size() - sizeField - sizeof(uint32_t)));

    if (const Matrix rotation = ToMatrix(mesh.GetRotation()); !rotation.NearlyEquals(math3d::kIdentity)) {
        writer.Write<Tag>(Tag::Rotation);
        for (const auto &row : rotation.m)
            for (const float value : row) writer.Write<float>(value);
    }
    if (const Vector3 position = mesh.GetPosition(); !position.IsZero()) {
        writer.Write<Tag>(Tag::Position);
        for (const float value : {position.x, position.y, position.z}) writer.Write<float>(value);
    }
}

} // namespace

bool LoadCollisionFile(ISceneCol &scene, const char *path, const Vector3 &offset) {
    game::IResFileSystem *files = common::g_interfaces.resFileSystem;
    if (!path || !*path || !files || !IsWithinLimits(offset)) return false;
    const std::string name = game::NormalizeResourcePath(path);

    auto &cache = GetCache();
    if (const auto known = cache.find(name); known != cache.end()) {
        for (const CachedMesh &entry : known->second) {
            const MeshPtr mesh(new ColMesh(entry.data.lock(), kSharedMeshFriction));
            Place(*mesh, entry, offset);
            if (!scene.AddColObject(mesh.get())) return false;
        }
        return true;
    }
    const game::FilePtr file = files->Open(path);
    CachedFile entries;
    if (!file || !ReadFile(ByteReader(file->GetData(), file->GetSize()), scene, offset, entries)) return false;
    if (!entries.empty()) cache.emplace(std::move(name), std::move(entries));
    return true;
}

bool SaveCollisionFile(std::span<ColObject *const> objects, const char *path, bool append) {
    if (objects.empty()) return true;
    if (!path) return false;
    ByteWriter writer;
    if (append && !platform::FindPathNoCase(path).empty()) {
        std::string before;
        if (!common::ReadWholeFile(path, before)) return false;
        writer.WriteText(before);
    }
    for (const ColObject *object : objects)
        if (const auto data = object->GetMeshData()) WriteMesh(writer, *object, *data);
    return common::WriteWholeFile(path, writer.Bytes().data(), writer.Size());
}

} // namespace kivo::collision
