// world.scene: finding models under the mouse, along a ray and in a box.

#include "engine/math3d/BoxMaking.h"
#include "engine/math3d/Line.h"
#include "engine/render/target/IRenderTarget.h"
#include "engine/script/Extend.h"
#include "engine/script/Flag.h"
#include "engine/world/model/IModel.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/script/ObjectList.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"

namespace kivo::world {

using namespace python;
using math3d::Vector3;

namespace {

using RayArg = VectorArg<"two math3d.vector is required!">;
using ScaleArg = std::optional<VectorArg<"invalid parameter for picker scale">>;

// Points into the caller's argument, so the result must not be kept longer than that argument.
// Null means that the script gave no scale.
const Vector3 *ScaleOf(const ScaleArg &scale) { return scale ? &scale->value : nullptr; }

// Call this before creating a tuple, because that may run script code.
Ref WrapModel(const RayHit &hit) { return PySpaceObject::Wrap(*hit.model); }

// Three empty values, as many as a hit has, so a script can unpack the result before it tests the
// model.
Ref NoHit() { return MakeTuple(Ref(), Ref(), Ref()); }

// The nearest hit. If several are equally near, the last one.
struct NearestHit final : IScene::IRayQuery {
    // Equal distances replace the hit, so with 4, 2, 2 the third one is kept. If nothing is found,
    // the model stays null, which is what PickCoarsely tests.
    void OnHit(const RayHit &found) override {
        if (found.distance <= hit.distance) hit = found;
    }

    RayHit hit;
};

// The nearest hits, sorted by distance. Hits with the same distance keep the order in which they were found.
struct SceneHitCollector final : IScene::IRayQuery {
    // The help of hit_models_by_ray promises ten models, so change both together.
    static constexpr size_t kCapacity = 10;

    void OnHit(const RayHit &hit) override {
        // The list is sorted before and after each insertion, which the binary search needs. It
        // finds the place behind equal distances: in 1, 3, 3 a new 3 goes to the end.
        hits.insert(std::ranges::upper_bound(hits, hit.distance, {}, &RayHit::distance), hit);
        // The list grows to eleven at most. A hit that is as far as the tenth is placed behind it
        // and dropped here, so the earlier one stays.
        if (hits.size() > kCapacity) hits.pop_back();
    }

    std::vector<RayHit> hits;
};

// --- Picks

enum class PickType { Triangles = 0, Coarse = 1 };

Ref PickByTriangles(IScene &scene, const math3d::Vector2 &pixel, RayOptions options) {
    // Overrides what the script asked for, so include_invisible has no effect on this type of
    // pick. The options are a copy, and the caller's are not changed.
    options.includeInvisible = false;
    Vector3 point;
    const RayHit hit = scene.PickModelByCamera(pixel, point, options);
    return hit.model ? MakeTuple(WrapModel(hit), point, int32_t(hit.submesh)) : NoHit();
}

Ref PickCoarsely(IScene &scene, const math3d::Vector2 &pixel, RayOptions options) {
    const ICamera *camera = scene.GetActiveCamera();
    if (!camera) Raise(PyExc_TypeError, "No camera in scene, can't convert screen coord to ray!");
    math3d::Line3 ray;
    // The pixel is taken as one of the window, whichever target is being drawn to.
    camera->ScreenToWorld(pixel, ray, render::kBackBuffer);
    // Tests the simple shapes and not the triangles. That is why the result below has no point and
    // no submesh.
    options.precise = false;
    NearestHit nearest;
    scene.HitModelsByRay(ray, nearest, options);
    return nearest.hit.model ? MakeTuple(WrapModel(nearest.hit), Ref(), Ref()) : NoHit();
}

Ref Pick(IScene &self, float x, float y, Opt<Ref> group, Opt<uint32_t> type, ScaleArg scale,
         Opt<PyObject *> includeInvisible) {
    // Just the False object excludes hidden models. A missing argument, None or 0 includes them.
    RayOptions options = {.includeInvisible = includeInvisible != Py_False, .scale = ScaleOf(scale)};
    const ScriptText name(group.value.Get()); // any other type means no group
    // Points into the text above, which therefore has to live until the pick is done.
    options.group = name;
    // A group that the scene does not have ends the search here, before the type is checked. An
    // invalid type then gives three times None and not an error.
    if (options.group && !self.GetObjectGroup(options.group, false)) return NoHit();
    // The number is converted without a check. A type such as 2 matches no case, leaves the switch
    // and reaches the error below it.
    switch (PickType(type.value)) {
    case PickType::Triangles:
        return PickByTriangles(self, {x, y}, options);
    case PickType::Coarse:
        return PickCoarsely(self, {x, y}, options);
    }
    Raise(PyExc_TypeError, "Invalid pick type!");
}

Ref PickRay(IScene &self, RayArg start, RayArg vector, OptText<""> group, Opt<Flag> includeInvisible, ScaleArg scale) {
    // An empty name becomes null, which stands for no group, so that models are not searched for
    // in a group without a name.
    const RayOptions options = {.group = *group.value ? group.value : nullptr,
                                .includeInvisible = includeInvisible.value,
                                .scale = ScaleOf(scale)};
    // The distance is a multiple of the vector and not a length: with a vector of 50 units, a
    // result of 0.5 means 25 units from the start.
    const RayHit hit = self.PickModel({start, vector}, options);
    return hit.model ? MakeTuple(WrapModel(hit), hit.distance, int32_t(hit.submesh)) : NoHit();
}

// --- Casts

std::tuple<Ref, float, int32_t, int32_t> Describe(const RayHit &hit) {
    return {WrapModel(hit), hit.distance, int32_t(hit.submesh), int32_t(hit.triangle)};
}

// The converter decides what a script gets for each hit: the model alone, or a tuple with the
// details from Describe. The search is the same for both methods.
template <auto convert>
Ref HitModelsByRay(IScene &self, RayArg start, RayArg vector, Opt<bool, true> testFaces, Opt<Ref> group,
                   Opt<bool, true> pickableOnly, ScaleArg scale) {
    // A group that is not a text raises here, while Pick treats it as no group.
    const ScriptText name = group.value ? ReadValue<const char *>(group.value.Get()) : ScriptText();
    SceneHitCollector nearest;
    self.HitModelsByRay({start, vector}, nearest,
                        {.group = name,
                         .includeInvisible = true,
                         .scale = ScaleOf(scale),
                         .pickableOnly = pickableOnly,
                         .precise = testFaces});
    // The type of the elements follows from the converter. The hits are converted into this vector
    // first, and the tuple is created afterwards, because wrapping a model may run script code.
    std::vector<decltype(convert(RayHit()))> results;
    for (const RayHit &hit : nearest.hits) results.push_back(convert(hit));
    return TupleOf(results);
}

// Scripts pass the highest corner first, but BoxBetween takes the lowest first, so the two are
// swapped below. Keep the order of the parameters, because scripts depend on it.
Ref AABBCast(IScene &self, VectorArg<"invalid parameter!"> max, VectorArg<"invalid parameter!"> min,
             Opt<const char *> group) {
    // The box query can report objects of other kinds, so the list is given a filter that lets
    // models pass.
    ObjectList models(IsOfKind<TypeId::kModel>);
    self.AABBCast(BoxBetween(min, max), models, group);
    return models.ToList();
}

constexpr Methods<PyScene> kMethods = {
    Method<Pick>(
        "pick",
        "pick(x, y, group_name = None, type = 0, local_scale, include_invisible = True) -> (model, point, submesh)\n"
        "Returns the visible model at a pixel, by its triangles. Only models whose pickable is True are found. Type 1 "
        "uses simple shapes, also of hidden models, and returns (model, None, None). If there is none, all three are "
        "None."),
    Method<PickRay>(
        "pick_ray",
        "pick_ray(p0, dir, group_name = '', include_invisible = False, local_scale) -> (model, t, submesh)\n"
        "Returns the first model on the line from p0 to p0 + dir, which it meets at p0 + dir * t. If there is none, "
        "all three are None."),
    Method<HitModelsByRay<WrapModel>>(
        "hit_models_by_ray",
        "hit_models_by_ray(p0, dir, test_faces = True, group_name = None, pickable = True, local_scale) -> tuple\n"
        "Returns the ten nearest models on the line from p0 to p0 + dir, with the nearest first. Hidden models are "
        "included. If pickable is True, only models whose pickable is True are found."),
    Method<HitModelsByRay<Describe>>(
        "hit_models_by_ray_ex",
        "hit_models_by_ray_ex(p0, dir, test_faces = True, group_name = None, pickable = True, local_scale) -> tuple\n"
        "Like hit_models_by_ray, but returns (model, t, submesh, triangle) for each."),
    Method<AABBCast>("aabb_cast", "aabb_cast(ab_max, ab_min, group_name) -> list\n"
                                  "Returns the models that a box touches, given by its highest and its lowest corner."),
};

} // namespace

bool AddSceneQueries(PyObject *) { return AddMethods<PyScene>(kMethods); }

} // namespace kivo::world
