#pragma once

#include "engine/detour/ISceneDetour.h"
#include "engine/detour/debug/DetourDebugRenderer.h"
#include "engine/detour/mesh/DetourMesh.h"
#include "engine/script/ScriptLink.h"
#include "engine/world/scenefile/StreamedContent.h"

namespace kivo::detour {

class DetourSegment;

// The named navigation meshes of one scene, the scene's viewers, and the debug view. Changes that the debug view shows
// have to go through this class. For everything else, use the mesh. Main thread only.
class SceneDetour final : public ISceneDetour, public world::IStreamedNavigation {
public:
    // The scene may be null.
    explicit SceneDetour(world::IScene *scene);
    void Release() override;
    // Releases the device resources.
    void Prerelease();

    world::IScene *GetScene() const { return scene_; }
    python::ScriptLink &GetScriptLink() { return link_; }

    // --- Meshes. For an unknown name, these return false or nothing

    bool AddMesh(const std::string &name); // false if the name is in use
    bool RemoveMesh(std::string_view name);
    DetourMesh *FindMesh(std::string_view name) const;
    // Logs an error and returns null if there is no such mesh.
    DetourMesh *RequireMesh(const char *name) const;
    std::vector<std::string> GetMeshNames() const;

    bool Load(const char *name, const char *path, const Vector3 &offset);
    bool LoadAsync(const char *name, const char *path);
    bool LoadMeshConfig(const char *name, const char *path);

    // Builds the mesh from the whole scene, before it returns. Keeps the tiles that would not change.
    bool Rebuild(const std::string &name);
    // Takes over the segment's tiles and volumes.
    void AddSegment(DetourSegment &segment);
    void BuildTileAt(std::string_view name, const Vector3 &position);
    // Also keeps one more row of tiles on the sides with the larger coordinates.
    void RemoveTilesOutside(const AABB &box);
    bool SetPolyArea(std::string_view name, dtPolyRef reference, uint8_t area);
    void MarkUnwalkable(std::string_view name, std::span<const dtPolyRef> seeds);

    // Returns the corners, without a duplicate at the end. Valid until the next path of the same mesh.
    std::span<const Vector3> FindPath(std::string_view name, const Vector3 &start, const Vector3 &end, int budget);
    bool GetFirstMeshHeight(float x, float z, float &height) const override;

    // --- Debug view

    void SetDrawing(bool isDrawing) { isDrawing_ = isDrawing; }
    bool IsDrawing() const { return isDrawing_; }
    // There need not be a mesh of this name yet. DrawKind::Mesh also switches drawing on.
    void SetDrawMode(const std::string &name, DrawKind kind, bool isShown);
    void SetHideLinesAndPoints(bool hide) { debug_.SetHideLinesAndPoints(hide); }
    // Shows the tiles until something in the debug view changes.
    void DrawTiles(std::string_view name, std::span<const Cell> marked);
    void DebugRender() override;

    // --- IStreamedNavigation

    uint32_t AddViewer() override;
    void RemoveViewer(uint32_t viewer) override;
    void MoveViewer(uint32_t viewer, const Vector3 &position, float range) override;
    void Update() override;
    void Clear() override;
    std::vector<float> GetTileSizes() const override;
    float GetTileBorder() const override;
    std::unique_ptr<ISegment> CreateSegment(const AABB &bounds, const AABB &region, int32_t detourColor) override;

private:
    struct NavViewer {
        Vector3 position; // relative to the navigation origin
        float range;
    };

    ~SceneDetour() = default;

    // For calls that may change the tiles of a stream.
    template <class Call>
    void ForEachStream(Call call);
    void DrawMeshes();
    void LogMissingShapes();

    world::IScene *const scene_;
    std::map<std::string, std::unique_ptr<DetourMesh>, std::less<>> meshes_;
    std::set<std::string> loggedModels_;                               // because they lack a shape
    std::map<uint32_t, std::optional<NavViewer>> viewers_ = {{0, {}}}; // empty until the viewer is first moved

    DetourDebugRenderer debug_;
    std::array<std::vector<std::string>, 3> shown_; // by DrawKind
    Vector3 shownOrigin_;
    bool isDrawing_ = false, isDebugStale_ = false;
    python::ScriptLink link_;
};

} // namespace kivo::detour
