#pragma once

#include "engine/detour/build/TileBuilder.h"
#include "engine/detour/mesh/NavQuery.h"
#include "engine/detour/mesh/TileStream.h"

#include <bitset>

namespace kivo::world {
class IScene;
}

namespace kivo::detour {

struct NavFile;

// A named navigation mesh: its settings, its tiles, and their source. Settings or a file initialize it. Before that,
// queries find nothing, and each kind logs an error only once, because games may call them in every frame. Tiles are
// relative to the scene's navigation origin, but the functions use world space. Main thread only.
class DetourMesh {
public:
    // The last path: what was asked for, and what was found.
    struct Path {
        Vector3 start, end;
        std::array<Vector3, NavQuery::kMaxCorners> corners;
        size_t count = 0;
    };

    // The scene may be null.
    DetourMesh(std::string name, world::IScene *scene) : name_(std::move(name)), scene_(scene) {}

    // Both are null until the mesh is initialized. GetStream() is also null if the mesh does not stream.
    TileSet *GetTiles() const { return tiles_.get(); }
    TileStream *GetStream() const { return stream_.get(); }
    Vector3 GetOrigin() const;

    // --- Settings

    // Initializes the mesh again, without tiles. Returns false and changes nothing if the settings are unusable.
    bool SetBuildConfig(const RecastConfig &config);
    const RecastConfig &GetBuildConfig() const { return config_.recast; }
    void SetDetourConfig(const DetourConfig &config);
    const DetourConfig &GetDetourConfig() const { return config_.detour; }

    // --- Queries: see NavQuery

    std::optional<Vector3> FindNearestPoly(const Vector3 &center, const Vector3 &half) const;
    // The result is valid until the next call.
    std::span<const Vector3> FindPath(const Vector3 &start, const Vector3 &end, int budget);
    std::optional<NavQuery::RayHit> Raycast(const Vector3 &start, const Vector3 &end);
    std::optional<Vector3> HitByRay(const Vector3 &start, const Vector3 &end, float reach) const;
    std::optional<float> GetHeight(float x, float z) const;
    std::optional<Vector3> FindRandomReachablePoint(const Vector3 &position) const;
    std::vector<dtPolyRef> QueryPolys(const Vector3 &min, const Vector3 &max, uint16_t flags, size_t maxCount) const;
    const Path &GetLastPath() const { return path_; }

    // --- Polygons. For an invalid reference, these return false or nothing

    std::optional<uint8_t> GetPolyArea(dtPolyRef reference) const;
    // Also sets the polygon's flags to those of the area.
    bool SetPolyArea(dtPolyRef reference, uint8_t area);
    // Stops at the first edge without a neighbor. Neighbors in other tiles are not resolved.
    std::vector<dtPolyRef> GetPolyNeighbours(dtPolyRef reference) const;
    std::vector<Vector3> GetPolyVerts(dtPolyRef reference) const;
    // Clears the flags of all polygons that cannot be reached from `seeds`.
    void MarkUnwalkable(std::span<const dtPolyRef> seeds);
    // Calls `visit(triangle, flags, cell)` for each triangle of the detail meshes. Positions are relative to
    // GetOrigin().
    template <class Visit>
    void ForEachTriangle(Visit visit) const {
        for (const TileSet::Entry &entry : tiles_ ? tiles_->GetTiles() : std::span<const TileSet::Entry>())
            for (const dtPoly &poly : GetGroundPolys(*entry.tile))
                for (int i = 0; i < CountTriangles(*entry.tile, poly); ++i)
                    visit(GetTriangle(*entry.tile, poly, i), poly.flags, entry.GetCell());
    }

    // --- Building

    // Builds the tile from the scene as it is now, and keeps the intermediate results for the debug view. Also returns
    // true if there is nothing to build from.
    bool BuildTile(Cell cell);
    void BuildTileAt(const Vector3 &position);
    const NavBuildResults &GetLastBuild() const { return lastBuild_; }
    void SetConvexVolumes(std::vector<ConvexVolume> volumes) { volumes_ = std::move(volumes); }
    std::span<const ConvexVolume> GetConvexVolumes() const { return volumes_; }

    // --- Files. They are read from the game's resources, and written to paths on disk. Errors are logged

    // If the mesh is already initialized, adds the tiles of the file, provided that the settings match. An offset of
    // less than a tile has no effect.
    bool Load(const std::string &path, const Vector3 &offset);
    // Only loads the header. The tiles are streamed, see GetStream().
    bool LoadAsync(const std::string &path);
    bool LoadConfig(const std::string &path);
    bool Save(const std::string &path) const;
    bool SaveConfig(const std::string &path) const;

private:
    bool Init(const dtNavMeshParams &params, const NavConfig &config, int searchNodes);
    void Clear();
    // If the mesh is not initialized, logs an error of this kind, but only once.
    enum class ErrorKind { Polys, Nearest, Height, Count };
    bool IsReady(ErrorKind kind = ErrorKind::Polys) const;
    std::optional<Vector3> InWorld(std::optional<Vector3> place) const;
    std::pair<const dtMeshTile *, const dtPoly *> FindPoly(dtPolyRef reference) const;
    bool LoadTiles(const NavFile &file, const std::string &path, const Vector3 &offset);
    bool LoadTileFiles(const std::string &folder, std::span<const std::string> names, const Vector3 &offset);

    static constexpr int kSearchNodes = 2048, kLoadedSearchNodes = 4096;

    const std::string name_;
    world::IScene *const scene_;
    NavConfig config_;
    std::unique_ptr<TileSet> tiles_;
    std::unique_ptr<NavQuery> query_;
    std::unique_ptr<TileStream> stream_;
    mutable std::bitset<size_t(ErrorKind::Count)> loggedErrors_;
    Path path_;
    std::vector<ConvexVolume> volumes_;
    NavBuildResults lastBuild_;
};

} // namespace kivo::detour
