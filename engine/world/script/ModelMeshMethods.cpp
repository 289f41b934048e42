// The methods of world.model for its meshes, sub-meshes and triangles.

#include "engine/math3d/AABB.h"
#include "engine/math3d/Line.h"
#include "engine/script/Extend.h"
#include "engine/script/OneOf.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/script/PyModel.h"
#include "engine/world/script/ScriptValues.h"

namespace kivo::world {

using namespace python;
using math3d::Vector3;

uint32_t ResolveSubmeshArg(const IModel &model, PyObject *value) {
    if (const ScriptText name{value}) {
        const int index = model.GetSubmeshIndex(name);
        if (index < 0) Raise(PyExc_TypeError, "sub mesh name does not exists!");
        return uint32_t(index);
    }
    if (!PyInt_Check(value) && !PyLong_Check(value)) Raise(PyExc_TypeError, "an int or string is required!");
    int overflow = 0;
    const long index = PyLong_AsLongAndOverflow(value, &overflow);
    if (index < 0 || index >= long(model.GetSubmeshCount())) Raise(PyExc_ValueError, "sub mesh index is out of range");
    return uint32_t(index);
}

namespace {

using SpaceArg = Opt<int, int(BoundsSpace::Local)>;
using RayVector = VectorArg<"two math3d.vector is required!">;

SharedObject *GetResourceOf(PyObject *value) {
    return Instance<Resource>::Check(value) ? Instance<Resource>::Of(value).Get() : nullptr;
}

// --- Meshes

bool AddMesh(IModel &self, const OneOf<const char *, Resource> &source) {
    if (const char *path = source.As<const char *>()) return self.AddMeshFile(path);
    return self.AddMesh(source.As<Resource>()->Get());
}

Ref GetSubMeshes(const IModel &self, const char *path) {
    std::vector<int> indices;
    for (int mesh = 0, wanted = self.GetMeshByName(path), next = 0; mesh <= wanted; ++mesh)
        for (uint32_t left = self.GetMeshData(uint32_t(mesh))->GetSubMeshCount(); left > 0; --left, ++next)
            if (mesh == wanted) indices.push_back(next);
    return TupleOf(indices);
}

Resource GetResObject(const IModel &self, Opt<uint32_t> mesh) {
    IMeshData *data = self.GetMeshData(mesh);
    if (!data) Raise(PyExc_ValueError, "mesh data does not exists!");
    return Resource::Share(data);
}

std::vector<int32_t> GetCutBones(const IModel &self, PyObject *mesh) {
    const long index = PyInt_Check(mesh) ? PyInt_AS_LONG(mesh) : -1;
    const IMeshData *data = index >= 0 && index < long(self.GetMeshCount()) ? self.GetMeshData(uint32_t(index))
                                                                            : AsMeshData(GetResourceOf(mesh));
    if (!data || data->GetLoadState() != LoadState::Loaded) Raise(PyExc_ValueError, "mesh data does not exists!");
    return {data->GetCutBones().begin(), data->GetCutBones().end()};
}

// --- Sub-meshes

const char *GetSubmeshName(const IModel &self, int submesh) {
    const char *name = self.GetSubmeshName(uint32_t(submesh));
    if (!name) Raise(PyExc_ValueError, "sub mesh index is out of range");
    return name;
}

bool GetSubmeshVisible(const IModel &self, PyObject *submesh) {
    return self.GetSubmeshVisible(ResolveSubmeshArg(self, submesh));
}

void SetSubmeshVisible(IModel &self, PyObject *submesh, Opt<bool, true> visible) {
    self.SetSubmeshVisible(ResolveSubmeshArg(self, submesh), visible);
}

void SetSubmeshHitMask(IModel &self, PyObject *submesh, Opt<int> mask) {
    const uint32_t index = ResolveSubmeshArg(self, submesh);
    if (mask < int(HitMask::Default) || mask > int(HitMask::Enforce)) Raise(PyExc_TypeError, "Invalid mask value");
    self.SetSubmeshHitMask(index, HitMask(int(mask)));
}

// If the game has changed the model's materials, returns the model's own copy. A script that changes a material then
// means only this model.
render::IMaterial *GetSubMaterial(IModel &self, PyObject *submesh) {
    const uint32_t index = ResolveSubmeshArg(self, submesh);
    render::IMaterialGroup &group = self.GetMaterialGroup();
    if (!group.IsChanged()) return group.GetSource(self.GetSubMaterial(index));
    group.EnableCopy();
    return self.GetSubMaterial(index);
}

AABB GetSubmeshBox(const IModel &self, PyObject *submesh, int space) {
    return self.GetSubmeshBoundingRadius(ResolveSubmeshArg(self, submesh), BoundsSpace(space));
}
Vector3 GetSubmeshCenter(const IModel &self, PyObject *submesh, SpaceArg space) {
    return GetSubmeshBox(self, submesh, space).GetCenter();
}
Vector3 GetSubmeshHalf(const IModel &self, PyObject *submesh, SpaceArg space) {
    return GetSubmeshBox(self, submesh, space).half;
}
float GetSubmeshRadius(const IModel &self, PyObject *submesh, SpaceArg space) {
    const Vector3 half = GetSubmeshBox(self, submesh, space).half;
    return std::max({half.x, half.y, half.z});
}

// --- Triangles and rays

uint32_t RequireTriangle(const IModel &self, uint32_t submesh, int triangle) {
    if (uint32_t(triangle) >= self.GetSubmeshRange(submesh)->triangleCount)
        Raise(PyExc_ValueError, "triangle index is out of range");
    return uint32_t(triangle);
}

Vector3 GetTriangleNormal(IModel &self, PyObject *submesh, int triangle) {
    const uint32_t index = ResolveSubmeshArg(self, submesh);
    Vector3 normal;
    self.GetTriangleNormal(index, RequireTriangle(self, index, triangle), normal);
    return normal;
}

int GetTriangleColor(const IModel &self, PyObject *submesh, int triangle) {
    const uint32_t index = ResolveSubmeshArg(self, submesh);
    return int(self.GetTriangleColor(index, RequireTriangle(self, index, triangle)) & 0xFFFFFF);
}

std::pair<Vector3, Vector3> GetVertexBounding(IModel &self) {
    const AABB box = self.GetVertexBounding();
    return {box.GetCenter(), box.half};
}

using RayResult = std::tuple<std::optional<bool>, std::optional<float>, std::optional<int>, std::optional<int>>;

RayResult HitByRay(IModel &self, RayVector start, RayVector vector, Opt<bool, true> testFaces) {
    const math3d::Line3 ray = {start, vector};
    float distance = 1;
    uint32_t submesh = 0, triangle = 0;
    if (!testFaces) return self.HitByRay(ray, distance, false, nullptr) ? RayResult(true, {}, {}, {}) : RayResult();
    if (!self.HitByRayDetail(ray, distance, submesh, triangle, nullptr)) return {};
    return {true, distance, int(submesh), int(triangle)};
}

template <auto count>
int Count(const IModel &self) {
    return int((self.*count)());
}

constexpr Methods<PyModel> kMethods = {
    Method<AddMesh, Arg<OneOf<const char *, Resource>, "a path or a mesh_data is required!">>(
        "add_mesh", "add_mesh(mesh) -> bool\n"
                    "Adds a mesh to the model, for example armor. Takes a path or a game3d.shared_object."),
    Method<&IModel::RemoveMesh, Arg<const char *, "a path is required!">>(
        "remove_mesh", "remove_mesh(path) -> bool\n"
                       "Removes a mesh. Returns False for the last one, which stays."),
    Method<&IModel::GetMeshByName, Arg<const char *, "filename must be string">>("get_mesh_by_name",
                                                                                 "get_mesh_by_name(path) -> int\n"
                                                                                 "Returns the index of a mesh, or -1."),
    Method<GetSubMeshes>("get_sub_meshes", "get_sub_meshes(path) -> tuple\n"
                                           "Returns the indexes of the submeshes of a mesh."),
    Method<GetResObject>("get_res_object", "get_res_object(mesh = 0) -> game3d.shared_object\n"
                                           "Returns the file of a mesh, from which other models can be made."),
    Method<[](const IModel &self) { return std::string(self.GetResName().View()); }>(
        "get_file_path", "get_file_path() -> str\n"
                         "Returns the path of the model's file."),
    Method<GetCutBones>(
        "get_cut_bones",
        "get_cut_bones(mesh) -> list\n"
        "Returns the bones that a character loses while it wears a mesh. Takes an index or a game3d.shared_object."),
    Method<Count<&IModel::GetSubmeshCount>>("get_submesh_count", "get_submesh_count() -> int\n"
                                                                 "Returns the number of submeshes."),
    Method<GetSubmeshName>("get_submesh_name", "get_submesh_name(index) -> str\n"
                                               "Returns the name of a submesh."),
    Method<GetSubmeshVisible>("get_submesh_visible",
                              "get_submesh_visible(submesh) -> bool\n"
                              "Returns whether a submesh is shown. Takes its index or name, as do the other methods."),
    Method<SetSubmeshVisible>("set_submesh_visible", "set_submesh_visible(submesh, visible = True)\n"
                                                     "Shows or hides a submesh."),
    Method<SetSubmeshHitMask>(
        "set_submesh_hitmask",
        "set_submesh_hitmask(submesh, mask = HIT_DEFAULT)\n"
        "Sets whether picks and rays hit a submesh: HIT_DEFAULT if it is shown, HIT_SKIP never, HIT_ENFORCE always."),
    Method<GetSubMaterial>("get_sub_material", "get_sub_material(submesh) -> material\n"
                                               "Returns the material of a submesh. Other models of the same file share "
                                               "it, until you have changed something in all_materials."),
    Method<GetSubmeshCenter>("get_submesh_center", "get_submesh_center(submesh, space = SPACE_TYPE_LOCAL) -> vector\n"
                                                   "Returns the middle of a submesh."),
    Method<GetSubmeshRadius>("get_submesh_bounding_radius",
                             "get_submesh_bounding_radius(submesh, space = SPACE_TYPE_LOCAL) -> float\n"
                             "Returns half the longest side of the box around a submesh."),
    Method<GetSubmeshHalf>("get_submesh_bounding_box",
                           "get_submesh_bounding_box(submesh, space = SPACE_TYPE_LOCAL) -> vector\n"
                           "Returns half the size of the box around a submesh."),
    Method<GetTriangleNormal>("get_triangle_normal", "get_triangle_normal(submesh, triangle) -> vector\n"
                                                     "Returns the direction that a triangle faces, in the world."),
    Method<GetTriangleColor>("get_triangle_color", "get_triangle_color(submesh, triangle) -> 0xRRGGBB\n"
                                                   "Returns the color that the file gives to a triangle."),
    Method<GetVertexBounding>("get_vertex_bounding", "get_vertex_bounding() -> (center, half_size)\n"
                                                     "Returns the exact box around the vertices. Slow."),
    Method<Count<&IModel::GetVertexCount>>("get_vertex_count", "get_vertex_count() -> int\n"
                                                               "Returns the number of vertices in the newest mesh."),
    Method<Count<&IModel::GetIndexCount>>("get_index_count",
                                          "get_index_count() -> int\n"
                                          "Returns the number of indexes in the newest mesh, three for each triangle."),
    Method<&IModel::HasPicker>("has_picker", "has_picker() -> bool\n"
                                             "Returns whether the model has triangles for picking."),
    Method<HitByRay>("hit_by_ray",
                     "hit_by_ray(p0, dir, test_faces = True) -> (hit, t, submesh, triangle)\n"
                     "Tests whether the line from p0 to p0 + dir hits the model. The point is p0 + dir * t. Without "
                     "test_faces, only the box is tested. All values are None if nothing is hit."),
};

} // namespace

bool AddModelMeshMethods(PyObject *) { return AddMethods<PyModel>(kMethods); }

} // namespace kivo::world
