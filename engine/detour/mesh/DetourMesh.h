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

// One named navigation mesh: its settings, its tiles and where they come from. It is initialised by its settings or
// by a file; until then its queries find nothing, and the log tells each kind of them once, for a mover asks in every
// frame. Its tiles count from the scene's navigation origin; whoever asks speaks of the world. Main thread only.
class DetourMesh {
public:
    // What was last asked for, and found.
    struct Path {
        Vector3 start, end;
        std::array<Vector3, NavQuery::kMostCorners> corners;
        size_t count = 0;
    };

    // The scene may be null.
    DetourMesh(std::string name, world::IScene *scene) : name_(std::move(name)), scene_(scene) {}

    // Both are null until it is initialised; the second also unless it streams.
    TileSet *GetTiles() const { return tiles_.get(); }
    TileStream *GetStream() const { return stream_.get(); }
    Vector3 GetOrigin() const;

    // --- Settings

    // Makes it anew, without tiles. False, and unchanged, for settings that are not usable.
    bool SetBuildConfig(const RecastConfig &config);
    const RecastConfig &GetBuildConfig() const { return config_.recast; }
    void SetDetourConfig(const DetourConfig &config);
    const DetourConfig &GetDetourConfig() const { return config_.detour; }

    // --- Queries: see NavQuery

    std::optional<Vector3> FindNearestPoly(const Vector3 &center, const Vector3 &half) const;
    // Good until the next.
    std::span<const Vector3> FindPath(const Vector3 &start, const Vector3 &end, int budget);
    std::optional<NavQuery::RayHit> Raycast(const Vector3 &start, const Vector3 &end);
    std::optional<Vector3> HitByRay(const Vector3 &start, const Vector3 &end, float reach) const;
    std::optional<float> GetHeight(float x, float z) const;
    std::optional<Vector3> FindRandomReachablePoint(const Vector3 &position) const;
    std::vector<dtPolyRef> QueryPolys(const Vector3 &min, const Vector3 &max, uint16_t flags, size_t most) const;
    const Path &GetLastPath() const { return path_; }

    // --- Polygons. A reference that it does not have gives nothing

    std::optional<uint8_t> GetPolyArea(dtPolyRef reference) const;
    // Its flags become the area's.
    bool SetPolyArea(dtPolyRef reference, uint8_t area);
    // Up to its first edge without one. Those in other tiles are not resolved.
    std::vector<dtPolyRef> GetPolyNeighbours(dtPolyRef reference) const;
    std::vector<Vector3> GetPolyVerts(dtPolyRef reference) const;
    // Takes the flags from all that cannot be reached from these.
    void MarkUnwalkable(std::span<const dtPolyRef> seeds);
    // `visit(triangle, flags, cell)`, for the detail meshes; from the origin.
    template <class Visit>
    void ForEachTriangle(Visit visit) const {
        for (const TileSet::Entry &entry : tiles_ ? tiles_->GetTiles() : std::span<const TileSet::Entry>())
            for (const dtPoly &poly : GetGroundPolys(*entry.tile))
                for (int i = 0; i < CountTriangles(*entry.tile, poly); ++i)
                    visit(GetTriangle(*entry.tile, poly, i), poly.flags, entry.GetCell());
    }

    // --- Building

    // From the scene as it is now; the steps are kept, to be drawn. True also where there is nothing to build from.
    bool BuildTile(Cell cell);
    void BuildTileAt(const Vector3 &position);
    const NavBuildResults &GetLastBuild() const { return lastBuild_; }
    void SetConvexVolumes(std::vector<ConvexVolume> volumes) { volumes_ = std::move(volumes); }
    std::span<const ConvexVolume> GetConvexVolumes() const { return volumes_; }

    // --- Files. They are read from the game's resources, and written to the machine's paths. What fails is logged

    // An initialised mesh takes the tiles in, if the settings agree. An offset of less than a tile moves nothing.
    bool Load(const std::string &path, const Vector3 &offset);
    // Only the header; see GetStream.
    bool LoadAsync(const std::string &path);
    bool LoadConfig(const std::string &path);
    bool Save(const std::string &path) const;
    bool SaveConfig(const std::string &path) const;

private:
    bool Init(const dtNavMeshParams &params, const NavConfig &config, int searchNodes);
    void Clear();
    // With an error line of that kind if it is not.
    enum class Complaint { Polys, Nearest, Height, Count };
    bool IsReady(Complaint kind = Complaint::Polys) const;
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
    mutable std::bitset<size_t(Complaint::Count)> told_;
    Path path_;
    std::vector<ConvexVolume> volumes_;
    NavBuildResults lastBuild_;
};

} // namespace kivo::detour
