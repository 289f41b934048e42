#include "engine/detour/ScriptModule.h"

#include "engine/common/log/LogPrint.h"
#include "engine/detour/DetourSystem.h"
#include "engine/detour/SceneDetour.h"
#include "engine/framework/Path.h"
#include "engine/script/Mistakes.h"
#include "engine/script/Module.h"
#include "engine/script/WeakWrapper.h"
#include "engine/scriptmodules/MathValues.h"

#include <cstring>

namespace kivo::detour {

using namespace python;

namespace {

// The navigation of a scene keeps its wrapper alive, and both are deleted with the scene. A navigation that a script
// has created is deleted with its wrapper.
struct PySceneDetour : WeakWrapper<SceneDetour> {
    ~PySceneDetour() override {
        if (SceneDetour *navigation = Detach()) navigation->Release();
    }
    void RaiseDestroyed(Use) const { Raise(PyExc_RuntimeError, "scene detour has already been destroyed!"); }
};

using Name = const char *;
template <Literal error>
using Point = Arg<Vector3, error>;
using PathPoint = Point<"Check getpath input parameters, please!">;
using Switch = Arg<bool, "a bool is required!">;

constexpr size_t kMaxPolys = 2048;

void Create(PySceneDetour &self, Arguments) {
    if (self.IsAlive()) return;
    auto &navigation = static_cast<SceneDetour &>(*DetourSystem::Instance().CreateSceneDetour(nullptr));
    self.Attach(navigation, &navigation.GetScriptLink());
}

// Returns None instead of an empty tuple.
Ref MakePoints(std::span<const Vector3> points) {
    return points.empty() ? Ref() : TupleOf(std::vector(points.begin(), points.end()));
}
// Scripts get references as signed numbers.
Ref MakeReferences(const std::vector<dtPolyRef> &references) {
    return references.empty() ? Ref() : TupleOf(std::vector<int32_t>(references.begin(), references.end()));
}

// Warns the script's author and returns null if there is no such mesh.
DetourMesh *Find(const SceneDetour &self, Name name) {
    DetourMesh *mesh = self.FindMesh(name);
    if (!mesh) WarnAuthor("detour mesh %s is not found!", name);
    return mesh;
}

// --- Meshes and their files

template <auto load>
bool LoadFile(SceneDetour &self, Name name, Name file) {
    return Find(self, name) && (self.*load)(name, file);
}

bool Rebuild(SceneDetour &self, Name name) {
    if (!self.GetScene()) Raise(PyExc_RuntimeError, "no owner scene! can not rebuild!");
    if (!self.FindMesh(name)) Raise(PyExc_TypeError, "invalid mesh name!");
    return self.Rebuild(name);
}

void BuildLayer(Self<PySceneDetour>, Arguments) { Raise(PyExc_TypeError, "this func not support again!"); }

bool LoadMesh(SceneDetour &self, Name name, const char *path, Opt<PyObject *> offset) {
    if (offset.value && !Instance<Vector3>::Check(offset.value))
        Raise(PyExc_TypeError, "if you want to use offset, please input a math3d.vector");
    return self.Load(name, path, offset.value ? Instance<Vector3>::Of(offset.value) : Vector3());
}

bool Save(SceneDetour &self, Name name, const char *path, Opt<PyObject *> /*timeMark*/) {
    if (std::strlen(path) > 2 && !framework::Path(path).IsAbsolute())
        Raise(PyExc_RuntimeError, "saving path is not a absolute path");
    const DetourMesh *mesh = Find(self, name);
    return mesh && mesh->Save(path);
}

void MarkUnwalkable(SceneDetour &self, Name name, PyObject *positions) {
    const bool isTuple = PyTuple_Check(positions);
    if (!isTuple && !Instance<Vector3>::Check(positions))
        Raise(PyExc_TypeError, "invalid parameter for walkable_ref_position!");
    const DetourMesh *mesh = Find(self, name);
    std::vector<dtPolyRef> seeds;
    for (Py_ssize_t i = 0; mesh && i < (isTuple ? PyTuple_GET_SIZE(positions) : 1); ++i) {
        PyObject *item = isTuple ? PyTuple_GET_ITEM(positions, i) : positions;
        if (!Instance<Vector3>::Check(item)) continue;
        const RecastConfig &config = mesh->GetBuildConfig();
        const Vector3 &position = Instance<Vector3>::Of(item),
                      agent = {config.AgentRadius, config.AgentHeight, config.AgentRadius};
        for (const dtPolyRef seed : mesh->QueryPolys(position - agent, position + agent, 0xFFFF, 1))
            seeds.push_back(seed);
    }
    self.MarkUnwalkable(name, seeds);
}

// --- Settings

template <class Change>
bool Configure(SceneDetour &self, Name name, Change change) {
    DetourMesh *mesh = Find(self, name);
    if (!mesh) return false;
    DetourConfig config = mesh->GetDetourConfig();
    change(config);
    mesh->SetDetourConfig(config);
    return true;
}

bool SetExtension(SceneDetour &self, Name name,
                  Point<"Check set_detour_extension input parameters, vector3 required please!"> half) {
    return Configure(self, name, [&](DetourConfig &config) { config.PickExtension = half.value; });
}

bool SetCost(SceneDetour &self, Name name, int area, float cost) {
    if (area < 0 || area > 15) Raise(PyExc_ValueError, "scndetour SetAreaCost area_idx must between 0 and 15!");
    return Configure(self, name, [&](DetourConfig &config) { config.AreaCost[size_t(area)] = cost; });
}

bool SetFlag(SceneDetour &self, Name name, int flags) {
    return Configure(self, name, [&](DetourConfig &config) { config.Flag = uint16_t(flags); });
}

int GetFlag(SceneDetour &self, Name name) {
    if (!self.FindMesh(name)) Raise(PyExc_RuntimeError, "detour mesh %s is not found!", name);
    return self.FindMesh(name)->GetDetourConfig().Flag;
}

// --- Queries

Ref GetPath(SceneDetour &self, Name name, PathPoint start, PathPoint end, Opt<int, 256> budget) {
    return Find(self, name) ? MakePoints(self.FindPath(name, start, end, budget)) : Ref();
}

template <bool withNormal>
Ref RayCast(SceneDetour &self, Name name, PathPoint start, PathPoint end) {
    DetourMesh *mesh = Find(self, name);
    const std::optional<NavQuery::RayHit> hit = mesh ? mesh->Raycast(start, end) : std::nullopt;
    if (!hit) return {};
    return withNormal ? MakeTuple(hit->normal, start.value, hit->point) : MakeTuple(start.value, hit->point);
}

std::optional<Vector3> HitByRay(SceneDetour &self, Name name, Point<"math3d.vector expected"> start,
                                Point<"math3d.vector expected"> end, float reach) {
    if (reach < 0) Raise(PyExc_TypeError, "invalid error range !");
    const DetourMesh *mesh = Find(self, name);
    return mesh ? mesh->HitByRay(start, end, reach) : std::nullopt;
}

std::optional<Vector3> FindNearestPoly(SceneDetour &self, Name name, Point<"invalid parameter!"> center,
                                       Point<"invalid parameter!"> half) {
    const DetourMesh *mesh = self.RequireMesh(name);
    return mesh ? mesh->FindNearestPoly(center, half) : std::nullopt;
}

std::optional<float> GetHeight(SceneDetour &self, Name name, float x, float z) {
    const DetourMesh *mesh = self.RequireMesh(name);
    return mesh ? mesh->GetHeight(x, z) : std::nullopt;
}

// --- Polygons

using Corner = Point<"Check GetPolyRef input parameters: bmin, bmax, vector3 required please!">;

Ref GetPolyRef(SceneDetour &self, Name name, Corner min, Corner max, int flags) {
    const DetourMesh *mesh = Find(self, name);
    return mesh ? MakeReferences(mesh->QueryPolys(min, max, uint16_t(flags), kMaxPolys)) : Ref();
}

bool SetPolyArea(SceneDetour &self, Name name, int reference, int area) {
    return Find(self, name) && self.SetPolyArea(name, dtPolyRef(reference), uint8_t(area));
}

std::optional<int> GetPolyArea(SceneDetour &self, Name name, int reference) {
    const DetourMesh *mesh = Find(self, name);
    return mesh ? mesh->GetPolyArea(dtPolyRef(reference)) : std::nullopt;
}

Ref GetPolyNeighbours(SceneDetour &self, Name name, int reference) {
    const DetourMesh *mesh = Find(self, name);
    return mesh ? MakeReferences(mesh->GetPolyNeighbours(dtPolyRef(reference))) : Ref();
}

Ref GetPolyVerts(SceneDetour &self, Name name, int reference) {
    const DetourMesh *mesh = Find(self, name);
    return mesh ? MakePoints(mesh->GetPolyVerts(dtPolyRef(reference))) : Ref();
}

// --- Debug view

bool DrawMesh(SceneDetour &self, Name name, Switch isShown) {
    self.SetDrawMode(name, DrawKind::Mesh, isShown.value);
    return true;
}

bool DrawVoxel(SceneDetour &self, Name name, Switch isShown, Point<"a pt is required!"> position) {
    if (isShown.value) self.BuildTileAt(name, position);
    self.SetDrawMode(name, DrawKind::Voxels, isShown.value);
    return true;
}

constexpr Methods<PySceneDetour> kMethods = {
    Method<&SceneDetour::AddMesh, Name>(
        "add_mesh", "add_mesh(name) -> bool\n"
                    "Makes an empty navigation mesh. Returns False if there is one with this name."),
    Method<&SceneDetour::RemoveMesh, Name>("remove_mesh", "remove_mesh(name) -> bool\n"
                                                          "Removes a navigation mesh."),
    Method<LoadFile<&SceneDetour::LoadMeshConfig>>("load_config",
                                                   "load_config(name, file) -> bool\n"
                                                   "Loads the settings for building a mesh, for example how wide the "
                                                   "characters are. The mesh is empty afterwards."),
    Method<LoadMesh>("load_mesh", "load_mesh(name, file[, offset]) -> bool\n"
                                  "Loads a mesh that was saved. Several files can be parts of one mesh."),
    Method<LoadFile<&SceneDetour::LoadAsync>>("async_load",
                                              "async_load(name, file) -> bool\n"
                                              "Loads the parts of a mesh that are near the scene's viewers, beside the "
                                              "game. Call add_mesh first. Returns False if the file cannot be read, or "
                                              "if the mesh has been configured or loaded before."),
    Method<Rebuild>("rebuild", "rebuild(name) -> bool\n"
                               "Builds a mesh from the terrain and the models that model.set_detour_attr has marked. "
                               "Call it again when something has moved."),
    Method<BuildLayer>("buildlayer", "buildlayer()\n"
                                     "Raises TypeError. Use rebuild."),
    Method<MarkUnwalkable>("mark_unwalkable", "mark_unwalkable(name, points)\n"
                                              "Closes everything that cannot be reached from a vector, or from a tuple "
                                              "of vectors. Call it after rebuild and before save."),
    Method<Save>("save", "save(name, absolute_path[, time_mark]) -> bool\n"
                         "Saves a mesh for load_mesh: a file, and beside it a folder with the same name but no "
                         "extension. Keep them together. The path's own folder must exist. time_mark has no effect."),
    Method<[](SceneDetour &, Name) { return MakeTuple(0, 0, 0, 0); }>("get_time_mark",
                                                                      "get_time_mark(name) -> (0, 0, 0, 0)\n"
                                                                      "Always returns zeros."),

    Method<SetExtension>("set_detour_extension",
                         "set_detour_extension(name, half) -> bool\n"
                         "Sets how far from the mesh a point may be, as half the size of a box."),
    Method<SetCost>("set_detour_cost", "set_detour_cost(name, area, cost) -> bool\n"
                                       "Sets how much paths avoid an area, from 0 to 15. A cost of 1 is normal."),
    Method<SetFlag>("set_detour_flag", "set_detour_flag(name, flags) -> bool\n"
                                       "Sets which areas paths may cross: bit n opens area n."),
    Method<GetFlag>("get_detour_flag", "get_detour_flag(name) -> int\n"
                                       "Returns the flags of set_detour_flag."),

    Method<GetPath>("get_path",
                    "get_path(name, start, end, poly_search = 256) -> tuple or None\n"
                    "Returns the corners of the path between two points, which ends as near to the end as possible. A "
                    "higher poly_search finds longer paths. Returns None if a point is not on the mesh."),
    Method<RayCast<false>>("ray_cast", "ray_cast(name, start, end) -> (start, hit) or None\n"
                                       "Walks in a straight line, and returns the first wall or the end."),
    Method<RayCast<true>>(
        "ray_cast_withnormal",
        "ray_cast_withnormal(name, start, end) -> (normal, start, hit) or None\n"
        "Like ray_cast, with the direction that the wall faces. This is (0, 0, 0) if there is no wall."),
    Method<HitByRay>(
        "hit_by_ray",
        "hit_by_ray(name, start, end, error_range) -> vector or None\n"
        "Returns where a line through the air meets the mesh. error_range is how far the line may miss the mesh."),
    Method<FindNearestPoly>(
        "find_nearest_poly",
        "find_nearest_poly(name, center, half) -> vector or None\n"
        "Returns the point of the mesh that is nearest to a point, within a box of half this size."),
    Method<GetHeight>("get_height", "get_height(name, x, z) -> float or None\n"
                                    "Returns the height of the highest surface at a place."),

    Method<GetPolyRef>("get_poly_ref", "get_poly_ref(name, bmin, bmax, flags) -> tuple or None\n"
                                       "Returns the numbers of the polygons in a box, given by its lowest and its "
                                       "highest corner. Bit n of the flags finds polygons of area n."),
    Method<SetPolyArea>("set_poly_area", "set_poly_area(name, ref, area) -> bool\n"
                                         "Changes the area of a polygon, for example to close a gate."),
    Method<GetPolyArea>("get_poly_area", "get_poly_area(name, ref) -> int or None\n"
                                         "Returns the area of a polygon."),
    Method<GetPolyNeighbours>("get_poly_neighbours", "get_poly_neighbours(name, ref) -> tuple or None\n"
                                                     "Returns the numbers of the polygons beside a polygon."),
    Method<GetPolyVerts>("get_poly_verts", "get_poly_verts(name, ref) -> tuple or None\n"
                                           "Returns the corners of a polygon."),

    Method<DrawMesh>("draw_mesh", "draw_mesh(name, enable) -> True\n"
                                  "Shows or hides a mesh. Showing one sets drawing to True."),
    Method<DrawVoxel>("draw_voxel",
                      "draw_voxel(name, enable, point) -> True\n"
                      "Shows or hides what the mesh around a point is built from. Set drawing to True to see it."),
};

constexpr Attributes<PySceneDetour> kAttributes = {
    Property<&SceneDetour::IsDrawing, &SceneDetour::SetDrawing>(
        "drawing", "a bool is required!",
        "bool: Whether the shapes of draw_mesh and draw_voxel are shown, and the last path that was found since then."),
};

class PyDetour final : public IPyDetour {
public:
    PyObject *CreateScriptObject(ISceneDetour &given) override {
        auto &navigation = static_cast<SceneDetour &>(given);
        ScriptLink &link = navigation.GetScriptLink();
        if (PyObject *known = link.Share()) return known;
        PyObject *wrapper = g_type<PySceneDetour> ? NewObject("detour.scene_detour") : nullptr;
        if (!wrapper) return nullptr;
        Instance<PySceneDetour>::Of(wrapper).Attach(navigation, &link);
        link.SetRetained(true);
        return wrapper;
    }
};

} // namespace

bool CreateScriptModule() {
    if (FindType("detour.scene_detour")) return true;
    PyObject *module = CreateModule({.name = "detour", .doc = "detour manager."});
    if (module && AddType<PySceneDetour>(module, {.name = "detour.scene_detour",
                                                  .doc = "Navigation meshes by their names. Take scene.scene_detour: "
                                                         "one of your own has no scene to build from.",
                                                  .methods = kMethods,
                                                  .attributes = kAttributes,
                                                  .init = Init<Create>,
                                                  .text = "scene_detour"}))
        return true;
    common::LogError("Unable registered scene_detour to detour");
    return false;
}

IPyDetour &GetPyDetour() {
    static PyDetour instance;
    return instance;
}

} // namespace kivo::detour
