#pragma once

#include "engine/detour/ISceneDetour.h"
#include "engine/detour/debug/DetourDebugRenderer.h"
#include "engine/detour/mesh/DetourMesh.h"
#include "engine/script/ScriptLink.h"
#include "engine/world/scenefile/StreamedContent.h"

namespace kivo::detour {

class DetourSegment;

// The navigation meshes of one scene by their names, the scene's viewers, and what is shown of them. Whatever
// changes a mesh's looks goes through here; for the rest, ask the mesh. Main thread only.
class SceneDetour final : public ISceneDetour, public world::IStreamedNavigation {
public:
    // The scene may be null.
    explicit SceneDetour(world::IScene *scene);
    void Release() override;
    // Lets go of what it has on the device.
    void Prerelease();

    world::IScene *GetScene() const { return scene_; }
    python::ScriptLink &GetScriptLink() { return link_; }

    // --- Meshes. With a name that none has, all answer false or nothing

    bool AddMesh(const std::string &name); // false when there is one
    bool RemoveMesh(std::string_view name);
    DetourMesh *FindMesh(std::string_view name) const;
    // With an error line when there is none.
    DetourMesh *RequireMesh(const char *name) const;
    std::vector<std::string> GetMeshNames() const;

    bool Load(const char *name, const char *path, const Vector3 &offset);
    bool LoadAsync(const char *name, const char *path);
    bool LoadMeshConfig(const char *name, const char *path);

    // From all of the scene, at once. Tiles that this would leave as they are stay.
    bool Rebuild(const std::string &name);
    // Takes its tiles and its volumes.
    void AddSegment(DetourSegment &segment);
    void BuildTileAt(std::string_view name, const Vector3 &position);
    // Keeps one more tile on the far sides.
    void RemoveTilesOutside(const AABB &box);
    bool SetPolyArea(std::string_view name, dtPolyRef reference, uint8_t area);
    void MarkUnwalkable(std::string_view name, std::span<const dtPolyRef> seeds);

    // Without a last corner that repeats the one before. Good until the mesh's next path.
    std::span<const Vector3> FindPath(std::string_view name, const Vector3 &start, const Vector3 &end, int budget);
    bool GetFirstMeshHeight(float x, float z, float &height) const override;

    // --- The debug view

    void SetDrawing(bool isDrawing) { isDrawing_ = isDrawing; }
    bool IsDrawing() const { return isDrawing_; }
    // The name need not be a mesh's yet. Showing a mesh itself switches drawing on.
    void SetDrawMode(const std::string &name, DrawKind kind, bool isShown);
    void SetHideLinesAndPoints(bool hide) { debug_.SetHideLinesAndPoints(hide); }
    // Until what is shown changes.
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
        Vector3 position; // from the origin
        float range;
    };

    ~SceneDetour() = default;

    // For a call that may make the stream's tiles others.
    template <class Call>
    void ForEachStream(Call call);
    void DrawMeshes();
    void TellMissingShapes();

    world::IScene *const scene_;
    std::map<std::string, std::unique_ptr<DetourMesh>, std::less<>> meshes_;
    std::set<std::string> toldModels_;                                 // without a shape
    std::map<uint32_t, std::optional<NavViewer>> viewers_ = {{0, {}}}; // nothing: it has not been moved yet

    DetourDebugRenderer debug_;
    std::array<std::vector<std::string>, 3> shown_; // by DrawKind
    Vector3 shownOrigin_;
    bool isDrawing_ = false, isDebugStale_ = false;
    python::ScriptLink link_;
};

} // namespace kivo::detour
