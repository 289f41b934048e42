/*
 * Shows a terrain to Python as the type terrain.land. WrapTerrain hands out one wrapper for each
 * terrain, which it finds again through the terrain's script link. The functions here turn vectors
 * into calls of ITerrain, and its outputs into tuples, and the two tables bind them to the type.
 * The type can be registered from two entrances, WrapTerrain and CreateScriptModule, whichever
 * comes first.
 */
#include "engine/terrain/ScriptModule.h"

#include "engine/math3d/Line.h"
#include "engine/script/Module.h"
#include "engine/script/WeakWrapper.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/terrain/ITerrain.h"

namespace kivo::terrain {

using namespace python;
using math3d::Vector3;

namespace {

// The terrain keeps its wrapper alive, so both are deleted with the scene.
struct PyTerrain : WeakWrapper<ITerrain> {
    // Release ends with the deletion of the terrain, so it must only run while the wrapper is
    // still attached. If the terrain went first, Detach returns null and nothing is released a
    // second time.
    ~PyTerrain() override {
        if (ITerrain *terrain = Detach()) terrain->Release();
    }
    void RaiseDestroyed(Use) const { Raise(PyExc_RuntimeError, "The terrain has been destroyed with its scene!"); }
};

using SegmentArg = Arg<Vector3, "two math3d.vector is required!">;

// The height of `position` is ignored: only its x and z choose the place. The y of a Vector2 holds
// the z of the world.
Ref GetHeight(const ITerrain &self, Arg<Vector3, "a math3d.vector is required!"> position) {
    const math3d::Vector2 place = {position.value.x, position.value.z};
    float height, water;
    Vector3 normal;
    uint32_t mask;
    if (!self.GetHeight(place, &height, &normal, &mask)) return MakeTuple(Ref(), Ref(), Ref(), Ref());
    // A place without water only makes the last entry None; the other three stay valid.
    return MakeTuple(height, normal, Long{mask},
                     self.GetWaterHeight(place, &water) ? std::optional(water) : std::nullopt);
}

Ref HitByRay(const ITerrain &self, SegmentArg start, SegmentArg vector) {
    float t;
    // `t` is a fraction of the vector, not a length. From (0, 10, 0) with the vector (0, -20, 0),
    // ground at the height 4 gives t = 0.3, and the point is 10 - 20 * 0.3 = 4 high.
    return self.HitByRay({start, vector}, &t) ? MakeTuple(1, start.value + vector.value * t) : MakeTuple(Ref(), Ref());
}

Ref PickTexture(const ITerrain &self, SegmentArg start, SegmentArg vector) {
    bool isBelowWater = false;
    const char *path = self.PickTexture({start, vector}, &isBelowWater);
    // Without a texture the script gets None, even if the line meets water, so `isBelowWater` is
    // dropped in that case.
    return path ? MakeTuple(path, isBelowWater) : Ref();
}

// The caller chooses what stands for "no chunks", because the two methods differ: get_range gives
// an empty tuple and get_view_range gives None.
Ref MakeRange(const std::optional<ChunkRange> &range, Ref none) {
    return range ? MakeTuple(range->columnBegin, range->columnEnd, range->rowBegin, range->rowEnd) : std::move(none);
}

Ref InWhichChunk(const ITerrain &self,
                 Arg<Vector3, "terrain.in_which_chunk: invalid paramter, math3d.vector is required!"> position) {
    const ChunkId chunk = self.InWhichChunk({position.value.x, position.value.z});
    return MakeTuple(chunk.column, chunk.row);
}

// Assigning to view_point raises an error that names the replacement.
void SetViewPoint(Self<PyTerrain>, PyObject *) { Raise(PyExc_TypeError, "use scene.viewer_position instead"); }

constexpr Methods<PyTerrain> kMethods = {
    Method<GetHeight>("get_height", "get_height(position) -> (height, normal, user_data, water_height)\n"
                                    "Returns the height of the ground, its normal, its mask, and the height of the "
                                    "water or None. All four are None if the terrain is not loaded there."),
    Method<HitByRay>(
        "hit_by_ray",
        "hit_by_ray(p0, dir) -> (hit, point)\n"
        "Returns (1, point) where the line from p0 to p0 + dir meets the ground from above, or (None, None)."),
    Method<PickTexture>("pick_texture", "pick_texture(p0, dir) -> (path, below_water) or None\n"
                                        "Returns the texture that shows most where a line meets the ground, for "
                                        "example to choose the sound of a step."),
    Method<[](const ITerrain &self) { return MakeRange(self.GetRange(), Checked(PyTuple_New(0))); }>(
        "get_range", "get_range() -> (column_begin, column_end, row_begin, row_end)\n"
                     "Returns the first and the last chunk of the terrain in each direction, or an empty tuple."),
    Method<[](const ITerrain &self) { return MakeRange(self.GetViewRange(), {}); }>(
        "get_view_range", "get_view_range() -> (column_begin, column_end, row_begin, row_end) or None\n"
                          "Returns the first and the last loaded chunk in each direction."),
    Method<[](const ITerrain &self) { return std::pair(self.GetUnitSize(), self.GetChunkDimension()); }>(
        "get_unit_info", "get_unit_info() -> (cell_size, cells)\n"
                         "Returns the size of a cell, and the number of cells along a chunk."),
    Method<InWhichChunk>("in_which_chunk", "in_which_chunk(pos) -> (column, row)\n"
                                           "Returns the chunk of a point."),
    Method<&ITerrain::SetTexture>(
        "set_texture", "set_texture(index, path)\n"
                       "Sets a texture for chunks that have a shader effect of their own. The index is from 0 to 3."),
};

constexpr Attributes<PyTerrain> kAttributes = {
    WriteOnly<SetViewPoint>("view_point", nullptr, "vector, write-only: Raises TypeError. Use scene.viewer_position.")};

// Does nothing if the type already exists, so both entrances may call it in either order and more
// than once.
bool RegisterLandType() {
    return g_type<PyTerrain> ||
           RegisterType<PyTerrain>(
               {.name = "terrain.land",
                .doc = "terrain_system.terrain: every scene owns one terrain; get it through scene.terrain.",
                .methods = kMethods,
                .attributes = kAttributes,
                .refusal = {&PyExc_TypeError, "get terrain from scene please!"},
                .isSubclassable = false});
}

class PyTerrainSys final : public IPyTerrainSys {
public:
    PyObject *WrapTerrain(ITerrain *terrain) override {
        ScriptLink &link = terrain->GetScriptLink();
        // A terrain that already has a wrapper gives out the same one again, so scripts can
        // compare terrains by identity.
        if (PyObject *known = link.Share()) return known;
        // Not only in CreateScriptModule, because games do not have to load the plug-in for its empty module.
        if (!RegisterLandType()) return PyErr_Format(PyExc_RuntimeError, "terrain.land is not available");
        PyObject *wrapper = NewObject("terrain.land");
        if (!wrapper) return nullptr;
        // The wrapper must be attached before it is retained, because the link only knows it from
        // then on. Retaining keeps it alive when scripts drop their last reference; otherwise its
        // destructor would release the terrain while the scene still uses it.
        Instance<PyTerrain>::Of(wrapper).Attach(*terrain, &link);
        link.SetRetained(true);
        return wrapper;
    }
};

} // namespace

bool CreateScriptModule() { return CreateModule({.name = "terrain", .doc = "terrain manager"}) && RegisterLandType(); }

IPyTerrainSys &GetPyTerrainSys() {
    static PyTerrainSys instance;
    return instance;
}

} // namespace kivo::terrain
